#pragma once

#include "platform/files.h"
#include "platform/tests/postgres_server.h"
#include "windows/orderbridge/orderbridge.h"

/// The order service's database on a PostgreSQL server of the test's own, which the program takes for a SQL Server.
class OrderServer : public PostgresServer {
public:
    OrderServer() {
        (void)SaveWholeFile(Folder() + "/odbcinst.ini", "[FreeTDS]\nDriver=" ORDER_SERVER_DRIVER "\n"
                            "[PostgreSQL Unicode]\nDriver=psqlodbcw.so\n");
        setenv("ODBCSYSINI", Folder().c_str(), 1);
        started = started && database.Open(ConnectionText());
        const auto schema = ReadWholeFile(ORDER_SERVER_SCHEMA);
        started = started && schema && database.Execute(schema.Value());
    }
    _tagDVRVLibInitInfo Settings() const { return {"postgres", "keeper", kPassword, Folder() + ",5432"}; }

    Connection database;
};
