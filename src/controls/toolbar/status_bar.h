// The status bar at the lower edge of a window, with up to eight texts.
//
//   statusBar_.Create(*this);             // in Build; the window reserves its place
//   statusBar_.SetParts({200, 350, -1});  // their right edges; -1: the end of the bar
//   statusBar_.SetPartText(0, "Сохранено");
#pragma once

#include <array>
#include <string>
#include <vector>

#include "controls/text/text_line.h"
#include "gui/paint/paint_control.h"

class LStatusBar : public LPaintControl {
public:
    static constexpr int kMaximumParts = 8;

    void Create(LWindow& window);
    void SetParts(std::vector<double> rightEdges);  // initially one part for the whole bar
    void SetPartText(int part, const std::string& text);
    void SetPartPicture(int part, int picture);  // by its number, before the text
    void SetPartToolTip(int part, const std::string& text);
    void SetPartCommand(int part, int command);  // sent after a click on the part

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size) override { Invalidate(); }
    void OnMouseMove(platform::Point at) override { SetHovered(HitTest(at)); }
    void OnMouseLeave() override { SetHovered(-1); }
    void OnLButtonUp(platform::Point at) override;

private:
    struct Part {
        LTextLine text;
        std::string toolTip;
        int picture = 0, command = 0;
    };
    platform::Rect GetPartArea(int part) const;  // empty if the part isn't visible
    int HitTest(platform::Point at) const;       // -1 if there is none
    void SetHovered(int part);
    template <class Change>
    void ChangePart(int part, Change change);

    std::array<Part, kMaximumParts> parts_;
    std::vector<double> rightEdges_{-1};
    int hovered_ = -1;
};
