#include "core/sheet_sizes.h"

#include <algorithm>
#include <cmath>

#include "core/settings.h"
#include "core/shared_rows.h"
#include "core/strings.h"
#include "core/utilities.h"
#include "platform/log_file.h"
#include "platform/text.h"
#include "records/sheet_sizes.h"
#include "tableconnect/table_connector.h"

namespace {

constexpr char kTable[] = "tblSheetSizes";

constexpr double kMillimetres = 25.4;
constexpr int kTextInvalidSize = 356, kTextTooLarge = 357, kTextNoCategory = 358;

const Error kNameTaken{"A custom sheet size with this name already exists."};
const Error kNotStored{"The sheet size could not be saved in the database."};

void SelectCategory(const std::vector<SheetInfoPtr>& from, int category, std::vector<SheetInfoPtr>& to) {
    for (const auto& sheet : from)
        if (sheet->SheetCategory == category) to.push_back(sheet);
}

_tagSheetInfo ReadSheet(const Recordset& rows) {
    _tagSheetInfo sheet;
    sheet.SheetSizeID = rows.Field("SheetSizeID").ToInt();
    sheet.SheetCategory = rows.Field("SheetCategory").ToInt();
    sheet.SheetSizeX = static_cast<float>(rows.Field("SheetSizeX").ToDouble());
    sheet.SheetSizeY = static_cast<float>(rows.Field("SheetSizeY").ToDouble());
    sheet.SheetSize = rows.Field("SheetSize").ToText();
    sheet.ShortName = rows.Field("ShortName").ToText();
    sheet.SheetSizeMM = rows.Field("SheetSizeMM").ToText();
    // Stays in the list, so that it can be corrected or removed there.
    for (const char* column : {"SheetSizeX", "SheetSizeY", "SheetCategory"})
        if (!rows.Field(column).IsNull() && !rows.Field(column).IsNumber())
            TraceLog("sheet size %s: %s is no number", sheet.ShortName.c_str(), column);
    return sheet;
}

RowValues ValuesOf(const _tagSheetInfo& sheet) {
    return {{"SheetSizeX", Format("%f", double{sheet.SheetSizeX}), ColumnValue::Number},
            {"SheetSizeY", Format("%f", double{sheet.SheetSizeY}), ColumnValue::Number},
            {"SheetSize", sheet.SheetSize},
            {"SheetCategory", std::to_string(sheet.SheetCategory), ColumnValue::Number},
            {"ShortName", sheet.ShortName},
            {"SheetSizeMM", sheet.SheetSizeMM}};
}

}  // namespace

SheetCategoryFlags ParseSheetOptions(const std::string& text) {
    SheetCategoryFlags flags{};
    for (size_t i = 0; i < flags.size() && i < text.size(); ++i) flags[i] = text[i] == '1';
    return flags;
}

std::string FormatSheetOptions(const SheetCategoryFlags& flags) {
    std::string text;
    for (const bool flag : flags) text += flag ? '1' : '0';
    return text;
}

bool OffersOtherSizes(const SheetCategoryFlags& offered) {
    const auto has = [&](int category) { return offered[static_cast<size_t>(category - 1)]; };
    if (!has(kSheetCustom)) return false;
    if (const int chosen = CSettingsManager().GetOtherSheetSizes(); chosen != 0) return chosen == 1;
    return has(kSheetAnsi) || has(kSheetArch) || !(has(kSheetIsoA) || has(kSheetIsoB) || has(kSheetIsoC));
}

std::string CustomSheetEntry(const _tagSheetInfo& sheet, bool millimetres) {
    return sheet.ShortName + "    [" + (millimetres ? sheet.SheetSizeMM : sheet.SheetSize) + "]";
}

std::string StandardSheetEntry(const _tagSheetInfo& sheet) { return sheet.ShortName + " ( " + sheet.SheetSize + " )"; }

Result<_tagSheetInfo> MakeCustomSheet(float width, float height, int category, const std::string& shortName,
                                      const _tagSheetInfo* edited) {
    if (category < 1 || category > kSheetCategories) return Error{LoadResString(kTextNoCategory)};
    if (!(width > 0 && height > 0)) return Error{LoadResString(kTextInvalidSize)};
    if (width > kLargestCustomSize || height > kLargestCustomSize) return Error{LoadResString(kTextTooLarge)};
    _tagSheetInfo sheet = edited ? *edited : _tagSheetInfo{};
    sheet.SheetSizeX = width;
    sheet.SheetSizeY = height;
    sheet.SheetCategory = category;
    sheet.SheetSize = FormatSheetSizeName(width, height);
    sheet.SheetSizeMM = FormatMetricSheetSizeName(sheet.SheetSize);
    sheet.ShortName = shortName.empty() ? sheet.SheetSize + " in" : shortName;
    return sheet;
}

SheetLengthField::SheetLengthField(double inches, bool metric) : m_inches(inches), m_shown(inches), m_metric(metric) {
    // Lengths pass through single precision: 210 mm must not become 211.
    if (metric) m_shown = std::ceil(inches * kMillimetres - 0.001);
}

double SheetLengthField::ToInches(double entered) const {
    if (std::abs(entered - m_shown) < 0.0001) return m_inches;
    return m_metric ? entered / kMillimetres : entered;
}

void CSheetSizeManager::LoadBuiltInSheetSizes() {
    m_builtIn.clear();
    for (const StandardSheetSize& standard : StandardSheetSizeTable()) {
        _tagSheetInfo sheet;
        sheet.SheetSizeX = static_cast<float>(standard.widthInches);
        sheet.SheetSizeY = static_cast<float>(standard.heightInches);
        sheet.SheetCategory = standard.category;
        sheet.ShortName = standard.longName;
        sheet.SheetSize = Format("%.2f x %.2f", standard.widthInches, standard.heightInches);
        if (sheet.ShortName.ends_with(" mm")) {
            sheet.SheetWidthMM = static_cast<float>(std::round(standard.width / 400 * kMillimetres));
            if (sheet.ShortName.starts_with("A0 "))
                sheet.SheetHeightMM = static_cast<float>(std::round(standard.height / 400 * kMillimetres));
        }
        m_builtIn.push_back(std::make_shared<const _tagSheetInfo>(std::move(sheet)));
    }
}

bool CSheetSizeManager::LoadSheetSizes() {
    m_loaded = false;
    ClearCustomSheetSizes();
    LoadBuiltInSheetSizes();
    if (!m_database.GetConnection()) return false;
    m_database.HasNews(m_mark);
    m_loaded = ReadCustomSizes();
    return true;
}

bool CSheetSizeManager::ReadCustomSizes() const {
    std::string error;
    Recordset rows;
    ConnectionPtr connection = m_database.GetConnection();
    if (!CLocalDB().GetRecordset(connection, "select * from tblSheetSizes", rows, error)) return false;
    m_custom.clear();
    for (; !rows.IsEOF(); rows.MoveNext()) m_custom.push_back(std::make_shared<const _tagSheetInfo>(ReadSheet(rows)));
    return true;
}

void CSheetSizeManager::Refresh() const {
    if (m_loaded && m_database.HasNews(m_mark) && !ReadCustomSizes()) m_mark = -1;  // next time again
}

bool CSheetSizeManager::GetEnabledSheetSizes(std::vector<SheetInfoPtr>& sheets, bool withBuiltIn) const {
    Refresh();
    const SheetCategoryFlags offered = ParseSheetOptions(CSettingsManager().GetSheetOptions());
    for (int category = 1; category <= kSheetCategories; ++category) {
        if (!offered[static_cast<size_t>(category - 1)]) continue;
        SelectCategory(m_custom, category, sheets);
        if (withBuiltIn && (category != kSheetCustom || OffersOtherSizes(offered)))
            SelectCategory(m_builtIn, category, sheets);
    }
    return true;
}

bool CSheetSizeManager::GetCustomSheetSizes(int category, std::vector<SheetInfoPtr>& sheets) const {
    Refresh();
    sheets.clear();
    SelectCategory(m_custom, category, sheets);
    return true;
}

bool CSheetSizeManager::GetBuiltInSheetSizes(int category, std::vector<SheetInfoPtr>& sheets) const {
    sheets.clear();
    SelectCategory(m_builtIn, category, sheets);
    return true;
}

int CSheetSizeManager::FindCustomByShortName(const std::string& name) const {
    const auto found =
        std::ranges::find_if(m_custom, [&](const auto& sheet) { return SameNoCase(sheet->ShortName, name); });
    return found == m_custom.end() ? -1 : static_cast<int>(found - m_custom.begin());
}

int CSheetSizeManager::FindCustomById(int id) const {
    const auto found = std::ranges::find_if(m_custom, [id](const auto& sheet) { return sheet->SheetSizeID == id; });
    return found == m_custom.end() ? -1 : static_cast<int>(found - m_custom.begin());
}

Status CSheetSizeManager::AddCustomSheetSize(_tagSheetInfo& sheet) {
    // Without the stored sizes a name could be given twice.
    if (!m_loaded) LoadSheetSizes();
    if (!m_loaded) return kNotStored;
    Refresh();
    if (HasCustomShortName(sheet)) return kNameTaken;
    const Result<int> added = InsertSharedRow(m_database, kTable, ValuesOf(sheet));
    if (!added) return kNotStored;
    sheet.SheetSizeID = added.Value();
    m_custom.push_back(std::make_shared<const _tagSheetInfo>(sheet));
    return {};
}

Status CSheetSizeManager::UpdateCustomSheetSize(const _tagSheetInfo& sheet, const _tagSheetInfo* before) {
    Refresh();
    // Sizes are told apart by their names, so another one must not have it.
    for (const auto& other : m_custom)
        if (other->SheetSizeID != sheet.SheetSizeID && SameNoCase(other->ShortName, sheet.ShortName)) return kNameTaken;
    const SharedRow row{kTable, "SheetSizeID", sheet.SheetSizeID, sheet.ShortName,
                        [](const Recordset& rows) { return ValuesOf(ReadSheet(rows)); }};
    const RowValues old = before ? ValuesOf(*before) : RowValues();
    const Status stored = UpdateSharedRow(m_database, row, before ? &old : nullptr, ValuesOf(sheet));
    return stored && ReadCustomSizes() ? Status() : kNotStored;
}

bool CSheetSizeManager::DeleteCustomSheetSize(const std::string& shortName) {
    if (FindCustomByShortName(shortName) < 0) return false;
    const std::string name = shortName;  // the caller's text may be that of the record
    ConnectionPtr connection = m_database.GetConnection();
    std::string error;
    if (!CLocalDB().RawExecute(connection, "delete from tblSheetSizes where ShortName='" + EscapeSql(name) + "' ",
                               error))
        return false;
    std::erase_if(m_custom, [&](const auto& sheet) { return SameNoCase(sheet->ShortName, name); });
    return true;
}

std::vector<SheetInfoPtr> ReadEnabledSheetSizes() {
    ApplicationDatabase database;
    CSheetSizeManager sizes(database);
    sizes.LoadSheetSizes();
    std::vector<SheetInfoPtr> sheets;
    sizes.GetEnabledSheetSizes(sheets, true);
    return sheets;
}
