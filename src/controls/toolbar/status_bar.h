// The strip along the lower edge of a frame window: up to eight texts side by side.
//
//   statusBar_.Create(*this);             // in Build; the window keeps room for it
//   statusBar_.SetParts({200, 350, -1});  // where they end; -1: at the end of the bar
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
    void SetParts(std::vector<double> rightEdges);  // one over the whole bar at first
    void SetPartText(int part, const std::string& text);
    void SetPartPicture(int part, int picture);  // by its number, before the text
    void SetPartToolTip(int part, const std::string& text);
    void SetPartCommand(int part, int command);  // sent by a click on the part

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
    platform::Rect GetPartArea(int part) const;  // empty: it doesn't show
    int HitTest(platform::Point at) const;       // -1: none
    void SetHovered(int part);
    template <class Change>
    void ChangePart(int part, Change change);

    std::array<Part, kMaximumParts> parts_;
    std::vector<double> rightEdges_{-1};
    int hovered_ = -1;
};
