// What the desktop does for us. Main thread only.
#pragma once

#include <functional>
#include <memory>
#include <string>

namespace platform {

// "example.org" gets "http://". What follows "file://" is a path as it is, with every "#", "?" and "%".
bool openUrl(const std::string& addressOrPath);
bool reveal(const std::string& path);  // in the file manager
bool emptyTrash();
void setUrlOpener(std::function<bool(const std::string&)> opener);  // for tests, which open nothing

// Adds the program to the desktop's menus, with its icon. From now on the desktop opens its documents with it, and the
// links "scheme:..." that its entry names, unless the user has chosen another program for them. An entry that starts
// another copy of the program stays, as long as that copy is there, unless this one is to `replace` it.
bool addToDesktop(const std::string& program, bool replace = false);

bool setAutostart(const std::string& program, bool on);
bool isAutostart(const std::string& program);

// The machine neither falls asleep by itself nor powers off while one lives.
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
