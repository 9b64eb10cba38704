#pragma once

#include <memory>
#include <string>

#include "platform/gdi/font.h"

/// A font that came inside a drawing package: texts of the device context find it under its face name while this lives.
class CEmbeddedFont {
public:
    CEmbeddedFont(const std::string& path, std::string faceName, bool regular);
    virtual ~CEmbeddedFont() = default;

    bool IsLoaded() const { return m_font != nullptr; }
    /// Holds only some of the font's characters.
    bool IsSubsetted() const { return m_font && m_font->IsSubset(); }
    bool IsRegular() const { return m_regular; }
    const std::string& FaceName() const { return m_faceName; }

private:
    std::unique_ptr<PrivateFont> m_font;
    bool m_regular;
    std::string m_faceName;
};

/// Writes an installed font, or the one that is drawn in its place, in its embedded form into the file "fontTmp" of the
/// user's temporary folder and tells its Windows character set. False when its licence forbids that or the file can't
/// be written; no file is left then.
bool EmbedFontToFile(int& characterSet, const std::string& faceName);
/// Where EmbedFontToFile writes.
std::string EmbeddedFontFile();
