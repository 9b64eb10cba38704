/*
 * Sends one-set work orders to an FTP location and checks what remains in the temporary folder
 * afterwards. Submit registers the location, builds the order and waits for the outcome; Packages
 * then lists the leftovers by name. The test runs a sending that works and then one that fails,
 * and the second check relies on the first having left nothing behind.
 */
#include "windows/workorders/work_order_submission.h"

#include <gmock/gmock.h>

#include "core/settings.h"
#include "kits/tests/servers.h"
#include "platform/files.h"
#include "windows/workorders/tests/form_driver.h"

namespace {

class Submission : public FormTest {
protected:
    void Submit(const std::string& address, bool works) {
        _tagFTPLocation location;
        // Name and address are the same text, so FindIdByName can look the new location up by the
        // address.
        location.LocationName = location.FtpAddress = address;
        location.FtpUserName = "shop";
        location.FtpPassword = "secret";
        int id = 0;
        ASSERT_TRUE(ftpLocations.Add(location, false) && ftpLocations.FindIdByName(address, id));
        auto order = std::make_shared<_tagWorkOrderData>();
        AddSet(*order, "Plans", SaveJob("plans", List(File("a.plt"))), {1});
        order->FormName = "Default_[today]";
        std::optional<bool> done;
        SubmitWorkOrder(services, order, {.kind = kWorkOrderToFtpLocation, .index = id, .path = {}}, nullptr, {},
                        [&](bool submitted) { done = submitted; });
        // The outcome comes through a callback, so events are processed until it has arrived, for
        // 30 seconds at most.
        ASSERT_TRUE(QTest::qWaitFor([&] { return done.has_value(); }, 30000));
        EXPECT_EQ(*done, works);
    }
    static std::vector<std::string> Packages() {
        std::vector<std::string> found;
        for (const auto& entry : std::filesystem::directory_iterator(CSettingsManager().GetTempPath()))
            if (const std::string name = entry.path().filename();
                name.find("Order_") != name.npos || name.find("Default_") != name.npos)
                found.push_back(name);
        return found;
    }
};

TEST_F(Submission, PackagesLieWhereTheCleanUpFindsThem) {
    const TempFolder received;
    const TestServer server("ftp", received.path);
    Submit(server.Address(), true);
    EXPECT_TRUE(FileExists(received.In("Default_[today].zip")));
    EXPECT_THAT(Packages(), testing::IsEmpty());

    Submit("127.0.0.1:1", false);
    // Stops here when nothing was asked, since back() needs an element.
    ASSERT_FALSE(person.asked.empty());
    EXPECT_THAT(person.asked.back(), testing::HasSubstr("127.0.0.1:1")) << "which server it was";
    EXPECT_THAT(Packages(), testing::ElementsAre(testing::StartsWith("WorkOrder_")));
}

}  // namespace
