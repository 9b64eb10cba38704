#pragma once

#include <memory>
#include <thread>
#include <vector>

#include "orderfetch/document.h"
#include "platform/messages.h"
#include "platform/result.h"

/// What the engine tells of its work, on its own thread.
class DownloadWatcher {
public:
    virtual ~DownloadWatcher() = default;
    /// Null: none any more.
    virtual void ShowDocument(const CDnldDoc* document) = 0;
    virtual void ShowStatus(const std::string& text) = 0;
    /// The part that is done, from 0 to 1, and the bytes received; -1 clears them.
    virtual void ShowProgress(double fraction, int64_t bytes) = 0;
    /// The engine is free. Not called while a call into the engine runs.
    virtual void TakeNextDocument() = 0;
};

/// Fetches one document after the other. What arrives waits in a file without a name; only a whole document gets to its
/// place, in one step. Lives on a thread with an event loop, the transfers on others.
class CDnldFile {
public:
    CDnldFile(DownloadWatcher& watcher, const OrderSource& source);
    ~CDnldFile();

    bool IsBusy() const { return m_document != nullptr; }
    const CDnldDoc* Document() const { return m_document; }
    /// False when it failed at once; the document says why. It has to live until the engine is free again.
    bool StartDownload(CDnldDoc& document);
    /// Does nothing when no transfer runs. With requeue the document waits again, else it has failed.
    void Abort(bool requeue);

private:
    struct Transfer;
    static void Run(Transfer& transfer);
    intptr_t OnMessage(WindowMessage& message);
    void Finish(const Status& result);
    void Release();
    void ShowStatus(const std::string& text);

    DownloadWatcher& m_watcher;
    const OrderSource& m_source;
    CDnldDoc* m_document = nullptr;
    std::string m_lastStatus;
    intptr_t m_lastNumber = 0;
    std::shared_ptr<Transfer> m_transfer;
    std::vector<std::pair<std::shared_ptr<Transfer>, std::jthread>> m_threads;  // stopped ones need a moment to end
    MessageReceiver m_messages;
};
