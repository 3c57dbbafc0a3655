/*
 * Recognises, decodes and encodes sound files that are stored after a 15-byte header with their
 * bytes XORed with a fixed key. As XOR is its own inverse, Combine serves both directions, and
 * CopyCombined does the work for decoding and encoding once the header has been skipped or
 * written.
 */
#include "audio/files/stock_file.h"

#include <span>
#include <vector>

#include "corelib/files/file.h"

namespace {

constexpr size_t kHeaderBytes = 15;
constexpr char kHeader[kHeaderBytes + 1] = "Tessaly stock\0\1";
constexpr char kKey = 0x5A;

void Combine(char* bytes, size_t count) {
    for (char& byte : std::span(bytes, count)) byte = static_cast<char>(byte ^ kKey);
}

// Copies the rest of the file, and combines each byte with the key.
bool CopyCombined(LFile& from, LSaveFile& to) {
    std::vector<char> piece(1 << 16);
    while (const size_t count = from.ReadBytes(piece.data(), piece.size())) {
        Combine(piece.data(), count);
        if (!to.Write({piece.data(), count})) return false;
    }
    // Early returns leave out this step, so a failed copy doesn't replace the file at the
    // destination.
    return to.Commit();
}

}  // namespace

bool IsStockFile(const std::string& path) {
    LFile file;
    char start[4];
    if (!file.Open(path, LFile::Read) || !file.Skip(kHeaderBytes) || file.ReadBytes(start, 4) != 4) return false;
    Combine(start, 4);
    const std::string_view text(start, 4);
    // An MP3 frame starts with eleven set bits: 0xFF, then the upper three bits of the next byte,
    // as in 0xFB.
    const bool isMp3Frame = start[0] == '\xFF' && (start[1] & 0xE0) == 0xE0;
    return text == "RIFF" || text.starts_with("ID3") || isMp3Frame;
}

bool DecodeStockFile(const std::string& from, const std::string& to) {
    LFile file;
    LSaveFile decoded;
    return file.Open(from, LFile::Read) && file.Size() >= kHeaderBytes && file.Skip(kHeaderBytes) &&
           decoded.Open(to, 0600) && CopyCombined(file, decoded);
}

bool EncodeStockFile(const std::string& from, const std::string& to) {
    LFile file;
    LSaveFile encoded;
    return file.Open(from, LFile::Read) && encoded.Open(to) && encoded.Write({kHeader, kHeaderBytes}) &&
           CopyCombined(file, encoded);
}
