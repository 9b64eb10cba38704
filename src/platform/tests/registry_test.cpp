/*
 * Exercises CRegistryKey against the text file that keeps its keys and values, partly through the
 * class and partly by writing that file directly. The fixture removes the file before each test,
 * so each starts with an empty store. The tests go from plain reads and writes to files edited by
 * hand, stores that can't be read or locked, and two processes writing at once. Several rely on a
 * key noticing what others did to the file after SetKey.
 */
#include "platform/registry.h"

#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/paths.h"

namespace {

class Registry : public testing::Test {
protected:
    // The path is already set here, since members are initialized before the constructor's body.
    // An empty folder is removed as well, which clears what the test of the unreadable store
    // leaves behind.
    Registry() { std::filesystem::remove(path); }
    std::string Text() { return ReadWholeFile(path).Value(); }
    const std::string path = ConfigFolder() + "user.settings";
    CRegistryKey key;
};

}  // namespace

TEST_F(Registry, KeysAreMadeOnRequestOnly) {
    EXPECT_FALSE(key.SetKey("Software\\Dravik", false));
    // 2 is the Windows number for something not found; a missing value gives the same one.
    EXPECT_EQ(key.LastError(), 2);
    EXPECT_EQ(key.KeyPath(), "");
    EXPECT_TRUE(key.SetKey("Software\\Dravik", true));
    EXPECT_TRUE(key.WriteInt("Units", -5));
    EXPECT_TRUE(key.SetKey("SOFTWARE\\dravik", false));
    EXPECT_EQ(key.LastError(), 0);
    EXPECT_EQ(key.ReadInt("units", 7), -5);
    EXPECT_EQ(key.ReadInt("none", 7), 7);
    EXPECT_FALSE(key.SetRootKey(static_cast<RegistryRoot>(9)));
    // The store is read line by line, so a line break in a name could not be told from the end of
    // its line.
    EXPECT_FALSE(key.SetKey("bad\nname", true));
}

TEST_F(Registry, TypesAndLimits) {
    ASSERT_TRUE(key.SetKey("Software\\Dravik", true));
    // The length 3 is given because the first byte is a zero, which would otherwise end the text
    // at once.
    const std::string longest(10239, 'x'), binary("\0\n\xFF", 3);
    for (const std::string& text : {std::string("C:\\new \"x\" [ö]"), std::string("a\r\nb\x7F"),
                                    std::string("\xF6 loose"), longest, std::string()}) {
        EXPECT_TRUE(key.WriteString("Text", text));
        EXPECT_EQ(key.ReadString("TEXT", "-"), text);
    }
    EXPECT_TRUE(key.WriteString("Text", longest));
    // 10239 bytes are the most a text may have. One more is refused, and the value written before
    // stays.
    EXPECT_FALSE(key.WriteString("Text", longest + "x"));
    EXPECT_EQ(key.ReadString("Text", "-"), longest);
    EXPECT_EQ(key.ReadInt("Text", 7), 7);
    EXPECT_TRUE(key.WriteString("Short", "5"));
    // A text of one character reads as that character's code, 53 for "5", whereas the long text
    // above gave the default.
    EXPECT_EQ(key.ReadInt("Short", 7), '5');
    EXPECT_TRUE(key.WriteBinary("Layout", binary));
    EXPECT_EQ(key.ReadBinary("Layout"), binary);
    EXPECT_TRUE(key.WriteInt("Number", 3));
    EXPECT_EQ(key.ReadString("Number", "-"), "-");
    EXPECT_EQ(key.GetValueType("Number"), uint32_t{kRegDword});
    EXPECT_EQ(key.GetValueType("none"), 0u);
    EXPECT_EQ(key.LastError(), 2);
    // Text, Short, Layout and Number: writing a name again replaces its value and adds none.
    EXPECT_EQ(key.GetValueCount(), 4);
    EXPECT_TRUE(key.DeleteValue("number"));
    EXPECT_FALSE(key.DeleteValue("number"));
}

TEST_F(Registry, AHandEditedFileIsReadAndKept) {
    ASSERT_TRUE(SaveWholeFile(path,
                              "# mine\r\n[Software\\Dravik]\r\n\"Tools\"=expand:\"%X%\\\\t\"\r\n; note\n"
                              "\"Path\" = \"C:\\plots\"\n\"N\"=dword:0000000a\nbroken \"line\n[Software\\Empty]\n"));
    ASSERT_TRUE(key.SetKey("Software\\Dravik", false));
    // In the file the backslash is doubled and reads as one. "%X%" comes back unexpanded, as the
    // caller has to do that.
    EXPECT_EQ(key.ReadString("Tools", ""), "%X%\\t");
    EXPECT_EQ(key.GetValueType("Tools"), uint32_t{kRegExpandString});
    // Here the file has a single backslash, as a person would type it, and it is kept. The rewrite
    // below doubles it.
    EXPECT_EQ(key.ReadString("Path", ""), "C:\\plots");
    EXPECT_EQ(key.ReadInt("N", 0), 10);
    EXPECT_TRUE(key.WriteInt("N", 11));
    // A change writes the whole file anew: line ends become "\n", the parent [Software] gets its
    // own line, the hexadecimal 0000000a turns into a decimal number, and the note and the broken
    // line move ahead of their key's values.
    EXPECT_EQ(Text(),
              "# mine\n\n[Software]\n\n[Software\\Dravik]\n; note\nbroken \"line\n\"Tools\"=expand:\"%X%\\\\t\"\n"
              "\"Path\"=\"C:\\\\plots\"\n\"N\"=11\n\n[Software\\Empty]\n");
    // Written in place, as some editors do, with the same length.
    std::string text = Text();
    text.replace(text.find("=11"), 3, "=12");
    // The size stays the same, so only the time of the change can give it away. The pause lets the
    // file's clock move on.
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    FILE* file = fopen(path.c_str(), "r+");
    fwrite(text.data(), 1, text.size(), file);
    fclose(file);
    EXPECT_EQ(key.ReadInt("N", 0), 12);
}

TEST_F(Registry, SubKeysAreCountedListedAndDeleted) {
    for (const char* name : {"List\\b", "List\\A\\deep", "List\\c"}) ASSERT_TRUE(key.SetKey(name, true));
    ASSERT_TRUE(key.SetKey("List", false));
    std::string all, name;
    // The keys were made as b, A, c but are listed by name without regard to case, each in its own
    // spelling.
    for (int i = 0; key.EnumSubKey(i, name) == 1; ++i) all += name;
    EXPECT_EQ(all, "Abc");
    EXPECT_TRUE(key.DeleteSubKey("a"));
    EXPECT_FALSE(key.DeleteSubKey("a"));
    // An empty name must not be taken for the key itself.
    EXPECT_FALSE(key.DeleteSubKey(""));
    EXPECT_EQ(key.GetSubKeyCount(), 2);
    CRegistryKey other;
    // No key was set on this object, so the name counts from the root.
    ASSERT_TRUE(other.DeleteSubKey("List"));
    // The key object still names List, which is gone: -1 tells that from an empty key's 0, and a
    // write doesn't bring the key back.
    EXPECT_EQ(key.GetSubKeyCount(), -1);
    EXPECT_EQ(key.GetValueCount(), -1);
    EXPECT_FALSE(key.WriteInt("x", 1));
}

TEST_F(Registry, KeysTooDeepAreLeftOut) {
    std::string deep = "a";
    // 200001 levels, so code that called itself once per level could run out of stack.
    for (int i = 0; i < 200'000; ++i) deep += "\\a";
    ASSERT_TRUE(SaveWholeFile(path, "[" + deep + "]\n\"x\"=1\n[Software]\n\"y\"=2\n"));
    ASSERT_TRUE(key.SetKey("Software", false));
    EXPECT_EQ(key.ReadInt("y", 0), 2);
    EXPECT_TRUE(key.WriteInt("y", 3));
    EXPECT_FALSE(key.SetKey(deep, true));
}

TEST_F(Registry, AnUnreadableStoreIsNeverOverwritten) {
    // A folder in the file's place exists but can't be read as a file, which must not pass for an
    // empty store.
    std::filesystem::create_directory(path);
    EXPECT_FALSE(key.SetKey("Software", true));
    EXPECT_FALSE(key.WriteInt("x", 1));
    EXPECT_EQ(key.ReadInt("x", 7), 7);
    EXPECT_TRUE(IsDirectory(path));
}

TEST_F(Registry, WhereNobodyMayWriteOnlyAChangeFails) {
    ASSERT_TRUE(key.SetKey("Software", true));
    ASSERT_TRUE(key.WriteInt("x", 1));
    const std::string lock = path + ".lock";
    // A folder by the lock's name stops root too, whom file permissions would not.
    std::filesystem::create_directory(lock);
    // The key exists and the value is already 1, so neither call has anything to change.
    EXPECT_TRUE(key.SetKey("Software", true));
    EXPECT_TRUE(key.WriteInt("x", 1));
    EXPECT_FALSE(key.WriteInt("x", 2));
    EXPECT_EQ(key.ReadInt("x", 0), 1);
    std::filesystem::remove(lock);
}

TEST_F(Registry, TwentyThreadsInTwoProcessesLoseNothing) {
    constexpr int kThreads = 10, kWrites = 12;
    ASSERT_TRUE(key.SetKey("Shared", true));
    const auto work = [](int process) {
        std::atomic<int> faults{0};
        std::vector<std::thread> threads;
        for (int t = 0; t < kThreads; ++t) {
            threads.emplace_back([&faults, process, t] {
                CRegistryKey own;
                if (!own.SetKey("Shared", false)) ++faults;
                for (int n = 0; n < kWrites; ++n) {
                    // Gives each write its own name: the last thread of process 1 ends at (1 * 10
                    // + 9) * 12 + 11 = 239, the last of 240.
                    const std::string name = std::to_string((process * kThreads + t) * kWrites + n);
                    if (!own.WriteString(name, "text " + name) || own.ReadString(name, "") != "text " + name) ++faults;
                    const std::string common = own.ReadString("Common", "ok");
                    // All threads write this value, each 500 times its own letter. A mixture would
                    // mean that a reader saw half a write.
                    if (common != "ok" && common != std::string(500, common[0])) ++faults;
                    if (!own.WriteString("Common", std::string(500, static_cast<char>('a' + t)))) ++faults;
                }
            });
        }
        for (std::thread& thread : threads) thread.join();
        return faults.load();
    };
    const pid_t child = fork();
    // The child leaves by _exit, so it neither runs the remaining tests nor the cleanup of objects
    // it shares with its parent.
    if (child == 0) _exit(work(1) == 0 ? 0 : 1);
    EXPECT_EQ(work(0), 0);
    int status = -1;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    EXPECT_EQ(status, 0);
    // 2 * 10 * 12 = 240 values of their own plus the common one.
    EXPECT_EQ(key.GetValueCount(), 2 * kThreads * kWrites + 1);
    for (int i = 0; i < 2 * kThreads * kWrites; ++i)
        EXPECT_EQ(key.ReadString(std::to_string(i), ""), "text " + std::to_string(i));
}
