// Services of the desktop: opening addresses, the trash, the menu of programs, autostart and power. Main thread only.
#pragma once

#include <functional>
#include <memory>
#include <string>

namespace platform {

// Opens an address, file or folder. "example.org" gets "http://". After "file://", the path is taken literally: "#",
// "?" and "%" have no special meaning.
bool openUrl(const std::string& addressOrPath);
bool reveal(const std::string& path);  // shows the file in the file manager
bool emptyTrash();
void setUrlOpener(std::function<bool(const std::string&)> opener);  // called instead of opening the address, for tests

// Adds the program to the desktop's menus, with its icon. The desktop then uses it for the program's documents, and for
// links of the kinds that its menu entry names, unless the user has chosen another program for them. If there already
// is an entry that starts another copy of the program, it stays as long as that copy exists, unless `replace` is true.
bool addToDesktop(const std::string& program, bool replace = false);

bool setAutostart(const std::string& program, bool on);
bool isAutostart(const std::string& program);

// While an object of this class exists, the machine doesn't go to sleep by itself and can't be powered off.
class KeepAwake {
public:
    explicit KeepAwake(const std::string& why);
    ~KeepAwake();
    KeepAwake(const KeepAwake&) = delete;
    KeepAwake& operator=(const KeepAwake&) = delete;

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};

}  // namespace platform
