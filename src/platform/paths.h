#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/result.h"

// Paths are native in memory ("/"), built by JoinPath alone. Texts from old files may hold "\" and drives: they go
// through ToNativePath and ToStoredPath. Both separators count wherever a path is taken apart.

bool IsPathSeparator(char c);
/// Makes the folder with those around it; closed by a separator. One that can't be made stays missing: whoever writes
/// there gets the failure.
std::string MadeFolder(std::string path, unsigned mode = 0777);
/// The same, told when the folder isn't there afterwards.
Status MakeFolder(const std::string& path);
/// Appends a separator unless the path already ends with one.
void AddBackslash(std::string& path);
/// Exactly one separator at each join; empty parts add nothing. A path of a drive or share goes on with "\\".
std::string JoinPath(std::initializer_list<std::string_view> parts);
/// BareName and BarePath: without the extension.
enum class FilePart { Name, BareName, Extension, Folder, BarePath };
/// Unlike GetPathPart of the job records: the folder keeps its closing separator, a part that is missing is empty and
/// BarePath is then the whole path. Only a dot in the name begins an extension.
std::string GetFilePart(const std::string& path, FilePart part);
std::string GetPathWithoutExtension(const std::string& path);
/// A job file's folder and name as one path; a bare folder name counts from the current folder.
std::string MakeAbsolutePath(const std::string& folder, const std::string& name);
/// "/…", "X:…", "\…".
bool IsAbsolutePath(std::string_view path);

/// Prefix of stored paths ("X:\plots", "\\server\share") -> folder of this machine. Empty by default.
using PathMap = std::vector<std::pair<std::string, std::string>>;
void SetPathMap(PathMap map);
/// A stored path as one of this machine: mapped prefixes become their folder, relative parts get "/". A drive or share
/// without a mapping stays byte for byte (and is then a missing file).
std::string ToNativePath(const std::string& stored);
/// The other way: mapped folders get their prefix back and "\"; relative parts get "\" as older stations expect; other
/// absolute paths stay as they are.
std::string ToStoredPath(const std::string& native);

/// A name from outside as one harmless path component: no separators, drives, control characters, "." or "..";
/// never empty, at most 255 bytes, cut at a character, the extension kept.
std::string SafeComponent(std::string_view name);
/// True when the path, with ".." resolved, lies below the folder (links are followed as far as the path exists).
bool IsBelowFolder(const std::string& folder, const std::string& path);
/// The existing path that differs at most in the case of its letters; the path itself when it exists or nothing fits.
std::string FindPathNoCase(const std::string& path);

// The places. Each folder is made when missing and ends with a separator.

/// Read-only things beside the program: the installed share folder, or the build's when run from there.
std::string ProgramFolder();
/// Where the running program itself lies, and its companions.
std::string ExecutableFolder();
/// What is written for the whole site: DRAVIK_SITE, else /var/lib/dravik where it can be written, else the data folder.
/// With DRAVIK_HOME all of these lie below that one folder (only DRAVIK_SITE goes before it).
std::string SiteFolder();
std::string ConfigFolder();
std::string DataFolder();
/// Private to the user (0700), survives a restart of the machine.
std::string PrivateTempFolder();
/// Private to the user, for sockets and locks.
std::string RuntimeFolder();
