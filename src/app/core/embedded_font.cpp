/*
 * Moves fonts in and out of their embedded form: the class unpacks a font file and registers it
 * with Qt under a random family name, and EmbedFontToFile packs an installed font into one file in
 * the private temporary folder. Both log a failed conversion, and the class then keeps the
 * drawing's name as its family.
 */
#include "app/core/embedded_font.h"

#include <QFontDatabase>
#include <QFontInfo>
#include <QRawFont>

#include <filesystem>

#include "Include/LogFile.h"
#include "kits/embedded_font.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/text.h"

CEmbeddedFont::CEmbeddedFont(const std::string& path, const std::string& faceName, bool regular)
    : m_regular(regular), m_faceName(faceName), m_family(faceName) {
    const auto file = ReadWholeFile(path);
    if (!file) return;
    const auto data = UnpackEmbeddedFont(file.Value());
    if (!data) {
        TraceLog("%s: %s", path.c_str(), data.Failure().text.c_str());
        return;
    }
    // Under its own name it would take the place of an installed font in the whole program.
    const std::string family = "Embedded " + RandomName(10);
    m_id = QFontDatabase::addApplicationFontFromData(QByteArray::fromStdString(RenameFont(data.Value().font, family)));
    if (m_id < 0) return;
    m_family = family;
    m_subsetted = data.Value().subsetted;
}

// Copying is barred, so each registration is taken back once.
CEmbeddedFont::~CEmbeddedFont() {
    if (m_id >= 0) QFontDatabase::removeApplicationFont(m_id);
}

// One fixed name: a second call replaces the result of the first.
std::string EmbeddedFontFile() { return JoinPath({PrivateTempFolder(), "fontTmp"}); }

bool EmbedFontToFile(int& characterSet, const std::string& faceName) {
    const std::string path = EmbeddedFontFile();
    std::error_code error;
    // Removed before any check, so that an early return leaves no font of an earlier call behind.
    std::filesystem::remove(path, error);

    const QFont wanted(QString::fromStdString(faceName));
    // A replacement for a missing font is not the font.
    if (!SameNoCase(QFontInfo(wanted).family().toStdString(), faceName)) return false;
    // The table without a name is the whole file.
    const QByteArray font = QRawFont::fromFont(wanted).fontTable("\0\0\0\0");
    // Only a view: the byte array must live until MakeEmbeddedFont is done.
    const std::string_view bytes(font.constData(), static_cast<size_t>(font.size()));
    characterSet = CharacterSetOfFont(bytes);
    const auto stream = MakeEmbeddedFont(bytes);
    const Status saved = stream ? SaveWholeFile(path, stream.Value()) : Status(stream.Failure());
    if (!saved) TraceLog("%s: %s", faceName.c_str(), saved.Failure().text.c_str());
    return static_cast<bool>(saved);
}
