#include <gmock/gmock.h>

#include <QLineEdit>
#include <QPushButton>
#include <chrono>
#include <filesystem>

#include "companions/orderfetch/start_sheet.h"
#include "jobs/tests/temp_folder.h"
#include "orderfetch/destination.h"
#include "orderfetch/preferences.h"
#include "orderfetch/tests/order_files.h"
#include "platform/process.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

class Program : public testing::Test {
protected:
    /// Its exit code; it has to end by itself.
    int Run(std::vector<std::string> options) {
        options.insert(options.begin(), PROGRAM);
        // Checks on the output are to see the last run alone.
        output.clear();
        ProcessRequest request;
        request.arguments = options;
        request.onOutput = [this](std::string_view text) { output += text; };
        // A run that outlasts this yields no exit code: the expectation below fails and -1 is
        // returned, which no test expects.
        request.timeLimit = 60s;
        const auto code = RunToEnd(request);
        EXPECT_TRUE(code) << code.Failure().text;
        return code ? code.Value() : -1;
    }
    // The folders come before the server, which is constructed with the path of the first; members
    // are initialised in the order of declaration.
    const TempFolder served, destination;
    TestServer server{"orders", served.path};
    std::string output;
};

TEST_F(Program, AutomaticRunsAlwaysEnd) {
    served.Put("sheet 1", "drawing");
    const std::string order =
        served.Put("order.vjt", OrderText(server, {{"sheet 1", "a.plt"}, {"sheet 1", "../../b.plt"}}));
    // The runs differ in their options: with -c the sheets go to A/Plans, without it straight into
    // the destination; with -s the order file stays, without it a completed order is deleted. The
    // name "../../b.plt" must not lead out of the folder, so its slashes become underscores.
    EXPECT_EQ(Run({"-s", "-a", "-c", "-f", destination.path, order}), 0) << output;
    EXPECT_TRUE(FileExists(destination.In("A/Plans/a.plt")));
    EXPECT_TRUE(FileExists(destination.In("A/Plans/_._.._b.plt")));
    EXPECT_THAT(output, HasSubstr(destination.In("A/Plans/a.plt") + "\tDownload Complete\n"));
    EXPECT_TRUE(FileExists(order));

    EXPECT_EQ(Run({"-a", "-f", destination.path, order}), 0);
    EXPECT_TRUE(FileExists(destination.In("a.plt")));
    EXPECT_FALSE(FileExists(order));

    // Nobody can be asked about another order's sheet: it stays, unless whoever started the run has agreed.
    const std::string again = served.Put("again.vjt", OrderText(server, {{"sheet 1", "a.plt"}}));
    destination.Put("a.plt", "of another project");
    // The first pass finds a foreign a.plt and saves its sheet as a_1.plt. The second repeats it
    // with the same options and must settle on a_1.plt again, not go on to a_2.plt. The third adds
    // -r, which replaces a.plt itself. All three use the same order file, which -s keeps.
    for (const char* const options : {"-a", "-a", "-r"}) {
        SCOPED_TRACE(options);
        EXPECT_EQ(Run({"-s", "-a", options, "-f", destination.path, again}), 0);
        const bool replaces = options == std::string("-r");
        EXPECT_EQ(ReadWholeFile(destination.In("a.plt")).Value(), replaces ? "drawing" : "of another project");
        EXPECT_EQ(ReadWholeFile(destination.In("a_1.plt")).Value(), "drawing");
        EXPECT_FALSE(FileExists(destination.In("a_2.plt")));
        EXPECT_THAT(output, HasSubstr(destination.In("a.plt") +
                                      (replaces ? "\tDownload Complete\n" : "\tThere is another file of this name. ")));
    }

    // None of these runs can deliver its documents, and each has to end with 1 instead of waiting
    // for somebody. A package that cannot be read and an order with a failed document both keep
    // their files.
    EXPECT_EQ(Run({"-a", order}), 1);
    EXPECT_EQ(Run({"-a"}), 1);
    EXPECT_EQ(Run({"-a", served.Put("bad.vjt", "no package")}), 1);
    EXPECT_TRUE(FileExists(served.In("bad.vjt")));
    EXPECT_EQ(Run({"-a", "-f", destination.path, served.Put("lost.vjt", OrderText(server, {{"404 1", "c.plt"}}))}), 1);
    EXPECT_THAT(output, HasSubstr("c.plt\tObject Not Found"));
    EXPECT_TRUE(FileExists(served.In("lost.vjt"))) << "to be opened again";
}

TEST_F(Program, AKilledRunLosesNoOrder) {
    // 2 << 20 is 2,097,152 bytes, which the server is to send too slowly for the limit of 1.5
    // seconds below.
    served.Put("slow 1", std::string(2 << 20, 'x'));
    const std::string order = served.Put("order.vjt", OrderText(server, {{"slow 1", "a.plt"}}));
    ProcessRequest request;
    request.arguments = {PROGRAM, "-a", "-f", destination.path, order};
    request.timeLimit = 1500ms;
    EXPECT_FALSE(RunToEnd(request)) << "it was still downloading";
    EXPECT_TRUE(FileExists(order));
    std::vector<std::string> left;
    FindFiles(destination.path, "*.*", ~0u, left);
    // Nothing half downloaded may stay behind under any name found here, or it could pass for a
    // finished sheet.
    EXPECT_THAT(left, testing::ElementsAre());
}

TEST(StartSheet, NothingIsProposedAmongTheOwnFiles) {
    const QByteArray home = qgetenv("HOME");
    const TempFolder folder;
    const std::filesystem::path before = std::filesystem::current_path();
    // Home and current folder both become the temporary one, and the proposal must then be a
    // folder beneath it. Both are put back at the end, before the temporary folder goes; the
    // checks between do not abort the test, so that is reached.
    qputenv("HOME", folder.path.c_str());
    std::filesystem::current_path(folder.path);
    CDnldDoc sheet;
    EXPECT_EQ(ProposeDestination(&sheet), folder.In("Orders"));
    // The backslash separates folders too, so the last part is ".config"; its leading dot becomes
    // an underscore, giving "Orders/_config".
    sheet.projectFolder = "Jobs\\.config";
    EXPECT_EQ(ProposeDestination(&sheet), folder.In("Orders/_config"));
    std::filesystem::current_path(before);
    qputenv("HOME", home);
}

TEST(StartSheet, DefaultsLeadToTheDestination) {
    const AnsweringOperator answers;
    CFolderPackage package;
    DocumentList documents;
    documents.push_back(std::make_unique<CDnldDoc>());
    documents[0]->projectFolder = "Plans/Tower";
    const auto folder = [](CPropShtStart& sheet, int page) { return sheet.Page(page)->findChild<QLineEdit*>(); };
    const auto press = [](CPropShtStart& sheet, const QString& text) {
        for (QPushButton* button : sheet.findChildren<QPushButton*>())
            if (button->text().remove('&') == text) return button->click();
        ADD_FAILURE() << text.toStdString();
    };
    // Goes the whole way through a new sheet and ends it with the given button. The package is
    // shared by both calls, so the cancelled one has to come first to show that it leaves no
    // destination.
    const auto choose = [&](const QString& last) {
        CPropShtStart sheet(package, documents);
        BringUp(sheet);
        press(sheet, "< Defaults");
        folder(sheet, 0)->setText("/orders/");
        press(sheet, "Next >");
        EXPECT_EQ(folder(sheet, 1)->text(), "/orders/Tower");
        press(sheet, last);
        return sheet.result() == QDialog::Accepted;
    };
    EXPECT_FALSE(choose("Cancel"));
    EXPECT_EQ(package.destination, "");
    EXPECT_FALSE(CRegPrefs::Read("RootLast"));
    EXPECT_TRUE(choose("Finish"));
    EXPECT_EQ(package.destination, "/orders/Tower");
    EXPECT_EQ(CRegPrefs::Read("RootLast"), "/orders/Tower");
}

TEST(StartSheet, AsksAboutSheetsThatAreThere) {
    AnsweringOperator answers;
    const TempFolder folder;
    folder.Put("A101.plt", "of another project");
    CFolderPackage package;
    DocumentList documents;
    documents.push_back(std::make_unique<CDnldDoc>());
    documents[0]->include = true;
    documents[0]->name = "A101.plt";
    CPropShtStart sheet(package, documents);
    BringUp(sheet);
    // Set after the sheet is up, because the page fills in its own proposal when it becomes
    // active.
    sheet.Page(1)->findChild<QLineEdit*>()->setText(QString::fromStdString(folder.path));
    const auto finish = [&sheet] {
        for (QPushButton* button : sheet.findChildren<QPushButton*>())
            if (button->text().remove('&') == "Finish") button->click();
    };
    // No keeps the sheet open and Yes accepts it. The count of two shows that the first answer is
    // not remembered.
    answers.answer = kAnswerNo;
    finish();
    EXPECT_TRUE(sheet.isVisible()) << "for another folder";
    answers.answer = kAnswerYes;
    finish();
    EXPECT_EQ(sheet.result(), QDialog::Accepted);
    EXPECT_EQ(answers.asked.size(), 2u);
}

}  // namespace
