/*
 * Draws a sheet through the viewers' graphics pipeline and saves it as a PNG, after carrying out a
 * list of view commands. Parse fills an Order and LoadSheet makes the sheet, either from one file
 * of a job ticket or from the inputs laid over each other. For each command HasItsValues checks
 * the words before Run changes the draw states or sends the pipeline an event. The commands work
 * on the same pipeline one after the other, so their order matters. Any failure ends the program
 * before the picture is written.
 */
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <map>
#include <set>

#include <QImage>

#include "jobs/file_record.h"
#include "jobs/job_ticket.h"
#include "platform/application.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "read_number.h"
#include "records/job_values.h"
#include "render/view/file_state.h"

namespace {

constexpr char kUsage[] = R"(viewfile INPUT [OVERLAY…] --out FILE.png [--size WxH] [--dpi N] [--file N] [--do "COMMAND, COMMAND…"]
Shows a sheet as the viewers do. INPUT is a drawing, a raster file or a job ticket, of which --file chooses the file.
With --dpi the whole sheet is drawn at that resolution, else it is fitted into the view (900x700).
Commands: paper WxH, zoom P, total P, fit, best, anchor 0-9, move X Y (inches), rotate left|right|half (the image),
turn left|right (sheet and image), swap (the paper), mirror, negative, colour, hairline, antialias, edges, crop L T R B
(inches on the paper), cut (the crop's inside), margins L T R B.
)";

int Fail(const std::string& text) {
    std::fprintf(stderr, "viewfile: %s\n", text.c_str());
    return 1;
}

// A dpi of 0 stands for fitting into the view. `file` counts from 1.
struct Order {
    std::vector<std::string> inputs;
    std::string output, commands;
    IntSize view{900, 700};
    int dpi = 0, file = 1;
};

bool IsNumber(const std::string& text) {
    double value = 0;
    return ReadNumber(text, value);
}

// A value with a point is refused even when it is whole: "300" passes, "300.0" and "0" don't.
bool IsWhole(const std::string& text) { return IsNumber(text) && text.find('.') == text.npos && ToInt(text) > 0; }

Status Parse(int argc, char** argv, Order& order) {
    for (int i = 1; i < argc; ++i) {
        // The view stays valid because it points into argv.
        const std::string_view option = argv[i];
        if (!option.starts_with("-")) {
            // Inputs are made absolute at once, while the output is kept as it was typed.
            order.inputs.push_back(MakeAbsolutePath("", argv[i]));
            continue;
        }
        static const std::set<std::string_view> kOptions = {"--out", "--do", "--dpi", "--file", "--size"};
        if (!kOptions.contains(option)) return Error{"There is no option " + std::string(option) + "."};
        // This steps on to the option's value, which may itself begin with "-".
        if (++i == argc) return Error{std::string(option) + " needs a value."};
        const std::string value = argv[i];
        if ((option == "--dpi" || option == "--file") && !IsWhole(value))
            return Error{std::string(option) + ": " + value + " is no whole number above 0."};
        if (option == "--out") order.output = value;
        else if (option == "--do") order.commands = value;
        else if (option == "--dpi") order.dpi = ToInt(value);
        else if (option == "--file") order.file = ToInt(value);
        else order.view = {static_cast<int>(GetSizeWidth(value)), static_cast<int>(GetSizeHeight(value))};
    }
    if (order.inputs.empty() || order.output.empty()) return Error{"An input and --out are needed."};
    // The default view passes this test, so it only stops a --size that gave no positive width and
    // height.
    if (order.view.cx <= 0 || order.view.cy <= 0) return Error{"--size is a width and a height, as 900x700."};
    return {};
}

// Null means that there is no sheet, and then `failure` tells why.
std::unique_ptr<CJobFileDef> LoadSheet(const Order& order, std::string& failure) {
    // For a job ticket only the first input is looked at; overlays come from the ticket's own
    // record.
    if (CompareNoCase(std::filesystem::path(order.inputs[0]).extension().string(), ".pjt") == 0) {
        CJobTicketArchiveRead ticket(order.inputs[0], 0);
        std::unique_ptr<CJobFileDef> file;
        // The ticket counts its files from 0, the command line from 1. A ticket that can't be read
        // and a file number that it doesn't have are told apart.
        if (!ticket.ReadFileAt(file, order.file - 1)) failure = ticket.LastError();
        else if (!file) failure = "The job has no such file.";
        return file;
    }
    std::unique_ptr<CJobFileDef> sheet;
    for (const std::string& input : order.inputs) {
        auto file = CreateJobFileDef("1.0");
        InitJobFileFromPath(input, *file);
        // The first input becomes the sheet, and all later ones are added to its overlays in the
        // order given.
        if (!sheet) sheet = std::move(file);
        else sheet->overlays.push_back(std::move(file));
    }
    return sheet;
}

/// What follows a command: so many numbers, one of some words, or a size.
struct Values {
    size_t numbers = 0;
    std::set<std::string> words = {};
    bool size = false;
};

/// A command with values that are missing, or others than it has, does nothing that was meant.
bool HasItsValues(const std::vector<std::string>& words) {
    // Only commands with values are listed. The others get an empty Values and must stand alone:
    // "fit" passes, "fit 3" doesn't. An unknown command standing alone passes as well, and Run
    // then reports it.
    static const std::map<std::string, Values> kValues = {
        {"zoom", {1}}, {"total", {1}}, {"anchor", {1}}, {"move", {2}}, {"crop", {4}}, {"margins", {4}},
        {"rotate", {0, {"left", "right", "half"}}}, {"turn", {0, {"left", "right"}}}, {"paper", {0, {}, true}}};
    const auto found = kValues.find(words[0]);
    const Values values = found == kValues.end() ? Values() : found->second;
    // The three kinds exclude each other and are tested in this order: a size as in "paper 36x24",
    // one word of a set as in "turn left", else the exact count of numbers as in "move 1 2", which
    // has three words with the name.
    if (values.size) return words.size() == 2 && GetSizeWidth(words[1]) > 0 && GetSizeHeight(words[1]) > 0;
    if (!values.words.empty()) return words.size() == 2 && values.words.contains(words[1]);
    return words.size() == values.numbers + 1 && std::all_of(words.begin() + 1, words.end(), IsNumber);
}

/// One command with its values; false for an unknown one.
bool Run(CAVGraphicsPipeline& pipeline, const std::vector<std::string>& words) {
    // A missing number is read as 0, which is why HasItsValues has to be asked first.
    const auto number = [&](size_t i) { return i < words.size() ? static_cast<float>(ToNumber(words[i])) : 0; };
    const std::string& name = words[0];
    const std::string how = words.size() > 1 ? words[1] : "";
    // Applies a change to every draw state of the pipeline, so that paper, anchor, offset and
    // margins stay the same for all of them.
    const auto forStates = [&](auto&& change) {
        for (const auto& drawState : pipeline.DrawStates()) change(drawState->state);
    };
    CEventInfo event;
    // The event is filled before the command is known, and commands without a number or direction
    // leave 0 and 180 in it. "left" gives -90, "right" 90 and "half" 180.
    event.imageZoom = event.totalZoom = number(1);
    event.angle = how == "left" ? -90 : how == "right" ? 90 : 180;
    // The opposite of the present setting, so a second "negative" asks for the first state again.
    event.negative = !pipeline.negative;
    // "rotate" and "turn" have one code each for all directions, with the angle telling which.
    // "paper", "anchor" and "move" share a code: their values are already in the draw states when
    // it is sent.
    static const std::map<std::string, ImageCommand> kPlain = {{"zoom", ImageCommand::ImageZoom},
                                                               {"total", ImageCommand::TotalZoom},
                                                               {"fit", ImageCommand::FitBoth},
                                                               {"best", ImageCommand::BestFit},
                                                               {"rotate", ImageCommand::RotateImageRight},
                                                               {"turn", ImageCommand::RotateRight},
                                                               {"swap", ImageCommand::RotatePaper},
                                                               {"mirror", ImageCommand::Mirror},
                                                               {"negative", ImageCommand::Negative},
                                                               {"colour", ImageCommand::Colour},
                                                               {"hairline", ImageCommand::Hairline},
                                                               {"antialias", ImageCommand::Antialias},
                                                               {"edges", ImageCommand::EdgesOnly},
                                                               {"paper", ImageCommand::PaperWidth},
                                                               {"anchor", ImageCommand::PaperWidth},
                                                               {"move", ImageCommand::PaperWidth},
                                                               {"margins", ImageCommand::MarginsChanged}};
    // These branches write the new values into the states; the event sent at the end then makes
    // the pipeline act on them.
    if (name == "paper")
        forStates([&](CImageCommandState& s) { s.paperWidth = GetSizeWidth(how), s.paperHeight = GetSizeHeight(how); });
    else if (name == "anchor") forStates([&](CImageCommandState& s) { s.anchor = ToInt(how); });
    else if (name == "move")
        forStates(
            [&](CImageCommandState& s) { s.anchor = kJobPlaceByOffset, s.offsetX = number(1), s.offsetY = number(2); });
    else if (name == "margins")
        forStates([&](CImageCommandState& s) { s.margins = {number(1), number(2), number(3), number(4)}; });
    else if (name == "crop" || name == "cut") {
        CImageDrawState& current = *pipeline.FindCurrentDrawState();
        if (name == "cut") current.state.cropOption = true;
        else {
            // The crop is typed in inches on the paper but kept without the image's zoom: at a
            // zoom of 2, "crop 2 2 6 4" is stored as 1, 1, 3, 2. The zoom of this moment counts,
            // so a "zoom" before or after "crop" gives different results.
            const float zoom = current.state.imageZoom;
            current.state.cropActive = true;
            current.state.crop = {number(1) / zoom, number(2) / zoom, number(3) / zoom, number(4) / zoom};
            current.transform->Restore();
        }
        return true;
    }
    const auto found = kPlain.find(name);
    if (found == kPlain.end()) return false;
    // The states are changed by now, so the pipeline works with the new values.
    event.code = found->second;
    pipeline.Dispatch(event);
    return true;
}

}  // namespace

int main(int argc, char** argv) {
    if (HelpWasAsked(argc, argv, kUsage)) return 0;
    Order order;
    if (const Status parsed = Parse(argc, argv, order); !parsed)
        return Fail(parsed.Failure().text + " \"viewfile --help\" tells how it is called.");
    std::string failure;
    const auto sheet = LoadSheet(order, failure);
    if (!sheet) return Fail(failure);

    CAVGraphicsPipeline pipeline;
    pipeline.SetViewSize(order.view);
    // The commands below change the states built here, so the sheet has to be loaded first.
    pipeline.Rebuild(StatesOfSheet(*sheet));
    std::vector<std::string> commands;
    SplitString(order.commands, ",", commands);
    for (const std::string& command : commands) {
        std::vector<std::string> words;
        // Pieces without words, as after a comma at the end, are skipped. This also guarantees the
        // words[0] that both functions below read.
        if (SplitString(command, " ", words) == 0) continue;
        if (!HasItsValues(words)) return Fail(TrimBlanks(command) + ": its values are missing or wrong.");
        if (!Run(pipeline, words)) return Fail("There is no command " + words[0] + ".");
    }
    // Comes after the commands, so that it works with the paper they have left.
    if (order.dpi > 0) ShowWholeSheet(pipeline, order.dpi);
    // Every draw state is asked, so a single one that failed is enough to end without a picture.
    for (const auto& drawState : pipeline.DrawStates())
        if (!drawState->failure.empty()) return Fail(drawState->failure);

    const auto drawn = DrawSheet(pipeline);
    if (!drawn) return Fail(drawn.Failure().text);
    const BitmapPtr& picture = drawn.Value().picture;
    // Drawing can succeed without giving a picture, so this is tested apart from the failure
    // above.
    if (!picture) return Fail("The sheet has no size.");
    QImage image(picture->Width(), picture->Height(), QImage::Format_BGR888);
    // Copied row by row because QImage fills its lines up to a multiple of four bytes: a width of
    // 101 has 303 bytes of picture in a line of 304. Each pixel has three bytes, in the order that
    // Format_BGR888 names.
    for (int y = 0; y < picture->Height(); ++y)
        std::memcpy(image.scanLine(y), picture->Row(y), static_cast<size_t>(picture->Width()) * 3);
    // The format is always PNG, whatever extension the output has.
    return image.save(QString::fromStdString(order.output), "PNG") ? 0 : Fail(order.output + " can't be written.");
}
