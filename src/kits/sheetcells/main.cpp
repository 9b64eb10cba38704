// sheetcells FILE   writes the first filled sheet of an Excel workbook as comma-separated UTF-8, every cell in quotes.
// Damaged files end this program and not the one that asked. With exit code 2 the output is the reason.

#include <freexl.h>
#include <sys/resource.h>

#include <cstdio>
#include <string_view>

namespace {

// 1 GiB of address space; beyond it allocations fail in this process.
constexpr rlim_t kMemory = rlim_t{1} << 30;

// Called only before the first cell is written, so a reason never mixes with cells.
int Refuse(const char* reason) {
    std::fputs(reason, stdout);
    return 2;
}

// Doubles quotes, so that 5" becomes 5"" inside the quotes that WriteCell sets. Commas and line
// breaks need nothing more there.
void WriteText(std::string_view text) {
    for (const char c : text) {
        if (c == '"') std::putchar('"');
        std::putchar(c);
    }
}

void WriteCell(const FreeXL_CellValue& cell) {
    std::putchar('"');
    if (cell.type == FREEXL_CELL_INT) std::printf("%d", cell.value.int_value);
    // With 15 digits 0.1 stays 0.1; 17 would show 0.10000000000000001.
    if (cell.type == FREEXL_CELL_DOUBLE) std::printf("%.15g", cell.value.double_value);
    // Dates and times have codes above FREEXL_CELL_TEXT and come as text too. An empty cell
    // matches none of the three and leaves a pair of quotes.
    if (cell.type >= FREEXL_CELL_TEXT && cell.value.text_value) WriteText(cell.value.text_value);
    std::putchar('"');
}

void WriteSheet(const void* book, unsigned rows, unsigned short columns) {
    for (unsigned row = 0; row < rows; ++row) {
        for (unsigned short column = 0; column < columns; ++column) {
            if (column > 0) std::putchar(',');
            FreeXL_CellValue cell{};
            // A cell that can't be read leaves its place empty, as in "1",,"3", so later columns
            // stay in line.
            if (freexl_get_cell_value(book, row, column, &cell) == FREEXL_OK) WriteCell(cell);
        }
        std::putchar('\n');
    }
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) return Refuse("sheetcells FILE");
    // Set before the file is opened, so that all parsing runs under these limits.
    [[maybe_unused]] const rlimit memory{kMemory, kMemory}, none{0, 0};
#ifndef __SANITIZE_ADDRESS__  // which reserves far more than it takes
    setrlimit(RLIMIT_AS, &memory);
#endif
    setrlimit(RLIMIT_CORE, &none);

    FILE* file = std::fopen(argv[1], "rb");
    if (!file) return Refuse("The file can't be read.");
    // An empty file gives EOF, which matches neither mark below and is refused.
    const int first = std::fgetc(file);
    std::fclose(file);
    const bool isCompound = first == 0xD0, isBareSheet = first == 0x09;
    if (!isCompound && !isBareSheet) return Refuse("The file is not an Excel workbook (.xls).");

    const void* book = nullptr;
    if (freexl_open(argv[1], &book) != FREEXL_OK) return Refuse("The workbook is damaged.");
    unsigned protection = 0, sheets = 0;
    freexl_get_info(book, FREEXL_BIFF_PASSWORD, &protection);
    if (protection == FREEXL_BIFF_OBFUSCATED) return Refuse("The workbook is protected by a password.");
    freexl_get_info(book, FREEXL_BIFF_SHEET_COUNT, &sheets);
    // Sheets that can't be selected or have no cells are passed over. If none is left, the output
    // is empty and the exit code 0.
    for (unsigned sheet = 0; sheet < sheets; ++sheet) {
        unsigned rows = 0;
        unsigned short columns = 0;
        if (freexl_select_active_worksheet(book, static_cast<unsigned short>(sheet)) != FREEXL_OK ||
            freexl_worksheet_dimensions(book, &rows, &columns) != FREEXL_OK || rows == 0 || columns == 0)
            continue;
        WriteSheet(book, rows, columns);
        break;
    }
    freexl_close(book);
    // Output is buffered, so a failed write may show only here; code 1 keeps it apart from a
    // refusal.
    return std::fflush(stdout) == 0 ? 0 : 1;
}
