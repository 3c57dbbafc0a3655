/*
 * Keeps the items of a pull-down button directly in its platform menu, and converts between
 * indexes, which leave out separators, and places in menu->items. PlaceOf() turns an index into a
 * place and IndexOf() does the reverse, while GetItem() serves as the range check before a change.
 * Changes to the menu must end with menu->changed(). The functions of LWindowControls look up the
 * list by its id; without one, they do nothing or return a neutral value.
 */
#include "controls/lists/pull_down_list.h"

#include <algorithm>

#include "corelib/text/numbers.h"
#include "gui/windows/window_controls.h"
#include "platform/text.h"

using platform::MenuItem;
using platform::Rect;
using platform::Ref;

namespace {

Ref<MenuItem> MakeItem(const std::string& title, int64_t data) {
    const auto item = platform::makeRef<MenuItem>();
    item->title = title;
    item->tag = data;
    return item;
}

}  // namespace

// The menu is made at once, since the other methods use it without a check.
LPullDownList::LPullDownList() : LCommandControl(kUnplacedControl) { menu = platform::makeRef<platform::Menu>(); }
LPullDownList::~LPullDownList() = default;

// Items

size_t LPullDownList::PlaceOf(int index) const {
    // Counts the index down at each real item. With A, separator, B, index 1 passes A, skips the
    // separator and stops at place 2. Index 2 runs to the end, place 3, as does a negative one.
    size_t place = 0;
    for (; place < menu->items.size(); ++place) {
        if (!menu->items[place]->isSeparator() && index-- == 0) break;
    }
    return place;
}

int LPullDownList::IndexOf(const MenuItem* wanted) const {
    int index = 0;
    for (const Ref<MenuItem>& item : menu->items) {
        // Compared before separators are skipped, so a separator would give the index of the item
        // after it. Null matches nothing and gives -1.
        if (item == wanted) return index;
        if (!item->isSeparator()) ++index;
    }
    return -1;
}

int LPullDownList::AddItem(const std::string& title, int64_t data, const platform::Image& image) {
    menu->items.push_back(MakeItem(title, data));
    menu->items.back()->image = image;
    menu->changed();
    return GetCount() - 1;
}

int LPullDownList::InsertItem(int index, const std::string& title, int64_t data) {
    // The returned index can differ from the given one: index 9 in a list of three items appends
    // and returns 3.
    if (!GetItem(index)) return AddItem(title, data);
    // The new item goes right before the old one, so a separator above that stays above both:
    // inserting X at 1 into A, separator, B gives A, separator, X, B.
    menu->items.insert(menu->items.begin() + static_cast<ptrdiff_t>(PlaceOf(index)), MakeItem(title, data));
    menu->changed();
    return index;
}

void LPullDownList::AddSeparator() {
    menu->items.push_back(platform::Menu::separator());
    menu->changed();
}

void LPullDownList::InsertSeparator(int index) {
    if (!GetItem(index)) return;
    // One place after the item. The indexes of the items don't change by this.
    menu->items.insert(menu->items.begin() + static_cast<ptrdiff_t>(PlaceOf(index)) + 1, platform::Menu::separator());
    menu->changed();
}

void LPullDownList::ClearSeparators() {
    std::erase_if(menu->items, [](const Ref<MenuItem>& item) { return item->isSeparator(); });
    menu->changed();
}

void LPullDownList::DeleteItem(int index) {
    if (!GetItem(index)) return;
    // Must be asked before the item is erased, since the selection is found by looking for the
    // chosen item in the menu.
    const bool wasChosen = GetSelection() == index;
    menu->items.erase(menu->items.begin() + static_cast<ptrdiff_t>(PlaceOf(index)));
    menu->changed();
    // After deleting item 0, the new first item is selected. If the list is now empty, GetItem()
    // gives null and nothing is selected.
    if (wasChosen) Select(std::max(0, index - 1));
}

void LPullDownList::Clear() {
    menu->items.clear();
    menu->changed();
    // The chosen item has left the menu, so it may not stay chosen.
    choose(nullptr);
}

int LPullDownList::GetCount() const {
    // Counted anew at each call, so there is no counter to keep in step with the menu.
    return static_cast<int>(std::count_if(menu->items.begin(), menu->items.end(),
                                          [](const Ref<MenuItem>& item) { return !item->isSeparator(); }));
}

MenuItem* LPullDownList::GetItem(int index) const {
    // A negative index is sent to the end at once, and so gives null like one that is too large.
    const size_t place = index < 0 ? menu->items.size() : PlaceOf(index);
    return place < menu->items.size() ? menu->items[place].get() : nullptr;
}

int LPullDownList::FindItem(const std::string& title) const {
    const auto found = std::find_if(menu->items.begin(), menu->items.end(), [&](const Ref<MenuItem>& item) {
        // Titles must match exactly. Of several equal ones, the first is found.
        return !item->isSeparator() && item->title == title;
    });
    return found == menu->items.end() ? -1 : IndexOf(found->get());
}

int LPullDownList::FindData(int64_t data) const {
    const auto found = std::find_if(menu->items.begin(), menu->items.end(), [&](const Ref<MenuItem>& item) {
        // Items added without data have -1, so looking for -1 finds the first of those.
        return !item->isSeparator() && item->tag == data;
    });
    return found == menu->items.end() ? -1 : IndexOf(found->get());
}

// Selection

void LPullDownList::Select(int index) { choose(GetItem(index)); }
// The choice is kept as an item and not as an index, so it follows insertions: if item 1 is chosen
// and another is inserted at 0, this returns 2.
int LPullDownList::GetSelection() const { return chosen() ? IndexOf(chosen()) : -1; }

void LPullDownList::willOpen() {
    // Set before the event, so that a handler asking IsMenuOpen() already gets the new state.
    // didClose() keeps the same order.
    isOpen_ = true;
    Send(LControlEvent::MenuOpen);
}

void LPullDownList::didClose() {
    isOpen_ = false;
    Send(LControlEvent::MenuClose);
}

void LPullDownList::focusLost() {
    LCommandControl::focusLost();
    Send(LControlEvent::FocusLost);
}

// Functions of LWindowControls

void LWindowControls::CreatePullDownList(int id, Rect at) { AddControl(id, platform::makeRef<LPullDownList>(), at); }

int LWindowControls::AddPullDownListItem(int id, const std::string& title, int64_t data) {
    auto* const list = FindControl<LPullDownList>(id);
    return list ? list->AddItem(title, data) : -1;
}

void LWindowControls::AddPullDownItems(int id, const std::vector<std::string>& titles) {
    for (const std::string& title : titles) AddPullDownListItem(id, title);
}

void LWindowControls::AddPullDownSeparator(int id) {
    if (auto* list = FindControl<LPullDownList>(id)) list->AddSeparator();
}

void LWindowControls::InsertPullDownSeparator(int id, int index) {
    if (auto* list = FindControl<LPullDownList>(id)) list->InsertSeparator(index);
}

void LWindowControls::ClearPullDownSeparators(int id) {
    if (auto* list = FindControl<LPullDownList>(id)) list->ClearSeparators();
}

void LWindowControls::DeletePullDownItem(int id, int index) {
    if (auto* list = FindControl<LPullDownList>(id)) list->DeleteItem(index);
}

void LWindowControls::ClearPullDownList(int id) {
    if (auto* list = FindControl<LPullDownList>(id)) list->Clear();
}

int LWindowControls::GetPullDownItemCount(int id) const {
    const auto* list = FindControl<LPullDownList>(id);
    // Tells a missing list, -1, from an empty one, 0.
    return list ? list->GetCount() : -1;
}

void LWindowControls::SetPullDownSelection(int id, int index) {
    if (auto* list = FindControl<LPullDownList>(id)) list->Select(index);
}

int LWindowControls::GetPullDownSelection(int id) const {
    const auto* list = FindControl<LPullDownList>(id);
    return list ? list->GetSelection() : -1;
}

void LWindowControls::SelectPullDownText(int id, const std::string& title) {
    // An unknown title gives -1, which is raised to 0, so the first item is selected instead of
    // none.
    if (auto* list = FindControl<LPullDownList>(id)) list->Select(std::max(0, list->FindItem(title)));
}

std::string LWindowControls::GetPullDownText(int id) const {
    const auto* list = FindControl<LPullDownList>(id);
    return list && list->chosen() ? list->chosen()->title : std::string();
}

// Without a list or a selection, ParseInt gets an empty text.
int LWindowControls::GetPullDownNumber(int id) const { return ParseInt(GetPullDownText(id)); }

std::string LWindowControls::GetPullDownItemText(int id, int index) const {
    const auto* list = FindControl<LPullDownList>(id);
    const MenuItem* const item = list ? list->GetItem(index) : nullptr;
    return item ? item->title : std::string();
}

int64_t LWindowControls::GetPullDownItemData(int id, int index) const {
    const auto* list = FindControl<LPullDownList>(id);
    const MenuItem* const item = list ? list->GetItem(index) : nullptr;
    // 0 means that there is no such item, but may also be an item's own data.
    return item ? item->tag : 0;
}

int LWindowControls::FindPullDownItem(int id, const std::string& title) const {
    const auto* list = FindControl<LPullDownList>(id);
    return list ? list->FindItem(title) : -1;
}

int LWindowControls::FindPullDownItemByData(int id, int64_t data) const {
    const auto* list = FindControl<LPullDownList>(id);
    return list ? list->FindData(data) : -1;
}

bool LWindowControls::IsPullDownMenuOpen(int id) const {
    const auto* list = FindControl<LPullDownList>(id);
    return list && list->IsMenuOpen();
}

void LWindowControls::FillFontFamilyList(int id) {
    auto* const list = FindControl<LPullDownList>(id);
    if (!list) return;
    std::vector<std::string> families = platform::fontFamilies();
    std::sort(families.begin(), families.end(),
              [](const std::string& a, const std::string& b) { return platform::collate(a, b, false, true) < 0; });
    // Also drops the selection, so the caller has to select a family afterwards.
    list->Clear();
    for (const std::string& family : families) {
        const int index = list->AddItem(family);
        // AddItem() has just returned this index, so the item exists.
        list->GetItem(index)->family = family;
    }
    // Needed once more, because the families were set after AddItem() had reported its change.
    list->menu->changed();
}
