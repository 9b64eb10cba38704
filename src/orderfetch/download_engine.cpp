#include "orderfetch/download_engine.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstring>

#include "core/finished_files.h"
#include "core/settings.h"
#include "kits/http.h"
#include "orderfetch/local_folder.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr int kBytesReceived = 1, kStepReached = 2, kTransferEnded = 3;  // messages; wParam names the transfer
constexpr std::string_view kNotFoundMark = "FILE_NOT_FOUND";

const char* TextOf(HttpStep step) {
    switch (step) {
        case HttpStep::FindingServer: return "Finding Resource";
        case HttpStep::Connecting: return "Connecting";
        case HttpStep::Redirecting: return "Redirecting";
        default: return "Sending Request";
    }
}

const char* TextOf(const HttpProblem& problem) {
    switch (problem.kind) {
        case HttpProblem::BadUrl: return "Invalid URL";
        case HttpProblem::UnknownProtocol: return "Unknown Protocol";
        case HttpProblem::ServerNotFound: return "Resource Not Found";
        case HttpProblem::NoConnection: return "Cannot Connect";
        case HttpProblem::TimedOut: return "Connection Timeout";
        case HttpProblem::Insecure: return "Security Problem";
        case HttpProblem::TooManyRedirects: return "Redirect Failed";
        case HttpProblem::NoData: return "Data Not Available";
        case HttpProblem::Refused:
            if (problem.status == 401 || problem.status == 403 || problem.status == 407)
                return "Authentication Required";
            return problem.status == 404 || problem.status == 410 ? "Object Not Found" : "Download Failure";
        default: return "Download Failure";
    }
}

struct WorkFile {
    /// Without a name, so that a killed program leaves nothing behind.
    static Result<WorkFile> Create() {
        const std::string folder = CSettingsManager().GetTempPath();
        const auto path = MakeTempFile(folder, "BrenlowDnld", ".tmp");
        std::FILE* const file = path ? std::fopen(path.Value().c_str(), "w+b") : nullptr;
        if (path) std::remove(path.Value().c_str());
        if (!file) return Error{"Unable to create work file (" + (path ? path.Value() : folder) + ")"};
        constexpr size_t kBuffer = 1 << 20;
        std::setvbuf(file, nullptr, _IOFBF, kBuffer);
        return WorkFile{path.Value(), {file, std::fclose}};
    }
    std::string path;
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> file;
};

}  // namespace

struct CDnldFile::Transfer {
    const intptr_t number;
    const std::string url, folder, target;
    const int64_t expected;
    const bool replaces;
    WorkFile work;
    const WindowHandle engine;
    std::atomic<bool> stopped = false, ended = false;

    int64_t bytes = 0;
    std::string start;    // of the answer, as long as the mark
    std::string problem;  // why the answer was not taken to its end
    std::string placed;   // the path that the file got

    bool Take(std::string_view piece);
    Status Fetch();
    Status Place();
};

bool CDnldFile::Transfer::Take(std::string_view piece) {
    if (stopped) return false;
    start += piece.substr(0, kNotFoundMark.size() - std::min(start.size(), kNotFoundMark.size()));
    bytes += static_cast<int64_t>(piece.size());
    if (SameNoCase(start, kNotFoundMark)) problem = "File not Found";
    else if (expected > 0 && bytes > expected)
        problem = Format("Downloaded file is the wrong size (%lld, should be %lld)", static_cast<long long>(bytes),
                         static_cast<long long>(expected));
    else if (std::fwrite(piece.data(), 1, piece.size(), work.file.get()) != piece.size())
        problem = Format("Unable to write work file (%s): %s", work.path.c_str(), std::strerror(errno));
    return problem.empty();
}

Status CDnldFile::Transfer::Fetch() {
    const auto tell = [this](int message, auto value) {
        PostMessage(engine, WindowMessage::With(message, std::move(value), number));
    };
    std::string step;
    Clock::time_point told{};
    HttpRequest request{.url = url, .refuseErrors = true};
    request.onStep = [&](HttpStep reached) {
        step = TextOf(reached);
        tell(kStepReached, step);
    };
    request.onBody = [&](std::string_view piece) {
        if (bytes == 0) tell(kStepReached, step = "Downloading Data");
        return Take(piece);
    };
    request.onReceive = [&](uint64_t received, uint64_t total) {
        constexpr std::chrono::milliseconds kBetween(100);
        if (received > 0 && Clock::now() - told > kBetween) {
            told = Clock::now();
            tell(kBytesReceived,
                 std::pair(received, total > 0 ? total : static_cast<uint64_t>(std::max<int64_t>(0, expected))));
        }
        return !stopped;
    };
    HttpProblem why;
    const auto answer = SendHttp(request, &why);
    if (!problem.empty()) return Error{problem};
    if (!answer)
        return Error{std::string(TextOf(why)) + (step.empty() ? "" : " while " + step) + " (" + answer.Failure().text +
                     ")"};
    if (std::fflush(work.file.get()) != 0)
        return Error{Format("Unable to write work file (%s): %s", work.path.c_str(), std::strerror(errno))};
    if (expected > 0 && bytes != expected)
        return Error{Format("Downloaded file is the wrong size (%lld, should be %lld)", static_cast<long long>(bytes),
                            static_cast<long long>(expected))};
    if (bytes == 0) return Error{"Failed to download file or file not found at server.(0 bytes) downloaded"};
    return Place();
}

Status CDnldFile::Transfer::Place() {
    if (const Status made = MakeLocalFolder(folder); !made) return made;
    const std::string whole = replaces ? target : JoinPath({folder, ".~" + NewUuid() + ".tmp"});
    const auto failed = [&](std::string cause) {
        if (cause.starts_with(whole + ": ")) cause.erase(0, whole.size() + 2);
        return Error{"Unable to copy work file (" + work.path + ") to destination (" + target + "): " + cause};
    };
    if (target.empty()) return failed("the document has no name");
    auto file = ReplacingFile::Create(whole);
    if (!file) return failed(file.Failure().text);
    std::vector<uint8_t> piece(1 << 20);
    std::rewind(work.file.get());
    while (const size_t length = std::fread(piece.data(), 1, piece.size(), work.file.get())) {
        if (stopped) return failed("stopped");
        if (const Status written = file.Value()->Write(std::span(piece).first(length)); !written)
            return failed(written.Failure().text);
    }
    if (std::ferror(work.file.get())) return failed("the work file can't be read");
    if (const Status written = file.Value()->Commit(); !written) return failed(written.Failure().text);
    placed = target;
    if (replaces) return {};
    // An order that is opened again finds its own files.
    const auto named = FinishedFiles::PlaceBeside(whole, target, FinishedFiles::SameBytes::SameFile);
    if (named) placed = named.Value();
    else std::remove(whole.c_str());
    return named ? Status() : failed(named.Failure().text);
}

CDnldFile::CDnldFile(DownloadWatcher& watcher, const OrderSource& source)
    : m_watcher(watcher), m_source(source), m_messages([this](WindowMessage& message) { return OnMessage(message); }) {}

CDnldFile::~CDnldFile() {
    for (auto& [transfer, thread] : m_threads) transfer->stopped = true;
}

bool CDnldFile::StartDownload(CDnldDoc& document) {
    std::erase_if(m_threads, [](const auto& each) { return each.first->ended.load(); });
    m_document = &document;
    document.errorText.clear();
    if (document.state == kDocumentReused) {
        Finish({});
        PostMessage(m_messages.Handle(), {kTransferEnded, 0, 0, nullptr});
        return true;
    }
    document.state = kDocumentRunning;
    m_watcher.ShowDocument(&document);
    ShowStatus("Opening");
    auto work = WorkFile::Create();
    if (!work) {
        Finish(work.Failure());
        return false;
    }
    m_transfer.reset(new Transfer{.number = ++m_lastNumber,
                                  .url = document.GetDownloadUrl(m_source),
                                  .folder = document.localFolder,
                                  .target = document.GetLocalPath(),
                                  .expected = document.size,
                                  .replaces = document.replaces,
                                  .work = std::move(work.Value()),
                                  .engine = m_messages.Handle(),
                                  .start = {},
                                  .problem = {},
                                  .placed = {}});
    m_threads.emplace_back(m_transfer, std::jthread([transfer = m_transfer] { Run(*transfer); }));
    return true;
}

void CDnldFile::Run(Transfer& transfer) {
    Status result;
    try {
        result = transfer.Fetch();
    } catch (const std::exception& exception) {
        result = Error{std::string("Download Failure (") + exception.what() + ")"};
    }
    PostMessage(transfer.engine, WindowMessage::With(kTransferEnded, std::move(result), transfer.number));
    transfer.ended = true;
}

intptr_t CDnldFile::OnMessage(WindowMessage& message) {
    if (message.wParam != (m_transfer ? m_transfer->number : 0)) return 0;  // of one that was stopped
    if (const auto* step = message.Value<std::string>()) ShowStatus(*step);
    if (const auto* bytes = message.Value<std::pair<uint64_t, uint64_t>>()) {
        const auto [received, total] = *bytes;
        m_watcher.ShowProgress(
            total > 0 ? std::min(1.0, static_cast<double>(received) / static_cast<double>(total)) : 0,
            static_cast<int64_t>(received));
    }
    if (message.number != kTransferEnded) return 0;
    if (const auto* result = message.Value<Status>()) {
        if (*result && m_transfer->placed != m_transfer->target)
            m_document->localName = GetFilePart(m_transfer->placed, FilePart::Name);
        Finish(*result);
    }
    m_watcher.TakeNextDocument();
    return 0;
}

void CDnldFile::Finish(const Status& result) {
    m_document->state = result ? kDocumentComplete : kDocumentFailed;
    if (!result) m_document->errorText = result.Failure().text;
    Release();
}

void CDnldFile::Release() {
    m_document = nullptr;
    m_transfer.reset();
    m_watcher.ShowDocument(nullptr);
    ShowStatus({});
    m_watcher.ShowProgress(0, -1);
}

void CDnldFile::Abort(bool requeue) {
    if (!m_transfer) return;
    m_transfer->stopped = true;
    m_document->state = requeue ? kDocumentQueued : kDocumentFailed;
    m_document->errorText = requeue ? "" : "Download Failure while " + m_lastStatus;
    Release();
    PostMessage(m_messages.Handle(), {kTransferEnded, 0, 0, nullptr});
}

void CDnldFile::ShowStatus(const std::string& text) {
    m_lastStatus = text;
    m_watcher.ShowStatus(text);
}
