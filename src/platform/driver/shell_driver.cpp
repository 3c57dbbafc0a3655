/*
 * Lets a shell script operate the running program through two named pipes, one for commands and
 * one for answers. startShellDriver() opens the pipes and starts a thread, on which serve() cuts
 * the input into lines. answerTo() looks up the first word of a line in a table and runs that
 * entry on a Driver. An answer is written before the next line is begun, and it ends with "ok" or
 * with "failed: " and the reasons. The last opened address is shared between threads under a lock.
 */
#ifdef PLATFORM_DRIVER

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <iomanip>
#include <mutex>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "platform/desktop.h"
#include "platform/events.h"
#include "platform/loop.h"
#include "platform/testing.h"

namespace platform {

namespace {

using Words = std::vector<std::string>;

// The last address that the program wanted to open. No browser is started: the command "opened" returns it.
std::mutex openedLock;
std::string opened;

struct Command {
    const char* name;
    size_t words;  // the least number of words, including the name
    const char* usage;
    // Gets the whole line, so w[1] is the first argument. Only the output goes into `answer`;
    // answerTo() adds the closing "ok" or "failed".
    void (*run)(Driver&, const Words&, std::string& answer);
};

// Reads WINDOW ID [X Y], beginning at the word `first`.
Target targetAt(const Words& words, size_t first) {
    // The word after `first` has to exist; the least number of words in the table ensures it.
    Target target{.window = words[first], .tag = ParseInt64(words[first + 1])};
    // X counts only together with Y. "click Main 7 10 20" has five words, which is first + 4, and
    // gives a place; "click Main 7 10" clicks the centre.
    if (words.size() >= first + 4) {
        target.at = Point{ParseNumber(words[first + 2]).value_or(0), ParseNumber(words[first + 3]).value_or(0)};
    }
    return target;
}

const std::string& wordAt(const Words& words, size_t index) {
    // Static, since the function returns a reference that has to outlive the call.
    static const std::string none;
    return index < words.size() ? words[index] : none;
}

// Joins the words from `first` on to one text.
std::string joined(const Words& words, size_t first) {
    std::string text;
    // Spaces between words shrink to one, so text with several in a row has to be quoted.
    for (size_t i = first; i < words.size(); ++i) text += (i > first ? " " : "") + words[i];
    return text;
}

constexpr Command kCommands[] = {
    {"click", 3, "click WINDOW ID [X Y [Ctrl|Shift]]",
     [](Driver& user, const Words& w, std::string&) {
         // The modifier is the sixth word, so it needs X and Y before it.
         const std::string& held = wordAt(w, 5);
         user.click(targetAt(w, 1), 0, held == "Ctrl" ? Mods::Command : held == "Shift" ? Mods::Shift : 0);
     }},
    {"menu", 3, "menu WINDOW ID [X Y]",
     [](Driver& user, const Words& w, std::string&) { user.click(targetAt(w, 1), 1); }},
    {"double", 3, "double WINDOW ID [X Y]",
     [](Driver& user, const Words& w, std::string&) { user.click(targetAt(w, 1), 0, 0, 2); }},
    {"move", 3, "move WINDOW ID [X Y]",
     [](Driver& user, const Words& w, std::string&) { user.moveTo(targetAt(w, 1)); }},
    {"press", 3, "press WINDOW ID [X Y]",
     [](Driver& user, const Words& w, std::string&) { user.press(targetAt(w, 1)); }},
    {"release", 1, "release", [](Driver& user, const Words&, std::string&) { user.releaseButton(); }},
    {"drag", 7, "drag WINDOW ID X Y WINDOW ID [X Y]",
     [](Driver& user, const Words& w, std::string&) {
         // "drag A 1 5 5 B 2" has seven words: the first five describe the start, and the end
         // begins at word 5, here without a place.
         user.drag(targetAt(Words(w.begin(), w.begin() + 5), 1), targetAt(w, 5));
     }},
    {"wheel", 4, "wheel WINDOW ID NOTCHES",
     [](Driver& user, const Words& w, std::string&) {
         // Cut after the ID; with a further word on the line, targetAt() would take the notches
         // for X.
         user.wheel(targetAt(Words(w.begin(), w.begin() + 3), 1), 0, ParseNumber(w[3]).value_or(0));
     }},
    {"key", 2, "key Ctrl+Shift+Z", [](Driver& user, const Words& w, std::string&) { user.key(w[1]); }},
    {"type", 2, "type TEXT", [](Driver& user, const Words& w, std::string&) { user.type(joined(w, 1)); }},
    {"pick", 2, "pick MENU/ITEM", [](Driver& user, const Words& w, std::string&) { user.pick(joined(w, 1)); }},
    {"drop", 4, "drop WINDOW ID PATH...",
     [](Driver& user, const Words& w, std::string&) {
         user.dropFiles({.window = w[1], .tag = ParseInt64(w[2])}, Words(w.begin() + 3, w.end()));
     }},
    {"shot", 2, "shot FILE.png [WINDOW]",
     [](Driver& user, const Words& w, std::string&) {
         if (!user.grab({.window = wordAt(w, 2)}, w[1])) user.fail("can't write " + w[1]);
     }},
    {"tree", 1, "tree [WINDOW]",
     [](Driver& user, const Words& w, std::string& answer) { answer = user.tree({.window = wordAt(w, 1)}); }},
    {"read", 3, "read WINDOW ID",
     [](Driver& user, const Words& w, std::string& answer) {
         // The place is the centre of the text, in the window's content.
         for (Caption& caption : user.read(targetAt(w, 1))) {
             // Keeps a caption of several lines on one line of the answer.
             std::ranges::replace(caption.text, '\n', ' ');
             const Rect& at = caption.place;
             AppendFormat(answer, "%g %g %s %s\n", at.x + at.w / 2, at.y + at.h / 2, caption.enabled ? "on" : "off",
                          caption.text);
         }
     }},
    {"opened", 1, "opened",
     [](Driver&, const Words&, std::string& answer) {
         const std::scoped_lock lock(openedLock);
         answer = opened + "\n";
     }},
    {"quit", 1, "quit", [](Driver& user, const Words&, std::string&) { user.onMain([] { app()->quit(); }); }},
};

Words split(const std::string& line) {  // "" is an empty word
    Words words;
    std::istringstream rest(line);
    // A word in double quotes may contain spaces: click "My window" 7 gives three words.
    for (std::string word; rest >> std::quoted(word);) words.push_back(word);
    return words;
}

std::string answerTo(Driver& user, const std::string& line) {
    const Words words = split(line);
    std::string answer, usage;
    for (const Command& command : kCommands) {
        // Collected during the search, so the list is complete when no name has matched, as for an
        // empty line.
        usage += std::string(usage.empty() ? "" : "; ") + command.usage;
        if (words.empty() || words[0] != command.name) continue;
        if (words.size() < command.words) return std::string("failed: ") + command.usage + "\n";
        command.run(user, words, answer);
        // Taking the failures also clears them, so the next command starts without them.
        const std::string failures = user.takeFailures();
        return answer + (failures.empty() ? "ok\n" : "failed: " + failures);
    }
    return "failed: " + usage + "\n";
}

// Opened for reading and writing, since open() would wait for another program otherwise.
int openFifo(const std::string& path) {
    // A pipe that is left from an earlier run is used again.
    if (mkfifo(path.c_str(), S_IRUSR | S_IWUSR) != 0 && errno != EEXIST) return -1;
    return open(path.c_str(), O_RDWR | O_CLOEXEC);
}

void serve(int in, int out) {
    Driver user;
    std::string pending;
    char block[4096];
    // This process holds the writing end, too, so read() waits for the next script when one closes
    // the pipe, instead of returning 0.
    for (ssize_t got; (got = read(in, block, sizeof block)) != 0;) {
        if (got < 0 && errno != EINTR) break;
        if (got > 0) pending.append(block, static_cast<size_t>(got));
        // A block may end within a line; the rest stays in `pending` until its line break arrives.
        for (size_t end; (end = pending.find('\n')) != std::string::npos; pending.erase(0, end + 1)) {
            const std::string answer = answerTo(user, pending.substr(0, end));
            if (write(out, answer.data(), answer.size()) < 0) return;
        }
    }
}

}  // namespace

void startShellDriver() {
    const char* const path = std::getenv("PLATFORM_DRIVE");
    if (!path) return;
    // With the path /tmp/ui, commands go to /tmp/ui and answers come from /tmp/ui.out.
    const int in = openFifo(path), out = openFifo(std::string(path) + ".out");
    if (in < 0 || out < 0) return;
    setUrlOpener([](const std::string& address) {
        const std::scoped_lock lock(openedLock);
        opened = address;
        return true;
    });
    // Detached, since serve() waits in read() with nobody to wake it when the program ends.
    std::thread(serve, in, out).detach();
}

}  // namespace platform

#endif
