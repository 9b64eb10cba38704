/*
 * Times the contacts of the work orders with 20,000 people: loading them from the database,
 * reading them from a CSV file, showing them in a list and scrolling through it. Program, made
 * first in main, provides the temporary home folder and the Qt application that the benchmarks
 * rely on. Each benchmark prepares its data before its loop, so only the loading, showing or
 * scrolling is timed.
 */
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QScrollBar>
#include <cstdio>
#include <filesystem>

#include "core/application_database.h"
#include "platform/files.h"
#include "windows/workorders/people_list.h"
#include "workorders/contacts_file.h"

namespace {

constexpr int kContacts = 20000;

/// A program with a folder of its own.
struct Program {
    Program() {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        // The folder already has its real name here, because the members below are set before this
        // body runs.
        setenv("DRAVIK_HOME", folder, 1);
        static int count = 1;
        static char name[] = "bench";
        static char* arguments[] = {name, nullptr};
        new QApplication(count, arguments);  // not to end after the libraries it needs
    }
    ~Program() { std::filesystem::remove_all(folder); }
    char folder[32] = "/tmp/peoplebenchXXXXXX";
    // Fills in the X's of folder, so it must stay declared after it.
    const char* made = mkdtemp(folder);
};

void LoadContactsTable(benchmark::State& state) {
    ApplicationDatabase database;
    // The library may call this function several times on the same database. The table is
    // therefore emptied before it is filled, or the second call would load 40,000 contacts.
    if (!database.ConnectDatabase()) return state.SkipWithError("no database");
    (void)database.GetConnection()->Execute("delete from tblContacts");
    (void)database.GetConnection()->Execute(
        "with recursive n(i) as (select 1 union all select i + 1 from n where i < " + std::to_string(kContacts) + ") " +
        "insert into tblContacts (Name, Company, City, Phone, Email, LastName) select 'Name ' || i, 'Company ' || i, 'City', "
        "'555-' || i, 'someone' || i || '@example.com', 'Last ' || i from n");
    CContactsData contacts(database);
    for (auto _ : state)
        if (!contacts.LoadContacts()) state.SkipWithError("not loaded");
}
BENCHMARK(LoadContactsTable)->Unit(benchmark::kMillisecond);

std::string ContactsText() {
    std::string text = "Name,LastName,Company,Address1,City,Zip,Phone,Email,Notes\r\n";
    // Each record has a comma inside a quoted field and a line break inside another, so it covers
    // two lines of the file. A reader that split at every comma or line end would get the wrong
    // columns.
    for (int i = 0; i < kContacts; ++i) {
        const std::string n = std::to_string(i);
        text += "Name " + n + ",Last " + n + ",\"Company, " + n + "\",Street " + n + ",City," + n + ",555-" + n + ",a" +
                n + "@example.com,\"two\r\nlines\"\r\n";
    }
    return text;
}

void ReadContactsFile(benchmark::State& state) {
    // Relies on the folder that Program has put into the environment.
    const std::string path = std::string(getenv("DRAVIK_HOME")) + "/contacts.csv";
    if (!SaveWholeFile(path, ContactsText())) return state.SkipWithError("not written");
    for (auto _ : state) {
        // Starts empty in each pass, so the contacts don't pile up. Freeing them is part of the
        // time.
        std::vector<std::unique_ptr<_tagContactInfo>> contacts;
        if (!CFileDataReader(path, CFileDataReader::kCsv, 0, true).Load(contacts)) state.SkipWithError("not loaded");
    }
}
BENCHMARK(ReadContactsFile)->Unit(benchmark::kMillisecond);

std::vector<std::unique_ptr<_tagContactInfo>> People() {
    std::vector<std::unique_ptr<_tagContactInfo>> people;
    for (int i = 0; i < kContacts; ++i) {
        people.push_back(std::make_unique<_tagContactInfo>());
        // Every name occurs once but out of order: the fourth person is Name 3757.
        people.back()->Name = "Name " + std::to_string(i * 7919 % kContacts);
        people.back()->Company = people.back()->Email = "Company " + std::to_string(i);
    }
    return people;
}

void ShowContacts(benchmark::State& state) {
    // Made once, and declared before the list so that it outlives it.
    const auto people = People();
    PeopleList list(kPickColumns, true);
    list.show();
    for (auto _ : state) {
        list.Show(people, kContactRow);
        QApplication::processEvents();
    }
}
BENCHMARK(ShowContacts)->Unit(benchmark::kMillisecond);

void ScrollContacts(benchmark::State& state) {
    const auto people = People();
    PeopleList list(kPickColumns, true);
    list.resize(900, 600);
    list.show();
    list.Show(people, kContactRow);
    QApplication::processEvents();
    int at = 0;
    for (auto _ : state) {
        // Jumps 137 on in each pass, so new rows have to be drawn. The remainder keeps the value
        // below 19,900: after 19865 comes 102.
        list.verticalScrollBar()->setValue(at = (at + 137) % (kContacts - 100));
        // Draws at once; otherwise several jumps could end up in one painting.
        list.viewport()->repaint();
    }
}
BENCHMARK(ScrollContacts)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    // Lives until main ends, so its folder is removed only after the last benchmark.
    const Program program;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
