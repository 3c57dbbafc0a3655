#include "corelib/files/ini_file.h"

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"

namespace {

std::string OneLine(const std::string& text) { return ReplaceChar(ReplaceChar(text, '\r', ' '), '\n', ' '); }

}  // namespace

bool LIniFile::Write(const std::string& path) const {
    std::string text;
    for (const LIniSection& section : sections) {
        AppendFormat(text, "[%s]\r\n", OneLine(section.name));
        for (const auto& [key, value] : section.lines) AppendFormat(text, "%s=%s\r\n", OneLine(key), OneLine(value));
        text += "\r\n";
    }
    return WriteWholeFile(path, text);
}
