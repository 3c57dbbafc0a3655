// The welcome as a painted window over the editor. Users can drag it by its background. It closes after a click
// outside.
#pragma once

#include <functional>
#include <vector>

#include "app/start/welcome.h"
#include "gui/paint/paint_control.h"
#include "gui/windows/modeless_dialog.h"

std::string DescribeTimeOfChange(LDateTime changed, LDateTime now);  // for example "Вчера в 23:59"

class MVStartScreen : public LPaintControl {
public:
    MVStartScreen();

    void ShowRecentFiles(const LRecentFileList& files);  // files that no longer exist are left out
    std::function<void(const MVWelcomeAnswer& answer)> onAnswer;
    bool showsAtStart = true;

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size size) override;
    void OnLButtonDown(platform::Point at) override;
    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override { SetHovered({}); }
    void OnLButtonUp(platform::Point at) override;
    bool OnKeyDown(LKey key) override;

private:
    struct RecentFile {
        std::string path, time;
    };
    enum SpotKind { Nowhere, Tile, File, CheckBox, CloseBox };
    struct Spot {
        SpotKind kind = Nowhere;
        size_t index = 0;
        bool operator==(const Spot&) const = default;
    };
    struct Place {  // an area that can be clicked
        Spot spot;
        platform::Rect icon, text;
    };

    Spot HitTest(platform::Point at) const;
    void SetHovered(const Spot& spot);
    void Choose(const Spot& spot);
    void MoveWindowBy(platform::Point way);
    void PaintTile(LPaintContext& context, const Place& place) const;
    void PaintFile(LPaintContext& context, const Place& place) const;

    std::vector<RecentFile> files_;
    std::vector<Place> places_;
    Spot hovered_;
    platform::Point pressedAt_;
};

class MVStartScreenWindow : public LModelessDialog {
public:
    ~MVStartScreenWindow() override { DestroyWindow(); }

    void ShowOver(LWindow& owner, const LRecentFileList& recentFiles);
    std::function<void(const MVWelcomeAnswer& answer)> onAnswer;  // called after the window has closed

    void Build() override;
    void Layout(platform::Rect area) override;
    void EndDialog(int code) override;

private:
    MVStartScreen screen_;
    MVWelcomeAnswer answer_;
};
