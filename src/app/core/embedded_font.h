#pragma once

#include <string>

/// A font that came inside a drawing package, usable by the program while the object lives. Needs the application object.
class CEmbeddedFont {
public:
    CEmbeddedFont(const std::string& path, const std::string& faceName, bool regular);
    virtual ~CEmbeddedFont();
    CEmbeddedFont(const CEmbeddedFont&) = delete;
    CEmbeddedFont& operator=(const CEmbeddedFont&) = delete;

    bool IsLoaded() const { return m_id >= 0; }
    /// Holds only some of the font's characters.
    bool IsSubsetted() const { return m_subsetted; }
    bool IsRegular() const { return m_regular; }
    /// The name that the drawing uses.
    const std::string& FaceName() const { return m_faceName; }
    /// The name to ask the system for: one of its own while the font is loaded, else the name that the drawing uses.
    const std::string& Family() const { return m_family; }

private:
    int m_id = -1;
    bool m_subsetted = false;
    bool m_regular;
    std::string m_faceName;
    std::string m_family;
};

/// Writes an installed font in its embedded form into the file "fontTmp" of the user's temporary folder and tells its
/// Windows character set. False when the font is missing, its licence forbids it, or the file can't be written; no file
/// is left then.
bool EmbedFontToFile(int& characterSet, const std::string& faceName);
/// Where EmbedFontToFile writes.
std::string EmbeddedFontFile();
