#pragma once

#include <string>

#include "kits/tests/servers.h"
#include "orderfetch/requests.h"
#include "platform/text.h"

/// A sheet of a test order.
struct TestSheet {
    std::string id, name, issue = "A", discipline = "Plans";
    int64_t size = 0;
};

/// An order package whose sheets the test server gives.
inline std::string OrderText(const TestServer& server, const std::vector<TestSheet>& sheets) {
    std::string id;
    for (const char c : Rc4Transform("order 7", "order-package-key-1"))
        id += Format("%02x", static_cast<unsigned char>(c));
    const std::string address = "http://" + server.Address();
    std::string text = "<?xml version=\"1.0\"?><ravelo download=\"1\" downloadid=\"" + id + "\" urlbase=\"" + address +
                       "/get\" callbackurl=\"" + address + "/200\" sessionid=\"s 1\" packageid=\"p&amp;1\">\n"
                       "<project folder=\"Plans/Tower/\" name=\"Tower\" projectkey=\"T-1\"/>\n";
    for (const TestSheet& sheet : sheets)
        text += "<sheet sheetid=\"" + sheet.id + "\" name=\"" + sheet.name + "\" issue=\"" + sheet.issue +
                "\" discipline=\"" + sheet.discipline + "\" size=\"" + std::to_string(sheet.size) + "\"/>\n";
    return text + "</ravelo>";
}
