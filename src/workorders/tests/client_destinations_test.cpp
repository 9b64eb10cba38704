/*
 * Checks that a client destination survives being saved and loaded, that a zip for the client can
 * be made from it, and that missing fields are told one at a time. The first test is a chain in
 * one temporary folder: the saved file is read as text, loaded by the manager and then packed, so
 * later steps need the files of earlier ones.
 */
#include "workorders/client_destinations.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "core/archiver.h"
#include "core/settings.h"
#include "core/strings.h"
#include "jobs/tests/temp_folder.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(ClientDestinations, KeepWhatWasSaved) {
    const TempFolder temp;
    // These bytes are not valid UTF-8, so the logo comes back equal only if it is kept as binary
    // data.
    const std::string logo(40000, '\xFE');
    _tagClientDestInfo shop;
    shop.ConfigName = "Shop 1";
    shop.Company = "Müller & Söhne";
    shop.Folder = temp.path;
    shop.PORequired = true;
    // The password holds a semicolon, an equals sign and quotes, which have a meaning in INI
    // files, and must come back unchanged.
    shop.Upload = {.FtpAddress = "ftp.shop.example",
                   .FtpUserName = "u",
                   .FtpPassword = "p;\"=\"",
                   .FtpFolder = "/in",
                   .LocationName = {},
                   .IsPassive = 1};
    shop.Logo1 = temp.Put("logo.gif", logo);
    // This file is never made: saving succeeds all the same, and the logo is read back as empty.
    shop.Logo2 = temp.In("missing.gif");
    const std::string path = NewDestinationPath(shop);
    EXPECT_EQ(path, temp.In("Shop 1.ini"));
    ASSERT_TRUE(CClientDestManager::SaveDestination(path, shop));
    // The file contains the FTP password, so users outside its owner and group get no rights.
    EXPECT_EQ(std::filesystem::status(path).permissions() & std::filesystem::perms::others_all,
              std::filesystem::perms::none);
    EXPECT_FALSE(CClientDestManager::SaveDestination(temp.In("no/folder.ini"), shop));
    EXPECT_THAT(ReadWholeFile(path).Value(), testing::StartsWith("[DravikDestination]\r\nZip=\r\nAddress1=\r\n"));
    EXPECT_THAT(ReadWholeFile(path).Value(), HasSubstr("ProjectRequired=0\r\nPORequired=1\r\nFTPFolder=/in\r\n"));

    // A file in a subfolder must not count as a destination; the list below has one entry.
    std::filesystem::create_directories(temp.In("old"));
    temp.Put("old/hidden.ini", "");
    CSettingsManager().SetDestinationsPath(temp.path);
    CClientDestManager manager;
    ASSERT_TRUE(manager.LoadClientDestinations());
    ASSERT_EQ(manager.GetDestinations().size(), 1u);
    // Only index 0 exists; an index past the end or below zero gives null.
    EXPECT_EQ(manager.GetDestination(1), nullptr);
    EXPECT_EQ(manager.GetDestination(-1), nullptr);
    const _tagClientDestInfo& read = *manager.GetDestination(0);
    EXPECT_EQ(read.Company, shop.Company);
    EXPECT_TRUE(read.PORequired);
    EXPECT_FALSE(read.ProjectRequired);
    EXPECT_EQ(read.Upload.FtpPassword, shop.Upload.FtpPassword);
    EXPECT_EQ(read.Upload.IsPassive, 1);
    EXPECT_EQ(read.Logo2, "");
    ASSERT_TRUE(CClientDestManager::WriteLogoFile(read.Logo1, temp.In("again.gif")));
    EXPECT_TRUE(ReadWholeFile(temp.In("again.gif")).Value() == logo);

    // The zip appears beside the INI file under the same name, with the program at its top and the
    // destination in a folder.
    ASSERT_TRUE(MakeClientZip(path, temp.Put("setup.exe", "program")));
    std::vector<std::string> names;
    ASSERT_TRUE(CArchiver::GetFilesInZip(temp.In("Shop 1.zip"), names));
    EXPECT_THAT(names, ElementsAre("setup.exe", "Destinations/Shop 1.ini"));
    EXPECT_FALSE(MakeClientZip(path, temp.In("missing.exe")));
}

TEST(ClientDestinations, NeedTheirFields) {
    _tagClientDestInfo shop;
    std::vector<std::string> told;
    // The fields are filled in the order in which they are checked, so each call names the next
    // one. With the first two filled, for example, the company is told.
    for (std::string* field : {&shop.Address1, &shop.City, &shop.Company, &shop.ConfigName, &shop.ContactPerson,
                               &shop.Email, &shop.Upload.FtpAddress, &shop.Upload.FtpUserName, &shop.Folder}) {
        told.push_back(MissingDestinationField(shop, false));
        *field = "x";
    }
    EXPECT_THAT(told, ElementsAre("Invalid Address", "Invalid City", "Invalid Company name", "Invalid Config Name",
                                  "Invalid Contact Person", "Invalid Email", "Invalid Ftp Server", "Invalid Ftp User",
                                  "Please select destination folder"));
    // An empty text means that nothing is missing.
    EXPECT_EQ(MissingDestinationField(shop, false), "");
}

}  // namespace
