#pragma once

class CContactsData;
class CUserData;
struct CommandLine;

/// "/c": makes the queue that "/q" describes, which turns its jobs into files of a folder. Gives the process's exit
/// code.
int CreateQueueFromCommandLine(const CommandLine& line);

/// Settings that have to exist get their first values; present ones stay.
void WriteFirstSettings();

/// Deletes what conversions and work orders left in the program's own temporary folder a week ago or earlier. Links are
/// not followed. Only for the first instance: others may be using theirs.
void CleanTemporaryFiles();

/// Jobs that were on their way when the program was ended from outside.
void TellUnfinishedSends();

/// Reads who may order and get work. Whoever is logged in becomes a user once.
void LoadPeople(CUserData& users, CContactsData& contacts);
