// A name by which other programs can refer to one of our windows. The desktop uses it to keep its dialogs above the
// window.
#pragma once

#include <QString>
#include <memory>

namespace platform {

class Window;

class WindowName {
public:
    explicit WindowName(const Window* window);
    ~WindowName();  // the name is invalid afterwards
    WindowName(const WindowName&) = delete;
    WindowName& operator=(const WindowName&) = delete;

    const QString& text() const { return text_; }  // empty if the window has no name

private:
    class Export;

    QString text_;
    std::unique_ptr<Export> export_;  // only under Wayland
};

}  // namespace platform
