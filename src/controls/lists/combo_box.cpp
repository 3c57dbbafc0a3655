/*
 * Keeps the proposals of a combo box in items_ and copies them to the native list. Callers count
 * items without the separator, while the native control counts rows with it; RowOf() and IndexOf()
 * convert between the two. Methods that change texts or images call ShowItems() afterwards, which
 * fills the native list anew. The functions of LWindowControls at the end find a combo box by its
 * id and pass the call on; without one they do nothing, or return -1 or 0.
 */
#include "controls/lists/combo_box.h"

#include <algorithm>

#include "gui/paint/pictures.h"
#include "gui/windows/window_controls.h"

using platform::Rect;

LComboBox::LComboBox() : LInputControl(kUnplacedControl) {}
LComboBox::~LComboBox() = default;

// Rows count all lines of the list; indices don't count the separator.
size_t LComboBox::RowOf(int index) const {
    size_t row = 0;
    for (; row < items_.size(); ++row) {
        // The separator is skipped without using up a count. In A, separator, B, index 1 drops to
        // 0 at A and then ends at B in row 2. If no item matches, the result is items_.size(),
        // which callers treat as missing or as the end.
        if (!items_[row].IsSeparator() && index-- == 0) break;
    }
    return row;
}

int LComboBox::IndexOf(int row) const {
    // `row` may be -1 for no row, but must be below items_.size(). Row 2 of A, separator, B gives
    // 1, as only A counts before it.
    if (row < 0 || items_[static_cast<size_t>(row)].IsSeparator()) return -1;
    return static_cast<int>(
        std::count_if(items_.begin(), items_.begin() + row, [](const Item& item) { return !item.IsSeparator(); }));
}

void LComboBox::ShowItems() {
    std::vector<std::string> rows;
    rows.reserve(items_.size());
    for (const Item& item : items_) rows.push_back(item.text);
    setRows(std::move(rows));
    // setRows() only receives texts, so the images have to be set again for each row.
    for (size_t i = 0; i < items_.size(); ++i) {
        setRowImage(static_cast<int>(i), items_[i].image, items_[i].imageWhileChosen);
    }
}

void LComboBox::SetItemImage(int index, const platform::Image& image, const platform::Image& whileChosen) {
    const size_t row = index < 0 ? items_.size() : RowOf(index);
    if (row == items_.size()) return;
    items_[row].image = image;
    items_[row].imageWhileChosen = whileChosen;
    ShowItems();
}

int LComboBox::AddItem(const std::string& text, int64_t data) {
    // A known text keeps its place and its data; `data` is then ignored.
    const int known = FindItem(text);
    if (known >= 0) return known;
    items_.push_back({.text = text, .data = data});
    ShowItems();
    return GetCount() - 1;
}

int LComboBox::InsertItem(int index, const std::string& text) {
    const int known = FindItem(text);
    // A new text with a negative index also ends here, and `known` is then -1.
    if (known >= 0 || index < 0) return known;
    const bool hadSelection = row() >= 0;
    items_.insert(items_.begin() + static_cast<ptrdiff_t>(RowOf(index)), {.text = text});
    ShowItems();
    // An index beyond the end has appended the item, so the real index is looked up: 9 in a list
    // of three items gives 3.
    index = FindItem(text);
    if (!hadSelection) Select(index);
    return index;
}

void LComboBox::AddSeparator() {
    // The separator is an ordinary entry with a special text, and this function adds one at most.
    // DeleteItem() can't reach it, as RowOf() skips it; Clear() removes it.
    if (std::any_of(items_.begin(), items_.end(), [](const Item& item) { return item.IsSeparator(); })) return;
    items_.emplace_back().text = kSeparator;
    ShowItems();
}

void LComboBox::DeleteItem(int index) {
    const size_t row = index < 0 ? items_.size() : RowOf(index);
    if (row == items_.size()) return;
    items_.erase(items_.begin() + static_cast<ptrdiff_t>(row));
    ShowItems();
}

void LComboBox::Clear() {
    items_.clear();
    ShowItems();
}

int LComboBox::GetCount() const {
    return static_cast<int>(
        std::count_if(items_.begin(), items_.end(), [](const Item& item) { return !item.IsSeparator(); }));
}

int64_t LComboBox::GetItemData(int index) const {
    const size_t row = index < 0 ? items_.size() : RowOf(index);
    // 0 also stands for a missing item, so callers can't tell it from a stored 0.
    return row < items_.size() ? items_[row].data : 0;
}

void LComboBox::SetItemData(int index, int64_t data) {
    const size_t row = index < 0 ? items_.size() : RowOf(index);
    if (row < items_.size()) items_[row].data = data;
}

int LComboBox::FindItem(const std::string& text) const {
    const auto found = std::find_if(items_.begin(), items_.end(), [&](const Item& item) { return item.text == text; });
    // The separator's text gives -1, since IndexOf() rejects its row.
    return found == items_.end() ? -1 : IndexOf(static_cast<int>(found - items_.begin()));
}

void LComboBox::Select(int index) {
    const size_t row = index < 0 ? items_.size() : RowOf(index);
    // An index without an item clears the choice, just like -1.
    setRow(row < items_.size() ? static_cast<int>(row) : -1);
}

int LComboBox::GetSelection() const { return IndexOf(row()); }

void LComboBox::rowPicked() {
    // Action is the substitute for windows that don't handle SelectionChange, so one pick doesn't
    // send both.
    if (!SendIfBound(LControlEvent::SelectionChange)) Send(LControlEvent::Action);
}

void LComboBox::editEnded(platform::EditEnd how) {
    // Adds the text before the base class handles the end of the edit, so the list already has it
    // by then. AddItem() skips known texts, and new ones get 0 as their data.
    if (!text().empty()) AddItem(text());
    LInputControl::editEnded(how);
}

// Functions of LWindowControls

void LWindowControls::CreateComboBox(int id, Rect at) { AddControl(id, platform::makeRef<LComboBox>(), at); }

void LWindowControls::SetComboNumeric(int id) {
    if (auto* combo = FindControl<LComboBox>(id)) combo->rules.kind = LInputRules::Digits;
}

int LWindowControls::AddComboItem(int id, const std::string& text, int64_t data) {
    auto* const combo = FindControl<LComboBox>(id);
    return combo ? combo->AddItem(text, data) : -1;
}

void LWindowControls::AddComboItems(int id, const std::vector<std::string>& texts) {
    for (const std::string& text : texts) AddComboItem(id, text);
}

int LWindowControls::AddComboItemWithImage(int id, const std::string& text, int picture, int pictureWhileChosen,
                                           int64_t data) {
    auto* const combo = FindControl<LComboBox>(id);
    if (!combo) return -1;
    const int known = combo->FindItem(text);
    // AddItem() would return the known index too, but SetItemImage() would then replace the images
    // of that item.
    if (known >= 0) return known;
    const int index = combo->AddItem(text, data);
    combo->SetItemImage(index, LoadResourceImage(picture),
                        pictureWhileChosen ? LoadResourceImage(pictureWhileChosen) : platform::Image());
    return index;
}

int LWindowControls::InsertComboItem(int id, int index, const std::string& text) {
    auto* const combo = FindControl<LComboBox>(id);
    return combo ? combo->InsertItem(index, text) : -1;
}

void LWindowControls::DeleteComboItem(int id, int index) {
    if (auto* combo = FindControl<LComboBox>(id)) combo->DeleteItem(index);
}

int LWindowControls::GetComboItemCount(int id) const {
    const auto* combo = FindControl<LComboBox>(id);
    return combo ? combo->GetCount() : 0;
}

void LWindowControls::SetComboSelection(int id, int index) {
    if (auto* combo = FindControl<LComboBox>(id)) combo->Select(index);
}

int LWindowControls::GetComboSelection(int id) const {
    const auto* combo = FindControl<LComboBox>(id);
    return combo ? combo->GetSelection() : -1;
}

void LWindowControls::SetComboItemData(int id, int index, int64_t data) {
    if (auto* combo = FindControl<LComboBox>(id)) combo->SetItemData(index, data);
}

int64_t LWindowControls::GetComboItemData(int id, int index) const {
    const auto* combo = FindControl<LComboBox>(id);
    return combo ? combo->GetItemData(index) : 0;
}

int LWindowControls::FindComboItem(int id, const std::string& text) const {
    const auto* combo = FindControl<LComboBox>(id);
    return combo ? combo->FindItem(text) : -1;
}
