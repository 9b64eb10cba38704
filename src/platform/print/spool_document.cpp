/*
 * Sends one document to a printer over a single connection, which Open makes and the later steps
 * use. The order is Open, Start, StartData, Write as often as needed, then End. A failing step
 * keeps the CUPS error code for ErrorCode, and a job that End hasn't completed is cancelled by the
 * destructor.
 */
#include "platform/print/print_server.h"
#include "platform/print/spooler.h"
#include "platform/text.h"

struct SpoolDocument::State {
    explicit State(const Spooler& owner) : spooler(owner) {}

    const Spooler& spooler;
    std::unique_ptr<PrintServer> server;
    std::string printer;
    int job = 0, error = 0;
    bool complete = false;

    Status Failed(const Error& failure) {
        error = cupsLastError();
        return failure;
    }
    Status Failed() { return Failed(server->Failure()); }
};

SpoolDocument::SpoolDocument(const Spooler& spooler) : m(new State(spooler)) {}

SpoolDocument::~SpoolDocument() {
    // Job 0 means that Start made none, so there is nothing to cancel.
    if (m->job == 0 || m->complete) return;
    m->server.reset();  // the server drops what it has got of the document
    (void)m->spooler.CancelJob(m->job);
}

Status SpoolDocument::Open(const std::string& printer) {
    auto server = PrintServer::Connect(m->spooler.Server());
    if (!server) return m->Failed(server.Failure());
    m->server = std::move(server.Value());
    m->printer = printer;
    // Asks for one attribute only, to learn whether the printer exists. One that takes no jobs
    // passes here and fails in Start.
    const auto found = m->server->Ask(PrintServer::Request(IPP_OP_GET_PRINTER_ATTRIBUTES, printer, {"printer-name"}));
    return found ? Status() : m->Failed(found.Failure());
}

Status SpoolDocument::Start(const std::string& title, const std::vector<PrintOption>& options) {
    ipp_t* request = PrintServer::Request(IPP_OP_CREATE_JOB, m->printer);
    ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_NAME, "job-name", nullptr,
                 CutText(title, IPP_MAX_NAME - 1).c_str());
    cups_option_t* list = nullptr;
    int count = 0;
    // A name given twice keeps its last value, so the count can be smaller than the number of
    // options.
    for (const PrintOption& option : options)
        count = cupsAddOption(option.name.c_str(), option.value.c_str(), count, &list);
    cupsEncodeOptions2(request, count, list, IPP_TAG_JOB);
    cupsFreeOptions(count, list);
    const auto made = m->server->Ask(request);
    if (!made) return m->Failed(made.Failure());
    m->job = ippGetInteger(ippFindAttribute(made.Value().get(), "job-id", IPP_TAG_INTEGER), 0);
    return {};
}

Status SpoolDocument::StartData(const std::string& format) {
    m->server->RestartPatience();
    const http_status_t status =
        cupsStartDocument(m->server->Http(), m->printer.c_str(), m->job, nullptr, format.c_str(), 1);
    // CONTINUE means that the server is ready for the data, not that it has accepted the document.
    return status == HTTP_STATUS_CONTINUE ? Status() : m->Failed();
}

Status SpoolDocument::Write(std::span<const uint8_t> bytes) {
    m->server->RestartPatience();
    const http_status_t status =
        cupsWriteRequestData(m->server->Http(), reinterpret_cast<const char*>(bytes.data()), bytes.size());
    return status == HTTP_STATUS_CONTINUE ? Status() : m->Failed();
}

Status SpoolDocument::End() {
    m->server->RestartPatience();
    // The IPP successes are 0 to 2, so a job with ignored or conflicting options counts as
    // complete too.
    m->complete = cupsFinishDocument(m->server->Http(), m->printer.c_str()) <= IPP_STATUS_OK_CONFLICTING;
    return m->complete ? Status() : m->Failed();
}

int SpoolDocument::JobId() const { return m->job; }
int SpoolDocument::ErrorCode() const { return m->error; }
