#include "platform/secrets.h"

#include <fcntl.h>
#include <sodium.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <string_view>

#include "platform/files.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr std::string_view kMark = "$sealed1$";
constexpr std::string_view kHashMark = "$argon2";

/// The site's key; wiped from memory with the object.
struct SiteKey {
    std::array<unsigned char, crypto_secretbox_KEYBYTES> bytes{};
    ~SiteKey() { sodium_memzero(bytes.data(), bytes.size()); }
};

bool IsReady() {
    static const bool ready = sodium_init() >= 0;
    return ready;
}

Status ReadKey(SiteKey& key) {
    const std::string path = SiteFolder() + "secrets.key";
    auto stored = ReadWholeFile(path, 4096);
    if (!stored) return stored.Failure();
    const bool whole = stored.Value().size() == key.bytes.size();
    if (whole) std::copy(stored.Value().begin(), stored.Value().end(), key.bytes.begin());
    sodium_memzero(stored.Value().data(), stored.Value().size());
    if (!whole) return Error{path + ": damaged."};
    return {};
}

/// Makes the key file when there is none. Of two processes that do it at once, both end with the same key.
Status ReadOrMakeKey(SiteKey& key) {
    const std::string path = SiteFolder() + "secrets.key";
    if (FileExists(path)) return ReadKey(key);
    const std::string fresh = SiteFolder() + ".~" + RandomName(12) + ".key";
    const int handle = open(fresh.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0640);
    if (handle < 0) return Error{path + ": can't be written."};
    ShareWithGroup(handle, fresh);
    randombytes_buf(key.bytes.data(), key.bytes.size());
    const bool written = write(handle, key.bytes.data(), key.bytes.size()) == static_cast<ssize_t>(key.bytes.size()) &&
                         fsync(handle) == 0;
    close(handle);
    const bool placed = written && (link(fresh.c_str(), path.c_str()) == 0 || errno == EEXIST);
    unlink(fresh.c_str());
    if (!placed) return Error{path + ": can't be written."};
    return ReadKey(key);
}

}  // namespace

bool IsSealed(const std::string& stored) { return stored.starts_with(kMark); }

Result<std::string> SealSecret(const std::string& clear) {
    if (clear.empty()) return std::string();
    SiteKey key;
    if (!IsReady()) return Error{"Passwords can't be sealed on this machine."};
    if (const Status read = ReadOrMakeKey(key); !read) return read.Failure();
    std::string sealed(crypto_secretbox_NONCEBYTES + crypto_secretbox_MACBYTES + clear.size(), '\0');
    auto* bytes = reinterpret_cast<unsigned char*>(sealed.data());
    randombytes_buf(bytes, crypto_secretbox_NONCEBYTES);
    crypto_secretbox_easy(bytes + crypto_secretbox_NONCEBYTES, reinterpret_cast<const unsigned char*>(clear.data()),
                          clear.size(), bytes, key.bytes.data());
    std::string text(sodium_base64_ENCODED_LEN(sealed.size(), sodium_base64_VARIANT_ORIGINAL), '\0');
    sodium_bin2base64(text.data(), text.size(), bytes, sealed.size(), sodium_base64_VARIANT_ORIGINAL);
    text.pop_back();  // the closing zero
    return std::string(kMark) + text;
}

Result<std::string> OpenSecret(const std::string& stored) {
    if (!IsSealed(stored)) return stored;
    const Error lost{"A stored password can't be read any more. Please enter it again."};
    SiteKey key;
    if (!IsReady() || !ReadKey(key)) return lost;
    const std::string_view text = std::string_view(stored).substr(kMark.size());
    std::string sealed(text.size(), '\0');
    auto* bytes = reinterpret_cast<unsigned char*>(sealed.data());
    size_t length = 0;
    if (sodium_base642bin(bytes, sealed.size(), text.data(), text.size(), nullptr, &length, nullptr,
                          sodium_base64_VARIANT_ORIGINAL) != 0 ||
        length < crypto_secretbox_NONCEBYTES + crypto_secretbox_MACBYTES)
        return lost;
    std::string clear(length - crypto_secretbox_NONCEBYTES - crypto_secretbox_MACBYTES, '\0');
    if (crypto_secretbox_open_easy(reinterpret_cast<unsigned char*>(clear.data()), bytes + crypto_secretbox_NONCEBYTES,
                                   length - crypto_secretbox_NONCEBYTES, bytes, key.bytes.data()) != 0)
        return lost;
    return clear;
}

Result<std::string> HashPassword(const std::string& clear) {
    if (clear.empty()) return std::string();
    const std::string folded = FoldCase(clear);
    char hash[crypto_pwhash_STRBYTES] = {};
    if (!IsReady() || crypto_pwhash_str(hash, folded.data(), folded.size(), crypto_pwhash_OPSLIMIT_INTERACTIVE,
                                        crypto_pwhash_MEMLIMIT_INTERACTIVE) != 0)
        return Error{"The password can't be stored: there is not enough memory."};
    return std::string(hash);
}

bool PasswordFits(const std::string& stored, const std::string& entered) {
    if (!stored.starts_with(kHashMark)) return SameNoCase(stored, entered);
    const std::string folded = FoldCase(entered);
    // The hash itself says how much work it is. Only as much as ours takes: a file from outside could ask for years.
    return IsReady() && stored.size() < crypto_pwhash_STRBYTES &&
           crypto_pwhash_str_needs_rehash(stored.c_str(), crypto_pwhash_OPSLIMIT_INTERACTIVE,
                                          crypto_pwhash_MEMLIMIT_INTERACTIVE) == 0 &&
           crypto_pwhash_str_verify(stored.c_str(), folded.data(), folded.size()) == 0;
}
