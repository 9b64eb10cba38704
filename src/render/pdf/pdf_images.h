#pragma once

#include "render/pdf/pdf_objects.h"
#include "render/writers/vector_sheet_drawer.h"

/// How a picture gets into a PDF page. Where its white shows what lies beneath and its colours hide it, it is a mask,
/// or it needs two objects: the first one darkens the page to the picture's darkest colour, the second one, black in
/// place of white, lightens it.
struct PdfImageUse {
    enum Kind { Plain, Mask, Darken, Lighten, Pair } kind = Plain;
    /// The palette entry that a mask paints.
    int painted = 1;
    ColorRef paint = kBlack;
    bool hidden = false;    // a mask that leaves no mark

    static PdfImageUse Of(const PictureView& picture, int rasterOperation, bool opaque);
    int Objects() const { return kind == Pair ? 2 : 1; }
};

/// Writes image objects with their colour tables, which get the numbers from `nextPalette` on.
class PdfImageWriter {
public:
    PdfImageWriter(PdfObjects& objects, int nextPalette, bool grey)
        : m_objects(objects), m_nextPalette(nextPalette), m_grey(grey) {}
    /// For a pair both objects, with this number and the next one.
    Status Write(int number, const PictureView& picture, const PdfImageUse& use, int rasterOperation, bool opaque);
    int NextPalette() const { return m_nextPalette; }

private:
    struct Coding;
    Status WriteOne(int number, const PictureView& picture, const Coding& coding);
    Status WriteStencil(int number, const PictureView& picture);
    /// The colour space of an image, whose table follows it.
    std::string Indexed() const;
    void WritePalette(std::span<const PaletteEntry> palette);

    PdfObjects& m_objects;
    int m_nextPalette;
    const bool m_grey;
};
