/*
 * Tells the kinds of DWF files apart and reads those that are packages: a zip archive behind a
 * short header. Open reads the manifest and keeps, for each plot section, the name of its
 * descriptor. ReadSheet parses such a descriptor when it is asked for and gives the paper and the
 * resources, whose files the caller then opens by their href. These names are looked up by Find,
 * which forgives differences in slashes and case.
 */
#include "kits/dwf/dwf_package.h"

#include <algorithm>
#include <cstdio>
#include <pugixml.hpp>
#include <string_view>

#include "kits/dwf/w2d_reader.h"
#include "platform/text.h"

namespace {

// Serves both as the number of bytes that ClassifyDwf looks at and as the offset of the archive in
// Open.
constexpr size_t kHeaderSize = 12;
constexpr int kFirstPackages = 600;

/// Prefixes vary from writer to writer.
std::string_view LocalName(std::string_view name) { return name.substr(name.find(':') + 1); }

// The result points into the document and is valid only as long as that is; it is empty when the
// attribute is missing.
std::string_view Attribute(const pugi::xml_node& node, std::string_view name) {
    for (const pugi::xml_attribute& attribute : node.attributes())
        if (LocalName(attribute.name()) == name) return attribute.value();
    return {};
}

/// Calls `each` for the elements of that name at any depth.
template <class Each>
void ForElements(const pugi::xml_node& root, std::string_view name, Each&& each) {
    struct Walker : pugi::xml_tree_walker {
        std::string_view name;
        Each* each = nullptr;
        bool for_each(pugi::xml_node& node) override {
            if (LocalName(node.name()) == name) (*each)(node);
            // Going on after a match finds elements of the same name inside it too.
            return true;
        }
    } walker;
    walker.name = name;
    walker.each = &each;
    // Traversing needs a node that isn't const; the copy is only a handle to the same element. The
    // root itself is not visited.
    pugi::xml_node(root).traverse(walker);
}

// Numbers beyond the limit are dropped, so a full count tells the callers that there were enough,
// not that there were no more.
std::vector<double> Numbers(std::string_view text, size_t most) {
    std::vector<std::string> parts;
    SplitString(std::string(text), " \t\r\n,", parts);
    std::vector<double> numbers;
    for (const std::string& part : parts)
        if (numbers.size() < most) numbers.push_back(ToNumber(part));
    return numbers;
}

DwfPaper ReadPaper(const pugi::xml_node& node) {
    DwfPaper paper;
    // Anything that doesn't begin with a small m counts as inches, also a missing unit.
    paper.inches = !Attribute(node, "units").starts_with('m');
    paper.width = ToNumber(Attribute(node, "width"));
    paper.height = ToNumber(Attribute(node, "height"));
    const auto colour = Numbers(Attribute(node, "color"), 3), clip = Numbers(Attribute(node, "clip"), 4);
    // A colour with fewer than three numbers leaves the default. Clamping comes before the cast,
    // which is undefined for values out of range: 300 becomes 255.
    if (colour.size() == 3)
        for (size_t i = 0; i < 3; ++i) paper.colour[i] = static_cast<uint8_t>(std::clamp(colour[i], 0.0, 255.0));
    // The clip stays unset unless all four numbers are there.
    if (clip.size() == 4) std::ranges::copy(clip, paper.clip.emplace().begin());
    return paper;
}

DwfResource ReadResource(const pugi::xml_node& node) {
    DwfResource resource;
    // The values are copied into strings, so the resource can outlive the document it was read
    // from.
    for (const auto& [name, field] : {std::pair{"role", &resource.role},
                                      {"href", &resource.href},
                                      {"objectId", &resource.objectId},
                                      {"canonicalName", &resource.canonicalName},
                                      {"logfontName", &resource.logfontName}})
        *field = Attribute(node, name);
    const std::string_view kind = LocalName(node.name());
    resource.graphic = kind == "GraphicResource" || kind == "ImageResource";
    // There may be fewer than 16 numbers, or none, so users have to look at the size.
    resource.transform = Numbers(Attribute(node, "transform"), 16);
    return resource;
}

}  // namespace

DwfKind ClassifyDwf(const std::string& path) {
    char head[kHeaderSize] = {};
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "rbe"),
                                                     [](FILE* f) { return f ? std::fclose(f) : 0; });
    // A file that can't be opened gives an empty head and is classified like one without content.
    const std::string_view read(head, file ? std::fread(head, 1, sizeof head, file.get()) : 0);
    if (read.starts_with("PK\3\4")) return DwfKind::OtherZip;
    const int version = W2dVersion(read);
    const bool package = read.starts_with("(DWF");
    if (version < 0) return DwfKind::Unknown;
    // With "(DWF" at the start, version 599 means an old drawing and 600 a package; without it,
    // 599 is unknown and 600 a stream.
    if (version < kFirstPackages) return package ? DwfKind::OldDrawing : DwfKind::Unknown;
    return package ? DwfKind::Package : DwfKind::Stream;
}

Result<std::unique_ptr<DwfPackage>> DwfPackage::Open(const std::string& path, const std::string& password) {
    auto zip = ZipReader::Open(path);
    // Some writers count the places in the archive from its own start.
    if (!zip || zip.Value()->Entries().empty()) zip = ZipReader::Open(path, kHeaderSize);
    if (!zip) return zip.Failure();
    std::unique_ptr<DwfPackage> package(new DwfPackage);
    package->m_path = path;
    package->m_zip = std::move(zip.Value());
    package->m_zip->SetPassword(password);

    // The password is set before this, so that it also serves for the manifest.
    const auto manifest = package->ReadFile("manifest.xml");
    if (!manifest) return manifest.Failure();
    pugi::xml_document document;
    if (!document.load_buffer(manifest.Value().data(), manifest.Value().size()))
        return Error{path + ": the list of sheets is damaged."};
    ForElements(document, "Section", [&](const pugi::xml_node& section) {
        // Sections of other types get no place in the list, so page numbers count plot sheets
        // only.
        if (Attribute(section, "type") != "com.autodesk.dwf.ePlot") return;
        // The sheet is added before its descriptor is known. One without a descriptor keeps its
        // number and fails only when it is read. The reference stays valid because the inner
        // search adds no sheets.
        std::string& description = package->m_sheets.emplace_back();
        ForElements(section, "Resource", [&](const pugi::xml_node& resource) {
            if (Attribute(resource, "role") == "descriptor") description = Attribute(resource, "href");
        });
    });
    return package;
}

Result<DwfSheet> DwfPackage::ReadSheet(int index) const {
    // The index counts from 0, while the message about a damaged description counts from 1.
    if (index < 0 || index >= SheetCount()) return Error{m_path + ": there is no such page."};
    const auto text = ReadFile(m_sheets[static_cast<size_t>(index)]);
    if (!text) return text.Failure();
    pugi::xml_document document;
    if (!document.load_buffer(text.Value().data(), text.Value().size()))
        return Error{m_path + ": the description of page " + std::to_string(index + 1) + " is damaged."};

    DwfSheet sheet;
    const pugi::xml_node page = document.document_element();
    sheet.name = Attribute(page, "name");
    // Only direct children are looked at here, whereas properties are searched at any depth within
    // their group.
    for (const pugi::xml_node& part : page.children()) {
        const std::string_view name = LocalName(part.name());
        if (name == "Paper") sheet.paper = ReadPaper(part);
        if (name == "Resources")
            for (const pugi::xml_node& resource : part.children())
                if (resource.type() == pugi::node_element) sheet.resources.push_back(ReadResource(resource));
        if (name == "Properties")
            ForElements(part, "Property", [&](const pugi::xml_node& property) {
                // Both the category and the name have to match, so a visible property of the same
                // name changes nothing.
                if (Attribute(property, "category") == "hidden" && Attribute(property, "name") == "_From_Classic" &&
                    SameNoCase(Attribute(property, "value"), "true"))
                    sheet.fromOldDrawing = true;
                if (Attribute(property, "name") == "company" && Attribute(property, "value") == kDwfWriter)
                    sheet.isOurs = true;
            });
    }
    return sheet;
}

// An exact match goes first, so that entries differing only in case stay distinct. For "a\b.w2d"
// it looks for "a/b.w2d" and then accepts "A/B.W2D".
std::optional<size_t> DwfPackage::Find(const std::string& href) const {
    std::string name = href;
    std::ranges::replace(name, '\\', '/');
    const auto& entries = m_zip->Entries();
    auto found = std::ranges::find(entries, name, &ZipEntry::name);
    if (found == entries.end())
        found = std::ranges::find_if(entries, [&](const ZipEntry& entry) { return SameNoCase(entry.name, name); });
    // An empty name finds nothing, even if an entry has no name.
    if (name.empty() || found == entries.end()) return std::nullopt;
    return static_cast<size_t>(found - entries.begin());
}

Result<ByteStream> DwfPackage::OpenFile(const std::string& href) const {
    if (const auto index = Find(href)) return m_zip->OpenEntry(*index);
    return Error{m_path + ": \"" + href + "\" is missing."};
}

Result<PackedZipEntry> DwfPackage::OpenPacked(const std::string& href) const {
    if (const auto index = Find(href)) return m_zip->OpenPacked(*index);
    return Error{m_path + ": \"" + href + "\" is missing."};
}

// Adds up the sizes that the archive states, without unpacking. Missing files count as nothing,
// and a file named by two resources counts twice. Each size is capped just below 4 GiB, so that
// absurd values can't make the sum overflow.
uint64_t DwfPackage::SizeOf(const DwfSheet& sheet) const {
    uint64_t size = 0;
    for (const DwfResource& resource : sheet.resources)
        if (const auto index = Find(resource.href))
            size += std::min<uint64_t>(m_zip->Entries()[*index].size, UINT32_MAX);
    return size;
}

Result<std::string> DwfPackage::ReadFile(const std::string& href, uint64_t mostBytes) const {
    auto stream = OpenFile(href);
    if (!stream) return stream.Failure();
    std::string bytes;
    std::vector<uint8_t> part(65536);
    while (const size_t count = stream.Value()(part)) {
        bytes.append(reinterpret_cast<const char*>(part.data()), count);
        // The limit applies to the bytes really unpacked, not to the size the archive states.
        // Memory can exceed it by one part of 64 KiB before the reading stops.
        if (bytes.size() > mostBytes) return Error{m_path + ": \"" + href + "\" is too large."};
    }
    return bytes;
}
