#include "net/mail/message.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>

#include "corelib/crypto/base64.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "net/auth/services.h"

namespace {

constexpr size_t kLongestLine = 700;      // for text lines; servers accept up to 998 bytes
constexpr size_t kLongestWord = 52;       // for the encoded text, without its delimiters
constexpr size_t kFileBlock = 57 * 1024;  // a multiple of 57 bytes, which make one line
constexpr int kLockTimeout = 1'000;

bool IsControl(char c) { return static_cast<unsigned char>(c) < 0x20 || c == 0x7f; }
bool IsAscii(char c) { return static_cast<unsigned char>(c) < 0x80; }

std::string EncodeCharacter(std::string_view character) {
    std::string encoded;
    for (const char c : character) {
        const bool isPlain = IsAscii(c) && c > ' ' && std::string_view("?_=\"\\").find(c) == std::string_view::npos;
        if (isPlain) {
            encoded += c;
        } else {
            AppendFormat(encoded, "=%02X", static_cast<unsigned char>(c));
        }
    }
    return encoded;
}

// Encodes a text as encoded words according to RFC 2047.
std::string EncodeWords(std::string_view text, const char* separator) {
    std::string words, word;
    const auto close = [&] {
        if (!words.empty()) words += separator;
        words += "=?utf-8?q?" + word + "?=";
        word.clear();
    };
    while (!text.empty()) {
        const size_t size = std::max<size_t>(Utf8CharsToBytes(text, 1), 1);
        const std::string character = EncodeCharacter(text.substr(0, size));
        if (word.size() + character.size() > kLongestWord) close();
        word += character;
        text.remove_prefix(std::min(size, text.size()));
    }
    close();
    return words;
}

std::string OneLine(std::string_view text) {
    std::string line(text);
    std::ranges::replace_if(line, IsControl, ' ');
    return line;
}

// True if the address can safely be used in a command to a server or a program.
bool IsSafe(const std::string& address) {
    return !address.empty() && address.front() != '-' &&
           std::ranges::none_of(address, [](char c) { return IsControl(c) || c == ' ' || c == '<' || c == '>'; });
}

std::string EncodeFileName(const std::string& path) {
    const std::string name = OneLine(GetFileName(path));
    const bool isPlain = std::ranges::all_of(name, [](char c) { return IsAscii(c) && c != '"' && c != '\\'; });
    return isPlain ? name : EncodeWords(name, " ");
}

// Dates in mails are always in English.
std::string MailDate(time_t now) {
    constexpr const char* kDays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                       "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    tm local{};
    localtime_r(&now, &local);
    const long zone = std::abs(local.tm_gmtoff) / 60;
    return FormatString("%s, %02d %s %d %02d:%02d:%02d %s%02d%02d", kDays[local.tm_wday], local.tm_mday,
                        kMonths[local.tm_mon], 1900 + local.tm_year, local.tm_hour, local.tm_min, local.tm_sec,
                        local.tm_gmtoff < 0 ? "-" : "+", zone / 60, zone % 60);
}

std::string WriteHeaders(const LMailRequest& request) {
    std::string headers = "MIME-Version: 1.0\r\nFrom: " + OneLine(request.sender) + "\r\nTo: ";
    for (const std::string& address : request.recipients) {
        if (&address != &request.recipients.front()) headers += ",\r\n ";
        headers += OneLine(address);
    }
    const std::string site = ReadServiceHost("MakerSite");
    AppendFormat(headers, "\r\nSubject: %s\r\nDate: %s\r\nX-Mailer: Morvane%s\r\n",
                 EncodeMailHeaderText(request.subject), MailDate(time(nullptr)),
                 site.empty() ? "" : " " + OneLine(site) + "/software");
    return headers;
}

// Converts line ends to CR LF, and breaks long lines between words.
std::string WriteText(std::string_view body) {
    std::string text = "Content-Type: text/plain; charset=\"utf-8\"\r\nContent-Transfer-Encoding: 8bit\r\n\r\n";
    while (!body.empty()) {
        std::string_view line = TakeUntil(body, "\r\n");
        const bool isClosed = !body.empty();
        if (isClosed) body.remove_prefix(body.starts_with("\r\n") ? 2 : 1);
        while (line.size() > kLongestLine) {
            const size_t blank = line.substr(1, kLongestLine - 1).rfind(' ');
            const size_t size = blank == line.npos ? CutText(line, kLongestLine).size() : blank + 2;
            text.append(line.substr(0, size)) += "\r\n";
            line.remove_prefix(size);
        }
        text += line;
        if (isClosed) text += "\r\n";
    }
    return text;
}

std::string FindBoundary(std::string_view body) {
    std::string boundary;
    for (int i = 0; i < 100; ++i) {
        boundary = FormatString("gc0p4Jq0M2Yt08jU534c%d", i);
        if (body.find(boundary) == body.npos) break;
    }
    return boundary;
}

LResult WriteFile(LTaskContext& task, const std::string& path, const LMailSink& write) {
    LFile file;
    if (!file.Open(path, LFile::Read)) return LResult::Done;
    file.Lock(false, kLockTimeout);
    const double size = static_cast<double>(std::max<uint64_t>(file.Size(), 1));
    std::string block(kFileBlock, '\0');
    while (const size_t got = file.ReadBytes(block.data(), block.size())) {
        std::string lines = Base64Encode({block.data(), got});
        if (!lines.ends_with('\n')) lines += "\r\n";
        if (const LResult result = write(lines); result != LResult::Done) return result;
        if (task.ShouldStop()) return LResult::Cancelled;
        task.SetProgress(static_cast<double>(file.Tell()) / size);
    }
    return LResult::Done;
}

std::string AttachmentHeaders(const std::string& path) {
    const std::string extension = PathExtension(path), name = EncodeFileName(path);
    const char* const type = EqualNoCase(extension, ".wav")   ? "audio/wav"
                             : EqualNoCase(extension, ".mp3") ? "audio/mpeg"
                                                              : "application/octet-stream";
    return FormatString(
        "Content-Type: %s; name=\"%s\"\r\nContent-Transfer-Encoding: base64\r\n"
        "Content-Disposition: attachment; filename=\"%s\"\r\n\r\n",
        type, name, name);
}

}  // namespace

LRecipientList ParseRecipients(std::string_view text) {
    LRecipientList recipients;
    while (!text.empty()) {
        const std::string_view address = TrimWhitespace(TakeUntil(text, ","));
        if (!text.empty()) text.remove_prefix(1);
        if (!address.empty()) recipients.emplace_back(address);
    }
    return recipients;
}

bool CheckMailAddresses(LTaskContext& task, const LMailRequest& request) {
    LRecipientList addresses = request.recipients;
    if (!request.sender.empty()) addresses.push_back(request.sender);
    const auto unsafe = std::ranges::find_if_not(addresses, IsSafe);
    if (request.recipients.empty()) {
        task.SetStatus("Не введено получателей для письма.");
    } else if (unsafe != addresses.end()) {
        task.SetStatus("Неверный электронный адрес назначения: " + OneLine(*unsafe));
    } else {
        return true;
    }
    return false;
}

std::string EncodeMailHeaderText(std::string_view text) {
    const std::string line = OneLine(text);
    return std::ranges::all_of(line, IsAscii) ? line : EncodeWords(line, "\r\n ");
}

LResult SendMailMessage(LTaskContext& task, const LMailRequest& request, const LMailSink& write) {
    task.SetProgress(0.2);
    task.SetStatusLine("Отправка текстового сообщения", 1);
    const std::string headers = WriteHeaders(request), text = WriteText(request.body);
    if (request.attachments.empty()) return write(headers + text);

    const std::string boundary = FindBoundary(request.body);
    LResult result =
        write(headers + FormatString("Content-Type: multipart/mixed; boundary=%s\r\n\r\n--%s\r\n", boundary, boundary) +
              text);
    task.SetStatusLine("Отправка текстового приложения(ий)", 1);
    const double share = 0.6 / static_cast<double>(request.attachments.size());
    double start = 0.3;
    for (const std::string& path : request.attachments) {
        if (result == LResult::Done) result = write("\r\n--" + boundary + "\r\n" + AttachmentHeaders(path));
        LRangeTaskContext sending(task, start, share);
        if (result == LResult::Done) result = WriteFile(sending, path, write);
        if (result != LResult::Done) return result;
        start += share;
    }
    return write("\r\n--" + boundary + "--\r\n");
}
