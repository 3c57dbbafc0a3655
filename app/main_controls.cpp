#include "app/main_controls.h"

#include <algorithm>

#include "gui/window.h"
#include "platform/look.h"

using platform::Rect;
namespace look = platform::look;

namespace {

enum ControlId { kCanvas = 100, kTimelineSplitter = 1555, kObjectsSplitter };

}  // namespace

// Shows the active composition as large as fits.
class MVMainControls::Preview : public LPaintControl {
public:
    Preview(MVProject& project, MVManagerRender& render) : project_(project), render_(render) {
        render_.onRendersArrived = [this] { Invalidate(); };
    }
    ~Preview() override { render_.onRendersArrived = nullptr; }

protected:
    void Paint(LPaintContext& context) override {
        context.Native().fill({0, 0, GetWidth(), GetHeight()}, platform::Brush::solid(look::kLine));
        const MVSourceComposition* const scene = project_.GetActiveComposition();
        const double scale = GetScale(), aspect = scene ? scene->GetAspect() : 1;
        const double height = std::min(GetHeight(), GetWidth() / aspect) - 2 * look::kMargin;
        if (!scene || height < 1) return;

        const LSize pixels{static_cast<int>(height * aspect * scale), static_cast<int>(height * scale)};
        MVMatrix view;
        view.SetUnitsToPixels(pixels, aspect);
        LPlainTaskContext task;
        const auto frame = render_.RenderPreview(task, *scene, scene->currentTime, view, pixels);
        if (!frame) return;
        const auto at = [=](double room, int length) { return std::round((room * scale - length) / 2) / scale; };
        const platform::PixelView shown{const_cast<uint8_t*>(frame->Row(0)), pixels.width, pixels.height,
                                        static_cast<ptrdiff_t>(frame->GetStride())};
        context.Native().draw(shown, {at(GetWidth(), pixels.width), at(GetHeight(), pixels.height),
                                      pixels.width / scale, pixels.height / scale});
    }

private:
    MVProject& project_;
    MVManagerRender& render_;
};

MVMainControls::MVMainControls(MVProject& project, MVManagerRender& render)
    : canvas_(std::make_unique<Preview>(project, render)) {
    objectsSplitter_.SetRatio(0.25);
    timelineSplitter_.SetRatio(0.7);
}

MVMainControls::~MVMainControls() = default;

void MVMainControls::BuildViews(LWindow& window) {
    canvas_->Attach(window, kCanvas);
    timelineSplitter_.Attach(window, kTimelineSplitter);
    objectsSplitter_.Attach(window, kObjectsSplitter);
}

void MVMainControls::DestroyViews() {
    objectsSplitter_.DetachView();
    timelineSplitter_.DetachView();
    canvas_->DetachView();
}

void MVMainControls::Layout(Rect area) {
    timelineSplitter_.Place(area);
    const double upper = timelineSplitter_.GetPosition();
    objectsSplitter_.Place({area.x, area.y, area.w, upper});
    const double left = objectsSplitter_.GetPosition() + LMoveBar::kThickness;
    if (platform::View* view = canvas_->GetView()) view->setFrame({area.x + left, area.y, area.w - left, upper});
}

void MVMainControls::RefreshCanvas() { canvas_->Invalidate(); }
void MVMainControls::ShowActiveComposition() { RefreshCanvas(); }
void MVMainControls::ShowComposition(MVSourceComposition*) {}
void MVMainControls::Refresh(MVSourceComposition*) { ShowActiveComposition(); }
