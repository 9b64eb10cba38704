#pragma once

#include <functional>
#include <optional>
#include <string>

#include "dispatch/dispatch_info.h"
#include "platform/threads.h"

/// Whether the engine is installed: the site's setting "RipShell" names its program.
bool HasSmartStreamEngine();

/// Renders the page that the ticket describes into a PDF file beside it. The event ends it.
using SmartStreamEngine = std::function<Status(const std::string& ticketPath, const std::string& renderedPath,
                                               const std::shared_ptr<WaitEvent>& cancel)>;
/// Starts the program three times: to begin ("--init=" and the folder), for the page ("--preview=" and the PDF file,
/// "--jobticket=" and the ticket), and to end ("--shutdown=" and the folder). One page at a time.
Status RunSmartStreamEngine(const std::string& ticketPath, const std::string& renderedPath,
                            const std::shared_ptr<WaitEvent>& cancel);

/// Has a page of a PDF file rendered by the HP SmartStream engine. Writes the output whole or not at all.
Status HPSmartStreamPDFProcessor(const CJobFileDef& file, const CDispatchInfo& item, const std::string& sourcePath,
                                 const std::string& outputPath, const std::string& workFolder,
                                 const SmartStreamEngine& engine = RunSmartStreamEngine);

/// Describes the page for the engine.
Status CreateHPSmartStreamJobTicket(const CJobFileDef& file, const CDispatchInfo& item, const std::string& sourcePath,
                                    const std::string& ticketPath);

/// "24x36" -> 24 and 36; other characters than digits and points don't count.
void SplitSizeText(const std::string& text, float& width, float& height);

/// Where the engine puts a page, in inches. The crop box lies on the stored page; there is none for odd rotations.
struct SmartStreamPlace {
    struct Box {
        double left = 0, top = 0, right = 0, bottom = 0;
    };
    double x = 0, y = 0;
    std::optional<Box> crop;
};
SmartStreamPlace PlaceForSmartStream(const _tagJobFileInfo& record, double pageWidth, double pageLength);
