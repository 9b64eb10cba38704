/*
 * Puts the pages of several PDF files into one with qpdf, and the first pages of several TIFF
 * files into one with libtiff, without unpacking the pictures on them. For PDF, each source is
 * opened, its pages are appended and a bookmark is made for the first of them; the page data is
 * read from the sources only during writing, so they stay alive until then and are asked
 * afterwards whether a read failed. For TIFF, the tags and the packed strips are carried over page
 * by page. When writing fails, the half-made output is removed.
 */
#include "kits/page_joining.h"

#include <tiffio.h>

// The qpdf headers look at this, so it has to come before them. With 4 they use std::shared_ptr
// and leave PointerHolder out.
#define POINTERHOLDER_TRANSITION 4
#include <qpdf/ClosedFileInputSource.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFWriter.hh>

#include <cstdarg>
#include <cstdio>
#include <memory>
#include <stdexcept>

#include "platform/text.h"

namespace {

/// An entry of the bookmarks that shows a whole page.
QPDFObjectHandle MakeBookmark(QPDF& pdf, const std::string& title, QPDFObjectHandle page) {
    // Indirect, because the neighbours and the parent point to this entry and it points back to
    // them; direct objects can't form such circles.
    auto entry = pdf.makeIndirectObject(QPDFObjectHandle::newDictionary());
    auto place = QPDFObjectHandle::newArray();
    place.appendItem(page);
    place.appendItem(QPDFObjectHandle::newName("/Fit"));
    entry.replaceKey("/Title", QPDFObjectHandle::newUnicodeString(title));
    entry.replaceKey("/Dest", place);
    return entry;
}

// Links the entries into the two-way list that a PDF outline needs. The handles share their
// objects, so the changes reach the caller's entries although the vector is a copy. The list must
// not be empty, since front() and back() are taken. A positive /Count lets the viewer show the
// parent unfolded.
void SetChildren(QPDFObjectHandle parent, std::vector<QPDFObjectHandle> entries) {
    for (size_t i = 0; i < entries.size(); ++i) {
        entries[i].replaceKey("/Parent", parent);
        // The first entry gets no /Prev and the last no /Next. With A, B and C, the round for B
        // links A and B, the round for C links B and C.
        if (i == 0) continue;
        entries[i].replaceKey("/Prev", entries[i - 1]);
        entries[i - 1].replaceKey("/Next", entries[i]);
    }
    parent.replaceKey("/First", entries.front());
    parent.replaceKey("/Last", entries.back());
    parent.replaceKey("/Count", QPDFObjectHandle::newInteger(static_cast<long long>(entries.size())));
}

/// Opened for each read. The PDF kit takes what it can't read for an empty object and goes on; this remembers it.
class WatchedFile : public ClosedFileInputSource {
    // Runs one file operation and passes its result or its exception on unchanged, so the kit
    // behaves as it would without the watching.
    template <class Work>
    auto Watch(const Work& work) {
        try {
            return work();
        } catch (const std::exception& reason) {
            failure = Error{reason.what()};
            throw;
        }
    }

public:
    using ClosedFileInputSource::ClosedFileInputSource;
    size_t read(char* buffer, size_t length) override {
        return Watch([&] { return ClosedFileInputSource::read(buffer, length); });
    }
    qpdf_offset_t findAndSkipNextEOL() override {
        return Watch([&] { return ClosedFileInputSource::findAndSkipNextEOL(); });
    }
    qpdf_offset_t tell() override {
        return Watch([&] { return ClosedFileInputSource::tell(); });
    }
    void unreadCh(char character) override {
        Watch([&] { ClosedFileInputSource::unreadCh(character); });
    }
    // Only a negative offset from the beginning goes unwatched; from SEEK_CUR or SEEK_END negative
    // offsets are ordinary, and their failures count.
    void seek(qpdf_offset_t offset, int whence) override {
        // A damaged file may name places before its beginning; the kit mends that.
        if (offset < 0 && whence == SEEK_SET) return ClosedFileInputSource::seek(offset, whence);
        Watch([&] { ClosedFileInputSource::seek(offset, whence); });
    }

    // Converts to true as long as nothing has failed; a later failure replaces an earlier one.
    // JoinPdfFiles reads it after writing.
    Status failure;
};

// For a file opened for writing, closing also writes out what libtiff still holds back.
struct TiffCloser {
    void operator()(TIFF* file) const { TIFFClose(file); }
};
using TiffFile = std::unique_ptr<TIFF, TiffCloser>;

// A result other than 0 tells libtiff that the message is dealt with, so its global handlers
// aren't called as well.
int DropMessage(TIFF*, void*, const char*, const char*, va_list) { return 1; }

// Null when the file can't be opened. The handlers are set for this one file, so other users of
// libtiff in the process keep theirs.
TiffFile OpenTiffFile(const std::string& path, const char* mode) {
    std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(TIFFOpenOptionsAlloc(),
                                                                             TIFFOpenOptionsFree);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), DropMessage, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), DropMessage, nullptr);
    return TiffFile(TIFFOpenExt(path.c_str(), mode, options.get()));
}

// The type must be exactly the one libtiff uses for the tag: the value goes through untyped
// variable arguments, and a wrong size would spoil memory or the number. Where the file lacks the
// tag, the default of the standard is copied if there is one.
template <class Value>
void CopyTag(TIFF* from, TIFF* to, uint32_t tag) {
    Value value{};
    if (TIFFGetFieldDefaulted(from, tag, &value)) TIFFSetField(to, tag, value);
}

// Copies the current directory of one file as a new page of the other. The tags come first,
// because libtiff derives the number and layout of the strips from them.
bool CopyPage(TIFF* from, TIFF* to, size_t number, size_t count) {
    if (TIFFIsTiled(from)) return false;
    for (const uint32_t tag : {TIFFTAG_IMAGEWIDTH, TIFFTAG_IMAGELENGTH, TIFFTAG_ROWSPERSTRIP})
        CopyTag<uint32_t>(from, to, tag);
    // The strips are copied still packed, so compression, bit order and the sample layout must be
    // the same as in the source.
    for (const uint32_t tag : {TIFFTAG_BITSPERSAMPLE, TIFFTAG_SAMPLESPERPIXEL, TIFFTAG_COMPRESSION, TIFFTAG_PHOTOMETRIC,
                               TIFFTAG_FILLORDER, TIFFTAG_ORIENTATION, TIFFTAG_PLANARCONFIG, TIFFTAG_RESOLUTIONUNIT})
        CopyTag<uint16_t>(from, to, tag);
    for (const uint32_t tag : {TIFFTAG_XRESOLUTION, TIFFTAG_YRESOLUTION}) CopyTag<float>(from, to, tag);
    char* software = nullptr;
    if (TIFFGetField(from, TIFFTAG_SOFTWARE, &software)) TIFFSetField(to, TIFFTAG_SOFTWARE, software);
    uint32_t profileSize = 0;
    void* profile = nullptr;
    if (TIFFGetField(from, TIFFTAG_ICCPROFILE, &profileSize, &profile))
        TIFFSetField(to, TIFFTAG_ICCPROFILE, profileSize, profile);
    // Page numbers count from 0 here: the second of three pages gets 1 and 3.
    TIFFSetField(to, TIFFTAG_SUBFILETYPE, FILETYPE_PAGE);
    TIFFSetField(to, TIFFTAG_PAGENUMBER, static_cast<int>(number), static_cast<int>(count));

    std::vector<uint8_t> strip;
    for (uint32_t i = 0; i < TIFFNumberOfStrips(from); ++i) {
        constexpr uint64_t kLongest = uint64_t{1} << 30;
        const uint64_t size = TIFFGetStrileByteCount(from, i);
        // A damaged file can claim any size. This stops it before memory is taken; exactly 1 GiB
        // still passes.
        if (size > kLongest) return false;
        strip.resize(size);
        const auto bytes = static_cast<tmsize_t>(size);
        if (TIFFReadRawStrip(from, i, strip.data(), bytes) != bytes ||
            TIFFWriteRawStrip(to, i, strip.data(), bytes) != bytes)
            return false;
    }
    // Ends this page and starts an empty directory, so that the next page inherits no tags.
    return TIFFWriteDirectory(to) != 0;
}

}  // namespace

Status JoinPdfFiles(const std::vector<TitledFile>& parts, const std::string& title, const std::string& path) {
    try {
        // The sources are read while the file is written, and opened for each read: there can be many.
        std::vector<std::shared_ptr<WatchedFile>> files;
        // Streams of copied pages are still read from these documents in writer.write(), so none
        // may go before that.
        std::vector<std::unique_ptr<QPDF>> sources;
        QPDF joined;
        joined.emptyPDF();
        joined.setSuppressWarnings(true);
        QPDFPageDocumentHelper pages(joined);
        std::vector<QPDFObjectHandle> bookmarks;
        for (const TitledFile& part : parts) {
            // The index that the part's first page will get. With parts of 3 and 2 pages it is 0,
            // then 3.
            const size_t first = joined.getAllPages().size();
            auto& source = *sources.emplace_back(std::make_unique<QPDF>());
            source.setSuppressWarnings(true);
            source.processInputSource(files.emplace_back(std::make_shared<WatchedFile>(part.path.c_str())));
            for (auto& page : QPDFPageDocumentHelper(source).getAllPages()) pages.addPage(page, false);
            if (joined.getAllPages().size() == first) return Error{part.path + ": the file has no page."};
            // The page is fetched from the joined document, as adding it made a copy there; the
            // source's own page would belong to another document.
            bookmarks.push_back(MakeBookmark(joined, part.title, joined.getAllPages()[first]));
        }
        if (bookmarks.empty()) return Error{path + ": there is no page to write."};
        if (!title.empty()) {
            auto outlines = joined.makeIndirectObject(QPDFObjectHandle::newDictionary());
            outlines.replaceKey("/Type", QPDFObjectHandle::newName("/Outlines"));
            const auto top = MakeBookmark(joined, title, joined.getAllPages().front());
            SetChildren(top, bookmarks);
            SetChildren(outlines, {top});
            joined.getRoot().replaceKey("/Outlines", outlines);
            joined.getRoot().replaceKey("/PageMode", QPDFObjectHandle::newName("/UseOutlines"));
        }
        QPDFWriter writer(joined, path.c_str());
        writer.setMinimumPDFVersion("1.6");  // sheets above 200 inches have units of their own
        writer.write();
        // Only now have all streams been read. Without this check an unreadable source would leave
        // a file with empty objects that looks like a success; the exception leads to the removal
        // below.
        for (const auto& file : files)
            if (!file->failure) throw std::runtime_error(file->failure.Failure().text);
        return {};
    } catch (const std::exception& failure) {
        // The writer is gone by now and has closed the file.
        std::remove(path.c_str());
        return Error{path + ": the pages can't be joined: " + failure.what()};
    }
}

Status JoinTiffFiles(const std::vector<std::string>& files, const std::string& path) {
    TiffFile joined = OpenTiffFile(path, "w");
    bool written = joined != nullptr;
    for (size_t i = 0; written && i < files.size(); ++i) {
        // A freshly opened file stands at its first directory, hence only that page is copied.
        // Each source is closed before the next is opened.
        const TiffFile page = OpenTiffFile(files[i], "r");
        written = page && CopyPage(page.get(), joined.get(), i, files.size());
    }
    // Closed before the result is used: the file must be complete for the caller, or no longer
    // open when it is removed.
    joined.reset();
    if (written) return {};
    std::remove(path.c_str());
    return Error{path + ": the pages can't be joined."};
}
