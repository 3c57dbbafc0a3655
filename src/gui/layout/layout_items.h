// What dialogs put into their layout tables: controls by id, gaps, framed groups, and parts that take another form in
// narrow windows. The tables' own Add... functions make the usual ones.
#pragma once

#include "gui/layout/layout.h"

class LGUILayoutControlItem : public LGUILayoutItem {
public:
    LGUILayoutControlItem(LWindowControls* window, int id, const LLayoutSize& itemSize)
        : LGUILayoutItem(itemSize), window_(window), id_(id) {}

    void Place(platform::Rect area) override;
    void Show(bool show) override;
    bool IsShown() const override;
    LGUILayoutItem* FindItem(int controlId) override { return controlId == id_ ? this : nullptr; }
    void CollectIds(std::vector<int>& controlIds) const override { controlIds.push_back(id_); }
    std::unique_ptr<LGUILayoutItem> Clone() const override { return CloneOf(*this); }

protected:
    LWindowControls* const window_;
    const int id_;
};

// A control that keeps the height of a line of text, at the top of its cell.
class LGUILayoutLineItem : public LGUILayoutControlItem {
public:
    using LGUILayoutControlItem::LGUILayoutControlItem;
    void Place(platform::Rect area) override;
    std::unique_ptr<LGUILayoutItem> Clone() const override { return CloneOf(*this); }
};

// A control that shows and hides together with the one whose id follows.
class LGUILayoutControlPairItem : public LGUILayoutControlItem {
public:
    using LGUILayoutControlItem::LGUILayoutControlItem;
    void Place(platform::Rect area) override;
    void Show(bool show) override;
    bool IsShown() const override;
    std::unique_ptr<LGUILayoutItem> Clone() const override { return CloneOf(*this); }
};

// Free room.
class LGUILayoutSpacer : public LGUILayoutItem {
public:
    using LGUILayoutItem::LGUILayoutItem;
    void Place(platform::Rect) override {}
    void Show(bool) override {}
    bool IsShown() const override { return false; }
    std::unique_ptr<LGUILayoutItem> Clone() const override { return CloneOf(*this); }
};

// Keeps an item that doesn't grow at its size, wherever its cell has more room.
class LGUILayoutAlignItem : public LGUILayoutItem {
public:
    explicit LGUILayoutAlignItem(std::unique_ptr<LGUILayoutItem> item, const LLayoutSize& itemSize = {})
        : LGUILayoutItem(itemSize), item_(std::move(item)) {}
    LGUILayoutAlignItem(const LGUILayoutAlignItem& other);

    // If true, the item has its own size instead of that of the item inside.
    bool keepsOwnWidth = false, keepsOwnHeight = false;

    void Measure(double atLevel) override;
    void SetWidth(double width) override;
    void Place(platform::Rect area) override;
    void Show(bool show) override { item_->Show(show); }
    bool IsShown() const override { return item_->IsShown(); }
    LGUILayoutItem* FindItem(int controlId) override { return item_->FindItem(controlId); }
    void CollectIds(std::vector<int>& controlIds) const override { item_->CollectIds(controlIds); }
    std::unique_ptr<LGUILayoutItem> Clone() const override { return CloneOf(*this); }

private:
    void TakeSize();

    const std::unique_ptr<LGUILayoutItem> item_;
};

// A table inside a group box.
class LBoxLayout : public LGUILayoutTable {
public:
    LBoxLayout(LWindowControls* window, int groupBox);

    void Place(platform::Rect area) override;
    void Show(bool show) override;
    void CollectIds(std::vector<int>& controlIds) const override;
    std::unique_ptr<LGUILayoutItem> Clone() const override { return CloneOf(*this); }

private:
    const int groupBox_;
};

// Two ways to arrange the same controls: the narrow one at the threshold and below. Nothing is visible until both are
// set.
class LGUILayoutLevelChoice : public LGUILayoutItem {
public:
    explicit LGUILayoutLevelChoice(double threshold) : threshold_(threshold) {}
    LGUILayoutLevelChoice(double threshold, std::unique_ptr<LGUILayoutItem> wide,
                          std::unique_ptr<LGUILayoutItem> narrow);
    LGUILayoutLevelChoice(const LGUILayoutLevelChoice& other);

    void SetWide(std::unique_ptr<LGUILayoutItem> item) { Take(wide_, std::move(item)); }  // can be set only once
    void SetNarrow(std::unique_ptr<LGUILayoutItem> item) { Take(narrow_, std::move(item)); }
    LGUILayoutTable& AddNarrowHBox(LWindowControls* window);  // returns an empty box to fill

    void Measure(double atLevel) override;
    void SetWidth(double width) override;
    void Place(platform::Rect area) override;
    void Show(bool show) override;
    bool IsShown() const override { return Chosen() && Chosen()->IsShown(); }
    LGUILayoutItem* FindItem(int controlId) override;
    void CollectItems(int controlId, std::vector<LGUILayoutItem*>& items) override;
    void CollectIds(std::vector<int>& controlIds) const override;
    std::unique_ptr<LGUILayoutItem> Clone() const override { return CloneOf(*this); }

private:
    static void Take(std::unique_ptr<LGUILayoutItem>& place, std::unique_ptr<LGUILayoutItem> item);
    LGUILayoutItem* Chosen() const;  // null if one of the two is missing

    const double threshold_;
    std::unique_ptr<LGUILayoutItem> wide_, narrow_;
    bool isNarrow_ = false;
    double width_ = -1;  // the width of the last SetWidth; -1 if there was none
};

// Two items side by side. At the threshold and below, only one of them is visible.
class LGUILayoutCollapsingPair : public LGUILayoutHBox {
public:
    LGUILayoutCollapsingPair(double threshold, std::unique_ptr<LGUILayoutItem> first,
                             std::unique_ptr<LGUILayoutItem> second, bool keepSecond = false);
    std::unique_ptr<LGUILayoutItem> Clone() const override { return CloneOf(*this); }
};
