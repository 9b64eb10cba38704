#include "testing/refusals.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <unistd.h>

#include <bit>
#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <mutex>

namespace {

struct Refused {
    std::mutex mutex;
    std::string folder, what, last;
    unsigned repeated = 0;
    // Counts down to the refused call: above 0 it is still to come, at 0 it has just been refused,
    // below 0 it is past.
    int left = 0;
    bool active = false, lasting = false;
};
// A static inside the function is made at its first use, so it is ready even for files opened
// before main begins.
Refused& State() {
    static Refused state;
    return state;
}

bool Refuses(const char* call, const std::string& path) {
    Refused& s = State();
    const std::lock_guard lock(s.mutex);
    // Paths are compared as plain text, so a relative path isn't recognised as lying below an
    // absolute folder.
    if (!s.active || !path.starts_with(s.folder) || path.ends_with(".log")) return false;
    const std::string now = std::string(call) + ' ' + path;
    s.repeated = s.last == now ? s.repeated + 1 : 1;
    s.last = now;
    // With number 3 and a row of writes to one file, the 1st and 2nd bring left to 2 and 1, the
    // 3rd is passed over and the 4th is refused. From then on left is no longer above 0, so
    // `lasting` refuses each further call and not just the 2nd, 4th and so on.
    if (s.left > 0 && !std::has_single_bit(s.repeated)) return false;
    if (--s.left > 0 || (s.left < 0 && !s.lasting)) return false;
    if (s.what.empty()) s.what = now;
    // Callers read the reason from errno after the -1 or the null pointer.
    errno = ENOSPC;
    return true;
}

// Finds the path behind an open handle by its link in /proc. readlink adds no closing zero, hence
// the length. Pipes and sockets have names such as "pipe:[5]", which don't begin with a folder's
// path.
bool Refuses(const char* call, int handle) {
    char path[4096];
    const ssize_t length = readlink(("/proc/self/fd/" + std::to_string(handle)).c_str(), path, sizeof path);
    return length > 0 && Refuses(call, std::string(path, static_cast<size_t>(length)));
}

// O_TMPFILE includes the bit of O_DIRECTORY. Comparing under the whole mask therefore tells a
// folder opened for itself from a nameless file made in it, which can be refused.
int Open(int folder, const char* path, int flags, mode_t mode) {
    // A full disk or a lost right to write doesn't keep folders from being listed and cleared.
    const bool folderItself = (flags & O_TMPFILE) == O_DIRECTORY;
    if (!folderItself && Refuses("open", path)) return -1;
    return static_cast<int>(syscall(SYS_openat, folder, path, flags, mode));
}

}  // namespace

// Clearing `what` makes Happened start as false, and clearing `last` lets the first call begin a
// new row, whatever an earlier object left.
Refusal::Refusal(const std::string& folder, int number, bool lasting) {
    Refused& s = State();
    const std::lock_guard lock(s.mutex);
    s.folder = folder;
    s.what.clear();
    s.last.clear();
    s.left = number;
    s.lasting = lasting;
    s.active = true;
}

Refusal::~Refusal() {
    const std::lock_guard lock(State().mutex);
    State().active = false;
}

bool Refusal::Happened() const { return !What().empty(); }

std::string Refusal::What() const {
    const std::lock_guard lock(State().mutex);
    return State().what;
}

// These take the place of the system's own functions, for the program and for its shared libraries. Names of their own
// keep them apart from what the system's headers declare.
#define IN_PLACE_OF(name) __asm__(name) __attribute__((visibility("default"), used))

extern "C" {

// An assembler name can't be given in a function's definition, so each function is declared with
// it here first.
int TestOpen(const char* path, int flags, ...) IN_PLACE_OF("open");
int TestOpen64(const char* path, int flags, ...) IN_PLACE_OF("open64");
int TestOpenAt(int folder, const char* path, int flags, ...) IN_PLACE_OF("openat");
FILE* TestFopen(const char* path, const char* mode) IN_PLACE_OF("fopen");
FILE* TestFopen64(const char* path, const char* mode) IN_PLACE_OF("fopen64");
ssize_t TestWrite(int handle, const void* bytes, size_t count) IN_PLACE_OF("write");
ssize_t TestWriteV(int handle, const iovec* parts, int count) IN_PLACE_OF("writev");
ssize_t TestPwrite(int handle, const void* bytes, size_t count, off_t at) IN_PLACE_OF("pwrite");
ssize_t TestPwrite64(int handle, const void* bytes, size_t count, off_t at) IN_PLACE_OF("pwrite64");
int TestFlush(int handle) IN_PLACE_OF("fdatasync");
int TestRename(const char* from, const char* to) IN_PLACE_OF("rename");
int TestRenameAt2(int fromFolder, const char* from, int toFolder, const char* to, unsigned flags)
    IN_PLACE_OF("renameat2");
int TestLinkAt(int fromFolder, const char* from, int toFolder, const char* to, int flags) IN_PLACE_OF("linkat");

// A macro, because va_start has to stand in the function that takes the variable arguments. It
// uses that function's path and flags by name.
#define OPEN_WITH(folder) \
    va_list rest; \
    va_start(rest, flags); \
    const mode_t mode = (flags & (O_CREAT | O_TMPFILE)) ? va_arg(rest, mode_t) : 0; \
    va_end(rest); \
    return Open(folder, path, flags, mode)

int TestOpen(const char* path, int flags, ...) { OPEN_WITH(AT_FDCWD); }
int TestOpen64(const char* path, int flags, ...) { OPEN_WITH(AT_FDCWD); }
int TestOpenAt(int folder, const char* path, int flags, ...) { OPEN_WITH(folder); }

FILE* TestFopen(const char* path, const char* mode) {
    // RTLD_NEXT skips this program's own fopen and finds the next one in the search order. No
    // single system call could make a FILE.
    static const auto real = reinterpret_cast<FILE* (*)(const char*, const char*)>(dlsym(RTLD_NEXT, "fopen"));
    return Refuses("open", path) ? nullptr : real(path, mode);
}
FILE* TestFopen64(const char* path, const char* mode) { return TestFopen(path, mode); }

ssize_t TestWrite(int handle, const void* bytes, size_t count) {
    return Refuses("write", handle) ? -1 : syscall(SYS_write, handle, bytes, count);
}
ssize_t TestWriteV(int handle, const iovec* parts, int count) {
    return Refuses("write", handle) ? -1 : syscall(SYS_writev, handle, parts, count);
}
ssize_t TestPwrite(int handle, const void* bytes, size_t count, off_t at) {
    return Refuses("write", handle) ? -1 : syscall(SYS_pwrite64, handle, bytes, count, at);
}
ssize_t TestPwrite64(int handle, const void* bytes, size_t count, off_t at) {
    return TestPwrite(handle, bytes, count, at);
}
int TestFlush(int handle) { return Refuses("flush", handle) ? -1 : static_cast<int>(syscall(SYS_fdatasync, handle)); }

int TestRename(const char* from, const char* to) { return TestRenameAt2(AT_FDCWD, from, AT_FDCWD, to, 0); }
int TestRenameAt2(int fromFolder, const char* from, int toFolder, const char* to, unsigned flags) {
    // The target's name decides, since that is the file that would change. TestRename comes
    // through here too and is counted once.
    return Refuses("rename", to) ? -1 : static_cast<int>(syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags));
}
int TestLinkAt(int fromFolder, const char* from, int toFolder, const char* to, int flags) {
    return Refuses("link", to) ? -1 : static_cast<int>(syscall(SYS_linkat, fromFolder, from, toFolder, to, flags));
}
}
