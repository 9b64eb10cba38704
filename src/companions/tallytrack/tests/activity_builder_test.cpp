/*
 * Checks what becomes of a job's tracking record: how many activities are built from it, what they
 * contain and how the request for the service reads. The tests vary kRecord through With() and
 * parse it through Build(), which also compares the parser's return value. Neither a service nor
 * an archive takes part.
 */
#include "companions/tallytrack/activity_builder.h"

#include <gmock/gmock.h>

#include "companions/tallytrack/activity_request.h"
#include "platform/log_file.h"

namespace {

// The first file has its own name, size, medium and copies. The second lacks the name and the
// medium, has 0 copies and a size without measures, so it shows what is used instead.
constexpr char kRecord[] =
    R"(<printinfo><app name="Dravik Server" version="2.0" machinename="STATION5"/><job>)"
    R"(<jobinfo type="print" name="Town hall" number="42" projectname="Hall" projectnumber="P-7" phasename="2" )"
    R"(customfield="12~Dept 5~b" billingcode="1" reason="tender" copies="3" units="Inches" outputsize="" )"
    R"(submitdate="03/04/26 02:05 PM" printeddate="" media="Bond" pages="9"/>)"
    R"(<userinfo name="" number="" ntusername="anna"/><printerinfo name="Oak &amp; Elm"/><printfileinfo>)"
    R"(<file name="A-101.plt" path="/jobs" imagesize="" outputsize="36.00x48.00" media="Film" copies="2"/>)"
    R"(<file name="" path="/jobs" imagesize="" outputsize="A0" media="" copies="0"/></printfileinfo></job></printinfo>)";

// Changes the first occurrence only. The text must be there: if not, the failure is noted and
// replace() throws, which ends the test.
std::string With(std::string record, const std::string& from, const std::string& to) {
    const size_t at = record.find(from);
    EXPECT_NE(at, std::string::npos) << from;
    return record.replace(at, from.size(), to);
}

// The expected value is the parser's result, not the number of activities: a readable record gives
// 1 even when the options leave the list empty.
_tagActivityList Build(const std::string& record, const TelloxSettings& settings = {}, int expected = 1) {
    CLogFile log;
    _tagActivityList list;
    EXPECT_EQ(ParseAndBuildActivity(record, settings, log, list), expected);
    return list;
}

TEST(ActivityBuilder, OneForTheJobIsSentWhole) {
    _tagActivityList list = Build(kRecord);
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(list[0].id.size(), 36u);
    // The id is new with every build, so a fixed one is put in to make the XML comparable.
    list[0].id = "1";
    CLogFile log;
    // Port 0 turns into 80 in the URL.
    _tagActivityRequest request{.server = "billing", .port = 0, .statuses = {}};
    const CAddActivityClientReqHandler handler(request, list, log);
    EXPECT_EQ(handler.BuildURL(), "http://billing:80/TelloxWebServices/TelloxWebServicesExt.dll?AddTelloxActivity");
    // The job has no output size, so that of the first file counts: 36 x 48 inches become 9144 x
    // 12192 tenths of a millimetre. The empty user name gives way to "anna". The custom field is
    // split at its first "~" only, which leaves "Dept 5~b" as the value.
    EXPECT_EQ(
        handler.BuildRequestXML(),
        R"(<activities><activity id="1" type="print" status="accepted" source="dravik" jobid="">)"
        R"(<document name="Town hall" username="anna" datetime="2026-03-04 14:05:00" width="9144.000000" )"
        R"(length="12192.000000" copies="3" pages="9" color="0" device="Oak &amp; Elm" machinename="STATION5" )"
        R"(pagesizeref="36.00x48.00" colorsheets="0" clr_c="0.000000" clr_m="0.000000" clr_y="0.000000" )"
        R"(clr_k="0.000000" duplex_count="0"/><billing projectnumber="P-7" phasenumber="2" billcodename="1" )"
        R"(notes="tender" medianame="Bond"><customfields><field id="12" name="" value="Dept 5~b" key=""/></customfields>)"
        "</billing></activity></activities>");
}

// The first file's pages are its 2 copies; the second has 0 and gets the job's 9. "A0" can't be
// turned into measures, so the width stays 0 while the text itself is kept.
TEST(ActivityBuilder, EachFileHasItsOwnNameSizeAndPages) {
    const _tagActivityList list = Build(kRecord, {.grain = "2"});
    ASSERT_EQ(list.size(), 2u);
    EXPECT_NE(list[0].id, list[1].id);
    EXPECT_EQ(list[0].document.name, "A-101.plt");
    EXPECT_EQ(list[0].document.pages, 2);
    EXPECT_EQ(list[0].billing.mediaName, "Film");
    EXPECT_EQ(list[1].document.name, "dravikjob");
    EXPECT_EQ(list[1].document.pages, 9);
    EXPECT_EQ(list[1].document.width, 0);
    EXPECT_EQ(list[1].document.pageSizeRef, "A0");
    EXPECT_EQ(list[1].billing.mediaName, "Bond");
}

// The order of day and month comes from the application's log, not from the one that Build()
// passes: 03/04/26 is now the 3rd of April. A text that isn't a date is passed on as it is, and an
// empty one yields a full time of 19 characters.
TEST(ActivityBuilder, DatesFollowTheSystemsOrder) {
    CLogFile log;
    log.SetDateFormat("%d/%m/%y");
    SetApplicationLog(&log);
    EXPECT_EQ(Build(kRecord)[0].document.dateTime, "2026-04-03 14:05:00");
    EXPECT_EQ(Build(With(kRecord, "03/04/26 02:05 PM", "yesterday"))[0].document.dateTime, "yesterday");
    EXPECT_EQ(Build(With(kRecord, "03/04/26 02:05 PM", ""))[0].document.dateTime.size(), 19u);
    // The log is a local of this test, so the global pointer to it must be cleared before it goes.
    SetApplicationLog(nullptr);
}

TEST(ActivityBuilder, OptionsDecideWhatIsTracked) {
    struct Case {
        const char* type;
        TelloxSettings settings;
        size_t built;
    };
    // Letter case in the type doesn't matter, and a switch affects its own type only. Just "0"
    // turns tracking off, so "no" still tracks. An unknown type builds nothing, but an empty one
    // is tracked under the default settings.
    for (const Case& c : {Case{"PRINT", {}, 1},
                          {"print", {.trackPrints = "0"}, 0},
                          {"rip", {.trackPrints = "0"}, 1},
                          {"scan", {.trackScans = "no"}, 1},
                          {"scan", {.trackScans = "0"}, 0},
                          {"fax", {}, 0},
                          {"", {}, 1}}) {
        SCOPED_TRACE(c.type);
        EXPECT_EQ(Build(With(kRecord, "type=\"print\"", std::string("type=\"") + c.type + '"'), c.settings).size(),
                  c.built);
    }
    // Without its number the project still has a name, which is enough for "accepted"; only when
    // both are missing is the activity "pending".
    const std::string noNumber = With(kRecord, "P-7", "");
    EXPECT_EQ(Build(noNumber, {.popup = "1"})[0].status, "accepted");
    EXPECT_EQ(Build(With(noNumber, "projectname=\"Hall\"", ""), {.popup = "1"})[0].status, "pending");
}

TEST(ActivityBuilder, OddRecordsEndInAnAnswer) {
    const std::string record = kRecord;
    // Every beginning of the record, from the empty text to all but its last character, must be
    // turned down with 0.
    for (size_t i = 0; i < record.size(); ++i) Build(record.substr(0, i), {}, 0);
    constexpr char kNoFile[] = "<a><job><jobinfo/><userinfo/><printerinfo/><printfileinfo/></job></a>";
    for (const char* incomplete : {"a job", "<a/>", "<a><job><jobinfo/></job></a>", kNoFile}) Build(incomplete, {}, 0);
    EXPECT_EQ(Build(With(kNoFile, "<printfileinfo/>", "<printfileinfo><file/></printfileinfo>"))[0].document.name,
              "Dravik Job");
    // Neither bytes of a code page nor control characters may make the request unreadable.
    EXPECT_EQ(Build(With(record, "Town hall", "Caf\xE9&#1;"))[0].document.name, "Caf\xC3\xA9");
}

}  // namespace
