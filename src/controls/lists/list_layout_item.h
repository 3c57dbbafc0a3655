// A list in a dialog's layout, which hides some of its columns in narrow windows.
#pragma once

#include <string>
#include <vector>

#include "gui/layout/layout_items.h"

class LListViewLayoutItem : public LGUILayoutControlItem {
public:
    using LGUILayoutControlItem::LGUILayoutControlItem;

    void HideColumnFrom(int column, double atLevel) { rules_.push_back({column, atLevel}); }  // at this level and below
    std::string widthsSection;  // of the settings: stores the columns' widths, which are kept when the list is resized

    void Measure(double atLevel) override { level_ = atLevel; }
    void Place(platform::Rect area) override;
    std::unique_ptr<LGUILayoutItem> Clone() const override { return CloneOf(*this); }

private:
    struct Rule {
        int column;
        double level;
    };
    std::vector<Rule> rules_;
    double level_ = kFullLayout;
};
