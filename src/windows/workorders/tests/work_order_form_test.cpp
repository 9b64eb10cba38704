/*
 * Drives the work order form as an operator would: CWorkOrderDlg gets its order or job through a
 * set of options, Show runs a callback against the loaded page, and the callback clicks, types and
 * reads fields by their ids. Questions put to the operator land in person.asked and are answered
 * from person.answer, so the tests can count and compare them. What the form decided is then read
 * from the dialog's result, its Result() and the order or job that was handed in. Settings, last
 * used values and the translation outlive a dialog, which is why several tests prepare them before
 * opening one and put some back afterwards.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "core/settings.h"
#include "platform/translation.h"
#include "windows/controls/property_sheet.h"
#include "windows/workorders/people_list.h"
#include "windows/workorders/tests/form_driver.h"
#include "workorders/client_destinations.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

class WorkOrderForm : public FormTest {
protected:
    // The first set has the recipients 1, 2 and 3, the second none. A fresh form therefore has
    // three rows, all for kSet, and "Details" is a set that nobody gets until a row is switched to
    // it.
    void AddTwoSets(_tagWorkOrderData& order) {
        AddSet(order, kSet, SaveJob("plans", List(File("a.plt"))), {1, 2, 3});
        AddSet(order, "Details", SaveJob("details", List(File("b.plt"))), {});
    }
    // The name mixes Chinese letters, both kinds of quotes and an image tag. Put into the page as
    // markup it would vanish from the option's text, so comparing that text with kSet shows that
    // it went in as plain text.
    static constexpr char kSet[] = "图纸 \"A\": <img src=x onerror=document.title='ran'>";
};

TEST_F(WorkOrderForm, EventsAreTakenApart) {
    // The scheme is matched in either case and the rest is split at the colons before the percent
    // codes are decoded: "a%3Ab" stays one piece and becomes "a:b". Empty parts at the end are
    // dropped, so "ONCHANGESET:0:0::" gives three pieces. An address that merely contains "event:"
    // further on gives none.
    const struct {
        const char* address;
        std::vector<std::string> pieces;
    } cases[] = {{"event:ONCLOSE", {"ONCLOSE"}},
                 {"EVENT:ONSELCHANGEDESTINATION:3:-1:7:Plotter%20%5B%201%20%5D",
                  {"ONSELCHANGEDESTINATION", "3", "-1", "7", "Plotter [ 1 ]"}},
                 {"event:ONCHANGEBIND:0:1:a%3Ab:%E5%9B%BE", {"ONCHANGEBIND", "0", "1", "a:b", "图"}},
                 {"event:ONCHANGESET:0:0::", {"ONCHANGESET", "0", "0"}},
                 {"https://shop.example/event:SUBMIT", {}},
                 {"", {}}};
    for (const auto& c : cases) EXPECT_EQ(ParseFormEvent(c.address), c.pieces) << c.address;
}

// One order goes through two refusals, is sent, and then serves as the past of a second form. The
// refusals must leave the order as it was, because the form writes into the caller's object only
// once everything is accepted.
TEST_F(WorkOrderForm, AnOrderIsFilledInAndSubmitted) {
    const std::string queue = own.Put("plots.dvq", "");
    // The paths are separated by "|". The queue that exists comes last, so the last entry of the
    // destination list is the one that can take the order.
    CSettingsManager().SetDefaultQueueList("/elsewhere/old.dvq|" + queue);
    _tagWorkOrderData order;
    AddTwoSets(order);
    // A name from an earlier submission must stay through both refusals and give way to a new
    // number only when the order is accepted.
    order.FormName = "Sent before";
    CWorkOrderDlg dialog(services, {.order = &order}, nullptr);
    EXPECT_EQ(Show(dialog, [&] {
        EXPECT_EQ(Text("fldUserList.options[fldUserList.selectedIndex].text"), "Anna O'Brien");
        EXPECT_THAT(Text("fldUserDetails.innerText"), HasSubstr("Bau <b>& Co"));
        EXPECT_EQ(Text("fldSetList0.options[1].text"), kSet);
        EXPECT_THAT(Text("fldFileListing.innerText"), HasSubstr("b.plt"));

        Click("btnSubmit");
        ASSERT_TRUE(UntilAsked(1));
        EXPECT_EQ(person.asked.back(), "Please select destination");
        // Setting selectedIndex from a script fires no change event in the page. The form must
        // therefore read the list when it submits and can't rely on having been told.
        Script("fldLargePrinterList.selectedIndex = fldLargePrinterList.length - 1");

        // The second recipient gets the other package; from there on all are bound in the same way.
        Click("fldSetList1");
        // Real keys are used here: "D" finds the entry by its first letter and Return closes the
        // list. Entry 0 is no set, kSet is 1 and "Details" is 2.
        QTest::keyClicks(View(), "D");
        QTest::keyClick(View(), Qt::Key_Return);
        ASSERT_TRUE(Until("fldSetList1.selectedIndex == 2"));
        // With Ctrl held, a change in one row is passed on to the rows below it. Key press and
        // change are repeated in every poll until row 2 has followed.
        ASSERT_TRUE(QTest::qWaitFor([&] {  // a window that closes takes the key away
            QTest::keyPress(form->window()->windowHandle(), Qt::Key_Control);
            Script("fldBindList1.selectedIndex = 4; fldBindList1.onchange()");
            return Script("fldBindList2.selectedIndex == 4").toBool();
        }, 20000));
        // Without the release, Ctrl would still count as held for the clicks and keys that follow.
        QTest::keyRelease(form->window()->windowHandle(), Qt::Key_Control);
        // Row 0 lies above the row that was changed, so it keeps its binding.
        EXPECT_EQ(Text("fldBindList0.value"), "Staple");

        Click("document.querySelector('.delete')");  // the first recipient
        // The rows are numbered anew after a deletion. Former row 1 (Details) is now row 0 and
        // former row 2 (kSet) is row 1, so the fields ending in 1 below belong to the third
        // recipient. Waiting for row 2 to vanish keeps the next entry from landing in the old
        // numbering.
        ASSERT_TRUE(Until("!document.getElementById('fldSetList2')"));
        Enter("fldSets1", "0");
        Click("btnSubmit");
        ASSERT_TRUE(UntilAsked(2));
        EXPECT_EQ(person.asked.back(), "Please enter a valid number of sets");
        EXPECT_EQ(order.FormName, "Sent before");
        EXPECT_EQ(order.SectionExtInfo[kSet]->Distributions.size(), 3u);  // a refusal takes nothing away

        Enter("fldSets1", "12");
        // Quotes, a colon, a percent sign and a closing script tag each mean something on the way
        // between page and program. The text must come back letter for letter.
        Enter("fldProject", "Haus: \"Süd\" </script> 100%");
        Enter("fldAddlInstructions", "50% : kürzen");
        Click("btnSubmit");
        (void)QTest::qWaitFor([&] { return !dialog.isVisible(); }, 10000);
    }), QDialog::Accepted);
    const WorkOrderChoice& target = dialog.Result().destination;
    EXPECT_EQ(target.kind, kWorkOrderToQueue);
    EXPECT_EQ(target.path, queue);
    EXPECT_EQ(order.FormName, "00000001");
    // The counter lies beside the queue file and has its name with another extension. Its first
    // eight characters are the number given last, the same one that the order now has as its name.
    EXPECT_EQ(
        own.In("plots.counter").size() && ReadWholeFile(own.In("plots.counter")).Value().substr(0, 8) == "00000001",
        true);
    EXPECT_EQ(order.FormProject, "Haus: \"Süd\" </script> 100%");
    EXPECT_EQ(order.FormInstructions, "50% : kürzen");
    // The address is that of the person selected in the form, with the markup characters of the
    // company name still in place.
    EXPECT_EQ(ReadField(order.Address.company), "Bau <b>& Co");
    const auto& plans = order.SectionExtInfo[kSet]->Distributions;
    const auto& details = order.SectionExtInfo["Details"]->Distributions;
    // Three rows for kSet became one each: the first recipient was deleted, the second moved to
    // "Details" and the third stayed. The 12 sets typed into row 1 after the renumbering are
    // therefore those of the plans.
    ASSERT_EQ(plans.size(), 1u);
    ASSERT_EQ(details.size(), 1u);
    EXPECT_EQ(ReadField(details[0]->binding), "Screw Post");
    EXPECT_EQ(plans[0]->sets, 12);
    // Just the two refusals were asked about; the submission that went through put no further
    // question.
    EXPECT_EQ(person.asked.size(), 2u);

    _tagWorkOrderData next;
    AddTwoSets(next);
    CWorkOrderDlg again(services, {.order = &next, .returnDestination = true}, nullptr);
    // A new order starts with the project and the destination of the one just sent. With
    // returnDestination the form serves to pick a destination: the sets can't be changed and the
    // save button takes up no room.
    EXPECT_EQ(Show(again, [&] {
        EXPECT_EQ(Text("fldProject.value"), order.FormProject);
        EXPECT_EQ(Text("fldLargePrinterList.options[fldLargePrinterList.selectedIndex].text"), queue);
        EXPECT_TRUE(Script("fldSetList0.disabled && btnSaveWO.offsetWidth == 0").toBool());
        Click("btnCancel");
        (void)QTest::qWaitFor([&] { return !again.isVisible(); }, 10000);
    }), QDialog::Rejected);
    // The remembered project was shown in the form, but Cancel must not carry it into the order.
    EXPECT_TRUE(next.FormProject.empty());
}

// Project and reason are remembered together with the user they were entered for, and may be
// filled in only when that user orders. The destination is remembered for whoever comes next.
TEST_F(WorkOrderForm, NothingOfTheLastOrderJoinsThatOfAnotherCustomer) {
    _tagUserInfo bob;
    bob.UserName = "Bob";
    ASSERT_TRUE(users.AddUser(bob));
    CSettingsManager().SetDestinationsPath(out.path);
    // The destinations go through files: they are saved to the folder named in the settings and
    // loaded from there. The services must have the loaded list before a dialog is built.
    for (const char* shop : {"East", "West"}) {
        _tagClientDestInfo destination;
        destination.ConfigName = shop;
        ASSERT_TRUE(CClientDestManager::SaveDestination(out.In(std::string(shop) + ".ini"), destination));
    }
    const auto shops = std::make_shared<CClientDestManager>();
    ASSERT_TRUE(shops->LoadClientDestinations());
    services.clientDestinations = shops;
    LastUsedValues last;
    last.User = bob.UserId;
    last.Project = "Tower";
    last.Reason = "Review";

    // textContent is used because the text property of an option folds runs of blanks into one,
    // and "East  - [ Reprographer ]" has two in a row.
    const auto chosen = [this](const std::string& list) {
        return Text(list + ".options[" + list + ".selectedIndex].textContent");
    };
    // Anna is named by the order, so she gets the destination but not Bob's project. Carl is no
    // known user, so nobody is selected. An order without a contact falls back to Bob and gets his
    // "Tower", while the destination "Closed" no longer exists and leaves the list at "-Select-".
    const struct {
        const char *orderer, *destination;  // the latter of the order before
        std::string shown, project, shop;
    } cases[] = {{"Anna O'Brien", "East  - [ Reprographer ]", "Anna O'Brien", "", "East  - [ Reprographer ]"},
                 {"Carl", "", "-Select-", "", "-Select-"},
                 {"", "Closed  - [ Reprographer ]", "Bob", "Tower", "-Select-"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.orderer);
        last.Destination = c.destination;
        last.SelType = kWorkOrderToClientDestination;
        // Must come before the dialog is built, which takes its first values from what is stored.
        last.Save();
        _tagWorkOrderData order;
        AddSet(order, "Plans", SaveJob("plans", List(File("a.plt"))), {});
        WriteField(order.Address.contactName, c.orderer);
        CWorkOrderDlg dialog(services, {.order = &order}, nullptr);
        Show(dialog, [&] {
            EXPECT_EQ(chosen("fldUserList"), c.shown);
            EXPECT_EQ(chosen("fldLargePrinterList"), c.shop);
            EXPECT_EQ(Text("fldProject.value"), c.project);
            EXPECT_EQ(Text("fldBillingReason.value"), c.project.empty() ? "" : "Review");
            // Leaves the callback for the first two cases; the steps below start from Bob as the
            // orderer with his project filled in.
            if (c.shown != "Bob") return;

            // Whoever orders gets it, until somebody says something else.
            const auto order = [&](int user, const std::string& recipient) {
                // The change handler is called by hand, since a script that sets selectedIndex
                // doesn't trigger it. Entry 0 is "-Select-", 1 is Anna and 2 is Bob. The lambda
                // then waits until the first row names the expected recipient.
                Script("fldUserList.selectedIndex = " + std::to_string(user) + "; fldUserList.onchange()");
                EXPECT_TRUE(Until("document.querySelector('#fldSetRows span').title.startsWith('" + recipient + "')"));
            };
            order(1, "Anna");
            // Tower belongs to Bob, so it goes when Anna is chosen and returns with him, as long
            // as nobody has typed anything.
            EXPECT_EQ(Text("fldProject.value"), "");
            order(2, "Bob");
            EXPECT_EQ(Text("fldProject.value"), "Tower");
            Enter("fldSets0", "3");
            Enter("fldProject", "Bridge");
            // Three sets and a project were typed, so the row stays Bob's even though Anna now
            // orders. That recipient was there before the change, so the wait inside the lambda
            // ends at once.
            order(1, "Bob");
            // Anna's company in the details is the proof that the change has been carried out.
            // Only then does it mean something that "3" and "Bridge" are still there.
            ASSERT_TRUE(Until("fldUserDetails.innerText.includes('Bau')"));
            EXPECT_EQ(Text("fldSets0.value + fldProject.value"), "3Bridge");

            // Also when the order was saved meanwhile.
            Script("fldUserList.selectedIndex = 2; fldUserList.onchange()");
            ASSERT_TRUE(Until("!fldUserDetails.innerText.includes('Bau')"));
            // Puts the remembered project back in place of "Bridge" before the save. Choosing Anna
            // afterwards must empty it, just as it did before the order was saved.
            Script("fldProject.value = 'Tower'; fldBindList0.selectedIndex = fldShipList0.selectedIndex = 1");
            Click("btnSaveWO");
            ASSERT_TRUE(Until("fldSaved.innerText != ''"));
            Script("fldUserList.selectedIndex = 1; fldUserList.onchange()");
            ASSERT_TRUE(Until("fldUserDetails.innerText.includes('Bau')"));
            EXPECT_EQ(Text("fldProject.value"), "");
        });
    }
}

// A row that the form made for the orderer follows the orderer; a row added by hand belongs to its
// recipient. This has to hold while the orderer changes, after a save and in a form opened later.
TEST_F(WorkOrderForm, WhoOrdersGetsItAndSoDoesWhoWasAdded) {
    CSettingsManager().SetDefaultQueueList(own.Put("plots.dvq", ""));
    for (const char* name : {"Bob", "Carl", "Dora"}) {
        _tagUserInfo user;
        user.UserName = name;
        ASSERT_TRUE(users.AddUser(user));
    }
    _tagWorkOrderData order;
    for (const char* set : {"Plans", "Details"}) AddSet(order, set, SaveJob(set, List(File("a.plt"))), {});
    WriteField(order.Address.contactName, "Bob");
    // Looks the orderer up by the start of the option's text and not by a number, so the order of
    // the users doesn't matter. An unknown name gives -1, which selects nothing.
    const auto choose = [this](const std::string& orderer) {
        Script("fldUserList.selectedIndex = [...fldUserList.options].findIndex(o => o.text.startsWith('" + orderer +
               "')); fldUserList.onchange()");
    };
    // Writes the rows as one string: the first word of the recipient's title followed by the
    // number of the chosen set, with the heading row cut off. "Bob1 Carl2" means that Bob gets the
    // first set and Carl the second.
    const auto expect = [this](const std::string& recipients) {
        const std::string shown =
            "[...document.querySelectorAll('#fldSetRows tr')].slice(1).map(row => row.querySelector('span')"
            ".title.split(/[ ,]/)[0] + row.querySelector('select').selectedIndex).join(' ')";
        EXPECT_TRUE(Until(shown + " == '" + recipients + "'")) << Text(shown) << ", not " << recipients;
    };
    // The handler has to be in place before the click that brings up the sheet. Of the lists in
    // the sheet only the visible one is used, and its third row, counted from 0 as 2, is Carl.
    const auto addCarl = [this] {
        WhenShown<CDVTPropertySheet>([](CDVTPropertySheet& sheet) {
            for (auto* list : sheet.findChildren<PeopleList*>())
                if (list->isVisible()) list->SetItemStates(2, kRowChecked);
            Press(Qt::Key_Return);
        });
        Click("lnkAddRecipient");
    };
    CWorkOrderDlg dialog(services, {.order = &order}, nullptr);
    Show(dialog, [&] {
        expect("Bob1");
        addCarl();
        expect("Bob1 Carl1");
        // The steps build on each other. When Carl orders, his own row and the orderer's would be
        // the same, so one is shown; when Anna takes over, the added row is back. Once the added
        // row has the second set, Carl ordering leaves two rows, since they are for different
        // sets. The script in the fourth step needs the second row that the third one brought
        // back.
        const struct {
            const char *change, *orderer, *recipients;
        } steps[] = {{"", "Dora", "Dora1 Carl1"},
                     {"", "Carl", "Carl1"},  // one set, not two
                     {"", "Anna", "Anna1 Carl1"},
                     {"fldSetList1.selectedIndex = 2", "Carl", "Carl1 Carl2"},
                     {"", "Bob", "Bob1 Carl2"}};
        for (const auto& [change, orderer, recipients] : steps) {
            SCOPED_TRACE(recipients);
            Script(change);
            choose(orderer);
            expect(recipients);
        }
        Script("fldLargePrinterList.selectedIndex = fldLargePrinterList.length - 1");
        Click("btnSaveWO");
        ASSERT_TRUE(Until("fldSaved.innerText != ''"));
    });
    CWorkOrderDlg again(services, {.order = &order}, nullptr);
    Show(again, [&] {
        // The order now brings its recipients along. The first row must still be known as the
        // orderer's, or choosing Dora would leave Bob in it.
        expect("Bob1 Carl2");
        choose("Dora");
        expect("Dora1 Carl2");
        // A number of sets entered by hand ties the row to its recipient, so Anna doesn't replace
        // Dora.
        Script("fldSets0.value = 3");
        choose("Anna");
        // The expected rows are the ones already shown, so the test must first see Anna's details
        // arrive. Without this wait it would pass before the change had any effect.
        ASSERT_TRUE(Until("fldUserDetails.innerText.includes('Bau')"));
        expect("Dora1 Carl2");
    });
    _tagWorkOrderData next;
    AddSet(next, "Plans", SaveJob("next", List(File("a.plt"))), {});
    // The contact is unknown, so there is no row for an orderer. Carl, who is added by hand, must
    // neither be replaced nor joined by another row when Anna is chosen later.
    WriteField(next.Address.contactName, "Emil");  // no customer
    CWorkOrderDlg third(services, {.order = &next}, nullptr);
    Show(third, [&] {
        addCarl();
        expect("Carl1");
        choose("Anna");
        ASSERT_TRUE(Until("fldUserDetails.innerText.includes('Bau')"));
        expect("Carl1");
    });
}

// Walks through what can hold up a submission: no destination, a set without recipients and an
// attachment that is gone. The first stops it, the second lets the operator decide, and the third
// is told while the order goes on.
TEST_F(WorkOrderForm, SetsThatNobodyGetsAreToldBeforeTheOrderGoes) {
    // Two blanks in a row would become one if the path were taken from the text the page displays.
    // The result has to name this very file.
    const std::string queue = own.Put("Two  blanks.dvq", "");
    CSettingsManager().SetDefaultQueueList(queue);
    _tagWorkOrderData order;
    AddTwoSets(order);
    // One attachment is missing and the other exists, so the end of the test can tell which of the
    // two was dropped.
    order.FormTransmittalFile = "/gone/letter.pdf";
    order.FormDistributionFile = own.Put("list.pdf", "");
    CWorkOrderDlg dialog(services, {.order = &order}, nullptr);
    EXPECT_EQ(Show(dialog,
                   [&] {
                       Click("btnSubmit");
                       ASSERT_TRUE(UntilAsked(1));
                       ASSERT_TRUE(Until("document.activeElement == fldLargePrinterList")) << "to be filled in";
                       Script("fldLargePrinterList.selectedIndex = fldLargePrinterList.length - 1");
                       // No to the question about the sets keeps the form open, so the same form
                       // can be submitted again with Yes further down.
                       person.answer = kAnswerNo;
                       Click("btnSubmit");
                       ASSERT_TRUE(UntilAsked(2));
                       EXPECT_THAT(person.asked[1],
                                   HasSubstr("No recipient gets these sets. They will not be printed:\nDetails\n"));

                       // Marks the form as changed, so that closing it has to be confirmed.
                       Script("Dirty()");
                       QKeyEvent unused(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
                       // An Escape that reaches the dialog itself must not close or ask anything;
                       // the one sent to the page below does ask. The cast is needed because event
                       // is public in QObject but protected in the widget classes.
                       static_cast<QObject&>(dialog).event(&unused);  // that of a list in the page
                       EXPECT_EQ(person.asked.size(), 2u);
                       QTest::keyClick(View(), Qt::Key_Escape);
                       ASSERT_TRUE(UntilAsked(3));
                       EXPECT_THAT(person.asked[2], StartsWith("Close the work order"));
                       // person.answer is still No, so the question about closing leaves the form
                       // where it is.
                       EXPECT_TRUE(dialog.isVisible());
                       person.answer = kAnswerYes;
                       Click("btnSubmit");
                       (void)QTest::qWaitFor([&] { return !dialog.isVisible(); }, 10000);
                   }),
              QDialog::Accepted);
    EXPECT_EQ(dialog.Result().destination.path, queue);
    EXPECT_THAT(person.asked.back(), StartsWith("/gone/letter.pdf is not accessible"));
    // The missing file is taken out of the order and the other keeps its full path, which gives
    // "list.pdf" with its folder, the separator and nothing after it.
    EXPECT_EQ(order.FormDistributionFile + "|" + order.FormTransmittalFile, own.In("list.pdf") + "|");
}

// Labels and buttons are translated, what was typed is not, even where it equals a phrase in the
// table.
TEST_F(WorkOrderForm, SpeaksTheSecondLanguage) {
    // One phrase begins with another. The label must be looked up as a whole, or "Submit
    // Destination" would come out half translated.
    InstallTranslation({{}, {{"Submit Destination", "目的地"}, {"Submit", "提交"}, {"Special instructions", "说明"}}});
    _tagWorkOrderData order;
    AddTwoSets(order);
    order.FormInstructions = "Submit";
    CWorkOrderDlg dialog(services, {.order = &order}, nullptr);
    Show(dialog, [&] {
        EXPECT_EQ(Text("document.querySelector('label[for=fldLargePrinterList]').innerText"), "目的地");
        EXPECT_EQ(Text("btnSubmit.value"), "提交");
        EXPECT_EQ(Text("fldAddlInstructions.value"), "Submit") << "what was typed stays";
        // The label changes after the page is up, as a site's script might do it. The wait shows
        // that later text is translated too.
        Script("document.querySelector('label[for=fldPO]').innerText = 'Special instructions'");
        EXPECT_TRUE(Until("document.querySelector('label[for=fldPO]').innerText == '说明'"));
        Click("btnCancel");
    });
    // The translation holds for the whole process and would otherwise reach the tests that follow.
    InstallTranslation({});
}

// A received order can be read, held or printed but not edited. Its texts and file names come from
// elsewhere: the texts must stay texts, and attachments are looked for beside the order and not
// where it says.
TEST_F(WorkOrderForm, AReceivedOrderIsLookedAtAndHeld) {
    _tagWorkOrderData order;
    AddSet(order, "Plans", SaveJob("plans", List(File("a.plt"))), {2});
    // Pasted into the page as it is, this would end the text field and run a script that changes
    // the title. Both the field's value and the title are checked below.
    order.FormInstructions = "</textarea><script>document.title='ran'</script>";
    own.Put("run.desktop", "[Desktop Entry]\nType=Application\nExec=touch " + own.In("ran") + "\n");
    // Neither folder is used. With the order in own, "/anywhere/run.desktop" leads to run.desktop
    // there and "/etc/passwd" to a file passwd that doesn't exist there.
    order.FormDistributionFile = "/anywhere/run.desktop";
    order.FormTransmittalFile = "/etc/passwd";
    order.FormFilePath = own.In("order.dwo");
    // This script refuses any input. The hold must succeed all the same, so the check of the
    // accounting fields must not stand in the way of a received order.
    CSettingsManager().SetAccountingFile(own.Put("accounting.js", "<input type=text id=fldProject>\n<script>\n"
                                                                  "function ValidateInput() { return false; }\n"
                                                                  "g_isAcctInitialized = true;\n</script>\n"));
    CWorkOrderDlg dialog(services, {.order = &order, .received = true}, nullptr);
    EXPECT_EQ(Show(dialog, [&] {
        EXPECT_EQ(Text("fldAddlInstructions.value"), order.FormInstructions);
        EXPECT_EQ(Text("document.title"), "Work Order");
        EXPECT_TRUE(Script("fldProject.disabled && fldSets0.disabled").toBool());
        EXPECT_EQ(Text("btnSaveWO.value + btnSubmit.value"), " Hold  Print ");
        Click("btnOpenDistFile");
        ASSERT_TRUE(UntilAsked(1));
        EXPECT_THAT(person.asked[0], HasSubstr("This is a program."));
        Click("btnOpenTransFile");
        ASSERT_TRUE(UntilAsked(2));
        EXPECT_THAT(person.asked[1], StartsWith(own.In("passwd") + " is not accessible"));
        Click("btnSaveWO");
        (void)QTest::qWaitFor([&] { return !dialog.isVisible(); }, 10000);
    }), QDialog::Accepted);
    CSettingsManager().SetAccountingFile("");
    EXPECT_TRUE(dialog.Result().hold);
    EXPECT_FALSE(dialog.Result().print);
    CJobDef job;
    // The hold is read back from the stored job file, not from the order in memory: the form has
    // to write it there.
    ASSERT_TRUE(CJobTicketArchiveRead(order.Sections[0]->JobPath, 0).ReadJob(job));
    EXPECT_EQ(job.settings->status, kJobHold);

    // Puts the status back to 0, so that a hold written by the second dialog would be noticed.
    ASSERT_TRUE(ChangeJobSettings(order.Sections[0]->JobPath, [](_tagJobSettings& next) { next.status = 0; }));
    // isCurrent tells whether the order is still the one that was shown. Here it says no, so the
    // button ends the dialog as rejected and the job is not touched.
    CWorkOrderDlg late(services, {.order = &order, .received = true, .isCurrent = [] { return false; }}, nullptr);
    EXPECT_EQ(Show(late, [&] {
        Click("btnSaveWO");
        (void)QTest::qWaitFor([&] { return !late.isVisible(); }, 10000);
    }), QDialog::Rejected);
    ASSERT_TRUE(CJobTicketArchiveRead(order.Sections[0]->JobPath, 0).ReadJob(job));
    EXPECT_EQ(job.settings->status, 0) << "of an order that took its place";
}

// What a site may have written for itself, in the manner of its time.
constexpr char kSiteScript[] = R"(<div id="dlgOwn"></div>
<input type="hidden" id="fldProject"><input type="hidden" id="fldBilling"><input type="hidden" id="fldBillingReason">
<input type="hidden" id="fldProjectPhase"><input type="hidden" id="fldCustomField">
<script language="JavaScript" DEFER>
document.all("dlgAccountingPlaceHolder").innerHTML = "<select id=cboClient><option>Nord<option>S&uuml;d</select>";
function SetLastUsedAccountingValues(project, phase, billing, unused, reason) {
  document.all.cboClient.selectedIndex = project == 'S"\u00fcd"</scr' + 'ipt>' ? 1 : 0;
  document.getElementById("fldCustomField").value = phase + "/" + billing + "/" + unused + "/" + reason;
}
function ValidateInput() {
  if (document.all.cboClient.selectedIndex == 1) return true;
  alert("Choose the client");
  return false;
}
function GetSelectedAccountingValues() {
  document.getElementById("fldProject").value = document.all.cboClient.options[document.all.cboClient.selectedIndex].text;
  document.getElementById("fldBilling").value = "Reimbursable";
  document.getElementById("fldBillingReason").value = "Tender";
}
g_isAcctInitialized = true;
</script>
)";

// Opens the form for a single job with an accounting page in an old style. The script is handed
// the job's last values, may refuse with an alert, and puts its choice into hidden fields from
// which the job is filled.
TEST_F(WorkOrderForm, TheAccountingOfAJobIsAskedByTheSitesOwnScript) {
    std::string script = kSiteScript;
    // Gives the script Windows line ends. The step of 2 passes over the pair just written; with 1
    // the search would find the same line feed again and never finish.
    for (size_t at = 0; (at = script.find('\n', at)) != std::string::npos; at += 2) script.replace(at, 1, "\r\n");
    CSettingsManager settings;
    settings.SetAccountingFile(own.Put("accounting.js", script));
    settings.SetProjectRequired(1);
    _tagJobSettings job;
    // The script compares the project with exactly this text. Entry 1 is selected only if the
    // quotes, the umlaut and the closing tag reach it unchanged.
    WriteField(job.projectName, "S\"üd\"</script>");
    WriteField(job.phaseName, "Phase 2");
    WriteField(job.reason, "it's");
    CWorkOrderDlg dialog(services, {.accounting = &job}, nullptr);
    EXPECT_EQ(Show(dialog, [&] {
        EXPECT_EQ(Script("cboClient.selectedIndex").toInt(), 1);
        // A form for a single job has no rows of sets and recipients.
        EXPECT_TRUE(Script("!document.getElementById('fldSetRows')").toBool());
        Script("cboClient.selectedIndex = 0");
        Click("btnSubmit");
        // The alert of the page arrives as a question to the operator, and the false returned by
        // ValidateInput keeps the form open.
        ASSERT_TRUE(UntilAsked(1));
        EXPECT_EQ(person.asked[0], "Choose the client");
        Script("cboClient.selectedIndex = 1");
        Click("btnSubmit");
        (void)QTest::qWaitFor([&] { return !dialog.isVisible(); }, 10000);
    }), QDialog::Accepted);
    // The settings outlive this test, so the page and the required project are taken back before
    // the results are checked.
    settings.SetAccountingFile("");
    settings.SetProjectRequired(0);
    EXPECT_TRUE(dialog.Result().print);
    // The one project chosen, "Süd", is written to both the name and the number, which the joined
    // string shows twice.
    EXPECT_EQ(ReadField(job.projectName) + ReadField(job.projectNumber), "SüdSüd");
    EXPECT_EQ(ReadField(job.reason), "Tender");
    EXPECT_EQ(ReadField(job.billingCode), "Reimbursable");
    EXPECT_TRUE(job.reimbursable);
    // The script joins phase, billing, an unused value and reason with slashes. Phase and reason
    // are the only ones with text, hence "Phase 2", three slashes and "it's".
    EXPECT_EQ(ReadField(job.customField), "Phase 2///it's");
}

// The account number of the job picks the orderer: "B-2" finds Bob, the unknown "C-3" selects
// nobody and no number shows Anna. Submitting without a choice must leave the number as it was,
// also when nobody in the list has it.
TEST_F(WorkOrderForm, AJobKeepsItsOwnAccount) {
    _tagUserInfo bob;
    bob.UserName = "Bob";
    bob.AccountNum = "B-2";
    ASSERT_TRUE(users.AddUser(bob));
    for (const auto& [account, orderer] : {std::pair{"B-2", "Bob"}, {"C-3", "-Select-"}, {"", "Anna O'Brien"}}) {
        SCOPED_TRACE(account);
        _tagJobSettings job;
        WriteField(job.accountShort, account);
        CWorkOrderDlg dialog(services, {.accounting = &job}, nullptr);
        EXPECT_EQ(Show(dialog,
                       [&] {
                           EXPECT_EQ(Text("fldUserList.options[fldUserList.selectedIndex].text"), orderer);
                           Click("btnSubmit");
                           (void)QTest::qWaitFor([&] { return !dialog.isVisible(); }, 10000);
                       }),
                  QDialog::Accepted);
        EXPECT_EQ(ReadField(job.accountShort), account);
    }
}

// Unlike a job that is only confirmed, one whose orderer is changed takes over the company and the
// number of the new one, even if that number is empty.
TEST_F(WorkOrderForm, AJobIsAccountedToWhoeverIsChosenAndToItsProject) {
    _tagUserInfo bob;
    bob.UserName = "Bob";
    bob.CompanyName = "Bob & Co";
    // Adds two users who differ in the number only. They become entries 2 and 3 of the list, after
    // "-Select-" and Anna.
    for (const char* const number : {"B-2", ""}) {
        bob.AccountNum = number;
        ASSERT_TRUE(users.AddUser(bob));
    }
    struct Case {
        const char *name, *project, *account, *chosen, *number;
    };
    // In the first case the job has only a project number, so "A-100" fills the project field and
    // becomes the name as well. In the second the name "Tower" is shown, and submitting it
    // unchanged must not overwrite the number "A-100".
    for (const auto& [name, project, account, chosen, number] :
         {Case{"", "A-100", "Anna's", "2", "B-2"}, {"Tower", "Tower", "", "3", ""}}) {
        SCOPED_TRACE(name);
        _tagJobSettings job;
        WriteField(job.account, "Anna's");
        WriteField(job.accountShort, account);
        WriteField(job.projectName, name);
        WriteField(job.projectNumber, "A-100");
        CWorkOrderDlg dialog(services, {.accounting = &job}, nullptr);
        Show(dialog, [&] {
            Script(std::string("fldUserList.selectedIndex = ") + chosen + "; fldUserList.onchange()");
            // The submission has to wait for Bob's data. Clicked earlier, it would still send what
            // the form held for the one before.
            EXPECT_TRUE(QTest::qWaitFor([&] { return Text("fldCompany.value") == "Bob & Co"; }, 10000));
            Click("btnSubmit");
            (void)QTest::qWaitFor([&] { return !dialog.isVisible(); }, 10000);
        });
        // The old account "Anna's" has to be gone from both fields; a number left over from her
        // would be joined with Bob's company.
        EXPECT_EQ(ReadField(job.account) + ", " + ReadField(job.accountShort), std::string("Bob & Co, ") + number);
        EXPECT_EQ(ReadField(job.projectName) + ", " + ReadField(job.projectNumber), project + std::string(", A-100"));
    }
}

// Fields that are seen and typed into; their "value" attributes are all that the script touches.
constexpr char kPlainScript[] = R"(<table><tr><td>Client<td><input type="text" id="fldProject">
<tr><td>Code<td><select id="fldBilling"><option value="">-<option value="Reimbursable">Yes<option value="Own">No</select></table>
<input type="hidden" id="fldBillingReason"><input type="hidden" id="fldProjectPhase"><input type="hidden" id="fldCustomField">
<script>
function SetLastUsedAccountingValues(project, phase, billing, unused, reason) { window.called = true; }
function ValidateInput() { return document.getElementById("fldProject").getAttribute("value") != ""; }
function GetSelectedAccountingValues() {
  var project = document.getElementById("fldProject");
  project.setAttribute("value", "P-" + project.getAttribute("value").replace("P-", ""));
  document.getElementById("fldBillingReason").setAttribute("value", "İİ");
}
g_isAcctInitialized = true;
</script>
)";

// The order is saved under the first queue and submitted to the second, so it must give up
// 00000001 and take the next number of the second. On the way the test follows what marks the form
// as changed and what clears the note that it was saved.
TEST_F(WorkOrderForm, ANumberBelongsToTheQueueThatGaveIt) {
    const std::string first = own.Put("first.dvq", ""), second = own.Put("second.dvq", "");
    // The second queue has already given 41 numbers, so its next one is 00000042 and can't be
    // mistaken for one from the first queue.
    own.Put("second.counter", "00000041");
    CSettingsManager().SetDefaultQueueList(first + "|" + second);
    CSettingsManager().SetAccountingFile(own.Put("accounting.js", kPlainScript));
    _tagWorkOrderData order;
    AddTwoSets(order);
    CWorkOrderDlg dialog(services, {.order = &order}, nullptr);
    EXPECT_EQ(Show(dialog, [&] {
        // The start of a script that is completed with a number: "2" picks the last but one entry,
        // the first queue, and "1" the last, the second.
        const std::string last = "fldLargePrinterList.selectedIndex = fldLargePrinterList.length - ";
        Script(last + "2");
        // SetLastUsedAccountingValues has been called although there was nothing to fill in
        // beforehand. Without the call the variable wouldn't exist and the script would fail.
        EXPECT_TRUE(Script("called").toBool());
        Click("btnSaveWO");  // the script refuses
        Enter("fldProject", "7");
        Click("btnSaveWO");
        ASSERT_TRUE(Until("fldSaved.textContent"));
        EXPECT_EQ(order.FormName, "00000001");
        // The script reads and writes the value attribute, while typing changes the property only.
        // The form has to copy the typed "7" to the attribute before it asks the script, and fetch
        // "P-7" from there afterwards.
        EXPECT_EQ(order.FormProject, "P-7");
        Click("document.querySelector('[value=Tomorrow]')");
        // A tick in the form counts as a change and takes away the note that the order was saved.
        // The same is expected below when a recipient is deleted.
        ASSERT_TRUE(Until("docDirty.value == 'true' && !fldSaved.textContent"));
        Click("btnSaveWO");
        ASSERT_TRUE(Until("fldSaved.textContent"));
        Click("document.querySelector('#fldSetRows .delete')");
        ASSERT_TRUE(Until("docDirty.value == 'true' && !fldSaved.textContent"));

        // Typing goes through real keys, so the form must notice the change by itself.
        Script("fldAddlInstructions.focus()");
        QTest::keyClicks(View(), "x");
        ASSERT_TRUE(Until("docDirty.value == 'true'"));
        person.answer = kAnswerNo;
        // Closing a changed form asks first, and No keeps it open. It is the first question of
        // this test: the refusal by the site's script above put none.
        dialog.reject();
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_EQ(person.asked.size(), 1u);
        person.answer = kAnswerYes;

        Script(last + "1");
        // With its file moved away the queue can't take the order. The attempt must tell so and
        // leave the form open for another try.
        std::filesystem::rename(second, second + ".away");
        Click("btnSubmit");
        ASSERT_TRUE(UntilAsked(2));
        EXPECT_THAT(person.asked.back(), StartsWith(second + " is not accessible"));
        std::filesystem::rename(second + ".away", second);
        Click("btnSubmit");
        (void)QTest::qWaitFor([&] { return !dialog.isVisible(); }, 10000);
    }), QDialog::Accepted);
    CSettingsManager().SetAccountingFile("");
    // 42 and not 43: the attempt that failed used up no number.
    EXPECT_EQ(order.FormName, "00000042");
    EXPECT_EQ(order.FormInstructions, "x");
    // Saved and submitted several times, the project still has one prefix. The script strips "P-"
    // before adding it, which works only if it gets its own result back.
    EXPECT_EQ(order.FormProject, "P-7");
    EXPECT_EQ(order.FormReason, "İİ");
}

// Reads the children from Linux's /proc. The children file of a thread lists only those that this
// thread started, so the files of all threads of the process are put together. A file that can't
// be opened adds nothing, since the first read from it fails.
std::vector<pid_t> ChildrenOf(pid_t process) {
    std::vector<pid_t> children;
    for (const auto& thread : std::filesystem::directory_iterator("/proc/" + std::to_string(process) + "/task")) {
        std::ifstream list(thread.path() / "children");
        for (pid_t child; list >> child;) children.push_back(child);
    }
    return children;
}

// Kills the processes that display the page and expects the dialog to notice: scripts give an
// invalid result instead of waiting, one message is told, and the form closes itself as rejected.
TEST_F(WorkOrderForm, AFormWhosePageHasEndedSaysSoAndCloses) {
    _tagWorkOrderData order;
    AddTwoSets(order);
    CWorkOrderDlg dialog(services, {.order = &order}, nullptr);
    EXPECT_EQ(Show(dialog, [&] {
        int pages = 0;  // the engine's helpers start them
        // Goes down two levels: from this process to its helpers and from these to the pages. The
        // sum counts only the signals that were delivered.
        for (const pid_t helper : ChildrenOf(getpid()))
            for (const pid_t page : ChildrenOf(helper)) pages += kill(page, SIGKILL) == 0;
        // Without a page that was hit, the rest would wait for an end that nobody caused.
        ASSERT_GT(pages, 0);
        ASSERT_TRUE(QTest::qWaitFor([this] { return !Script("1").isValid(); }, 10000));
        EXPECT_FALSE(Script("1").isValid());  // doesn't wait for an answer that can't come
        (void)QTest::qWaitFor([&] { return !dialog.isVisible(); }, 10000);
    }), QDialog::Rejected);
    ASSERT_EQ(person.asked.size(), 1u);
    EXPECT_THAT(person.asked[0], StartsWith("The form has stopped working"));
}

}  // namespace
