/*
 * Checks the reading of contacts from CSV files and Excel workbooks. ParseCsv turns raw bytes into
 * rows, FindColumn matches header names to the wanted fields, and CFileDataReader::Load fills
 * contact records or returns false, with the reason kept in the reader. Damaged and oversized
 * input must end in an error text and not in a crash.
 */
#include "workorders/contacts_file.h"

#include <gmock/gmock.h>

#include "jobs/tests/temp_folder.h"

namespace {

using testing::HasSubstr;
using Row = std::vector<std::string>;

TEST(ContactsFile, CsvIsReadAsPeopleWriteIt) {
    struct Case { const char* what; std::string bytes; TextTable rows; };
    // The separator is worked out from the text: in the semicolon case the comma stays inside
    // "Müller, Hans". Empty lines give no row, while "f,," gives three fields. The UTF-16 texts
    // contain zero bytes, so their length of 8 is given; without it the string would end at the
    // first zero.
    const Case cases[] = {
        {"quotes and line breaks",
         "a,\"b, \"\"c\"\"\r\nd\",e\r\n\r\nf,,",
         {{"a", "b, \"c\"\r\nd", "e"}, {"f", "", ""}}},
        {"semicolons", "Name;Ort\nMüller, Hans;Köln\n", {{"Name", "Ort"}, {"Müller, Hans", "Köln"}}},
        {"tabs, old line ends", "a\tb\rc\td\r", {{"a", "b"}, {"c", "d"}}},
        {"a given separator", "sep=|\r\na,b|c\r\n", {{"a,b", "c"}}},
        {"one column", "Name\r\nAnna", {{"Name"}, {"Anna"}}},
        {"marks of UTF-8", "\xEF\xBB\xBFö,b", {{"ö", "b"}}},
        {"an old code page", "M\xFCller,b", {{"Müller", "b"}}},
        {"UTF-16",
         std::string("\xFF\xFE"
                     "\xF6\0;\0b\0",
                     8),
         {{"ö", "b"}}},
        {"UTF-16, the other order",
         std::string("\xFE\xFF"
                     "\0\xF6\0;\0b",
                     8),
         {{"ö", "b"}}},
        {"inches, and a quote not doubled",
         "5\" pipe,\"the \"old\" one\" , \"x\"",
         {{"5\" pipe", "the \"old\" one", "x"}}},
        {"nothing", "", {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        auto rows = ParseCsv(c.bytes);
        // Stops here on a failure, so that Value() is called only on a result that has one.
        ASSERT_TRUE(rows) << rows.Failure().text;
        EXPECT_EQ(rows.Value(), c.rows);
    }
    EXPECT_THAT(ParseCsv("a,b\nc,\"d\ne,f\n").Failure().text, HasSubstr("Line 2"));
    // Fields and rows have separate limits: here a single row has 5,000,001 fields, below there
    // are 300,000 rows of one field.
    EXPECT_THAT(ParseCsv(std::string(5'000'000, ',')).Failure().text, HasSubstr("too many fields"));
    std::string rows;
    for (int i = 0; i < 300'000; ++i) rows += "a\n";
    EXPECT_THAT(ParseCsv(rows).Failure().text, HasSubstr("too many rows"));
}

TEST(ContactsFile, ColumnsAreFoundByTheirNames) {
    // column is the index expected, or -1 for none. A full match wins over a partial one whatever
    // its case, so "NAME" beats "LastName"; without one, "FirstName" serves for "Name". Blanks in
    // a header don't matter. "Address" may stand in for "Address2", but only in this spelling,
    // since "address" gives -1.
    struct Case { const char* name; Row headers; int column; };
    for (const Case& c : {Case{"Name", {"LastName", "NAME"}, 1}, {"Name", {"", "Mail", "FirstName"}, 2},
                          {"LastName", {"Name", "Last name"}, 1},
                          {"Address2", {"Address"}, 0}, {"Address2", {"address"}, -1}, {"Zip", {"", "City"}, -1}}) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(CFileDataReader::FindColumn(c.headers, c.name), c.column);
    }
}

class ContactsReader : public testing::Test {
protected:
    // Clears the contacts first, so that a failed read can't pass with those of the read before.
    // The error text is copied out because the reader ends with this call.
    bool Read(const std::string& path, int type, bool headers = true, int layout = 0) {
        contacts.clear();
        CFileDataReader reader(path, type, layout, headers);
        const bool done = reader.Load(contacts);
        error = reader.GetStringMember();
        return done;
    }
    const TempFolder folder;
    std::vector<std::unique_ptr<_tagContactInfo>> contacts;
    std::string error;
};

TEST_F(ContactsReader, ReadsAWorkbookAndSurvivesDamagedOnes) {
    ASSERT_TRUE(Read(TEST_FOLDER "/contacts.xls", CFileDataReader::kExcel)) << error;
    ASSERT_EQ(contacts.size(), 2u);  // a row without name, company and address is nobody
    EXPECT_EQ(contacts[0]->Company, "Müller, Söhne");
    // Both address fields hold "1 Main St", which fits the case above where the header "Address"
    // serves Address2 too.
    EXPECT_EQ(contacts[0]->Address1 + contacts[0]->Address2, "1 Main St1 Main St");
    EXPECT_EQ(contacts[0]->Phone, "5551234567");
    EXPECT_EQ(contacts[0]->Notes, "first line\nsecond \"line\"");
    EXPECT_EQ(contacts[1]->Name, "李");

    const std::string good = ReadWholeFile(TEST_FOLDER "/contacts.xls").Value();
    // Cuts the workbook to nothing, 100 bytes, 600 bytes and half; each piece must fail and leave
    // a reason.
    for (const size_t length : {size_t{0}, size_t{100}, size_t{600}, good.size() / 2}) {
        SCOPED_TRACE(length);
        EXPECT_FALSE(Read(folder.Put("cut.xls", good.substr(0, length)), CFileDataReader::kExcel));
        EXPECT_NE(error, "");
    }
    // The position below fits the bytes of this contacts.xls; if the workbook is changed, it has
    // to be found anew.
    std::string deadly = good;
    deadly[1845] = 'T';  // the reader of workbooks doesn't live through this
    EXPECT_FALSE(Read(folder.Put("deadly.xls", deadly), CFileDataReader::kExcel));
    EXPECT_EQ(error, "The workbook is damaged.");
    // The content decides and not the ending: CSV text named .xls is refused.
    EXPECT_FALSE(Read(folder.Put("text.xls", "Name,Company\r\nAnna,A\r\n"), CFileDataReader::kExcel));
    EXPECT_THAT(error, HasSubstr("not an Excel workbook"));
}

TEST_F(ContactsReader, TellsWhyThereAreNoContacts) {
    // This file has no header row. Read with headers, "Anna" and its neighbours are taken for
    // column names and none fits; read without, columns go by position and the second one is the
    // company.
    const std::string plain = folder.Put("plain.csv", "Anna,Shop,1 Main St\r\nBerta,Mill\r\n");
    EXPECT_FALSE(Read(plain, CFileDataReader::kCsv));
    EXPECT_THAT(error, HasSubstr("Name, Company or Address1"));
    ASSERT_TRUE(Read(plain, CFileDataReader::kCsv, false));
    EXPECT_EQ(contacts[1]->Company, "Mill");

    EXPECT_FALSE(Read(plain, CFileDataReader::kCsv, false, 1));
    EXPECT_EQ(error, "File Format type is not supported");
    EXPECT_FALSE(Read(folder.Put("empty.csv", ""), CFileDataReader::kCsv));
    EXPECT_EQ(error, "The File has 0 rows and 0 columns");
    // The headers are fine, but the only row has just a Zip. False with an empty error therefore
    // means that the file was read and held no contact.
    EXPECT_FALSE(Read(folder.Put("nobody.csv", "Name,Zip\r\n,1\r\n"), CFileDataReader::kCsv));
    EXPECT_EQ(error, "");
}

}  // namespace
