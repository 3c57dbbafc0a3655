/*
 * Checks files made of nested, tagged chunks, by exact bytes, by random trees and by damage.
 * RandomFile() builds a tree of Node values and writes the same values through LChunkFile; Read()
 * turns what LChunkReader finds back into nodes, so a round trip is one comparison. The generators
 * have fixed seeds, which makes a failing round repeatable.
 */
#include "corelib/files/chunk_file.h"

#include <cmath>
#include <random>

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "tests/support/scratch.h"

using namespace std::string_literals;

namespace {

constexpr uint32_t kKind = 25;

// One value of a random tree; containers have items instead.
struct Node {
    uint16_t tag = 0;
    LChunkKind kind = LChunkKind::Container;
    int64_t integer = 0;
    double number = 0;
    std::string text;
    std::vector<Node> items;

    bool operator==(const Node&) const = default;
};

// The depth limits the recursion: at 0 a node is a value of one of the kinds 1 to 7, above that
// about half are containers. Only the field that belongs to the kind is filled, and the others
// keep their defaults for the comparison.
Node RandomNode(std::mt19937& random, int depth) {
    Node node;
    node.tag = static_cast<uint16_t>(random());
    node.kind = depth && random() % 2 ? LChunkKind::Container : static_cast<LChunkKind>(random() % 7 + 1);
    switch (node.kind) {
        case LChunkKind::Container:
            for (unsigned i = random() % 6; i; --i) node.items.push_back(RandomNode(random, depth - 1));
            break;
        case LChunkKind::Byte: node.integer = random() % 256; break;
        case LChunkKind::Int32: node.integer = static_cast<int32_t>(random()); break;
        // 32 random bits shifted by 31 stay below 2^63, so the value outgrows 32 bits without
        // overflowing.
        case LChunkKind::Int64: node.integer = static_cast<int64_t>(random()) << 31; break;
        // The division is done in float, so the number survives the cast in Write() and compares
        // equal after reading.
        case LChunkKind::Float: node.number = static_cast<float>(random()) / 3; break;
        case LChunkKind::Double: node.number = random() / 7.0; break;
        case LChunkKind::Text: node.text = std::string(random() % 300, 'x'); break;
        case LChunkKind::Raw: node.text = std::string(random() % 9, '\0'); break;
    }
    return node;
}

void Write(LChunkFile& file, const Node& node) {
    switch (node.kind) {
        case LChunkKind::Container:
            file.BeginChunk(node.tag);
            for (const Node& item : node.items) Write(file, item);
            file.CloseChunk();
            break;
        case LChunkKind::Byte: file.WriteByte(node.tag, static_cast<uint8_t>(node.integer)); break;
        case LChunkKind::Int32: file.WriteInt32(node.tag, static_cast<int32_t>(node.integer)); break;
        case LChunkKind::Int64: file.WriteInt64(node.tag, node.integer); break;
        case LChunkKind::Float: file.WriteFloat(node.tag, static_cast<float>(node.number)); break;
        case LChunkKind::Double: file.WriteDouble(node.tag, node.number); break;
        case LChunkKind::Text: file.WriteString(node.tag, node.text); break;
        case LChunkKind::Raw: file.WriteBytes(node.tag, node.text); break;
    }
}

// Integer() is asked of all kinds, so it must give 0 for those that hold no integer. Number()
// would also convert integers, which Node doesn't expect, and is therefore kept to the two
// floating kinds. Going through the items of a plain value must yield none.
Node Read(const LChunk& chunk) {
    Node node;
    node.tag = chunk.tag;
    node.kind = chunk.kind;
    node.integer = chunk.Integer();
    if (chunk.kind == LChunkKind::Float || chunk.kind == LChunkKind::Double) node.number = chunk.Number();
    if (chunk.kind == LChunkKind::Text) node.text = chunk.Text();
    if (chunk.kind == LChunkKind::Raw) node.text = chunk.data;
    for (const LChunk& item : chunk) node.items.push_back(Read(item));
    return node;
}

std::string RandomFile(std::mt19937& random, Node& root) {
    LChunkFile file(kKind, 4);
    // The default node, a container with tag 0, is what the reader returns as the root.
    root = Node();
    for (int i = 0; i < 8; ++i) {
        root.items.push_back(RandomNode(random, 4));
        Write(file, root.items.back());
    }
    return file.Finish();
}

}  // namespace

TEST(ChunkFile, BytesOnDisk) {
    const std::string path = ScratchFolder() + "/a";
    LChunkFile file(25, 4);
    file.BeginChunk(20);
    file.WriteInt32(21, -2);
    file.WriteString(22, "");
    file.CloseChunk();
    ASSERT_TRUE(file.Save(path));
    // A chunk is a tag and a kind of two bytes each, a length of eight, then the data, lowest byte
    // first. The number takes 12 + 4 bytes and the empty text 12 + 1 for its closing zero,
    // together 29 or 0x1D; with the header of their container that makes 41 or 0x29 for the root.
    // The suffix keeps the zeros in the string.
    EXPECT_EQ(ReadWholeFile(path),
              "lsdf\1\0\x19\0\0\0\4\0"
              "\0\0\0\0\x29\0\0\0\0\0\0\0"
              "\x14\0\0\0\x1D\0\0\0\0\0\0\0"
              "\x15\0\2\0\4\0\0\0\0\0\0\0\xFE\xFF\xFF\xFF"
              "\x16\0\6\0\1\0\0\0\0\0\0\0\0"
              "lsdf"s);
}

TEST(ChunkFile, RandomTreesComeBackEqual) {
    std::mt19937 random(1);
    for (int round = 0; round < 200; ++round) {
        Node written;
        LChunkReader reader;
        // The bytes are a temporary, so the reader has to hold on to them itself until the tree is
        // read.
        ASSERT_TRUE(reader.Open(RandomFile(random, written), kKind));
        EXPECT_EQ(reader.FormatWord(), 4);
        EXPECT_EQ(Read(reader.Root()), written);
        EXPECT_TRUE(reader.IsWhole());
    }
}

TEST(ChunkFile, CutFilesAreNeverWhole) {
    std::mt19937 random(2);
    for (int round = 0; round < 5; ++round) {
        Node written;
        const std::string bytes = RandomFile(random, written);
        // Stops one short of the full length, so even a file that lacks just its last byte must be
        // noticed. Opening may succeed or fail, but neither may pass for a whole file.
        for (size_t length = 0; length < bytes.size(); ++length) {
            LChunkReader reader;
            if (reader.Open(bytes.substr(0, length), kKind)) Read(reader.Root());
            ASSERT_FALSE(reader.IsWhole()) << length << " of " << bytes.size();
        }
    }
}

// Nothing is expected of the result, since a change may fall into a payload and go unnoticed. The
// test passes if reading ends without a crash.
TEST(ChunkFile, ChangedBytesDoNoHarm) {
    std::mt19937 random(3);
    for (int round = 0; round < 3000; ++round) {
        Node written;
        std::string bytes = RandomFile(random, written);
        for (int i = 0; i < 4; ++i) bytes[random() % bytes.size()] = static_cast<char>(random());
        LChunkReader reader;
        if (reader.Open(bytes, kKind)) Read(reader.Root());
    }
}

TEST(ChunkFile, RefusesOthers) {
    LChunkFile file(25, 4);
    const std::string good = file.Finish();
    LChunkReader reader;
    EXPECT_TRUE(reader.Open(good, 25));
    EXPECT_TRUE(reader.IsWhole()) << "an empty document is one, too";
    // The same reader has just opened a good file; a refusal must also clear what it knew of that
    // one.
    EXPECT_FALSE(reader.Open(good, 15));
    EXPECT_FALSE(reader.IsWhole());
    for (const size_t at : {0, 4, 12, 14}) {  // magic, version, the root's tag and kind
        std::string bad = good;
        bad[at] = 2;
        EXPECT_FALSE(reader.Open(bad, 25)) << at;
    }
    EXPECT_FALSE(reader.Load("/no/such/file", 25));
}

TEST(ChunkFile, PayloadsThatDontFitTheirKind) {
    LChunkFile file(kKind, 1);
    // Three bytes are too few for the kind and read as 0. A text without its closing zero is taken
    // to the end of the data, NaN becomes 0, and of a payload that is too long the first eight
    // bytes count.
    file.WriteBytes(1, "abc", LChunkKind::Int32);
    file.WriteBytes(2, "no end", LChunkKind::Text);
    file.WriteDouble(3, std::nan(""));
    file.WriteBytes(4, "\7\0\0\0\0\0\0\0 and more"s, LChunkKind::Int64);
    LChunkReader reader;
    ASSERT_TRUE(reader.Open(file.Finish(), kKind));
    LChunkIterator chunk = reader.Root().begin();
    EXPECT_EQ(chunk->Integer(), 0);
    EXPECT_EQ((++chunk)->Text(), "no end");
    EXPECT_EQ((++chunk)->Number(), 0);
    EXPECT_EQ((++chunk)->Number(), 7);
}

TEST(ChunkFile, EndlessNestingIsDamage) {
    LChunkFile file(kKind, 1);
    // None of these is closed before Finish(). Read() calls itself once per level, so the reader
    // must stop handing out items at some depth or the stack would run out. The file opens, but it
    // doesn't count as whole.
    for (int i = 0; i < 100000; ++i) file.BeginChunk(1);
    LChunkReader reader;
    ASSERT_TRUE(reader.Open(file.Finish(), kKind));
    Read(reader.Root());
    EXPECT_FALSE(reader.IsWhole());
}

TEST(ChunkFile, FullDiskFailsWhateverComesLast) {
    const std::string path = ScratchFolder() + "/a";
    LChunkFile old(kKind, 1);
    ASSERT_TRUE(old.Save(path));
    // The file has 40 bytes besides the payload, so a payload of 1 makes 41 with room for 40.
    // Changing the size moves the end of the file, and the missing byte has to be noticed each
    // time.
    for (size_t size = 1; size < 60; ++size) {
        LChunkFile file(kKind, 1);
        file.WriteBytes(1, std::string(size, 'x'));
        const size_t length = file.Finish().size();
        {
            const FullDisk full(length - 1);
            EXPECT_FALSE(file.Save(path));
        }
        // A failed save must leave the earlier file as it was. The limit ends with the block
        // above, before the file is read.
        EXPECT_EQ(ReadWholeFile(path), old.Finish());
    }
}
