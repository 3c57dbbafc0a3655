/*
 * Reads a reply in two stages: first the head, which also decides how the end of the body is
 * found, then the body, which goes to the taker piece by piece and isn't collected here. ReadBody
 * relies on the length and the chunk flag left by the last head, so a head must be read first.
 * Text lines are counted in ReceiveLine, and body bytes in ReceivePiece, which also reports the
 * progress.
 */
#include "net/http/reply_reader.h"

#include <algorithm>
#include <charconv>

#include "corelib/text/strings.h"

namespace {

constexpr size_t kBlock = 256 << 10;
constexpr size_t kMostHeaders = 500;
constexpr uint64_t kMostLines = 1 << 20;    // bytes in heads, chunk lines and trailers; a large body may have more
constexpr double kUsualLength = 100 << 20;  // assumed for the progress if the length is unknown

// Accepts only a whole number without a sign. Returns nothing for other texts, and if the number is too large.
std::optional<uint64_t> ParseLength(std::string_view text, int base) {
    uint64_t number = 0;
    const auto [rest, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
    const bool isWhole = error == std::errc() && rest == text.data() + text.size();
    return isWhole ? std::optional(number) : std::nullopt;
}

}  // namespace

LResult LReplyReader::ReadHead() {
    LResult result = ReadStatusLine();
    if (result == LResult::Done) result = ReadHeaders();
    return result == LResult::Done ? ReadLengthOfBody() : result;
}

LResult LReplyReader::ReadFinalHead() {
    LResult result;
    do {
        // Each head replaces the status, headers and length of the one before, so after a 100 and
        // a 200 only those of the 200 remain.
        result = ReadHead();
    } while (result == LResult::Done && !IsFinal());
    return result;
}

// Reads a line such as "HTTP/1.1 200 OK".
LResult LReplyReader::ReadStatusLine() {
    std::string line;
    if (const LResult result = ReceiveLine(line); result != LResult::Done) return result;
    const size_t blank = line.find(' ');
    // "HTTP/1.1 200 OK" gives "200". Without a blank the text is empty, which ParseLength refuses.
    const std::string_view status = blank == line.npos ? "" : std::string_view(line).substr(blank + 1, 3);
    const std::optional<uint64_t> number = ParseLength(status, 10);
    if (!line.starts_with("HTTP/") || !number || *number < 100) return FailUnclear();
    reply_.status = static_cast<int>(*number);
    return LResult::Done;
}

LResult LReplyReader::ReadHeaders() {
    reply_.headers.clear();
    while (true) {
        std::string line;
        const LResult result = ReceiveLine(line);
        if (result != LResult::Done) return result;
        if (line.empty()) return LResult::Done;
        const size_t colon = line.find(':');
        if (colon == line.npos || reply_.headers.size() == kMostHeaders) return FailUnclear();
        reply_.headers.push_back(
            {line.substr(0, colon), std::string(TrimWhitespace(std::string_view(line).substr(colon + 1)))});
    }
}

LResult LReplyReader::ReadLengthOfBody() {
    isChunked_ = EqualNoCase(reply_.Header("Transfer-Encoding"), "chunked");
    length_.reset();
    for (const LHttpHeader& header : reply_.headers) {
        // With chunks, the chunk sizes alone decide, and a Content-Length is ignored even if it is
        // unreadable.
        if (isChunked_ || !EqualNoCase(header.name, "Content-Length")) continue;
        const std::optional<uint64_t> length = ParseLength(header.value, 10);
        // The header may be repeated with the same number. Two different numbers leave the end of
        // the body open, so the reply is refused.
        if (!length || (length_ && length_ != length)) return FailUnclear();
        length_ = length;
    }
    return LResult::Done;
}

LResult LReplyReader::ReadBody(bool isReplyToHead, const Take& take) {
    constexpr int kNoContent = 204, kNotModified = 304;
    // These replies have no body even if their headers give a length, so waiting for one would be
    // in vain.
    if (isReplyToHead || reply_.status == kNoContent || reply_.status == kNotModified) return LResult::Done;
    block_.resize(kBlock);
    received_ = 0;
    if (isChunked_) return ReadChunks(take);
    return length_ ? Pass(*length_, take) : PassToEnd(take);
}

LResult LReplyReader::ReadChunks(const Take& take) {
    std::string line;
    while (true) {
        LResult result = ReceiveLine(line);
        if (result != LResult::Done) return result;
        // Whatever follows a semicolon is an extension and is dropped: "1a;x=1" announces 26
        // bytes.
        const std::string_view size = TrimWhitespace(std::string_view(line).substr(0, line.find(';')));
        const std::optional<uint64_t> bytes = ParseLength(size, 16);
        if (!bytes) return FailUnclear();
        if (*bytes == 0) return ReadTrailer();
        result = Pass(*bytes, take);
        // A line break follows the data of each chunk. Other text before it means that the size
        // didn't match the data.
        if (result == LResult::Done) result = ReceiveLine(line);
        if (result != LResult::Done) return result;
        if (!line.empty()) return FailUnclear();
    }
}

LResult LReplyReader::ReadTrailer() {
    std::string line;
    LResult result;
    do {
        result = ReceiveLine(line);
    } while (result == LResult::Done && !line.empty());
    return result;
}

LResult LReplyReader::ReceiveLine(std::string& line) {
    const LResult result = socket_.ReceiveLine(task_, line);
    // The 1 stands for the line break, so empty lines count too. The limit grows with the body,
    // since chunks need lines of their own. Chunks of one byte cost 3 each, for "1" and the empty
    // line, and are refused after about half a million.
    lines_ += line.size() + 1;
    return result == LResult::Done && lines_ > kMostLines + received_ ? FailUnclear() : result;
}

LResult LReplyReader::Pass(uint64_t bytes, const Take& take) {
    while (bytes > 0) {
        size_t count = 0;
        const LResult result = ReceivePiece(static_cast<size_t>(std::min<uint64_t>(bytes, kBlock)), take, count);
        if (result != LResult::Done) return result;
        // No bytes without an error means that the connection has ended. Here that is too early,
        // while PassToEnd takes it as the regular end.
        if (count == 0) {
            reply_.error = "Сервер передал не все данные.";
            return LResult::Failed;
        }
        bytes -= count;
    }
    return LResult::Done;
}

LResult LReplyReader::PassToEnd(const Take& take) {
    size_t count;
    LResult result;
    do {
        result = ReceivePiece(kBlock, take, count);
    } while (result == LResult::Done && count > 0);
    return result;
}

LResult LReplyReader::ReceivePiece(size_t most, const Take& take, size_t& count) {
    const LResult result = socket_.ReceiveSome(task_, block_.data(), most, count);
    if (result != LResult::Done || count == 0) return result;
    if (!take({block_.data(), count})) return LResult::Failed;
    received_ += count;
    // Chunked bodies have no length_ either: they show half after 50 MB, and stay at 1 beyond 100
    // MB.
    const double expected = length_ ? static_cast<double>(*length_) : kUsualLength;
    task_.SetProgress(std::min(static_cast<double>(received_) / expected, 1.0));
    return LResult::Done;
}

LResult LReplyReader::FailUnclear() {
    reply_.error = "Сервер прислал непонятный ответ.";
    return LResult::Failed;
}
