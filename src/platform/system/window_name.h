// What the desktop calls a window of ours, so that another program's dialog can stay above it.
#pragma once

#include <QString>
#include <memory>

namespace platform {

class Window;

class WindowName {
public:
    explicit WindowName(const Window* window);
    ~WindowName();  // from now on the name means nothing
    WindowName(const WindowName&) = delete;
    WindowName& operator=(const WindowName&) = delete;

    const QString& text() const { return text_; }  // empty: it has none

private:
    class Export;

    QString text_;
    std::unique_ptr<Export> export_;  // under Wayland
};

}  // namespace platform
