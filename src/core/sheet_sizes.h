#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "core/application_database.h"

/// A named paper size; built-in or made by the user.
struct _tagSheetInfo {
    int SheetSizeID = -1;  // -1: built-in, or not stored yet
    float SheetSizeX = 0;  // inches
    float SheetSizeY = 0;
    float SheetWidthMM = 0;  // built-in metric sizes only; the height only for A0
    float SheetHeightMM = 0;
    std::string SheetSize;  // "8.50 x 11.00", of custom sizes "8.50x11"
    int SheetCategory = 0;  // 1 ANSI, 2 ARCH, 3 ISO A, 4 ISO B, 5 ISO C, 6 custom and others
    std::string ShortName;  // as shown
    std::string SheetSizeMM;
};
using SheetInfoPtr = std::shared_ptr<const _tagSheetInfo>;

constexpr int kSheetCategories = 6;
/// Widths and heights of custom sizes, in inches: for the check and the spin buttons alike.
constexpr float kSmallestSpinSize = 1;
constexpr float kLargestCustomSize = 120;

/// Which categories are offered, as the SheetOptions setting holds them: "101000".
using SheetCategoryFlags = std::array<bool, kSheetCategories>;
SheetCategoryFlags ParseSheetOptions(const std::string& text);
std::string FormatSheetOptions(const SheetCategoryFlags& flags);
/// SUPER-B, LEGAL and PHOTO share the category of the custom sizes, though nobody made them here: OtherSheetSizes says
/// whether they are offered with those (1) or not (2). Until the operator has decided, not beside ISO series alone.
bool OffersOtherSizes(const SheetCategoryFlags& offered);

/// The entries of the lists: "Poster    [30x42]", "ANSI-A 8.5 x 11 in ( 8.50 x 11.00 )".
std::string CustomSheetEntry(const _tagSheetInfo& sheet, bool millimetres);
std::string StandardSheetEntry(const _tagSheetInfo& sheet);

/// A record made of what the operator entered; edited is the size being changed, null for a new one. The failure is the
/// message to show. Category 0: none selected.
Result<_tagSheetInfo> MakeCustomSheet(float width, float height, int category, const std::string& shortName,
                                      const _tagSheetInfo* edited);

/// A length in a field that shows whole millimetres or inches. What the operator left as it was comes back unchanged.
class SheetLengthField {
public:
    SheetLengthField(double inches, bool metric);
    double Shown() const { return m_shown; }
    double ToInches(double entered) const;

private:
    double m_inches, m_shown;
    bool m_metric;
};

/// All sheet sizes in memory, the custom ones also in the database; they are read anew when another program changed
/// them. For the UI thread; the records that it hands out stay valid after they left its lists.
class CSheetSizeManager {
public:
    explicit CSheetSizeManager(ApplicationDatabase& database) : m_database(database) {}
    virtual ~CSheetSizeManager() = default;

    /// False only without a database; the built-in sizes are there in any case.
    bool LoadSheetSizes();
    void LoadBuiltInSheetSizes();
    void ClearCustomSheetSizes() { m_custom.clear(); }

    /// Appends the sizes of the offered categories: of each first the custom, then the built-in ones.
    bool GetEnabledSheetSizes(std::vector<SheetInfoPtr>& sheets, bool withBuiltIn) const;
    bool GetCustomSheetSizes(int category, std::vector<SheetInfoPtr>& sheets) const;
    bool GetBuiltInSheetSizes(int category, std::vector<SheetInfoPtr>& sheets) const;

    /// Positions in the custom list; -1 when there is none. Names without regard to case.
    int FindCustomByShortName(const std::string& name) const;
    int FindCustomById(int id) const;
    bool HasCustomShortName(const _tagSheetInfo& sheet) const { return FindCustomByShortName(sheet.ShortName) >= 0; }

    /// Stores a new size and gives the record its id. Fails when the name is taken.
    Status AddCustomSheetSize(_tagSheetInfo& sheet);
    /// Changes the stored size with the record's id; after a failure table and list are as before.
    /// Only what differs from the size as it was before the operator changed it (null: as it is stored) is written.
    Status UpdateCustomSheetSize(const _tagSheetInfo& sheet, const _tagSheetInfo* before = nullptr);
    bool DeleteCustomSheetSize(const std::string& shortName);

private:
    void Refresh() const;
    bool ReadCustomSizes() const;

    ApplicationDatabase& m_database;
    mutable std::vector<SheetInfoPtr> m_custom;
    std::vector<SheetInfoPtr> m_builtIn;
    mutable int64_t m_mark = 0;
    bool m_loaded = false;  // the custom ones were read
};

/// The sizes that are offered now, for work without windows: read on a connection of its own.
std::vector<SheetInfoPtr> ReadEnabledSheetSizes();
