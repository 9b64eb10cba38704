#include <iostream>

#include "devices/kiptransfer/transfer.h"

int main(int count, char** arguments) {
    try {
        UnknownRozLink link;
        return RunTransfer({arguments + 1, arguments + count}, link, std::cout, std::cerr);
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        std::cout << "Error\n";
        return 1;
    }
}
