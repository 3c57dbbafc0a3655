#include "corelib/os/desktop_entry.h"

#include <stdlib.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/strings.h"

namespace {

constexpr char kStart[] = "Exec=";

std::string FindEntryIn(const std::string& folder, const std::string& application) {
    // Some names begin with the address of the maker: "org.example.sonvelt.desktop".
    const std::string name = MakeLowerCase(application) + ".desktop";
    for (LDirectoryIterator entry(folder, "*.desktop"); entry.Next();) {
        const std::string found = MakeLowerCase(entry.Name());
        if (found == name || found.ends_with("." + name)) return entry.Path();
    }
    return {};
}

// Replaces backslash sequences, which stand for blanks, line ends and backslashes in entries.
std::string Unescape(std::string_view text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\' || i + 1 == text.size()) {
            plain += text[i];
            continue;
        }
        switch (text[++i]) {
            case 's': plain += ' '; break;
            case 'n': plain += '\n'; break;
            case 't': plain += '\t'; break;
            case 'r': plain += '\r'; break;
            default: plain += text[i];
        }
    }
    return plain;
}

// Removes the first word from `text` and returns it. Within quotes, characters with a special meaning for a shell have
// a backslash before them.
std::string TakeWord(std::string_view& text) {
    std::string word;
    bool isQuoted = false;
    while (!text.empty() && (isQuoted || text[0] != ' ')) {
        if (text[0] == '"') {
            isQuoted = !isQuoted;
        } else {
            if (isQuoted && text[0] == '\\' && text.size() > 1) text.remove_prefix(1);
            word += text[0];
        }
        text.remove_prefix(1);
    }
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    return word;
}

bool IsPlaceOfFiles(std::string_view word) { return word == "%f" || word == "%F" || word == "%u" || word == "%U"; }
bool IsPlaceholder(std::string_view word) { return word.size() == 2 && word[0] == '%' && word[1] != '%'; }

}  // namespace

std::string FindDesktopEntry(const std::string& application) {
    if (application.empty()) return {};
    const char* const variable = getenv("XDG_DATA_DIRS");
    const std::string machine = variable && *variable ? variable : "/usr/local/share:/usr/share";
    const std::string folders = GetParentFolder(GetAppDataFolder()) + ":" + machine;
    for (std::string_view rest = folders; !rest.empty(); rest.remove_prefix(!rest.empty())) {
        const std::string entry = FindEntryIn(JoinPath(TakeUntil(rest, ":"), "applications"), application);
        if (!entry.empty()) return entry;
    }
    return {};
}

LCommand ReadStartCommand(const std::string& entry, const std::vector<std::string>& arguments) {
    const std::string text = ReadWholeFile(entry).value_or("");
    std::string line;
    for (std::string_view rest = text; !rest.empty() && line.empty(); rest.remove_prefix(!rest.empty())) {
        const std::string_view next = TakeUntil(rest, "\r\n");
        if (next.starts_with(kStart)) line = Unescape(next.substr(std::size(kStart) - 1));
    }
    LCommand command;
    bool hasArguments = false;
    const auto addArguments = [&] {
        command.insert(command.end(), arguments.begin(), arguments.end());
        hasArguments = true;
    };
    for (std::string_view rest = TrimSpaces(line); !rest.empty();) {
        std::string word = TakeWord(rest);
        if (IsPlaceOfFiles(word) && !hasArguments) {
            addArguments();
        } else if (!IsPlaceholder(word)) {
            for (size_t at = 0; (at = word.find("%%", at)) != word.npos; ++at) word.erase(at, 1);
            command.push_back(std::move(word));
        }
    }
    if (!command.empty() && !hasArguments) addArguments();
    return command;
}

// Adds quotes only if they are needed, since xdg-open doesn't find quoted programs. Characters with a special meaning
// for a shell get a backslash; all backslashes are then doubled, as in every text of an entry.
std::string FormatStartCommand(const std::string& program, std::string_view more) {
    const bool isQuoted = program.find_first_of(" \t\n\"'\\><~|&;$*?#()`") != program.npos;
    std::string command;
    for (const char c : program) {
        if (c == '\\') {
            command += "\\\\\\\\";
        } else if (c == '"' || c == '`' || c == '$') {
            command += std::string("\\\\") + c;
        } else {
            command += c == '%' ? std::string("%%") : std::string(1, c);
        }
    }
    if (isQuoted) command = '"' + command + '"';
    return kStart + command.append(more) + '\n';
}
