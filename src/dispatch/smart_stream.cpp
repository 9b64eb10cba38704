#include "dispatch/smart_stream.h"

#include "platform/text.h"

Status HPSmartStreamPDFProcessor(const CJobFileDef&, CDispatchInfo&, const std::string& sourcePath, const std::string&) {
    return Error{sourcePath + ": the HP SmartStream engine is not available."};
}
