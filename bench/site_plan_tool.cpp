// site_plan FILE   writes the dense site plan of the benchmarks.

#include <cstdio>
#include <fstream>

#include "site_plan.h"

int main(int argc, char** argv) {
    if (argc != 2) return std::fputs("site_plan FILE\n", stderr), 1;
    std::ofstream file(argv[1], std::ios::binary);
    file << MakeSitePlan();
    file.close();
    return file ? 0 : 1;
}
