// unpackfont <stream> <font>: takes a packed embedded font apart. A program of its own, because the library that knows the
// packing does not stand damaged streams: only this process ends then.
#include <sys/resource.h>

#include <cstdint>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <vector>

extern "C" {
#include <libeot/libeot.h>
}

int main(int argc, char** argv) {
    if (argc != 3) return 2;
    constexpr rlim_t kMaxMemory = rlim_t{1} << 30;
    const rlimit memory{kMaxMemory, kMaxMemory}, noCore{0, 0};
    setrlimit(RLIMIT_AS, &memory);
    setrlimit(RLIMIT_CORE, &noCore);

    std::ifstream in(argv[1], std::ios::binary);
    const std::vector<char> stream{std::istreambuf_iterator<char>(in), {}};
    EOTMetadata facts{};
    uint8_t* font = nullptr;
    unsigned size = 0;
    if (EOT2ttf_buffer(reinterpret_cast<const uint8_t*>(stream.data()), static_cast<unsigned>(stream.size()), &facts, &font,
                       &size) != EOT_SUCCESS || font == nullptr) {
        return 1;
    }
    std::ofstream out(argv[2], std::ios::binary | std::ios::trunc);
    out.write(reinterpret_cast<const char*>(font), size);
    out.close();
    return out ? 0 : 1;
}
