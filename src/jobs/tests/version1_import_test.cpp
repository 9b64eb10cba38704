/*
 * Checks the way from an XML job document to a job ticket, and the XML helper that the import
 * reads through. A document is saved to disk, loaded, imported into a ticket writer, and the
 * ticket is then read back to compare its records. Documents that can't be imported must leave no
 * ticket behind.
 */
#include "jobs/version1_import.h"

#include <gtest/gtest.h>

#include "platform/paths.h"
#include "platform/text.h"

// The documents are read in clear; the cipher around them is not known.
TEST(Version1Import, FilesBecomeRecords) {
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "import").Value();
    const std::string xml = JoinPath({folder, "job.xml"}), ticket = JoinPath({folder, "job.pjt"});
    // The second file leaves out most elements, which shows what a missing one becomes: enabled
    // and zoom turn into 0, and the folder is that of the import. Its SHIFTING of 4 must not
    // count, as ISSHIFTAUTOMATIC is 0, so its placement is -1.
    ASSERT_TRUE(SaveWholeFile(xml, R"(<?xml version="1.0"?><JOB><JOBDETAILS/><FILES>
        <FILE><ENABLED>1</ENABLED><FILENAME>a.tif</FILENAME><FILEPATH>plots</FILEPATH><COPIES>3</COPIES><ZOOM>50</ZOOM>
              <ISSHIFTAUTOMATIC>1</ISSHIFTAUTOMATIC><SHIFTING>4</SHIFTING><SHIFTX>1.5</SHIFTX>
              <DRAWINGSIZEX>36</DRAWINGSIZEX><DRAWINGSIZEY>24</DRAWINGSIZEY></FILE>
        <FILE><FILENAME>b.tif</FILENAME><SHIFTING>4</SHIFTING><ISSHIFTAUTOMATIC>0</ISSHIFTAUTOMATIC>
              <ISSHIFTCUSTOM>1</ISSHIFTCUSTOM><SHIFTUPDOWN>1.5</SHIFTUPDOWN></FILE></FILES></JOB>)"));
    XMLUtil document;
    ASSERT_TRUE(document.Load(xml));
    ASSERT_TRUE(document.Parsed());
    CJobTicketArchiveSave writer(ticket);
    const Status done = ImportVersion1Document(document, folder, writer);
    ASSERT_TRUE(done) << done.Failure().text;

    CJobDef job;
    // The writer still exists here, so the ticket has to be complete on disk when the import
    // returns.
    ASSERT_TRUE(CJobTicketArchiveRead(ticket, 0).ReadJob(job));
    ASSERT_EQ(job.files.size(), 2u);
    const _tagJobFileInfo &a = *job.files[0]->record, &b = *job.files[1]->record;
    EXPECT_EQ(ReadField(a.folder), JoinPath({folder, "plots"}));
    EXPECT_EQ(ReadField(a.sourceName), "a.tif");
    EXPECT_EQ(ReadField(a.drawingSize), "36x24");
    EXPECT_EQ(a.copies, 3);
    EXPECT_EQ(a.zoom, 50);
    EXPECT_EQ(a.placement, 4);
    EXPECT_EQ(a.shiftX, 1.5f);
    EXPECT_EQ(a.fileType, 10);
    EXPECT_EQ(ReadField(b.folder), folder);
    EXPECT_EQ(b.enabled, 0);
    EXPECT_EQ(b.zoom, 0);
    EXPECT_EQ(b.placement, -1);
    EXPECT_EQ(b.shiftY, 0);
    DeleteFolder(folder);
}

TEST(Version1Import, DamagedDocumentWritesNothing) {
    const std::string folder = MakeTempFolder(PrivateTempFolder(), "import").Value();
    const std::string xml = JoinPath({folder, "job.xml"}), ticket = JoinPath({folder, "job.pjt"});
    for (const char* text : {"<JOB><FILES><FILE>", "<ORDER/>", ""}) {
        ASSERT_TRUE(SaveWholeFile(xml, text));
        XMLUtil document;
        // Load succeeds even for broken or empty text, so its result says nothing about the
        // markup; the import itself has to refuse.
        EXPECT_TRUE(document.Load(xml));
        CJobTicketArchiveSave writer(ticket);
        EXPECT_FALSE(ImportVersion1Document(document, folder, writer)) << text;
    }
    // One check covers all three texts, as they share the ticket path. Creating a writer must not
    // create the file either.
    EXPECT_FALSE(FileExists(ticket));
    DeleteFolder(folder);
}

TEST(XmlUtil, BuildsMarkup) {
    XMLUtil document;
    const XmlNode root = document.CreateElement("printinfo");
    document.SetAttribute(document.AppendChildElement(root, "job"), "name", "A & \"B\"");
    document.AppendChildElement(root, "job");
    EXPECT_EQ(XMLUtil::Markup(root), R"(<printinfo><job name="A &amp; &quot;B&quot;"/><job/></printinfo>)");
    // An empty start node searches the whole document, which the created root already belongs to.
    EXPECT_EQ(document.SelectNodes({}, "//job").size(), 2u);
    EXPECT_EQ(document.GetNodeText(root, "missing", "none"), "none");
    // A malformed expression has to give an empty node, not an exception.
    EXPECT_FALSE(document.SelectSingleNode({}, "//job["));
}
