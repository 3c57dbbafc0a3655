/*
 * Tests the LZW compressor by letting ImageMagick unpack what it wrote. GifOf wraps the packed
 * data in a small GIF whose palette maps each index to the same grey value, so the grey bytes that
 * come back must equal the indices that went in. One known result, a cancelled run and an empty
 * input are checked directly.
 */
#include "corelib/files/lzw.h"

#include <fstream>
#include <random>

#include <gtest/gtest.h>

#include "tests/support/scratch.h"
#include "tests/support/stopped_task.h"

namespace {

std::string Pack(std::string_view indices, int indexBits) {
    LPlainTaskContext task;
    std::string packed;
    EXPECT_EQ(LzwCompress(task, indices, indexBits, packed), LResult::Done);
    return packed;
}

std::string Word(size_t value) { return {static_cast<char>(value), static_cast<char>(value >> 8)}; }

// Makes a GIF image in which the grey value of each pixel is its palette index.
std::string GifOf(std::string_view indices, int indexBits) {
    // Long inputs become rows of 250, so 5000 indices give 20 rows. A length above 1000 has to be
    // a multiple of 250, or the division loses the rest.
    const size_t width = indices.size() > 1000 ? 250 : indices.size();
    const std::string size = Word(width) + Word(indices.size() / width);
    // The low three bits hold the palette size as a power of two less one: 8 index bits give 0xF7
    // and 256 colours.
    std::string gif = "GIF89a" + size + static_cast<char>(0xF0 | (indexBits - 1)) + std::string(2, '\0');
    for (int i = 0; i < 1 << indexBits; ++i) gif.append(3, static_cast<char>(i));
    gif += ',' + Word(0) + Word(0) + size + '\0' + static_cast<char>(indexBits);
    const std::string packed = Pack(indices, indexBits);
    // GIF stores image data in blocks of at most 255 bytes, each after its length; a zero length
    // ends them.
    for (size_t at = 0; at < packed.size(); at += 255) {
        const std::string block = packed.substr(at, 255);
        gif += static_cast<char>(block.size()) + block;
    }
    return gif + '\0' + ';';
}

}  // namespace

// Three codes of nine bits, lowest bits first: 256 clears, 65 is A, 257 ends. Together 256 + (65
// << 9) + (257 << 18) is 0x04048300, stored from its low byte up.
TEST(Lzw, SingleIndex) { EXPECT_EQ(Pack("A", 8), std::string("\x00\x83\x04\x04", 4)); }

TEST(Lzw, ImageMagickReadsEveryWidthAndReset) {
    std::mt19937 random(1);
    const std::string folder = ScratchFolder();
    std::string expected, files;
    for (int indexBits = 2; indexBits <= 8; ++indexBits) {
        for (const size_t length : {1, 2, 7, 250, 253, 254, 255, 256, 5000, 60000}) {
            for (const bool constant : {true, false}) {
                std::string indices(length, '\1');
                for (char& index : indices) {
                    if (!constant) index = static_cast<char>(random() % (1u << indexBits));
                }
                // Every image adds at least one index, so the total so far makes a unique name.
                const std::string path = folder + "/" + std::to_string(expected.size()) + ".gif";
                std::ofstream(path) << GifOf(indices, indexBits);
                files += " " + path;
                expected += indices;
            }
        }
    }
    EXPECT_TRUE(RunTool("convert" + files + " -depth 8 gray:- 2>&1") == expected);
}

TEST(Lzw, StopsAndFailures) {
    StoppedTask task;
    std::string packed = "before";
    EXPECT_EQ(LzwCompress(task, std::string(1 << 20, 'x'), 8, packed), LResult::Cancelled);
    EXPECT_EQ(LzwCompress(task, "", 8, packed), LResult::Failed);
    EXPECT_EQ(packed, "before");
}
