// Layout tables: rows of items in columns. Free room is divided between the columns by their weights. The items are
// tables again, or those of layout_items.h, such as a window's controls.
//
//   auto table = std::make_unique<LGUILayoutTable>(this);
//   LGUILayoutTable& rows = table->AddTable();
//   rows.margins = {kDialogMargin, kDialogMargin, kDialogMargin, 0};
//   rows.AddLayoutItemsWithGaps({{kNameLabel, {60, kButtonHeight, 0, 0}}, {kName, {200, kButtonHeight, 100, 0}}});
//   rows.AddGapRow();
//   rows.AddLayoutItemsWithGaps({{kSizeLabel, {60, kButtonHeight, 0, 0}}, {kSize, {200, kButtonHeight, 100, 0}}});
//   table->AddDialogButtons({});
//   SetLayout(std::move(table));  // of a dialog, in its Build
//
// A layout may have other forms in narrow windows. The level stands for the width of the window. Items and columns
// change at their own level and below, and a table tries lower levels until everything fits.
#pragma once

#include <initializer_list>
#include <memory>
#include <vector>

#include "gui/layout/layout_axis.h"
#include "platform/geometry.h"

class LWindowControls;

struct LLayoutSize {
    enum Align { Start, Centre, End };  // if the cell is larger than the item

    double width = 0, height = 0;                      // the smallest size
    int horizontalWeight = 100, verticalWeight = 100;  // the share of the free room; 0 if the item doesn't grow
    Align horizontalAlign = Centre, verticalAlign = Centre;
    int columnSpan = 1, rowSpan = 1;
    double maximumWidth = kUnlimited, maximumHeight = kUnlimited;  // for items that grow
};

inline constexpr double kFullLayout = 2.0;
double GetLayoutLevel(double width);  // 0.3 for a narrow strip, 1.5 for a wide window

class LGUILayoutItem {
public:
    explicit LGUILayoutItem(const LLayoutSize& itemSize = {}) : size(itemSize) {}
    virtual ~LGUILayoutItem() = default;
    LGUILayoutItem& operator=(const LGUILayoutItem&) = delete;

    LLayoutSize size;
    double level = kFullLayout;  // the level at which the item changes to its next narrower form
    bool visible = true;         // if false, the item has no place in the table
    bool autoLevel = true;       // if true, SetWidth chooses the form; otherwise the last Measure has chosen it

    virtual void Measure(double /*atLevel*/) {}
    virtual void SetWidth(double /*width*/) {}  // the height may depend on the width
    virtual void Place(platform::Rect area) = 0;
    virtual void Show(bool show) = 0;
    virtual bool IsShown() const = 0;
    virtual LGUILayoutItem* FindItem(int /*controlId*/) { return nullptr; }
    virtual void CollectItems(int controlId, std::vector<LGUILayoutItem*>& items);  // all items for the control
    virtual void CollectIds(std::vector<int>& /*controlIds*/) const {}
    virtual std::unique_ptr<LGUILayoutItem> Clone() const { return nullptr; }  // null if it can't be copied

protected:
    LGUILayoutItem(const LGUILayoutItem&) = default;
    template <class Item>
    static std::unique_ptr<LGUILayoutItem> CloneOf(const Item& item) {
        return std::make_unique<Item>(item);
    }

    void FitLevel(double width);  // tries lower levels until it fits
};

class LGUILayoutTable : public LGUILayoutItem {
public:
    explicit LGUILayoutTable(LWindowControls* window = nullptr, const LLayoutSize& itemSize = {})
        : LGUILayoutItem(itemSize), window_(window) {}
    LGUILayoutTable(const LGUILayoutTable& other);  // copies its items, too

    // Building. Items are added to the open row, or to a new one if none is open.
    virtual void NewRow();
    void CloseRow() { isOpen_ = false; }
    template <class Item>
    Item& Add(std::unique_ptr<Item> item) {
        Item& added = *item;
        AddItem(std::move(item));
        return added;
    }

    // Add a control of the window, free room, or a gap between two rows.
    LGUILayoutItem& AddControl(int id, const LLayoutSize& itemSize);
    void AddSpacer(const LLayoutSize& itemSize);
    void AddGapRow();  // the next item starts a new row

    // A row of items with the usual gaps between them, such as a label and its field.
    struct ControlCell {
        int id = 0;
        LLayoutSize size;
    };
    struct Gaps {
        bool across = true, down = false;  // down: for rows that may be stacked
    };
    void AddLayoutItemsWithGaps(std::vector<std::unique_ptr<LGUILayoutItem>> items, Gaps gaps);
    void AddLayoutItemsWithGaps(std::initializer_list<ControlCell> controls);
    void AddLayoutControlPair(const ControlCell& first, const ControlCell& second, Gaps gaps);

    // Add an empty table as an item of this one.
    LGUILayoutTable& AddTable(const LLayoutSize& itemSize = {});
    LGUILayoutTable& AddHBox(const LLayoutSize& itemSize = {});
    LGUILayoutTable& AddChildBox(const LLayoutSize& itemSize = {});  // each item is below the last one
    LGUILayoutTable& AddGroupBox(int groupBox);                      // inside the frame of this control

    struct Buttons {
        bool ok = true, cancel = true, help = false;
        int extra = 0;  // the id of another button, to the left of the others
    };
    void AddDialogButtons(Buttons buttons);  // the last row of a dialog

    void Clear();
    bool IsEmpty() const { return rows_.empty(); }
    int GetColumnCount() const;
    LWindowControls* GetWindow() const { return window_; }

    platform::Insets margins;  // free room around the rows

    void HideColumnBelow(int column, double columnLevel);  // the column is hidden below this level
    void StackFrom(double stackLevel);                     // at this level and below, each item is below the last one

    // Measure calculates the smallest size and the weights from the columns and rows, and SetWidth the height for a
    // width. Then Place sets the positions of all items.
    void Measure(double atLevel) override;
    void SetWidth(double width) override;
    void Place(platform::Rect area) override;
    void Show(bool show) override;
    bool IsShown() const override;
    LGUILayoutItem* FindItem(int controlId) override;
    void CollectItems(int controlId, std::vector<LGUILayoutItem*>& items) override;
    void CollectIds(std::vector<int>& controlIds) const override;
    std::unique_ptr<LGUILayoutItem> Clone() const override { return CloneOf(*this); }

protected:
    virtual void AddItem(std::unique_ptr<LGUILayoutItem> item);

private:
    using Row = std::vector<std::unique_ptr<LGUILayoutItem>>;
    struct Column {
        bool shown = true, dependsOnLevel = false;
        double level = kFullLayout;
    };
    struct Cell {
        LGUILayoutItem* item;
        int row, column;
        double width = 0;  // set when the table has got its width
    };

    void FindCells();
    bool ColumnShown(int column) const;
    void MeasureColumns();
    void MeasureRows();
    void MeasureStackWidth();
    void MeasureStackHeight();
    void SetContentWidth(double width, double maximum);
    void SetContentHeight(double height, double maximum);
    void PlaceCell(const Cell& cell, platform::Rect area);
    void PlaceStack(platform::Rect area);
    void ShowColumns();

    LWindowControls* const window_;
    std::vector<Row> rows_;
    std::vector<Column> columns_;
    std::vector<Cell> cells_;  // all visible items, since the last Measure
    LLayoutAxis across_, down_;
    double stackLevel_ = 0;
    bool isOpen_ = false, stacks_ = false, stacked_ = false;
    static constexpr double kNoWidth = -1;
    double width_ = kNoWidth;  // the width of the last SetWidth
};

// All items side by side.
class LGUILayoutHBox : public LGUILayoutTable {
public:
    using LGUILayoutTable::LGUILayoutTable;
    std::unique_ptr<LGUILayoutItem> Clone() const override { return CloneOf(*this); }
    void NewRow() override {
        if (IsEmpty()) LGUILayoutTable::NewRow();
    }
};

// Each item below the last one.
class LGUILayoutVBox : public LGUILayoutTable {
public:
    using LGUILayoutTable::LGUILayoutTable;
    std::unique_ptr<LGUILayoutItem> Clone() const override { return CloneOf(*this); }

protected:
    void AddItem(std::unique_ptr<LGUILayoutItem> item) override {
        NewRow();
        LGUILayoutTable::AddItem(std::move(item));
    }
};
