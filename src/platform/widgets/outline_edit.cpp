// Puts a text field over the cell. As in every text field, the edit ends when the focus leaves it.
#include <algorithm>

#include "platform/widgets/outline_impl.h"
#include "platform/window.h"
#include "platform/windows/input.h"

namespace platform {

namespace {

constexpr double kBeforeText = 7;  // from the edge of the field to its text, which has to cover the text of the cell

}  // namespace

void CellEditor::editEnded(EditEnd) {
    if (ended) ended();
}

// Return and Escape end the edit. They don't press a button of the window.
bool CellEditor::key(const KeyEvent& event) {
    const bool ends = event.code == input::Return || event.code == input::Enter || event.code == input::Escape;
    if (!ends || event.kind != KeyEvent::Down) return TextField::key(event);
    cancelled = event.code == input::Escape;
    if (ended) ended();
    return true;
}

bool OutlineView::State::isEditable(int column) const {
    const Column& settings = columns[column];
    return settings.editable && (settings.cell == Column::Text || settings.cell == Column::Check);
}

void OutlineView::State::edit(int index, int column) {
    Window* const window = owner.window();
    if (!rows.has(index) || !columns.find(column) || !window || !owner.enabled()) return;
    const Row row = rows[index].row;
    if (!window->setFocus(&owner)) return;  // ends another edit, whose commands may change anything
    index = rows.indexOf(row);
    if (index >= 0 && !rows[index].selected) choose(index, 0);
    index = rows.indexOf(row);
    if (index < 0 || owner.window() != window) return;

    keyColumn = -1;
    reveal(index, column);
    editor = makeRef<CellEditor>(row, column, source.cell(row, column).text);
    editor->setFont(owner.font());
    editor->setAlign(columns[column].align);
    editor->ended = [this] { endEdit(); };
    editorClip = makeRef<View>();
    editorClip->insert(editor);
    owner.insert(editorClip);
    placeEditor();
    window->setFocus(editor.get());
    owner.editBegan(row, column);
}

void OutlineView::State::placeEditor() {
    if (!editor) return;
    const int index = rows.indexOf(editor->row);
    const Rect cell = cellRect(index, editor->column), area = rowsArea();
    const CellParts parts(columns[editor->column], source.cell(editor->row, editor->column), cell);
    const double left = parts.text.x - kBeforeText;
    const Rect field{left, cell.y, std::max(0.0, cell.right() - left - 1), cell.h};
    const double x = std::max(field.x, area.x), y = std::max(field.y, area.y);
    editorClip->setFrame({x, y, std::max(0.0, std::min(field.right(), area.right()) - x),
                          std::max(0.0, std::min(field.bottom(), area.bottom()) - y)});
    editor->setFrame({field.x - x, field.y - y, field.w, field.h});
}

void OutlineView::State::endEdit() {
    const Ref<OutlineView> alive(&owner);
    const Ref<CellEditor> done = takeEditor();
    if (done) owner.editEnded(done->row, done->column, done->cancelled ? done->before : done->text());
}

// Removes the editor. If it still has the focus, the list gets it.
Ref<CellEditor> OutlineView::State::takeEditor() {
    const Ref<CellEditor> done = std::exchange(editor, {});
    if (!done) return {};
    done->ended = nullptr;
    Window* const window = owner.window();
    if (window && window->focus() == done.get()) window->setFocus(&owner);
    std::exchange(editorClip, {})->remove();
    owner.update();
    return done;
}

void OutlineView::edit(int row, int column) {
    const Ref<OutlineView> held(this);
    state_->edit(row, column);
}

bool OutlineView::editing() const { return static_cast<bool>(state_->editor); }

}  // namespace platform
