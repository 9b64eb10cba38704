#pragma once

#include <cstdint>
#include <string>
#include <string_view>

/// Where an order comes from.
enum class OrderSource { OrderingHub = 1, OrderService = 2 };

enum DocumentState {
    kDocumentNew = 0,
    kDocumentQueued = 1,
    kDocumentReused = 2,  // waits too, and is complete without a transfer
    kDocumentRunning = 3,
    kDocumentFailed = 4,
    kDocumentComplete = 5
};

/// Told of a file that another one's name made take a number; its own follows.
inline constexpr std::string_view kNumberedFile = "There is another file of this name. This one is called ";

/// A name of a package as one safe path component that doesn't begin with a point: the operator wouldn't see such a
/// file, and in many places it starts programs.
std::string PlainComponent(std::string_view name);

/// One sheet of an order, with the values of its package. All texts are as the package has them.
struct CDnldDoc {
    int64_t size = 0;  // bytes; 0 and below: unknown
    DocumentState state = kDocumentNew;
    bool include = false;  // the package wants it downloaded
    bool view = false;
    int64_t date = 0;  // seconds since 1970
    std::string description, discipline, issue, name, sheetId, path;
    std::string projectName, projectFolder, projectKey;
    std::string plainDownloadId, urlBase, sessionId, callbackUrl, packageId;
    std::string errorText;    // why the last transfer failed
    std::string localFolder;  // where the file goes, set when it is queued
    std::string localName;    // of the file, when another one had the sheet's name already
    bool replaces = false;    // the operator agreed that the file takes the place of one that is there

    bool IsWaiting() const { return state == kDocumentQueued || state == kDocumentReused; }
    bool IsOpen() const { return IsWaiting() || state == kDocumentRunning; }
    /// The file on this machine. The name is one safe component of it; empty when the sheet has no name.
    std::string GetLocalPath() const;
    const std::string& GetDisplayName() const { return description.empty() ? name : description; }
    const char* GetStateText() const;
    std::string GetDownloadUrl(OrderSource source) const;
};
