// Drags from this program run in our own loop, since those of Qt need a desktop, and the data stays inside the program
// anyway. Drags from other programs arrive as Qt's events. Both use `Target` to find the view under the pointer, and to
// notify it.
#include "platform/windows/drag.h"

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QUrl>
#include <algorithm>

#include "platform/clipboard.h"
#include "platform/paint.h"
#include "platform/promised_files.h"
#include "platform/windows/input.h"
#include "platform/windows/loop_impl.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"
#include "platform/windows/window_impl.h"

namespace platform {

namespace {

constexpr double kRepeat = 0.05;  // seconds between calls of dragMoved while the pointer rests
constexpr const char* kFiles = "text/uri-list";
constexpr uint8_t kEscapeKey = 53;

std::string noData(int, const std::string&) { return {}; }

// The view under the pointer that accepts the dragged data. It is notified in this order: entered, moved, then left or
// dropped on, then ended.
class Target {
public:
    // Returns the operation that a drop would have here; 0 if it isn't accepted.
    int move(Window* window, DragInfo info) {
        info_ = std::move(info);
        const Ref<View> found(window ? find(*window) : nullptr);
        if (found != view_.get()) {
            leave();
            view_ = found;
            if (found) operation_ = found->impl().dragEntered(info_);
        } else if (found) {
            operation_ = found->impl().dragMoved(info_);
        }
        if (view_) {
            again_.start(kRepeat);
        } else {
            operation_ = 0;
        }
        return operation_;
    }

    int drop() {
        if (!operation_) leave();
        const DragInfo info = info_;  // a copy, since the handler may run the loop, in which another drag can start
        const int welcome = operation_;
        const Ref<View> view = forget();
        if (!view) return 0;
        const int operation = view->impl().drop(info) ? welcome : 0;
        view->impl().dragEnded();
        return operation;
    }

    void leave() {
        const Ref<View> view = forget();
        if (!view) return;
        view->impl().dragLeft();
        view->impl().dragEnded();
    }

    const DragInfo& info() const { return info_; }

    // Data of another program can only be read while Qt handles an event of its drag.
    void closeData() { info_.data = noData; }

private:
    View* find(Window& window) const {
        View* view = window.content() ? viewAt(*window.content(), info_.window) : nullptr;
        while (view && !takes(*view)) view = view->parent();
        return view;
    }

    bool takes(const View& view) const {
        const auto& wanted = view.impl().dropFormats;
        return view.enabled() && std::any_of(info_.formats.begin(), info_.formats.end(), [&](const auto& offered) {
                   return std::find_first_of(offered.begin(), offered.end(), wanted.begin(), wanted.end()) !=
                          offered.end();
               });
    }

    Ref<View> forget() {
        const Ref<View> view(view_.get());
        again_.stop();
        view_ = {};
        operation_ = 0;
        return view;
    }

    Weak<View> view_;
    int operation_ = 0;
    DragInfo info_;
    Timer again_{[this] {
        const Ref<View> view(view_.get());
        if (!view) return;
        operation_ = view->impl().dragMoved(info_);
        again_.start(kRepeat);
    }};
};

void addPaths(const QMimeData& data, std::vector<std::string>& paths) {
    for (const QUrl& url : data.urls()) {
        if (url.isLocalFile()) paths.push_back(fromQt(url.toLocalFile()));
    }
}

// Drags from this program

class DragImage : public View {
public:
    DragImage(Size size, const Image& image) : View({0, 0, size.w, size.h}), image_(image) {}

protected:
    void draw(Painter& painter, Rect) override { painter.draw(image_, bounds()); }

private:
    const Image image_;
};

// The topmost window at this place that takes input. Panels are above other windows; otherwise, the window that was
// used last is on top.
Window* windowAt(Point screen) {
    Window* found = nullptr;
    for (Window* window : Window::Impl::all()) {
        const Window::Impl& impl = window->impl();
        if (!window->isVisible() || !window->enabled() || impl.blocked || impl.kind == Window::Kind::Tip) continue;
        if (!window->frame().contains(screen)) continue;
        const auto height = [](const Window& w) {
            return w.impl().kind == Window::Kind::Panel || w.level() != Window::Level::Normal;
        };
        if (!found || height(*window) >= height(*found)) found = window;
    }
    return found;
}

class OwnDrag {
public:
    OwnDrag(View& source, std::vector<DragItem> items, const Image& image, Point hotSpot,
            std::function<void(Point)> moved)
        : source_(&source), items_(std::move(items)), hotSpot_(hotSpot), moved_(std::move(moved)) {
        if (!image) return;
        size_ = image.size();
        imageWindow_ = makeRef<Window>(Rect{0, 0, size_.w, size_.h}, Window::Plain, Window::Kind::Tip);
        imageWindow_->setTransparent(true);
        imageWindow_->setContent(makeRef<DragImage>(size_, image));
        source.window()->addChild(*imageWindow_);
    }

    int run() {
        QApplication::setOverrideCursor(Qt::ArrowCursor);
        follow(currentMouse()->screen);
        if (imageWindow_) imageWindow_->show(false);
        while (!done_ && !loop::quitting()) loop::turn(true);
        if (imageWindow_) imageWindow_->close();
        QApplication::restoreOverrideCursor();
        if (dropped_) return target_.drop();  // not earlier, since the view may open a dialog
        target_.leave();
        return 0;
    }

private:
    bool onMouse(const MouseEvent& event) {
        if (done_) return false;
        if (event.kind == MouseEvent::Drag || event.kind == MouseEvent::Move) follow(event.screen);
        if (event.kind == MouseEvent::Up && event.button == 0) {
            follow(event.screen);
            done_ = dropped_ = true;
        }
        return true;
    }

    bool onKey(const KeyEvent& event) {
        if (done_) return false;
        if (event.kind == KeyEvent::Down && event.code == kEscapeKey) done_ = true;
        return true;
    }

    void follow(Point screen) {
        if (imageWindow_) imageWindow_->setFrame({screen.x - hotSpot_.x, screen.y - hotSpot_.y, size_.w, size_.h});
        Window* const window = windowAt(screen);
        const bool welcome = target_.move(window, info(window, screen));
        QApplication::changeOverrideCursor(welcome ? Qt::DragCopyCursor : Qt::ArrowCursor);
        if (moved_) moved_(screen);
    }

    DragInfo info(Window* window, Point screen) const {
        DragInfo info;
        if (window && window->content()) info.window = window->content()->fromScreen(screen);
        info.source = source_.get();
        for (const DragItem& item : items_) {
            auto& formats = info.formats.emplace_back();
            for (const auto& [format, bytes] : item.data) {
                formats.push_back(format);
                if (format != kFiles) continue;
                QMimeData files;
                files.setData(kFiles, QByteArray::fromStdString(bytes));
                addPaths(files, info.paths);
            }
        }
        info.data = [items = &items_](int item, const std::string& wanted) -> std::string {
            if (item < 0 || static_cast<size_t>(item) >= items->size()) return {};
            for (const auto& [format, bytes] : (*items)[static_cast<size_t>(item)].data) {
                if (format == wanted) return bytes;
            }
            return {};
        };
        return info;
    }

    const Ref<View> source_;
    const std::vector<DragItem> items_;
    const Point hotSpot_;
    Size size_;
    const std::function<void(Point)> moved_;
    Ref<Window> imageWindow_;
    Target target_;
    bool done_ = false, dropped_ = false;
    EventFilter input_{[this](const MouseEvent& event) { return onMouse(event); },
                       [this](const KeyEvent& event) { return onKey(event); }};
};

bool dragging = false;

// Drags from other programs

DragInfo describe(const QMimeData& data) {
    DragInfo info;
    addPaths(data, info.paths);
    auto& formats = info.formats.emplace_back();
    for (const QString& format : data.formats()) {
        if (format == kFiles && info.paths.empty()) continue;  // links to web pages
        formats.push_back(fromQt(format));
    }
    if (promisesFiles(info)) formats.emplace_back(kFiles);
    return info;
}

}  // namespace

int startDrag(View& source, std::vector<DragItem> items, const Image& image, Point hotSpot,
              std::function<void(Point)> moved) {
    const MouseEvent* const event = currentMouse();
    if (dragging || items.empty() || !event || event->kind != MouseEvent::Drag || event->button != 0) return 0;
    dragging = true;
    input::endPresses();
    const int operation = OwnDrag(source, std::move(items), image, hotSpot, std::move(moved)).run();
    dragging = false;
    return operation;
}

bool takeDrag(const QObject* nativeWindow, QEvent& event) {
    static Target target;
    const bool drop = event.type() == QEvent::Drop;
    if (event.type() == QEvent::DragLeave) {
        target.leave();
        return true;
    }
    if (!drop && event.type() != QEvent::DragEnter && event.type() != QEvent::DragMove) return false;

    const Ref<Window> window(Window::Impl::of(nativeWindow));
    if (!window) return false;
    auto& drag = static_cast<QDropEvent&>(event);
    const QMimeData& data = *drag.mimeData();
    const Point origin = window->impl().contentOrigin();
    // Each time the data is examined, the other program has to answer. So moves reuse the result of the first event.
    DragInfo info = event.type() == QEvent::DragMove ? target.info() : describe(data);
    info.window = {drag.position().x() - origin.x, drag.position().y() - origin.y};
    info.data = [&data](int item, const std::string& format) {
        return item == 0 ? data.data(toQt(format)).toStdString() : std::string();
    };
    const bool open = window->enabled() && !window->impl().blocked;
    int operation = target.move(open ? window.get() : nullptr, std::move(info));
    if (drop) operation = target.drop();
    target.closeData();
    drag.setDropAction(operation ? Qt::CopyAction : Qt::IgnoreAction);
    drag.setAccepted(operation);
    return true;
}

}  // namespace platform
