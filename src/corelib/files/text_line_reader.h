// Reads the lines of a text file and skips empty ones. Accepts any byte order mark and all line ends.
//
//   for (LTextLineReader reader(path); reader.NextLine();) Add(reader.Line());
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "corelib/files/file.h"
#include "corelib/text/strings.h"

class LTextLineReader {
public:
    explicit LTextLineReader(const std::string& path)
        : text_(ReadTextFile(path).value_or(std::string())), rest_(text_) {}
    LTextLineReader(const LTextLineReader&) = delete;
    LTextLineReader& operator=(const LTextLineReader&) = delete;

    bool NextLine() {
        rest_.remove_prefix(std::min(rest_.find_first_not_of("\r\n"), rest_.size()));
        line_ = FirstLine(rest_);
        rest_.remove_prefix(line_.size());
        return !line_.empty();
    }
    std::string_view Line() const { return line_; }

private:
    const std::string text_;
    std::string_view rest_, line_;
};
