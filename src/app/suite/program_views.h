// The two lists of the launcher: the programs of a category, each with a button that starts it, and a few tasks.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "app/suite/program_list.h"
#include "gui/paint/scroll_paint_control.h"

// Show may be called again at any time to replace the list; it clears the hovered and pressed
// state and scrolls back to the top.
class LSuiteProgramTile : public LScrollPaintControl {
public:
    LSuiteProgramTile() : LScrollPaintControl(false, true) {}

    void Show(std::vector<LSuiteEntry> entries);

    // Both must be set before the user can click, because the mouse handlers call them unchecked
    // and an empty std::function throws.
    std::function<void(const LSuiteEntry&entry)> onStart, onOpenPage;

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size size) override;
    void OnMouseMove(platform::Point at) override;
    // pressed_ is kept, so the button looks pressed again if the pointer comes back before the
    // release.
    void OnMouseLeave() override { SetHovered({}); }
    void OnLButtonDown(platform::Point at) override;
    // The second press of a double click counts as a normal press; otherwise its release would
    // find no pressed button.
    void OnLButtonDblClk(platform::Point at) override { OnLButtonDown(at); }
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;

private:
    struct Row {
        platform::Rect area, button;
        // Measured from the top of the content, like `area`, and not from the top of the row.
        double descriptionTop;
    };
    // A row of -1 means that no row is hit; isButton is then false.
    struct Spot {
        int row = -1;
        bool isButton = false;
        bool operator==(const Spot&) const = default;
    };
    Spot HitTest(platform::Point at) const;
    void SetHovered(Spot spot);
    void ArrangeRows();
    void PaintButton(LPaintContext& context, const Row& row, bool isInstalled, bool isHovered) const;

    std::vector<LSuiteEntry> entries_;
    std::vector<Row> rows_;
    // The width that rows_ was arranged for; OnSize compares with it.
    double width_ = 0;
    Spot hovered_;
    int pressed_ = -1;  // the row whose button is pressed
};

class LSuiteTasksPanel : public LPaintControl {
public:
    void Show(std::vector<LSuiteEntry> tasks);  // each entry has exactly one task

    std::function<void(const LSuiteEntry& entry)> onStart;

    static double GetNaturalHeight();

protected:
    void Paint(LPaintContext& context) override;
    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override { SetHovered(-1); }
    void OnLButtonUp(platform::Point at) override;
    void OnRButtonDown(platform::Point at) override;

private:
    platform::Rect GetLine(size_t index) const;
    int HitTest(platform::Point at) const;
    void SetHovered(int line);

    std::vector<LSuiteEntry> tasks_;
    int hovered_ = -1;
};
