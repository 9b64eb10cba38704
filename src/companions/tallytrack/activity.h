#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include <pugixml.hpp>

struct _tagActivityDocument {
    std::string name, userName, dateTime;
    float width = 0, length = 0;  // tenths of a millimetre
    int32_t copies = 1;
    int32_t pages = 1;            // of one copy
    int32_t colorSheets = 0;
    bool color = false;
    std::string device, pageSizeRef, machineName;
    double cyan = 0, magenta = 0, yellow = 0, black = 0;  // ink
    int32_t duplexCount = 0;
};

struct _tagActivityCustomField {
    std::string name, id, value, key;
};

struct _tagActivityBilling {
    std::string projectNumber, phaseNumber, billCodeName, notes, mediaName, unlistedProjectNumber, unlistedPhaseNumber;
    std::vector<_tagActivityCustomField> customFields;
};

/// What the accounting service bills: one print of a job, or of one of its files.
struct _tagActivityInfo {
    std::string deviceSerial, jobId, jobUuid;
    std::string id;  // the service and the archive know the activity by it
    std::string type, status, source;
    int32_t flags = 0;
    std::string jobControl;
    _tagActivityDocument document;
    _tagActivityBilling billing;
};

using _tagActivityList = std::vector<_tagActivityInfo>;

/// An activity as an element of XML.
class CTelloxActivityParser {
public:
    enum class Form {
        Request,  // for the service: everything; much is left out when it is empty
        Archive   // what the file of unsent activities holds, always all of it
    };
    static void Write(pugi::xml_node parent, const _tagActivityInfo& activity, Form form);
    /// From either form; what is missing keeps its default.
    static _tagActivityInfo Read(pugi::xml_node activity);
    /// The element of a request.
    static std::string BuildActivityXML(const _tagActivityInfo& activity);
};

/// Without declaration and added white space.
std::string XmlText(pugi::xml_node node);
