/*
 * Checks the encodings and digests against known bytes or against what Python prints for the same
 * input.
 */
#include <gtest/gtest.h>

#include "corelib/crypto/base64.h"
#include "corelib/crypto/blowfish.h"
#include "corelib/crypto/sha1.h"
#include "tests/support/scratch.h"

TEST(Blowfish, PublishedVectorWithTheHalvesReversed) {
    const LBlowfishContext cipher("abcdefghijklmnopqrstuvwxyz");
    // The cipher works on blocks of eight bytes. Each half of the word is reversed, BLOW to WOLB
    // and FISH to HSIF, and the five bytes left at the end must stay as they are.
    std::string block = "WOLBHSIF rest";  // "BLOWFISH"
    cipher.EncipherBuffer(block.data(), block.size());
    EXPECT_EQ(block, "\xFE\xD0\x4E\x32\x03\xA2\x13\xF4 rest");
    cipher.DecipherBuffer(block.data(), block.size());
    EXPECT_EQ(block, "WOLBHSIF rest");
}

TEST(Base64, AsPythonWritesIt) {
    std::string texts, bytes;
    for (int length = 0; length <= 200; ++length) {
        // Encoding comes before the append, so line n holds the first n bytes, as data[:n] does in
        // the script. The decoder gets the default form, with its line breaks.
        texts += Base64Encode(bytes, kBase64OneLine) + "\n";
        EXPECT_EQ(Base64Decode(Base64Encode(bytes)), bytes);
        bytes += static_cast<char>(length * 37);
    }
    const std::string script =
        "import base64; data = bytes(i * 37 % 256 for i in range(200))\n"
        "for n in range(201): print(base64.b64encode(data[:n]).decode())";
    EXPECT_EQ(texts, RunTool("python3 -c '" + script + "'"));
}

TEST(Base64, Lines) {
    const std::string line(76, 'A');
    // 57 bytes fill a line of 76 characters, and a full line gets its break even at the end. One
    // byte more starts a line that has none.
    EXPECT_EQ(Base64Encode(std::string(57, '\0')), line + "\r\n");
    EXPECT_EQ(Base64Encode(std::string(58, '\0')), line + "\r\nAA==");
    EXPECT_EQ(Base64Encode("ab", kBase64NoFilling), "YWI");
    EXPECT_EQ(Base64Decode("YW\r\nJj="), "abc");
    EXPECT_EQ(Base64Decode("YQ"), "a");
}

TEST(Sha1, AsPythonComputesIt) {
    std::string digests;
    // The padding takes at least nine bytes, so 55 still fits one block of 64 and 56 needs a
    // second; 119 and 120 do the same one block later. Keys of 64 and 131 are a full block and one
    // that must be hashed first.
    for (const size_t length : {0, 3, 55, 56, 63, 64, 65, 119, 120, 5000}) {
        const std::string message(length, 'x');
        digests += Base64Encode(Sha1(message)) + "\n";
        for (const size_t keyLength : {0, 4, 64, 131}) {
            digests += Base64Encode(HmacSha1(std::string(keyLength, 'k'), message)) + "\n";
        }
    }
    const std::string script =
        "import base64, hashlib, hmac\n"
        "def show(digest): print(base64.b64encode(digest).decode())\n"
        "for n in 0, 3, 55, 56, 63, 64, 65, 119, 120, 5000:\n"
        "  show(hashlib.sha1(b\"x\" * n).digest())\n"
        "  for k in 0, 4, 64, 131: show(hmac.digest(b\"k\" * k, b\"x\" * n, \"sha1\"))";
    EXPECT_EQ(digests, RunTool("python3 -c '" + script + "'"));
}
