/*
 * Hands the rows of a list or tree to platform::OutlineView, and turns its events into commands
 * for the window. A row is the address of an item below items_, and the null row means the top
 * level, so the view reads the items through count(), child() and cell(). Insertions only mark the
 * view and post one reload for all of them, while ShowAdded() reloads at once. Items must outlive
 * their rows, so a deletion reloads before the items go away.
 */
#include "controls/lists/outline_view.h"

#include <algorithm>

#include "gui/keys.h"
#include "gui/paint/pictures.h"
#include "gui/windows/window_controls.h"
#include "paint/brush.h"
#include "platform/loop.h"

using platform::Row;

namespace {

// Rows come from child(), so each is the address of an item. The null row of the top level must be
// handled before this.
LListItem& ItemAt(Row row) { return *static_cast<LListItem*>(row); }

// Takes the place of a missing picture, so that all texts begin at the same position.
const platform::Image& EmptyImage() {
    static const platform::Image empty = [] {
        uint8_t pixel[4] = {};
        return platform::Image({pixel, 1, 1, sizeof pixel});
    }();
    return empty;
}

}  // namespace

const std::string& LListItem::Text(int column) const {
    static const std::string none;
    // A negative column becomes a huge number here, and so gives the empty text as well.
    const auto place = static_cast<size_t>(column);
    return place < texts.size() ? texts[place] : none;
}

LListCell& LListItem::Cell(int column) {
    const auto place = static_cast<size_t>(std::max(0, column));
    // Cell(3) on an item without cells creates four; those between keep the image -1. Growing can
    // move the cells, so a reference returned earlier may not be used afterwards.
    if (cells.size() <= place) cells.resize(place + 1);
    return cells[place];
}

LOutlineView::LOutlineView() : LCommandControl(static_cast<platform::RowSource&>(*this), kUnplacedControl) {}
LOutlineView::~LOutlineView() = default;

// Images

void LOutlineView::SetImages(const std::vector<int>& pictures) {
    images_.clear();
    for (const int picture : pictures) AddImage(LoadResourceImage(picture));
}

int LOutlineView::AddImage(const platform::Image& image) {
    images_.push_back(image);
    update();
    return static_cast<int>(images_.size()) - 1;
}

// Items

void LOutlineView::Insert(LListItem* parent, size_t index, std::unique_ptr<LListItem> item) {
    item->parent = parent;
    Items& items = ItemsOf(parent);
    // The index may be at most the number of siblings. Growing the vector moves only the pointers,
    // so addresses of items stay valid as rows.
    items.insert(items.begin() + static_cast<ptrdiff_t>(index), std::move(item));
    ShowSoon();
}

void LOutlineView::DeleteAllItems() {
    // Keeps the items until the reload is over, since the view may still use their rows until
    // then.
    const Items deleted = std::exchange(items_, {});
    ShowItems();
}

void LOutlineView::ShowSoon() {
    hasAdded_ = true;
    // During an update nothing is posted, as EndUpdate() calls this again. Otherwise showsSoon_
    // makes many insertions share one pass.
    if (updates_ || std::exchange(showsSoon_, true)) return;
    platform::post([link = platform::Weak<LOutlineView>(this)] {
        // Holds the list until the pass is over, even if the command removes it from its window.
        const platform::Ref<LOutlineView> list(link.get());
        if (!list) return;
        list->showsSoon_ = false;
        // An update has begun since the pass was posted. hasAdded_ remains set, so EndUpdate()
        // will post another.
        if (list->updates_) return;
        list->ShowAdded();
        SendCommandToWindow(*list, kNoCommand);
    });
}

void LOutlineView::ShowItems() {
    hasAdded_ = false;
    reload();
}

void LOutlineView::ShowAdded() {
    if (hasAdded_) ShowItems();
}

void LOutlineView::EndUpdate() {
    // A surplus call is ignored, so the count can't become negative.
    if (updates_ == 0) return;
    --updates_;
    if (updates_ > 0 || !hasAdded_) return;
    ShowSoon();  // also lets the window update its controls
    // Must follow ShowSoon(), which sets hasAdded_. In the other order, the posted pass would
    // reload a second time.
    ShowAdded();
}

int LOutlineView::count(Row parent) { return static_cast<int>((parent ? ItemAt(parent).items : items_).size()); }

Row LOutlineView::child(Row parent, int index) {
    return (parent ? ItemAt(parent).items : items_)[static_cast<size_t>(index)].get();
}

bool LOutlineView::canExpand(Row row) { return !ItemAt(row).items.empty(); }

platform::Cell LOutlineView::cell(Row row, int column) {
    const LListItem& item = ItemAt(row);
    platform::Cell cell{.text = item.Text(column), .checked = item.checked, .checkShown = item.hasCheckBox};
    if (item.color) cell.colour = ToNativeColor(*item.color);
    // Without any images, texts need no empty image to line up.
    if (images_.empty()) return cell;
    const auto image = [this](int index) {
        // The usual -1 becomes a huge number too, and so gets the empty image, like an index past
        // the end.
        const auto place = static_cast<size_t>(index);
        return place < images_.size() && images_[place] ? images_[place] : EmptyImage();
    };
    if (column > 0) {
        const auto place = static_cast<size_t>(column);
        // Further columns get the empty image only for an index without a picture, not for -1.
        if (place < item.cells.size() && item.cells[place].image >= 0) cell.image = image(item.cells[place].image);
        return cell;
    }
    cell.image = image(item.image);
    if (item.selectedImage >= 0) cell.selectedImage = image(item.selectedImage);
    return cell;
}

std::optional<platform::Colour> LOutlineView::background(Row row) {
    const LListItem& item = ItemAt(row);
    return item.background ? std::optional(ToNativeColor(*item.background)) : std::nullopt;
}

// Events

void LOutlineView::selectionChanged() { Send(LControlEvent::SelectionChange); }

void LOutlineView::checked(Row row, int, bool on) {
    // Stored before the event is sent, so that its handler reads the new state.
    ItemAt(row).checked = on;
    Send(LControlEvent::Action);
}

bool LOutlineView::dragRows(const std::vector<Row>&, std::vector<platform::DragItem>&) {
    return SendIfBound(LControlEvent::DragStart);
}

// The list selects the row first, so that commands apply to it.
bool LOutlineView::mouse(const platform::MouseEvent& event) {
    const bool taken = OutlineView::mouse(event);
    if (event.kind != platform::MouseEvent::Down) return taken;
    const platform::Point at = fromWindow(event.window);
    // The header is the part of the view above its rows.
    const bool isInHeader = bounds().contains(at) && at.y < rowsRect().y;
    if (event.button == 1 && isInHeader) return SendIfBound(LControlEvent::HeaderRightClick) || taken;
    if (event.button == 1) return (rowsRect().contains(at) && SendIfBound(LControlEvent::RightClick)) || taken;
    // A third quick click counts as a single click again.
    const int command = GetCommand(event.clicks == 2 ? LControlEvent::DoubleClick : LControlEvent::Click);
    const bool onRow = event.button == 0 && indexAt(at) >= 0;
    if (onRow && command != kNoCommand) PostCommandToWindow(*this, command);
    return taken;
}

// Return does the same as a double click.
bool LOutlineView::key(const platform::KeyEvent& event) {
    if (OutlineView::key(event)) return true;
    const LKey pressed = MakeKeyFromEvent(event);
    const bool opens = event.kind == platform::KeyEvent::Down && (pressed == LKey::Return || pressed == LKey::Enter);
    // Without a selection, Return is left to others.
    return opens && !selection().empty() && SendIfBound(LControlEvent::DoubleClick);
}
