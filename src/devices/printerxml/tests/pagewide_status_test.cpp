#include "devices/printerxml/pagewide_status.h"

#include <gtest/gtest.h>

using namespace CHPPageWideXLStatus;

TEST(PageWideStatus, TraysHaveTheirMedia) {
    CMediaStatus status;
    ASSERT_TRUE(status.XMLDeserialize(
        "<?xml version=\"1.0\"?><s:Media xmlns:s=\"urn:x\"><s:InputTray><s:MediaState>Loaded</s:MediaState>"
        "<s:MediaType>HP_Bond &amp; more</s:MediaType><s:Size><s:Width Unit=\"millimeters\"> 914.4 </s:Width></s:Size></s:InputTray>"
        "<s:InputTray><s:MediaKey>k</s:MediaKey><s:Unit>inches</s:Unit></s:InputTray></s:Media>"));
    ASSERT_EQ(status.m_media.Count(), 2);
    const CMediaEntry& first = status.m_media.Get(0);
    EXPECT_EQ(first.MediaState + "|" + first.MediaType + "|" + first.Width + "|" + first.Unit,
              "Loaded|HP_Bond & more|914.4|millimeters");
    EXPECT_EQ(status.m_media.Get(1).MediaKey + status.m_media.Get(1).Unit, "kinches");

    for (const char* broken : {"", " ", "no XML", "<Media><InputTray>"})
        EXPECT_FALSE(status.XMLDeserialize(broken)) << broken;
    EXPECT_EQ(status.m_media.Count(), 2);
    EXPECT_TRUE(status.XMLDeserialize("<Media/>"));
    EXPECT_EQ(status.m_media.Count(), 0);
}

TEST(PageWideStatus, RecordsKeepTheirOrder) {
    CPrinterStatus status;
    ASSERT_TRUE(status.XMLDeserialize("<Status><Overall>OK</Overall><Printer><State>ready</State></Printer></Status>"));
    EXPECT_EQ(status.m_status.Text(1) + status.m_status.Text(2) + status.m_status.Text(3) + status.m_status.Text(0),
              "OKready");

    // One job or more, in the document itself or in a list of it; an empty field holds its place.
    for (const char* xml : {"<Jobs><Job><Name>a</Name><Empty/><Owner><First>b</First></Owner></Job></Jobs>",
                            "<R><Count>1</Count><Jobs><Job><Name>a</Name><Empty/><Last>b</Last></Job></Jobs></R>"}) {
        SCOPED_TRACE(xml);
        CJobsAccountingStatus jobs;
        ASSERT_TRUE(jobs.XMLDeserialize(xml));
        ASSERT_EQ(jobs.m_jobs.Count(), 1);
        EXPECT_EQ(jobs.m_jobs.Get(0).Text(1) + jobs.m_jobs.Get(0).Text(3), "ab");
    }
}

TEST(PageWideStatus, DeepDocumentsAreRead) {
    std::string xml;
    for (int i = 0; i < 200000; ++i) xml += "<a>";
    xml += "x";
    for (int i = 0; i < 200000; ++i) xml += "</a>";
    CPrinterStatus status;
    EXPECT_TRUE(status.XMLDeserialize(xml));
    EXPECT_EQ(status.m_status.Text(1), "x");
}
