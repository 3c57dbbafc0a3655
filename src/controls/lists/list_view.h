// Lists of rows with columns, such as files or tracks. Create them by CreateListView, and find them by GetListView.
//
//   CreateListView(kFiles, {{.title = "Имя", .width = 20, .stretches = true}, {.title = "Размер"}});
//   for (const File& file : files) AddListViewRow(kFiles, {file.name, file.size}, file.serial);
//   GetListView(kFiles)->SortRows();
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "controls/lists/outline_view.h"
#include "gui/windows/window_controls.h"

class LListView : public LOutlineView {
public:
    explicit LListView(const std::vector<LListColumn>& columns, const LListFlags& flags = {});

    // Rows

    int AddRow(std::vector<std::string> texts, int64_t data = 0, int image = -1);
    int InsertRow(int row, std::vector<std::string> texts, int64_t data = 0, int image = -1);
    int GetRowCount() const { return static_cast<int>(items_.size()); }
    LListItem* GetRow(int row) const;  // null if there is no such row
    int FindRow(const std::function<bool(const LListItem&)>& wanted, int from = 0) const;  // -1 if there is none
    void DeleteRow(int row);
    // If other rows stay selected, sends SelectionChange at most once; otherwise never.
    void DeleteRows(const std::vector<int>& rows);

    // Selection

    void SelectRow(int row);  // selects only this row, and scrolls to it; -1 selects none
    void SetRowSelected(int row, bool select);
    void SelectAll();
    std::vector<int> GetSelectedRows();
    bool IsRowSelected(int row);
    void ScrollRows(int count);  // down, or up if negative

    // Returns less than 0 if `a` is before `b`. By default texts are sorted for people, with numbers by their value.
    std::function<int(const LListItem& a, const LListItem& b, int column)> compare;
    void SortRows(int column, bool ascending = true);
    void SortRows() { SortRows(sortColumn_, isAscending_); }  // like the last time; initially by column 0

    // Columns

    void ShowColumn(int column, bool show);
    void SetColumnTitle(int column, const std::string& title);
    void SaveColumnWidths(const std::string& section) const;  // of the visible columns, in the settings
    void LoadColumnWidths(const std::string& section);        // columns without a stored width aren't changed

    // Events and questions to the owner

    std::function<void(int row, int column)> onEditBegan, onEdited;        // the row already has its new text
    std::function<std::vector<std::string>(int row, int column)> menuFor;  // the titles in the menu of a PullDown cell
    std::function<void(int row, int column, int item)> onItemChosen;       // the row already has its new text
    std::function<void(int row, int column)> onButtonPressed;

    // If onRowsDropped is set, rows are dragged within the list, and DragStart isn't sent. `at` is in the window.
    std::function<void()> onRowDragBegan;  // the dragged rows are selected
    std::function<void(platform::Point at)> onRowsMoved;
    std::function<void(int row, platform::Point at)> onRowsDropped;  // the rows were dropped before `row`

    // Appearance

    void SetDefaultText(const std::string& text);           // visible while there are no rows
    void SetBackgroundImage(const platform::Image& image);  // pale, in the lower right corner

protected:
    ~LListView() override;
    void selectionChanged() override;
    void sortChanged(int column, bool ascending) override { SortRows(column, ascending); }

    void editBegan(platform::Row row, int column) override;
    void editEnded(platform::Row row, int column, const std::string& text) override;
    void fillMenu(platform::Row row, int column, platform::Menu& menu) override;
    void menuPicked(platform::Row row, int column, platform::MenuItem& item) override;
    void pushed(platform::Row row, int column) override;

    bool dragRows(const std::vector<platform::Row>& rows, std::vector<platform::DragItem>& out) override;
    void dragRowsMoved(platform::Point screen) override;
    void dragRowsEnded(platform::Point screen, int operation) override;

    void drawBehind(platform::Painter& painter, platform::Rect visible) override;
    void drawAbove(platform::Painter& painter, platform::Rect visible) override;

private:
    int RowOf(platform::Row row);
    std::vector<int> GetShownColumns() const;  // without the check boxes

    const int columnCount_;
    int sortColumn_ = 0;
    bool isAscending_ = true;
    bool isDeleting_ = false;
    std::string defaultText_;
    platform::Image backgroundImage_;
};
