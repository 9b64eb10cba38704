#include "devices/kiptransfer/transfer.h"

#include <gtest/gtest.h>

#include <sstream>

#include "devices/kiptransfer/tests/roz_printer.h"
#include "platform/files.h"
#include "platform/paths.h"

TEST(KipTransfer, DoesWhatItsArgumentsSay) {
    RozPrinter printer;
    UnknownRozLink nobody;
    printer.Put("\\LogDir\\JobList.Dat", "jobs");
    const std::string file = PrivateTempFolder() + "JobList.Dat";
    struct Case {
        std::vector<std::string> arguments;
        IRozLink& link;
        int code;
        std::string output;
    };
    const std::vector<std::string> copy = {"-r", "-i", "10.0.0.5", "-c", "\\LogDir\\JobList.Dat", "-u", file};
    for (const Case& c : {Case{copy, nobody, 1, "Failure\n"},
                          {copy, printer, 0, "Success\n"},
                          {{"-r", "-i", "10.0.0.5", "-c", "\\LogDir\\other", "-u", file}, printer, 1, "Failure\n"},
                          {{"-r", "-i", "10.0.0.5", "-d", "-f"}, printer, 0, "Success\n"},
                          {{"-f"}, printer, 0, " 10.0.0.5 x~KC80~Plan room~2 \n 10.0.0.6 ROZ PRINTER \n"},
                          {{"-f"}, nobody, 1, ""},
                          {{}, printer, 2, "Bad command\n"},
                          {{"-r", "-i"}, printer, 2, "Bad command\n"}}) {
        std::ostringstream output, errors;
        EXPECT_EQ(RunTransfer(c.arguments, c.link, output, errors), c.code);
        EXPECT_EQ(output.str(), c.output);
        EXPECT_EQ(errors.str().empty(), c.code != 1);
    }
    EXPECT_EQ(ReadWholeFile(file).Value(), "jobs");
    EXPECT_EQ(printer.Deleted(), std::vector<std::string>{"-f"});
}
