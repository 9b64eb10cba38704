/*
 * Settings live in trees of named keys with typed values, one text file for each root, and
 * CRegistryKey reads and changes them by root and path. A reading call goes through OpenKey to
 * Store::State, which parses the file again only if it has changed, and gets a key from a shared
 * state that nobody modifies. A writing call goes through Store::Change, which copies that state,
 * applies the change and saves the file if its text differs. Locks are taken in a fixed order: the
 * writers' mutex, the file lock, then briefly the mutex around the cached state. An object of
 * CRegistryKey holds just a root and a path, so a key that vanishes is noticed at the next call.
 */
#include "platform/registry.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

// The file of a root:
//
//   [Software\Dravik]
//   "Units"=1
//   "JobPath"="/plots/jobs"
//   "Tools"=expand:"%ProgramFiles%\\Tools"
//   "Layout"=hex:00,ff,10
//
// In quoted texts "\" and the double quote have a "\" before them. Texts that a line can't hold stand as "hex(1):".
// Comments start with ";" or "#"; they and lines that can't be read stay with their key.

namespace {

// In bytes. StoreValue refuses longer data, and ReadString ignores longer texts that reached the
// file another way.
constexpr size_t kLongestValue = 10239;
constexpr size_t kLongestName = 255;
// Keys lie inside their parents, so writing, copying and destroying a tree recurse once per level;
// this bounds the depth of the stack.
constexpr size_t kDeepest = 512;  // levels of keys
constexpr uint64_t kLargestStore = 64 << 20;
// Codes that refuse a change; 0 means success.
constexpr int kNotFound = 2, kAccessDenied = 5;

struct Value {
    std::string name;
    uint32_t type = kRegNone;
    std::string data;  // texts without their closing zero, numbers in four bytes, the lowest first
    bool operator==(const Value&) const = default;
};

// A key contains its whole subtree by value, so copying the root copies the store and erasing a
// key removes what lies below it.
struct Key {
    std::string name;
    // In the order in which they were added; EnumValue counts by it.
    std::vector<Value> values;
    std::vector<std::string> otherLines;
    std::vector<Key> subKeys;  // by name

    // The pointer is good until the values of this key change.
    const Value* FindValue(const std::string& wanted) const {
        const auto found = std::ranges::find_if(values, [&](const Value& v) { return SameNoCase(v.name, wanted); });
        return found != values.end() ? &*found : nullptr;
    }
    void SetValue(Value value) {
        if (Value* old = const_cast<Value*>(FindValue(value.name))) {
            // The first spelling of a name stays: writing "units" over "Units" changes type and
            // data but keeps "Units" and its place in the list.
            value.name = old->name;
            *old = std::move(value);
        } else {
            values.push_back(std::move(value));
        }
    }
    /// The sub-key, or where it would have to be put.
    std::vector<Key>::const_iterator Place(const std::string& wanted) const {
        // A binary search, which relies on the sub-keys being sorted by the same comparison. The
        // result may be the end or a key of another name, so callers have to check both.
        return std::ranges::lower_bound(subKeys, wanted, [](const auto& a, const auto& b) {
            return CompareNoCase(a, b) < 0;
        }, &Key::name);
    }
};

std::vector<std::string> PathParts(const std::string& path) {
    std::vector<std::string> parts;
    SplitString(path, "\\", parts);
    return parts;
}

bool IsTooDeep(const std::string& path) { return PathParts(path).size() > kDeepest; }

// Null as soon as one part of the path is missing. The result points into the given tree and lives
// no longer than it.
const Key* FindKey(const Key& root, const std::string& path) {
    const Key* key = &root;
    for (const std::string& part : PathParts(path)) {
        const auto place = key->Place(part);
        if (place == key->subKeys.end() || !SameNoCase(place->name, part)) return nullptr;
        key = &*place;
    }
    return key;
}

Key* FindKey(Key& root, const std::string& path) { return const_cast<Key*>(FindKey(std::as_const(root), path)); }

// Creates the missing parts on the way and reuses the existing ones, whatever the case of their
// letters. An insertion may move the neighbours in the vector, so a reference from an earlier call
// is no longer good after the next one.
Key& MakeKey(Key& root, const std::string& path) {
    Key* key = &root;
    for (const std::string& part : PathParts(path)) {
        // Place gives a constant iterator; its distance from the front turns it into one that can
        // be changed. Inserting exactly there keeps the order that the binary search needs.
        const auto place = key->subKeys.begin() + (key->Place(part) - key->subKeys.cbegin());
        if (place != key->subKeys.end() && SameNoCase(place->name, part)) {
            key = &*place;
        } else {
            Key made;
            made.name = part;
            key = &*key->subKeys.insert(place, std::move(made));
        }
    }
    return *key;
}

/// What a line of the file can hold.
bool IsPlainText(std::string_view text) {
    // The cast matters: where char is signed, the bytes of non-ASCII letters are negative and
    // would pass for control characters. A line feed in a text would break its line in two.
    return IsValidUtf8(text) &&
           std::ranges::none_of(text, [](char c) { return static_cast<unsigned char>(c) < 32 || c == 127; });
}

/// Names that the file can hold; every key of a path has to be one.
bool IsUsableName(const std::string& name) { return name.size() <= kLongestName && IsPlainText(name); }

// The text C:\a"b becomes "C:\\a\"b", which TakeQuoted turns back.
std::string Quoted(std::string_view text) {
    std::string quoted = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += c;
    }
    return quoted + '"';
}

/// Takes a quoted text from the front. A "\" before anything else is meant as it stands.
std::optional<std::string> TakeQuoted(std::string_view& line) {
    // From "a\"b"=1 it gives a"b and leaves =1 in the line. When the opening or the closing quote
    // is missing, the line stays as it was.
    if (!line.starts_with('"')) return {};
    std::string text;
    for (size_t i = 1; i < line.size(); ++i) {
        if (line[i] == '"') {
            line.remove_prefix(i + 1);
            return text;
        }
        // Only a quote or a second backslash is skipped to, so a hand-written "C:\temp" keeps its
        // backslash. In "abc\" the last quote belongs to the text, and the closing one is missing.
        if (line[i] == '\\' && i + 1 < line.size() && (line[i + 1] == '"' || line[i + 1] == '\\')) ++i;
        text += line[i];
    }
    return {};
}

// 258 gives the bytes 02 01 00 00, whatever the byte order of the machine.
std::string NumberData(uint32_t number) {
    std::string data;
    for (int shift = 0; shift < 32; shift += 8) data += static_cast<char>(number >> shift);
    return data;
}

// The reverse of NumberData. Data may be shorter, and none gives 0, but it must not exceed four
// bytes, since a shift by 32 is undefined; the callers check that. Four bytes ff give -1.
int NumberOf(std::string_view data) {
    uint32_t number = 0;
    for (size_t i = 0; i < data.size(); ++i) number |= uint32_t{static_cast<unsigned char>(data[i])} << (8 * i);
    return static_cast<int>(number);
}

// The whole text has to be a number that fits the type: "12x", an empty text, and "100" in base 16
// for one byte all fail. When it fails, the number may have been changed already.
template <class Number>
bool ReadNumber(std::string_view text, int base, Number& number) {
    const auto [end, code] = std::from_chars(text.data(), text.data() + text.size(), number, base);
    return code == std::errc{} && end == text.data() + text.size();
}

// Appends to data, and what came before a bad item stays there, so callers must drop it on false.
// "00,ff,10" gives three bytes. An empty text gives none and succeeds, which an empty binary value
// needs.
bool ReadHex(std::string_view text, std::string& data) {
    while (!text.empty()) {
        const size_t end = std::min(text.find(','), text.size());
        uint8_t byte = 0;
        if (!ReadNumber(TrimBlanks(text.substr(0, end)), 16, byte)) return false;
        data += static_cast<char>(byte);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return true;
}

// Nothing is returned for a line that isn't a value; ParseStore then keeps the line as it is.
std::optional<Value> ParseValue(std::string_view line) {
    Value value;
    auto name = TakeQuoted(line);
    const std::string trimmed = TrimBlanks(line);
    if (!name || !trimmed.starts_with('=')) return {};
    value.name = std::move(*name);
    // Kept in a string of its own, because rest is a view into it.
    const std::string content = TrimBlanks(std::string_view(trimmed).substr(1));
    std::string_view rest = content;
    const bool expand = rest.starts_with("expand:");
    if (expand) rest.remove_prefix(7);
    if (auto text = TakeQuoted(rest)) {
        value.type = expand ? kRegExpandString : kRegString;
        value.data = std::move(*text);
        // Something after the closing quote makes the line unreadable rather than being dropped
        // silently.
        if (rest.empty()) return value;
        return {};
    }
    // Read in 64 bits so that signed and unsigned spellings both fit: -1 and 4294967295 give the
    // same four bytes.
    if (int64_t number = 0; ReadNumber(rest, 10, number) && number >= INT32_MIN && number <= UINT32_MAX) {
        value.type = kRegDword;
        value.data = NumberData(static_cast<uint32_t>(number));
        return value;
    }
    if (uint32_t number = 0; rest.starts_with("dword:") && ReadNumber(rest.substr(6), 16, number)) {
        value.type = kRegDword;
        value.data = NumberData(number);
        return value;
    }
    value.type = kRegBinary;
    if (rest.starts_with("hex(")) {
        const size_t end = std::min(rest.find(')'), rest.size());
        if (!ReadNumber(rest.substr(4, end - 4), 10, value.type)) return {};
        // Both forms are cut so that the colon stands second: "hex(7):00" leaves "):00" and
        // "hex:00" leaves "x:00". The check below then serves both, and also refuses "hex(7", of
        // which nothing is left.
        rest.remove_prefix(end);
    } else if (rest.starts_with("hex")) {
        rest.remove_prefix(2);
    } else {
        return {};
    }
    if (rest.size() < 2 || rest[1] != ':' || !ReadHex(rest.substr(2), value.data)) return {};
    return value;
}

Key ParseStore(std::string_view bytes) {
    Key root, lost;  // what lies deeper than any key can
    // Lines before the first heading belong to the root itself.
    Key* key = &root;
    while (!bytes.empty()) {
        const size_t end = std::min(bytes.find('\n'), bytes.size());
        const std::string line = TrimBlanks(FromStored(bytes.substr(0, end)));
        bytes.remove_prefix(std::min(end + 1, bytes.size()));
        if (line.empty()) continue;
        // A heading that comes twice goes on with the same key, and a later value replaces an
        // earlier one of the same name. The pointer is set anew at each heading, so the insertions
        // of MakeKey can't leave it dangling.
        if (line.starts_with('[') && line.ends_with(']')) {
            const std::string path = line.substr(1, line.size() - 2);
            key = IsTooDeep(path) ? &lost : &MakeKey(root, path);
        }
        else if (auto value = ParseValue(line)) key->SetValue(std::move(*value));
        else key->otherLines.push_back(line);
    }
    return root;
}

// Writes a key before its sub-keys. A key without content still gets its heading, or it would be
// gone after the next reading.
void WriteKey(const Key& key, const std::string& path, std::string& text) {
    if (!path.empty()) text += (text.empty() ? "[" : "\n[") + path + "]\n";
    for (const std::string& line : key.otherLines) text += line + '\n';
    for (const Value& value : key.values) {
        text += Quoted(value.name) + '=';
        // What can't stand in quotes falls through to the hex form with the number of its type, so
        // type and bytes come back unchanged from ParseValue.
        const bool isText = value.type == kRegString || value.type == kRegExpandString;
        if (isText && IsPlainText(value.data)) {
            text += (value.type == kRegExpandString ? "expand:" : "") + Quoted(value.data);
        } else if (value.type == kRegDword && value.data.size() == 4) {
            // Written with a sign: the bytes ff ff ff ff become -1, which ParseValue turns into
            // the same bytes.
            text += std::to_string(NumberOf(value.data));
        } else {
            text += value.type == kRegBinary ? "hex:" : "hex(" + std::to_string(value.type) + "):";
            for (size_t i = 0; i < value.data.size(); ++i)
                text += Format(i == 0 ? "%02x" : ",%02x", static_cast<unsigned char>(value.data[i]));
        }
        text += '\n';
    }
    for (const Key& sub : key.subKeys) WriteKey(sub, path.empty() ? sub.name : path + '\\' + sub.name, text);
}

/// One root. Readers share the last state of its file; a writer works on a copy, so that nobody waits for the disk.
class Store {
public:
    explicit Store(RegistryRoot root) : m_root(root) {}

    /// The present state; null when the file can't be read.
    std::shared_ptr<const Key> State() {
        // Held through the reading as well, so threads that come at the same moment don't parse
        // the file twice.
        const std::lock_guard lock(m_mutex);
        const std::string path = Path();
        struct stat status;
        if (stat(path.c_str(), &status) != 0) {
            // A missing file is an empty store, which the first change creates. Other errors must
            // not look like that, or a writer would replace settings that it merely failed to
            // read.
            if (errno != ENOENT) return nullptr;
            Forget();
            m_state = std::make_shared<const Key>();
            return m_state;
        }
        // The same inode, device, size and time of change, to the nanosecond, count as the same
        // content; the file is then not opened again.
        if (m_state && m_handle >= 0 && status.st_ino == m_seen.st_ino && status.st_dev == m_seen.st_dev &&
            status.st_size == m_seen.st_size && status.st_mtim.tv_sec == m_seen.st_mtim.tv_sec &&
            status.st_mtim.tv_nsec == m_seen.st_mtim.tv_nsec)
            return m_state;
        // Done before the new attempt, so that a failure below leaves no old state to be taken for
        // the present one. Readers that still hold the old state keep it alive.
        Forget();
        // The open file keeps its inode number from being given to a successor.
        m_handle = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
        // The facts come from the opened file, not from the stat above, since the file may have
        // been replaced in between.
        if (m_handle < 0 || fstat(m_handle, &m_seen) != 0) return nullptr;
        // Reading through the descriptor's entry reaches the very file that fstat described, even
        // if the path names another by now.
        const auto bytes = ReadWholeFile("/proc/self/fd/" + std::to_string(m_handle), kLargestStore);
        if (!bytes) return nullptr;
        m_state = std::make_shared<const Key>(ParseStore(bytes.Value()));
        return m_state;
    }

    /// Changes the store under its lock. The change answers 0, or the code that refuses it.
    int Change(const std::function<int(Key& root)>& change) {
        // Keeps out this process's other writers, while readers go on using the last state.
        const std::lock_guard lock(m_writing);
        const std::string path = Path();
        // Taken before State, so that the copy below starts from what the previous holder of the
        // lock saved. Whether it was obtained is checked only when there is something to write.
        const FileLock fileLock(path, 10000);
        const auto before = State();
        if (!before) return kAccessDenied;
        Key root = *before;
        // A refusal leaves here with nothing written; the changed copy is dropped.
        if (const int refused = change(root)) return refused;
        std::string oldText, text;
        WriteKey(*before, {}, oldText);
        WriteKey(root, {}, text);
        if (text == oldText) return 0;  // also for those who may only read
        if (!fileLock) return kAccessDenied;
        // What a user keeps is nobody else's to read.
        if (m_root != RegistryRoot::LocalMachine)
            if (const int made = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600); made >= 0)
                close(made);
        // The cached state isn't touched here: the next call of State sees that the file has
        // changed and reads it.
        return SaveWholeFile(path, text) ? 0 : kAccessDenied;
    }

private:
    std::string Path() const {
        // CurrentUser has no case of its own and takes the default.
        switch (m_root) {
            case RegistryRoot::LocalMachine: return SiteFolder() + "machine.settings";
            case RegistryRoot::ClassesRoot: return ConfigFolder() + "classes.settings";
            case RegistryRoot::Users: return ConfigFolder() + "users.settings";
            default: return ConfigFolder() + "user.settings";
        }
    }
    // Needs m_mutex to be held.
    void Forget() {
        if (m_handle >= 0) close(m_handle);
        m_handle = -1;
        m_state = nullptr;
    }

    const RegistryRoot m_root;
    std::mutex m_writing;  // taken before m_mutex
    std::mutex m_mutex;
    std::shared_ptr<const Key> m_state;
    struct stat m_seen {};
    int m_handle = -1;
};

Store& StoreOf(RegistryRoot root) {
    // Never destroyed: threads may read settings until the very end.
    static Store* const stores[] = {new Store(RegistryRoot::ClassesRoot), new Store(RegistryRoot::CurrentUser),
                                    new Store(RegistryRoot::LocalMachine), new Store(RegistryRoot::Users)};
    return *stores[static_cast<int>(root)];
}

/// A key together with the state that it belongs to.
std::shared_ptr<const Key> OpenKey(RegistryRoot root, const std::string& path) {
    // The pointer leads to the key but shares ownership of the whole state, so the key stays valid
    // when the store moves on to a newer one. An unreadable store and a missing key both give
    // null.
    const auto state = StoreOf(root).State();
    return {state, state ? FindKey(*state, path) : nullptr};
}

// Works on an existing key and creates none. When the change answers false nothing is saved, and
// the result is false.
bool ChangeKey(RegistryRoot root, const std::string& path, const std::function<bool(Key&)>& change) {
    return StoreOf(root).Change([&](Key& top) {
        Key* key = FindKey(top, path);
        return key != nullptr && change(*key) ? 0 : kNotFound;
    }) == 0;
}

bool StoreValue(RegistryRoot root, const std::string& path, Value value) {
    if (!IsUsableName(value.name) || value.data.size() > kLongestValue) return false;
    // A value that stands there already costs no write.
    const auto key = OpenKey(root, path);
    if (!key) return false;
    const Value* old = key->FindValue(value.name);
    if (old != nullptr && old->type == value.type && old->data == value.data) return true;
    // The key is looked up again in the copy that Change makes under its locks; the state used for
    // the comparison above may be out of date by now.
    return ChangeKey(root, path, [&](Key& target) {
        target.SetValue(value);
        return true;
    });
}

}  // namespace

void CRegistryKey::Reset() {
    m_root = RegistryRoot::CurrentUser;
    m_path.clear();
}

bool CRegistryKey::SetRootKey(RegistryRoot root) {
    // StoreOf uses the number as an index without a check of its own.
    if (root < RegistryRoot::ClassesRoot || root > RegistryRoot::Users) return false;
    m_root = root;
    return true;
}

// The path is taken over only on success; after a failure the object still stands at its former
// key. An empty path selects the root and isn't checked.
bool CRegistryKey::SetKey(const std::string& path, bool create) {
    if (!path.empty()) {
        const bool exists = OpenKey(m_root, path) != nullptr;
        // With create the last error stays as it was, whatever the result.
        if (!create) m_lastError = exists ? 0 : kNotFound;
        if (!exists) {
            // Names are checked before a key is made, because a line feed in one, for instance,
            // would spoil its heading in the file.
            if (!create || IsTooDeep(path) || !std::ranges::all_of(PathParts(path), IsUsableName)) return false;
            if (StoreOf(m_root).Change([&](Key& root) { return MakeKey(root, path), 0; }) != 0) return false;
        }
    }
    m_path = path;
    return true;
}

// A value of another type counts as missing. Texts marked for expansion are returned as they
// stand, with their percent signs.
std::string CRegistryKey::ReadString(const std::string& name, const std::string& defaultText) const {
    const auto key = OpenKey(m_root, m_path);
    const Value* value = key ? key->FindValue(name) : nullptr;
    if (value == nullptr || (value->type != kRegString && value->type != kRegExpandString) ||
        value->data.size() > kLongestValue)
        return defaultText;
    // Data from a hex form may contain zeros; the text ends at the first. Without one, find gives
    // npos and the whole is returned.
    return value->data.substr(0, value->data.find('\0'));
}

int CRegistryKey::ReadInt(const std::string& name, int defaultValue) const {
    const auto key = OpenKey(m_root, m_path);
    const Value* value = key ? key->FindValue(name) : nullptr;
    if (value == nullptr) return defaultValue;
    // The closing zero of a text is one of its bytes.
    const bool isText = value->type == kRegString || value->type == kRegExpandString;
    // The type doesn't matter, only the length. The text "abc" counts as four bytes and is read as
    // a number, "abcd" gives the default. Digits aren't interpreted: the text "1" gives 49, the
    // code of its character.
    return value->data.size() + (isText ? 1 : 0) <= 4 ? NumberOf(value->data) : defaultValue;
}


std::string CRegistryKey::ReadBinary(const std::string& name) const {
    const auto key = OpenKey(m_root, m_path);
    const Value* value = key ? key->FindValue(name) : nullptr;
    // A missing value, another type and empty data look the same to the caller.
    return value != nullptr && value->type == kRegBinary ? value->data : "";
}

// Cut at the first zero as in ReadString, so that what is written is what will be read.
bool CRegistryKey::WriteString(const std::string& name, const std::string& text) {
    return StoreValue(m_root, m_path, {name, kRegString, text.substr(0, text.find('\0'))});
}

// Negative numbers keep their bit pattern and come back with their sign from ReadInt.
bool CRegistryKey::WriteInt(const std::string& name, int value) {
    return StoreValue(m_root, m_path, {name, kRegDword, NumberData(static_cast<uint32_t>(value))});
}

bool CRegistryKey::WriteBinary(const std::string& name, const std::string& bytes) {
    return StoreValue(m_root, m_path, {name, kRegBinary, bytes});
}

// False when there was no such value; the file isn't written then.
bool CRegistryKey::DeleteValue(const std::string& name) {
    return ChangeKey(m_root, m_path, [&](Key& key) {
        return std::erase_if(key.values, [&](const Value& v) { return SameNoCase(v.name, name); }) > 0;
    });
}

// The name may be a path below the current key. At Software\Dravik, the name Jobs\Old makes
// Software\Dravik\Jobs the parent and erases Old from it, with everything below.
bool CRegistryKey::DeleteSubKey(const std::string& name) {
    std::vector<std::string> parts = PathParts(name);
    if (parts.empty()) return false;
    const std::string last = parts.back();
    std::string parent = m_path;
    for (size_t i = 0; i + 1 < parts.size(); ++i) parent += '\\' + parts[i];
    return ChangeKey(m_root, parent, [&](Key& key) {
        return std::erase_if(key.subKeys, [&](const Key& sub) { return SameNoCase(sub.name, last); }) > 0;
    });
}

uint32_t CRegistryKey::GetValueType(const std::string& name) {
    const auto key = OpenKey(m_root, m_path);
    const Value* value = key ? key->FindValue(name) : nullptr;
    // Tells a missing value from one whose stored type is kRegNone, since both return the same.
    m_lastError = value != nullptr ? 0 : kNotFound;
    return value != nullptr ? value->type : uint32_t{kRegNone};
}

// -1 means that the key is missing or can't be read, 0 that it has no sub-keys.
int CRegistryKey::GetSubKeyCount() const {
    const auto key = OpenKey(m_root, m_path);
    return key ? static_cast<int>(key->subKeys.size()) : -1;
}

// Gives 1, or -1 past the end, and then leaves the name alone. Each call looks at the present
// state, so a key added or deleted between two calls shifts the indices; deleting in a loop should
// go from the last index down.
int CRegistryKey::EnumSubKey(int index, std::string& name) const {
    const auto key = OpenKey(m_root, m_path);
    if (!key || index < 0 || static_cast<size_t>(index) >= key->subKeys.size()) return -1;
    name = key->subKeys[static_cast<size_t>(index)].name;
    return 1;
}

int CRegistryKey::GetValueCount() const {
    const auto key = OpenKey(m_root, m_path);
    return key ? static_cast<int>(key->values.size()) : -1;
}

// Works like EnumSubKey, but in the order in which the values were added, not by name. Overwriting
// a value doesn't move it.
int CRegistryKey::EnumValue(int index, std::string& name) const {
    const auto key = OpenKey(m_root, m_path);
    if (!key || index < 0 || static_cast<size_t>(index) >= key->values.size()) return -1;
    name = key->values[static_cast<size_t>(index)].name;
    return 1;
}
