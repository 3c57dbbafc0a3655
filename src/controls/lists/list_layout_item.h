// A list in a dialog's layout, where little room takes some of its columns away.
#pragma once

#include <string>
#include <vector>

#include "gui/layout/layout_items.h"

class LListViewLayoutItem : public LGUILayoutControlItem {
public:
    using LGUILayoutControlItem::LGUILayoutControlItem;

    void HideColumnFrom(int column, double atLevel) { rules_.push_back({column, atLevel}); }  // and further down
    std::string widthsSection;  // of the settings: keeps the columns' widths when the list gets another size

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
