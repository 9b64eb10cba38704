#include "kits/ftp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <filesystem>
#include <functional>
#include <set>

#include "kits/tests/servers.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/tcp.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class Client : public CFTPClient {
public:
    std::function<bool(uint64_t)> onProgress = [](uint64_t) { return true; };

protected:
    bool OnSendProgress(uint64_t sent) override { return onProgress(sent); }
};

class Ftp : public testing::Test {
protected:
    std::string Served(const std::string& name = {}) const { return JoinPath({m_served.path().toStdString(), name}); }
    std::string File(const std::string& name, size_t size) const {
        const std::string path = JoinPath({m_own.path().toStdString(), name});
        EXPECT_TRUE(SaveWholeFile(path, std::string(size, 'x')));
        return path;
    }
    std::set<std::string> Names() const {
        std::set<std::string> names;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(Served())) {
            if (entry.is_regular_file()) names.insert(entry.path().lexically_relative(Served()).string());
        }
        return names;
    }
    QTemporaryDir m_own, m_served;
    TestServer m_server{"ftp", m_served.path().toStdString()};
    Client m_client;
};

TEST_F(Ftp, SendsIntoFoldersBothWays) {
    for (const bool passive : {false, true}) {
        SCOPED_TRACE(passive);
        m_client.SetPassive(passive);
        ASSERT_TRUE(m_client.Connect(m_server.Address(), "shop", "secret")) << m_client.GetLastErrorText();
        EXPECT_EQ(m_client.MakeFolder("in"), !passive);
        EXPECT_FALSE(m_client.ChangeFolder("nowhere"));
        EXPECT_TRUE(m_client.ChangeFolder("in"));
        EXPECT_EQ(m_client.MakeFolder("deep er"), !passive);
        const std::string file = File("f", passive ? 3000000 : 10);
        EXPECT_TRUE(m_client.SendFile(file, "A [1] #%ü.zip")) << m_client.GetLastErrorText();
        EXPECT_TRUE(m_client.SendFile(file, "deep er/b.zip")) << m_client.GetLastErrorText();
        EXPECT_TRUE(m_client.SendFile(file, "/c.zip")) << m_client.GetLastErrorText();
        EXPECT_THAT(Names(), ElementsAre("c.zip", "in/A [1] #%ü.zip", "in/deep er/b.zip"));
        for (const std::string& name : Names())
            EXPECT_EQ(std::filesystem::file_size(Served(name)), std::filesystem::file_size(file));
    }
    EXPECT_TRUE(m_client.IsConnected());
    m_server.Stop();
    EXPECT_FALSE(m_client.IsConnected());
}

TEST_F(Ftp, WhatArrivesCutOffIsNoSuccess) {
    ASSERT_TRUE(m_client.Connect(m_server.Address(), "lossy", "secret")) << m_client.GetLastErrorText();
    EXPECT_FALSE(m_client.SendFile(File("f", 800000), "plan.zip"));
    EXPECT_THAT(m_client.GetLastErrorText(), HasSubstr("Only 24 of 800000 bytes have arrived."));
    EXPECT_THAT(Names(), IsEmpty());
}

TEST_F(Ftp, RefusedLoginTellsServerAndReply) {
    EXPECT_FALSE(m_client.Connect(m_server.Address(), "shop", "wrong"));
    EXPECT_THAT(m_client.GetLastErrorText(), HasSubstr("Unable to connect to FTP server: " + m_server.Address()));
    EXPECT_THAT(m_client.LastReply(), HasSubstr("530"));
    EXPECT_FALSE(m_client.SendFile(File("f", 1), "f"));
    EXPECT_FALSE(m_client.Connect(m_server.Address(), "shop\r\nDELE x", "secret"));
    for (const char* host : {"", "no host/", "a@b"}) EXPECT_FALSE(Client().Connect(host, "", "")) << host;
}

TEST_F(Ftp, NothingIsLeftOfABrokenTransfer) {
    const std::string file = File("f", 20000000);
    ASSERT_TRUE(m_client.Connect("ftp://" + m_server.Address() + "/", "shop", "secret"));
    m_client.onProgress = [](uint64_t sent) { return sent < 1000; };
    EXPECT_FALSE(m_client.SendFile(file, "f"));
    EXPECT_THAT(Names(), IsEmpty());

    ASSERT_TRUE(m_client.Connect("", "", ""));
    m_client.onProgress = [this](uint64_t sent) {
        if (sent > 0) m_server.Stop();
        return true;
    };
    EXPECT_FALSE(m_client.SendFile(file, "f"));
    EXPECT_FALSE(FileExists(Served("f")));
}

TEST_F(Ftp, AServerThatSaysNothingCanBeLeft) {
    auto silent = TcpListener::Listen(0, true);
    ASSERT_TRUE(silent);
    const auto start = std::chrono::steady_clock::now();
    m_client.onProgress = [&](uint64_t) {
        return std::chrono::steady_clock::now() - start < std::chrono::milliseconds(300);
    };
    EXPECT_FALSE(m_client.Connect("127.0.0.1:" + std::to_string(silent.Value().Port()), "shop", "secret"));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));
}

TEST_F(Ftp, FullDiskIsAFailure) {
    ASSERT_TRUE(m_client.Connect(m_server.Address(), "full", "secret"));
    EXPECT_FALSE(m_client.SendFile(File("f", 5000000), "f"));
    EXPECT_THAT(Names(), IsEmpty());
    EXPECT_TRUE(m_client.SendFile(File("f", 5000), "f")) << m_client.GetLastErrorText();
}

TEST_F(Ftp, ChecksTheCertificateOfAnEncryptedConnection) {
    const std::string folder = m_served.path().toStdString();
    const TestServer server("ftp-tls", folder);
    m_client.SetPassive(true);
    m_client.SetEncrypted(true);
    EXPECT_FALSE(m_client.Connect(server.Address(), "shop", "secret"));
    const TrustedServer trusted(folder);
    ASSERT_TRUE(m_client.Connect(server.Address(), "shop", "secret")) << m_client.GetLastErrorText();
    for (const bool passive : {true, false})
        for (const unsigned size : {3000000u, 300000u, 10u}) {
            SCOPED_TRACE(size);
            m_client.SetPassive(passive);
            EXPECT_TRUE(m_client.SendFile(File("f", size), "f")) << m_client.GetLastErrorText();
            EXPECT_EQ(std::filesystem::file_size(Served("f")), size);
        }
}

TEST_F(Ftp, ServersThatKnowOnlyTheNewestEncryptionAreReached) {
    const TestServer server("ftp-newtls", m_served.path().toStdString());
    const TrustedServer trusted(m_served.path().toStdString());
    m_client.SetEncrypted(true);
    EXPECT_TRUE(m_client.Connect(server.Address(), "shop", "secret")) << m_client.GetLastErrorText();
}

TEST_F(Ftp, TriesThreeTimes) {
    const TestServer server("ftp-late", m_served.path().toStdString());
    EXPECT_TRUE(m_client.Connect(server.Address(), "shop", "secret")) << m_client.GetLastErrorText();
}

TEST_F(Ftp, ServerThatRenamesNothingStillGetsTheFile) {
    ASSERT_TRUE(m_client.Connect(m_server.Address(), "drop", "secret"));
    EXPECT_TRUE(m_client.SendFile(File("f", 5000), "f")) << m_client.GetLastErrorText();
    EXPECT_EQ(std::filesystem::file_size(Served("f")), 5000u);
}

}  // namespace
