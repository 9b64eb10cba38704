/*
 * Runs error reports and FTP uploads against mail and FTP servers started for the test, and
 * compares what arrives in their folders. Use points the settings at the servers, File makes
 * attachments, and TakeMail and Uploaded read the results back. Each test has a temporary folder
 * of its own, but the settings are shared between CSettingsManager objects, so Use has to come
 * before a report is sent. The cases cover plain and encrypted servers, missing files, refused
 * logins, cancelling and an upload that breaks off.
 */
#include "core/error_report.h"

#include <gmock/gmock.h>

#include <QByteArray>
#include <filesystem>

#include "core/archiver.h"
#include "core/ftp_upload.h"
#include "core/settings.h"
#include "kits/tests/servers.h"
#include "platform/files.h"
#include "platform/operator.h"
#include "platform/paths.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

/// An operator who cancels as soon as this text is shown.
class WatchedProgress : public Progress {
public:
    explicit WatchedProgress(std::string unwanted = {}) : m_unwanted(std::move(unwanted)) {}
    void SetText(const std::string& text) override {
        // Once set, the flag stays set even if later texts don't match. The check for an empty
        // m_unwanted is needed because find reports an empty string in any text, which would
        // cancel at once.
        m_cancelled = m_cancelled || (!m_unwanted.empty() && text.find(m_unwanted) != std::string::npos);
    }
    void SetPosition(int) override {}
    void Step() override {}
    bool Cancelled() const override { return m_cancelled; }

private:
    const std::string m_unwanted;
    bool m_cancelled = false;
};

class ErrorReport : public testing::Test {
protected:
    ~ErrorReport() override { DeleteFolder(m_root); }
    std::string Folder(const char* name) const {
        std::filesystem::create_directories(JoinPath({m_root, name}));
        return JoinPath({m_root, name});
    }
    std::string File(const char* name, size_t size = 10) const {
        const std::string path = JoinPath({Folder("own"), name});
        EXPECT_TRUE(SaveWholeFile(path, std::string(size, 'x')));
        return path;
    }
    void Use(const TestServer& mail, const TestServer& ftp) const {
        const CSettingsManager settings;
        settings.SetSupportAddress("support@maker.example");
        settings.SetNotifyEmailServer(mail.Address());
        settings.SetSupportFtpServer(ftp.Address());
        settings.SetSupportFtpUser("shop");
        settings.SetSupportFtpPassword("secret");
    }
    /// The text of the mail that has arrived; empty when there is none.
    std::string TakeMail() const {
        const std::string path = JoinPath({Folder("mail"), "mail"});
        const auto mail = ReadWholeFile(path);
        if (!mail) return {};
        // Taken away so that the next call sees only a mail sent after this one; an empty result
        // then means that none came.
        std::filesystem::remove(path);
        EXPECT_THAT(mail.Value(), testing::StartsWith("support@maker.example support@maker.example"));
        // The blank line ends the headers. The body still begins with it and may hold line breaks,
        // which fromBase64 skips by default.
        const std::string body = mail.Value().substr(mail.Value().find("\r\n\r\n"));
        return QByteArray::fromBase64(QByteArray::fromStdString(body)).toStdString();
    }
    std::vector<std::string> Uploaded() const {
        std::vector<std::string> names;
        const std::string relative;
        FindFiles(Folder("ftp"), "*.*", kFileNormal, names, &relative);
        std::erase(names, "certificate.pem");
        return names;
    }

    const std::string m_root = MakeTempFolder(PrivateTempFolder(), "report").Value();
    std::string status;
};

TEST_F(ErrorReport, ArrivesWithItsFiles) {
    for (const bool encrypted : {false, true}) {
        SCOPED_TRACE(encrypted);
        const std::string folder = Folder("ftp"), mailFolder = Folder("mail");
        const TestServer ftp(encrypted ? "ftp-tls" : "ftp", folder), mail(encrypted ? "mail-tls" : "mail", mailFolder);
        Use(mail, ftp);
        if (encrypted) {  // one file for the certificates of both
            const std::string both = ReadWholeFile(folder + "/certificate.pem").Value() +
                                     ReadWholeFile(mailFolder + "/certificate.pem").Value();
            ASSERT_TRUE(SaveWholeFile(JoinPath({Folder("own"), "certificate.pem"}), both));
        }
        const TrustedServer trusted(Folder("own"));
        WatchedProgress progress;
        CCustomerErrorReport report({.remarks = "Größe falsch"}, CCustomerErrorReport::kMailAndFiles, progress);
        // File creates "missing", but the added "?" makes a path that doesn't exist. Sending has
        // to succeed all the same, and the mail lists this path as not attached.
        const std::string missing = File("missing") + "?";
        ASSERT_TRUE(report.SendWithAttachments({File("a.plt"), missing, File("b.plt")}, status)) << status;

        const auto uploaded = Uploaded();
        ASSERT_EQ(uploaded.size(), 1u);
        // The id isn't known beforehand, so it is taken from the upload: "X/X.zip" gives X, which
        // the mail has to repeat as directory and file name.
        const std::string id = GetFilePart(uploaded[0], FilePart::BareName);
        EXPECT_EQ(uploaded[0], id + "/" + id + ".zip");
        std::vector<std::string> names;
        EXPECT_TRUE(CArchiver::GetFilesInZip(JoinPath({folder, uploaded[0]}), names));
        EXPECT_THAT(names, ElementsAre("a.plt", "b.plt"));
        EXPECT_EQ(
            TakeMail(),
            "Error Title :  Dravik Error \r\n\r\nError Code :  DVT-0000\r\n\r\nDetailed description of the problem :  "
            "Standard Error\r\n\r\nCustomer Remarks :  Größe falsch\r\nAttachment Details  \r\n  Upload directory : " +
                id + "\r\n  File Name : " + id + ".zip\r\n  Not attached :\r\n    " + missing + "\r\n\r\n");
        EXPECT_FALSE(FileExists(CSettingsManager().GetTempPath() + id + ".zip"));
        // The second round uses the same folder and again expects exactly one upload in it.
        DeleteFolder(JoinPath({folder, id}));
    }
}

TEST_F(ErrorReport, SaysWhatCouldNotBeUploadedAndStopsWhenCancelled) {
    const TestServer ftp("ftp", Folder("ftp")), mail("mail", Folder("mail"));
    Use(mail, ftp);
    // Overwrites what Use stored, so that the login fails. The mail still goes out and
    // SendWithAttachments returns true, with "not uploaded" in place of the directory.
    CSettingsManager().SetSupportFtpPassword("wrong");
    WatchedProgress patient;
    CCustomerErrorReport report({}, CCustomerErrorReport::kMailAndFiles, patient);
    EXPECT_TRUE(report.SendWithAttachments({File("a.plt")}, status));
    EXPECT_THAT(TakeMail(), HasSubstr("Upload directory : not uploaded\r\n"));

    CSettingsManager().SetSupportFtpPassword("secret");
    // Different moments to cancel at, told by the text shown then. Whichever it is, the call has
    // to return false, leave the cause empty and send no mail.
    for (const char* unwanted : {"Packing", ".zip", "Sending the error report"}) {
        SCOPED_TRACE(unwanted);
        WatchedProgress progress(unwanted);
        CCustomerErrorReport unsent({}, CCustomerErrorReport::kMailAndFiles, progress);
        EXPECT_FALSE(unsent.SendWithAttachments({File("a.plt", 20000000)}, status));
        EXPECT_EQ(unsent.Cause(), "");
        EXPECT_EQ(TakeMail(), "");
    }
    CSettingsManager().SetNotifyEmailServer("127.0.0.1:1");
    // The report was made while a working server was set, so this failure shows that the mail
    // server's address is read when the mail is sent.
    EXPECT_FALSE(report.SendMail(status));
    EXPECT_THAT(status, testing::StartsWith("SMTP connection is not established."));
}

TEST_F(ErrorReport, UploadStopsAtTheFirstFailure) {
    const TestServer server("ftp-late", Folder("ftp"));
    _tagFTPLocation location{.FtpAddress = server.Address(),
                             .FtpUserName = "shop",
                             .FtpPassword = "secret",
                             .FtpFolder = "in",
                             .LocationName = {},
                             .IsPassive = 1};
    WatchedProgress progress;
    // The second file doesn't exist: the first one stays on the server and the third is not
    // uploaded.
    EXPECT_EQ(SendFilesToFtp({File("1"), "/missing", File("3")}, {"1", "2", "3"}, location, progress), -1);
    EXPECT_THAT(Uploaded(), ElementsAre("in/1"));
    EXPECT_EQ(SendFilesToFtp({File("1")}, {"new"}, location, progress), 0) << "the folder is there";
    EXPECT_EQ(SendFilesToFtp({}, {}, location, progress), 0);
    location.FtpPassword = "wrong";
    // Even without files there is a login, so wrong credentials give -1 although nothing is to be
    // sent.
    EXPECT_EQ(SendFilesToFtp({}, {}, location, progress), -1);
}

}  // namespace
