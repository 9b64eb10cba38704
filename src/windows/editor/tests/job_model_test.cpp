/*
 * Checks the editor's job model without a window, on jobs written as short strings. Fill turns
 * such a string into a job and Text turns the model back into one, so a test states its start and
 * its expected end in the same notation, and comparing the two tells whether a change was due.
 * Row, Rows and Names translate between file names and the row ids that the model works with. The
 * last test runs a long random sequence instead and checks the row lookup after each step.
 */
#include "windows/editor/job_model.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "core/settings.h"
#include "platform/text.h"

namespace {

// Overlays are built by the same function and get none of their own, since the inner call passes
// no list.
std::unique_ptr<CJobFileDef> File(const std::string& name, const std::vector<std::string>& overlays = {}) {
    auto node = std::make_unique<CJobFileDef>();
    node->record = std::make_unique<_tagJobFileInfo>();
    WriteField(node->record->name, name);
    for (const std::string& overlay : overlays) node->overlays.push_back(File(overlay));
    return node;
}

/// "A(a1 a2) B C"
void Fill(JobModel& model, const std::string& job) {
    // A name ends at a space or a bracket, and the space added to the text flushes the last one.
    // With "A(a1 a2) B" the "(" first stores A and then sets inside, so a1 and a2 become overlays
    // of A; the ")" stores a2 before it clears inside. The pointer in file stays good while the
    // list grows, because the list holds owning pointers and the nodes themselves don't move.
    CJobDef def;
    CJobFileDef* file = nullptr;
    std::string name;
    bool inside = false;
    for (const char c : job + " ") {
        if (c != ' ' && c != '(' && c != ')') {
            name += c;
            continue;
        }
        if (!name.empty()) {
            JobFileList& list = inside ? file->overlays : def.files;
            list.push_back(File(name));
            if (!inside) file = list.back().get();
        }
        name.clear();
        if (c == '(') inside = true;
        if (c == ')') inside = false;
    }
    model.SetJob(std::move(def));
}

// Has to give back what Fill was given, with single spaces and no empty brackets, because the
// tests compare it with the job string to learn whether anything changed.
std::string Text(const JobModel& model) {
    std::string text;
    for (const auto& file : model.Files()) {
        text += (text.empty() ? "" : " ") + ReadField(file->record->name);
        if (file->overlays.empty()) continue;
        text += "(";
        for (const auto& overlay : file->overlays)
            text += (text.back() == '(' ? "" : " ") + ReadField(overlay->record->name);
        text += ")";
    }
    return text;
}

// Gives the first row with this name, so names must be unique when it is called; after a copying
// drop two rows bear the same one.
JobRowId Row(const JobModel& model, const std::string& name) {
    for (const JobRowId row : model.AllRows())
        if (ReadField(model.Record(row)->name) == name) return row;
    return kNoRow;
}

std::vector<JobRowId> Rows(const JobModel& model, const std::string& names) {
    std::vector<std::string> pieces;
    SplitString(names, " ", pieces);
    std::vector<JobRowId> rows;
    for (const std::string& name : pieces) rows.push_back(Row(model, name));
    return rows;
}

std::string Names(const JobModel& model, const std::vector<JobRowId>& rows) {
    std::string names;
    for (const JobRowId row : rows) names += (names.empty() ? "" : " ") + ReadField(model.Record(row)->name);
    return names;
}

}  // namespace

TEST(JobModel, MovesTheSelectionAsABlock) {
    // Direction -1 is up and 1 is down. Scattered rows close up: with B and D of A B C D E, up
    // puts both before A, the row above the first selected one, and down puts both after E, the
    // row below the last.
    struct Case {
        const char *job, *selected;
        int direction;
        const char* result;
    };
    for (const Case& c : {Case{"A B C D E", "B D", -1, "B D A C E"}, Case{"A B C D E", "B D", 1, "A C E B D"},
                          Case{"A B C", "A", -1, "A B C"}, Case{"A B C", "C", 1, "A B C"},
                          Case{"A(a b c)", "b", -1, "A(b a c)"}, Case{"A(a b c) B", "b", 1, "A(a c b) B"},
                          Case{"A(a b) B", "b", 1, "A(a b) B"},           // an overlay never leaves its file this way
                          Case{"A B(b) C", "B b", -1, "B(b) A C"},        // once, not twice
                          Case{"A(a1 a2) B C", "a2 C", -1, "A(a1 a2) C B"}}) {  // a file never becomes an overlay
        SCOPED_TRACE(std::string(c.job) + " / " + c.selected);
        JobModel model;
        Fill(model, c.job);
        model.Select(Rows(model, c.selected));
        const bool moved = model.MoveSelected(c.direction);
        EXPECT_EQ(Text(model), c.result);
        // The return value and the modified mark must both agree with a visible change, so a move
        // at the edge leaves the job unmodified.
        EXPECT_EQ(moved, std::string(c.job) != c.result);
        EXPECT_EQ(model.IsModified(), moved);
        EXPECT_EQ(model.SelectedRows().size(), Rows(model, c.selected).size());
    }
}

TEST(JobModel, DropsTheSelection) {
    // A dropped file goes before the target file, so B on D gives A C B D. An overlay dropped on a
    // file goes to the end of that file's overlays. What is dropped on an overlay goes right after
    // it, and a file brings its own overlays behind it, hence A(a B b).
    struct Case {
        const char *job, *selected, *target;
        bool copy;
        const char* result;
    };
    for (const Case& c : {Case{"A B C D", "B", "D", false, "A C B D"}, Case{"A B C D", "B", "D", true, "A B C B D"},
                          Case{"A B C D", "C D", "A", false, "C D A B"}, Case{"A B C", "C", "A", true, "C A B C"},
                          Case{"A B", "A", "A", false, "A B"},
                          Case{"A(a) B", "a", "B", false, "A B(a)"},          // an overlay changes its file
                          Case{"A(a b) B", "a", "A", false, "A(b a) B"},
                          Case{"A(a) B(b)", "B", "a", false, "A(a B b)"},     // a file becomes an overlay
                          Case{"A(a) B(b)", "B", "a", true, "A(a B b) B(b)"},
                          Case{"A(a b) B", "A a", "b", false, "A(b a) B"},    // a file can't lie on itself
                          Case{"A(a) B C", "A a", "C", false, "B A(a) C"}}) {
        SCOPED_TRACE(std::string(c.job) + " / " + c.selected + " on " + c.target);
        JobModel model;
        Fill(model, c.job);
        model.Select(Rows(model, c.selected));
        // The target's id is looked up before the drop, while its name still stands for one row.
        EXPECT_EQ(model.DropSelected(Row(model, c.target), c.copy), std::string(c.job) != c.result);
        EXPECT_EQ(Text(model), c.result);
        EXPECT_EQ(model.IsModified(), std::string(c.job) != c.result);
    }
}

TEST(JobModel, ScopesTakeEnabledRows) {
    // Down begins after the selected file: B gives D E, as C is disabled. For an overlay it begins
    // with the first overlay of the same file, so b2 gives b1 b2 d. With nothing selected the
    // expected rows begin after A.
    struct Case {
        const char* selected;
        int scope;
        const char* rows;
    };
    for (const Case& c :
         {Case{"B C D", kScopeSelected, "B D"}, Case{"B", kScopeDown, "D E"}, Case{"", kScopeDown, "B D E"},
          Case{"B", kScopeAll, "A B D E"}, Case{"B", kScopeAllFiles, "A B D E"}, Case{"B", kScopeNone, ""},
          Case{"b2", kScopeDown, "b1 b2 d"}, Case{"b2", kScopeAll, "a b1 b2 d"}, Case{"A", 7, ""}}) {
        SCOPED_TRACE(std::string(c.selected) + " " + std::to_string(c.scope));
        JobModel model;
        Fill(model, "A(a) B(b1 b2) C D(d) E");
        // Written straight into the record, which doesn't set the modified mark; the check after
        // ChangeScope relies on that.
        model.Record(Row(model, "C"))->enabled = 0;
        model.Select(Rows(model, c.selected));
        EXPECT_EQ(Names(model, model.RowsInScope(c.scope)), c.rows);
        model.ChangeScope(c.scope, [](FileSettings& file) { file.copies = 7; });
        // Scope 7 lies outside the accepted numbers: it yields no rows and must leave the job
        // unmodified.
        EXPECT_EQ(model.IsModified(), c.scope == -1 || (c.scope > 0 && c.scope < 4));
    }
}

TEST(JobModel, SortsByNameAndPage) {
    JobModel model;
    Fill(model, "b.tif p.pdf A.tif p.pdf a.tif");
    // Pages 11 and 2 tell sorting by number from sorting by text, where 11 would come first.
    model.Record(model.FileAt(1))->page = 11;
    model.Record(model.FileAt(3))->page = 2;
    model.SortFiles(true);
    EXPECT_EQ(Text(model), "A.tif a.tif b.tif p.pdf p.pdf");
    EXPECT_EQ(model.Record(model.FileAt(3))->page, 2);
    model.SortFiles(false);
    // A.tif stays before a.tif in both directions: the names count as equal without regard to
    // case, and equal names keep their order.
    EXPECT_EQ(Text(model), "p.pdf p.pdf b.tif A.tif a.tif");
}

TEST(JobModel, CopiesForSendingLeaveTheEditorAlone) {
    JobModel model;
    Fill(model, "A(a1 a2) B(b) C");
    model.Record(Row(model, "a1"))->enabled = model.Record(Row(model, "B"))->enabled = 0;
    CJobDef copy = model.CopyJob(false);
    // B is disabled and drops out with its overlay, and a1 drops out of A, so the header has to
    // count two files, not the model's three.
    ASSERT_EQ(copy.files.size(), 2u);
    EXPECT_EQ(copy.files[0]->overlays.size(), 1u);
    EXPECT_EQ(copy.header->fileCount, 2);
    EXPECT_EQ(copy.files[1]->runtimeId, Row(model, "C"));
    // Emptying the copy would show in the model if the two shared their nodes.
    copy.files.clear();
    EXPECT_EQ(Text(model), "A(a1 a2) B(b) C");
    EXPECT_FALSE(model.IsModified());
}

TEST(JobModel, PointerChangesAreNoticed) {
    JobModel model;
    Fill(model, "A B");
    model.RowChanged(model.FileAt(0));
    EXPECT_FALSE(model.IsModified()) << "nothing was changed";
    model.Record(model.FileAt(0))->copies = 3;
    model.RowChanged(model.FileAt(0));
    EXPECT_TRUE(model.IsModified());
}

TEST(JobModel, AsksForTheColourOfPdfFiles) {
    JobModel model;
    // The callback says yes for any file, so black and white below means that its answer didn't
    // count.
    model.testPdfColor = [&](const std::string&) { return true; };
    model.Settings().processingEngine = kJobPageWideEngine;
    const auto insert = [&](int type) {
        auto node = File("plan.pdf");
        node->record->fileType = type;
        return model.Record(model.Insert(std::move(node)))->colorMode;
    };
    EXPECT_EQ(insert(16), kJobColorBlackWhite) << "only when the user wants it";
    // Written through a temporary manager, the setting still reaches the model, so the first
    // insert has to come before this line.
    CSettingsManager().SetAutoDetectFileColor(true);
    EXPECT_EQ(insert(16), kJobColorColor);
    EXPECT_EQ(insert(10), kJobColorBlackWhite);
}

/// Anything in any order: every row stays findable, where the model says that it is, and is told once when it goes.
TEST(JobModel, SurvivesRandomWork) {
    std::mt19937 random(20);
    JobModel model;
    // A multiset, because a plain set would hide a row that is told twice.
    std::multiset<JobRowId> removed;
    model.onRemoved = [&](const JobFileList& nodes) {
        for (const auto& node : nodes) {
            removed.insert(node->runtimeId);
            // When the model tells of a removal, the rows must be out of its lookup already, while
            // the nodes still exist.
            EXPECT_EQ(model.Find(node->runtimeId), nullptr);
        }
    };
    const auto anyRow = [&] {
        const std::vector<JobRowId> rows = model.AllRows();
        return rows.empty() ? kNoRow : rows[random() % rows.size()];
    };
    for (int step = 0; step < 20000; ++step) {
        std::vector<JobRowId> some;
        // Takes none to four rows; the same one can come twice, and kNoRow comes when the job is
        // empty.
        for (auto i = random() % 5; i > 0; --i) some.push_back(anyRow());
        switch (random() % 12) {
            case 0:
            case 1: model.Insert(File("f", {"o", "p"}), kNoRow, random() % 2 ? kAtStart : anyRow()); break;
            case 2: model.Insert(File("o"), anyRow(), anyRow()); break;
            case 3: model.Remove(some); break;
            case 4: model.Select(some); break;
            case 5: model.MoveSelected(random() % 2 ? 1 : -1); break;
            case 6: model.DropSelected(anyRow(), false); break;
            case 7: if (model.RowCount() < 300) model.DropSelected(anyRow(), true); break;
            case 8: model.SortFiles(random() % 2); break;
            case 9: {
                // The bulk object ends with this block, so the checks below see the model after it
                // has closed.
                const JobModel::Bulk bulk(model);
                model.Remove(some);
                model.Insert(File("x"));
                break;
            }
            case 10: if (random() % 50 == 0) model.RemoveAllOverlays(); break;
            default: if (random() % 200 == 0) model.SetJob(model.CopyJob(true));
        }
        const std::vector<JobRowId> rows = model.AllRows();
        ASSERT_EQ(rows.size(), static_cast<size_t>(model.RowCount()));
        for (size_t i = 0; i < rows.size(); ++i) {
            ASSERT_EQ(model.At(model.PlaceOf(rows[i])), rows[i]);
            ASSERT_EQ(model.Find(rows[i])->runtimeId, rows[i]);
        }
        for (const JobRowId row : model.SelectedRows()) ASSERT_NE(model.Find(row), nullptr);
    }
    for (const JobRowId row : removed) ASSERT_EQ(removed.count(row), 1u);
}
