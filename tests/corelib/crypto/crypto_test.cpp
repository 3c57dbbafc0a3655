#include <gtest/gtest.h>

#include "corelib/crypto/base64.h"
#include "corelib/crypto/blowfish.h"
#include "tests/support/scratch.h"

TEST(Blowfish, PublishedVectorWithTheHalvesReversed) {
    const LBlowfishContext cipher("abcdefghijklmnopqrstuvwxyz");
    std::string block = "WOLBHSIF rest";  // "BLOWFISH"
    cipher.EncipherBuffer(block.data(), block.size());
    EXPECT_EQ(block, "\xFE\xD0\x4E\x32\x03\xA2\x13\xF4 rest");
    cipher.DecipherBuffer(block.data(), block.size());
    EXPECT_EQ(block, "WOLBHSIF rest");
}

TEST(Base64, AsPythonWritesIt) {
    std::string texts, bytes;
    for (int length = 0; length <= 200; ++length) {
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
    EXPECT_EQ(Base64Encode(std::string(57, '\0')), line + "\r\n");
    EXPECT_EQ(Base64Encode(std::string(58, '\0')), line + "\r\nAA==");
    EXPECT_EQ(Base64Encode("ab", kBase64NoFilling), "YWI");
    EXPECT_EQ(Base64Decode("YW\r\nJj="), "abc");
    EXPECT_EQ(Base64Decode("YQ"), "a");
}
