// Rows in columns: files, media, tracks. CreateListView makes one, GetListView gives it back.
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
    LListItem* GetRow(int row) const;                                                      // null: none
    int FindRow(const std::function<bool(const LListItem&)>& wanted, int from = 0) const;  // -1: none
    void DeleteRow(int row);
    void DeleteRows(const std::vector<int>& rows);  // tells of the selection once, and only when others stay selected

    // Selection

    void SelectRow(int row);  // alone, and scrolls to it; -1: none
    void SetRowSelected(int row, bool select);
    void SelectAll();
    std::vector<int> GetSelectedRows();
    bool IsRowSelected(int row);
    void ScrollRows(int count);  // down; up when it is negative

    // Below 0 when `a` comes first. By default people's order of the texts, with numbers by their value.
    std::function<int(const LListItem& a, const LListItem& b, int column)> compare;
    void SortRows(int column, bool ascending = true);
    void SortRows() { SortRows(sortColumn_, isAscending_); }  // again as before, at first by column 0
    int GetSortColumn() const { return sortColumn_; }
    bool IsSortAscending() const { return isAscending_; }

    // Columns

    void ShowColumn(int column, bool show);
    void SetColumnTitle(int column, const std::string& title);
    void SaveColumnWidths(const std::string& section) const;  // in the settings; of those that show, in their order
    void LoadColumnWidths(const std::string& section);        // one that isn't there stays as it is

    // What the list can't do alone

    std::function<void(int row, int column)> onEditBegan, onEdited;  // the row has the new text, after Escape the old
    std::function<std::vector<std::string>(int row, int column)> menuFor;  // the titles that a PullDown cell offers
    std::function<void(int row, int column, int item)> onItemChosen;       // it stands in the row already
    std::function<void(int row, int column)> onButtonPressed;

    // With onRowsDropped the user can drag rows within the list, in place of DragStart. `at` is in the window.
    std::function<void(platform::Point at)> onRowsMoved;
    std::function<void(int row, platform::Point at)> onRowsDropped;  // before that row

    // Looks

    void SetDefaultText(const std::string& text);           // shows while there are no rows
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
