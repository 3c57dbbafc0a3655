#include "corelib/files/ini_file.h"

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"

namespace {

std::string oneLine(const std::string& text) { return ReplaceChar(ReplaceChar(text, '\r', ' '), '\n', ' '); }

}  // namespace

bool LIniFile::Write(const std::string& path) const {
    std::string text;
    for (const LIniSection& section : sections) {
        AppendFormat(text, "[%s]\r\n", oneLine(section.name));
        for (const auto& [key, value] : section.lines) AppendFormat(text, "%s=%s\r\n", oneLine(key), oneLine(value));
        text += "\r\n";
    }
    return WriteWholeFile(path, text);
}
