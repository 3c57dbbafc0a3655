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

protected:
    LWindowControls* const window_;
    const int id_;
};

// Free room.
class LGUILayoutSpacer : public LGUILayoutItem {
public:
    using LGUILayoutItem::LGUILayoutItem;
    void Place(platform::Rect) override {}
    void Show(bool) override {}
    bool IsShown() const override { return false; }
};

// A table inside a group box.
class LBoxLayout : public LGUILayoutTable {
public:
    LBoxLayout(LWindowControls* window, int groupBox);

    void Place(platform::Rect area) override;
    void Show(bool show) override;

private:
    const int groupBox_;
};

// Two ways to arrange the same controls: the narrow one at the threshold and below.
class LGUILayoutLevelChoice : public LGUILayoutItem {
public:
    LGUILayoutLevelChoice(double threshold, std::unique_ptr<LGUILayoutItem> wide,
                          std::unique_ptr<LGUILayoutItem> narrow)
        : threshold_(threshold), wide_(std::move(wide)), narrow_(std::move(narrow)) {}

    void Measure(double atLevel) override;
    void SetWidth(double width) override;
    void Place(platform::Rect area) override { Chosen().Place(area); }
    void Show(bool show) override { Chosen().Show(show); }
    bool IsShown() const override { return Chosen().IsShown(); }
    LGUILayoutItem* FindItem(int controlId) override;

private:
    LGUILayoutItem& Chosen() const { return isNarrow_ ? *narrow_ : *wide_; }

    const double threshold_;
    const std::unique_ptr<LGUILayoutItem> wide_, narrow_;
    bool isNarrow_ = false;
};

// Two items side by side, and one alone at the threshold and below.
class LGUILayoutCollapsingPair : public LGUILayoutHBox {
public:
    LGUILayoutCollapsingPair(double threshold, std::unique_ptr<LGUILayoutItem> first,
                             std::unique_ptr<LGUILayoutItem> second, bool keepSecond = false);
};
