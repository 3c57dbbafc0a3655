#include "platform/menu.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMenu>
#include <QMenuBar>
#include <QPointer>
#include <QScreen>
#include <algorithm>

#include "platform/events.h"
#include "platform/raster/image_impl.h"
#include "platform/windows/app_impl.h"
#include "platform/windows/loop_impl.h"
#include "platform/windows/menu_impl.h"
#include "platform/windows/qt_types.h"
#include "platform/windows/view_impl.h"
#include "platform/windows/window_impl.h"

namespace platform {

namespace {

constexpr quint64 kTypingPause = 1000;  // in milliseconds; later letters begin a new search
constexpr qint64 kLongestClick = 500;   // in milliseconds; who holds the right button longer chooses by releasing it

using Chosen = std::function<void(const Ref<MenuItem>&)>;

QString textOf(const MenuItem& item) {
    QString text = toQt(item.title).replace('\t', ' ').replace("&", "&&");
    return item.keyText.empty() ? text : text + '\t' + toQt(item.keyText);
}

// Creates Qt's actions for the items of a menu, in a QMenu or QMenuBar. Items that stay in the menu keep their action,
// since their submenu may be open.
class Actions {
public:
    Actions(QWidget& holder, Chosen chosen) : holder_(holder), chosen_(std::move(chosen)) {}

    void follow(const Menu& menu);

private:
    struct Row {
        Ref<MenuItem> item;
        Ref<Menu> submenu;
        QAction* action = nullptr;
        Image icon;

        bool shows(const MenuItem& other) const { return item == &other && submenu == other.submenu; }
    };
    void add(const Ref<MenuItem>& item);
    void removeLast();

    QWidget& holder_;
    const Chosen chosen_;
    std::vector<Row> rows_;
};

class NativeMenu : public QMenu {
public:
    NativeMenu(Ref<Menu> menu, const Chosen& chosen, QWidget* parent)
        : QMenu(parent), menu_(std::move(menu)), actions_(*this, chosen) {
        setToolTipsVisible(true);
        setAttribute(Qt::WA_NoMouseReplay);  // a press beside the menu only closes it
        actions_.follow(*menu_);
        edited_ = menu_->edited.Connect([this] { actions_.follow(*menu_); });
        connect(this, &QMenu::aboutToShow, [this] {
            opened_.start();
            openedAt_ = toQtScreen(pointer());
            isPressed_ = false;
            if (menu_->willOpen) menu_->willOpen(*menu_);
            menu_->changed();
        });
        connect(this, &QMenu::aboutToHide, [menu = menu_] {
            if (menu->didClose) menu->didClose(*menu);
        });
    }

    void startAtMark() {
        const QList<QAction*> all = actions();
        const auto marked = std::find_if(all.begin(), all.end(), [](const QAction* a) { return a->isChecked(); });
        if (marked != all.end()) setActiveAction(*marked);
    }

private:
    // Escape also leaves the menu bar. Otherwise, Qt would give it the keyboard, and the next shortcuts wouldn't work.
    void keyPressEvent(QKeyEvent* event) override {
        if (findTyped(*event)) return;
        QMenu::keyPressEvent(event);
        if (event->key() != Qt::Key_Escape || isVisible()) return;
        if (auto* bar = qobject_cast<QMenuBar*>(parentWidget())) QCoreApplication::sendEvent(bar, event);
    }

    void mousePressEvent(QMouseEvent* event) override {
        isPressed_ = true;
        QMenu::mousePressEvent(event);
    }

    // Quick users still move the mouse while they click. That would choose the first item, which often is "Вырезать",
    // or what a list shows in place of its field.
    void mouseReleaseEvent(QMouseEvent* event) override {
        const bool isQuick = event->button() == Qt::RightButton && !opened_.hasExpired(kLongestClick);
        const double way = (event->globalPosition() - openedAt_).manhattanLength();
        const bool isTremble = !isPressed_ && way < QApplication::startDragDistance();
        if (!isQuick && !(isTremble && rect().contains(event->pos()))) QMenu::mouseReleaseEvent(event);
    }

    // Finds an item by its first letters. Qt's own search takes any item that contains them somewhere.
    bool findTyped(const QKeyEvent& event) {
        const QString text = event.text();
        const bool goesOn = event.timestamp() - typedAt_ < kTypingPause;
        const bool isLetter = text.size() == 1 && text[0].isPrint() && (goesOn || !text[0].isSpace());
        if (!isLetter || event.modifiers() & ~Qt::ShiftModifier) return false;
        typed_ = (goesOn ? typed_ : QString()) + text;
        typedAt_ = event.timestamp();
        const QList<QAction*> all = actions();
        const auto found = std::find_if(all.begin(), all.end(), [this](const QAction* action) {
            return action->isEnabled() && action->isVisible() && action->text().startsWith(typed_, Qt::CaseInsensitive);
        });
        if (found != all.end()) setActiveAction(*found);
        return true;
    }

    const Ref<Menu> menu_;
    Actions actions_;
    Connection edited_;
    QElapsedTimer opened_;
    QPointF openedAt_;        // the pointer's place
    bool isPressed_ = false;  // since the menu was opened
    QString typed_;
    quint64 typedAt_ = 0;
};

void Actions::follow(const Menu& menu) {
    size_t same = 0;
    while (same < std::min(rows_.size(), menu.items.size()) && rows_[same].shows(*menu.items[same])) ++same;
    while (rows_.size() > same) removeLast();
    while (rows_.size() < menu.items.size()) add(menu.items[rows_.size()]);

    for (Row& row : rows_) {
        const MenuItem& item = *row.item;
        row.action->setText(textOf(item));
        if (!item.family.empty()) row.action->setFont(QFont(toQt(item.family)));
        row.action->setToolTip(toolTipText(item.toolTip));
        if (row.icon.impl() != item.image.impl()) row.action->setIcon(iconOf(row.icon = item.image));
        row.action->setCheckable(item.on);
        row.action->setChecked(item.on);
        row.action->setEnabled(item.enabled);
        row.action->setVisible(!item.hidden);
    }
}

void Actions::add(const Ref<MenuItem>& item) {
    QAction* action = nullptr;
    if (item->submenu) {
        action = (new NativeMenu(item->submenu, chosen_, &holder_))->menuAction();
    } else {
        action = new QAction(&holder_);
        action->setSeparator(item->isSeparator());
        QObject::connect(action, &QAction::triggered, [chosen = chosen_, item] { chosen(item); });
    }
    holder_.addAction(action);
    rows_.push_back({item, item->submenu, action, {}});
}

void Actions::removeLast() {
    QAction* const action = rows_.back().action;
    holder_.removeAction(action);
    bury(action->menu() ? static_cast<QObject*>(action->menu()) : action);
    rows_.pop_back();
}

// Shows the menu with `open`, waits until it is closed, and returns the chosen item.
Ref<MenuItem> choose(Menu& menu, View& forView, const std::function<void(NativeMenu&)>& open) {
    const Ref<View> heldView(&forView);
    const Ref<Window> window(forView.window());
    Ref<MenuItem> chosen;
    // A child of the view's window, since a modal window would block it otherwise. It can be deleted together with the
    // window.
    const QPointer<NativeMenu> native = new NativeMenu(
        &menu, [&chosen](const Ref<MenuItem>& item) { chosen = item; }, window ? window->impl().widget : nullptr);
    open(*native);
    while (native && native->isVisible() && !loop::quitting()) loop::turn(true);
    if (native) bury(native);
    return chosen;
}

// Shortcuts

bool isShortcut(const MenuItem& item, const KeyEvent& event) {
    if (item.keyMods != (event.mods & ~CapsLock)) return false;
    return item.key ? item.key == event.ch : item.keyCode != 0xFF && item.keyCode == event.code;
}

Ref<MenuItem> findShortcut(const Menu& menu, const KeyEvent& event) {
    for (const Ref<MenuItem>& item : menu.items) {
        if (!item->enabled || item->hidden) continue;
        if (!item->submenu && isShortcut(*item, event)) return item;
        if (!item->submenu) continue;
        if (Ref<MenuItem> found = findShortcut(*item->submenu, event)) return found;
    }
    return {};
}

class MenuBar : public QMenuBar {
public:
    explicit MenuBar(const Ref<Menu>& menu) : menu_(menu), actions_(*this, callAction) {
        setNativeMenuBar(false);
        actions_.follow(*menu_);
        edited_ = menu_->edited.Connect([this] { actions_.follow(*menu_); });
    }

private:
    const Ref<Menu> menu_;
    Actions actions_;
    Connection edited_;
};

}  // namespace

// Under Wayland, a program doesn't know where its windows are on the screen. Only the window itself is surely visible.
QRect placeForPopUp(const View& view, QRect part, QSize popUp) {
    const QScreen* const under = QGuiApplication::screenAt(part.topLeft());
    const QScreen& screen = under ? *under : *view.impl().widget->screen();
    const QRect room = isWayland() && view.window() ? view.window()->impl().onScreen() : screen.availableGeometry();

    const int below = part.y() + part.height(), above = part.y() - popUp.height();
    const bool fits = below + popUp.height() <= room.bottom() + 1 || above < room.top();
    const auto keepInside = [](int at, int size, int from, int length) {
        return size > length ? from + (length - size) / 2 : std::clamp(at, from, from + length - size);
    };
    return {QPoint(keepInside(part.x(), popUp.width(), room.x(), room.width()),
                   keepInside(fits ? below : above, popUp.height(), room.y(), room.height())),
            popUp};
}

void callAction(const Ref<MenuItem>& item) {
    if (!item->action) return;
    const auto action = item->action;  // a copy, since the action may change the item
    action(*item);
}

Ref<MenuItem> chooseAt(Menu& menu, Point topLeftOnScreen, View& forView) {
    return choose(menu, forView, [&](NativeMenu& native) {
        const QRect part(toQtScreen(topLeftOnScreen).toPoint(), QSize());
        native.popup(placeForPopUp(forView, part, native.sizeHint()).topLeft());
    });
}

Ref<MenuItem> chooseBeside(Menu& menu, Rect part, View& view) {
    return choose(menu, view, [&](NativeMenu& native) {
        const QPoint corner = toQtScreen(view.toScreen({part.x, part.y})).toPoint();
        native.setMinimumWidth(qRound(part.w));
        const QRect beside(corner, toQt(Size{part.w, part.h}).toSize());
        native.popup(placeForPopUp(view, beside, native.sizeHint()).topLeft());
        native.startAtMark();
    });
}

// The menu

void Menu::changed() {
    for (const Ref<MenuItem>& item : items) {
        // Most items already have it, and setting it again would be slower.
        if (item->menu() != this) item->menu_ = this;
        if (item->submenu) item->submenu->parent_ = this;
    }
    edited.Notify();
}

Ref<MenuItem> Menu::separator() {
    const auto item = makeRef<MenuItem>();
    item->separator_ = true;
    return item;
}

Size Menu::size() const {
    const Ref<Menu> self(const_cast<Menu*>(this));
    return fromQt(QSizeF(NativeMenu(self, {}, nullptr).sizeHint()));
}

Ref<Menu> Menu::copy() const {
    const auto made = makeRef<Menu>();
    made->title = title;
    made->willOpen = willOpen;
    made->didClose = didClose;
    for (const Ref<MenuItem>& item : items) {
        const auto twin = makeRef<MenuItem>(*item);
        if (item->submenu) twin->submenu = item->submenu->copy();
        made->items.push_back(twin);
    }
    made->changed();
    return made;
}

bool Menu::popUp(Point topLeftOnScreen, View& forView) {
    const Ref<Menu> held(this);
    const Ref<MenuItem> item = chooseAt(*this, topLeftOnScreen, forView);
    if (item) callAction(item);
    return item.get();
}

bool isMenuOpen() { return QApplication::activePopupWidget(); }

void Window::setMenuBar(Ref<Menu> menu) {
    if (menu) menu->changed();
    impl_->shortcuts = nullptr;
    const bool isShown = menu && !menu->items.empty();  // an empty one only keeps the shortcuts of other windows away
    impl_->setBar(isShown ? new MenuBar(menu) : nullptr);
    if (!menu) return;
    impl_->shortcuts = [menu](const KeyEvent& event) {
        const Ref<MenuItem> item = findShortcut(*menu, event);
        if (item) callAction(item);
        return static_cast<bool>(item);
    };
}

}  // namespace platform
