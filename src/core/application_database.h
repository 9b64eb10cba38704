#pragma once

#include <mutex>
#include <string>

#include "platform/database.h"

/// The application's one connection to its own database, shared by all models and threads. One object, made at
/// start-up, outlives them.
class ApplicationDatabase {
public:
    /// Connects anew to the file that the settings name. Without such a setting it becomes a file of the site folder.
    bool ConnectDatabase();
    /// False when there was no connection or it could not be closed.
    bool DisconnectDatabase();
    /// The connection, made first when there is none; null when that fails, and on the UI thread
    /// while another one is still busy connecting. Keep it for one piece of work only.
    ConnectionPtr GetConnection();
    /// Whether another program changed the tables since this was asked last with the same mark; 0 marks the first time,
    /// which is no news. Neither connects nor waits for it: false when that can't be told now.
    bool HasNews(int64_t& mark);
    /// Why the last attempt to connect failed; empty after a good one.
    std::string Failure() const;
    /// The database that the settings name, when it was missing and an empty one was made in its place; told once.
    std::string TakeReplacedFile();

private:
    void Connect();

    mutable std::timed_mutex m_mutex;
    std::string m_failure, m_replaced;
    ConnectionPtr m_connection;
    int64_t m_connections = 0;  // made until now
};

/// The first cause in the pile of texts that the database library gives.
std::string DatabaseReason(const std::string& errors);

/// An update of one stored row of the application's database; false as well when there is no such row any more.
bool UpdateStoredRow(ConnectionPtr connection, const std::string& sql, std::string& error);
