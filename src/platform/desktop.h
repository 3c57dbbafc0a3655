// What the desktop does for us. Main thread only.
#pragma once

#include <functional>
#include <memory>
#include <string>

namespace platform {

bool openUrl(const std::string& addressOrPath);  // "example.org" gets "http://"
bool reveal(const std::string& path);            // in the file manager
bool emptyTrash();
void setUrlOpener(std::function<bool(const std::string&)> opener);  // for tests, which open nothing

// From now on the desktop starts the program with each link "scheme:..." that somebody follows, in a browser above all.
bool openLinksWith(const std::string& program, const std::string& scheme);

bool setAutostart(const std::string& program, bool on);
bool isAutostart(const std::string& program);

// The machine neither sleeps nor powers off while one lives.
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
