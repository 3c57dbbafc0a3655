/*
 * Shows one line of text that comes from two sources: a timer that asks whether the preview is
 * still being rendered while playback rests, and the frame rates measured during playback. Both
 * pass through Show, which also looks up the memory warning and repaints only after a difference.
 * The connections made in the constructor start all this, and the timer is set again only while
 * rendering goes on.
 */
#include "timeline/status_strip.h"

#include <cmath>
#include <utility>

#include "corelib/text/format.h"
#include "gui/paint/pictures.h"

namespace {

constexpr LGuiColor kText{99, 107, 120}, kWarning{214, 40, 40};
constexpr int kInterval = 500;  // milliseconds
constexpr double kMargin = 10, kGap = 6;

}  // namespace

MVStatusStrip::MVStatusStrip(MVEditorSession& session) : session_(session) {
    changes_ = session.changed.Connect([this](const MVChange&) {
        // A short delay, since most frames are ready before it ends.
        if (GetView() && !session_.GetPlayback().IsPlaying()) SetTimer(0, kInterval);
    });
    // Start and stop both clear the line. During playback the timer's tick does nothing, so the
    // measured frame rate stays; after a stop, the tick looks for frames in work.
    playing_ = session.GetPlayback().stateChanged.Connect([this] {
        Show("", "");
        if (GetView()) SetTimer(0, kInterval);
    });
    measured_ = session.GetPlayback().frameRateMeasured.Connect([this] { ShowFrameRate(); });
}

// The tool tip isn't compared, so a new one takes effect only together with a new text or a change
// of the memory warning.
void MVStatusStrip::Show(const std::string& text, const char* toolTip) {
    const bool lacksMemory = session_.GetComposition() && session_.GetRender().LacksMemory();
    if (text == text_ && lacksMemory == lacksMemory_) return;
    text_ = text;
    // The new state is stored before the callback runs, so a handler that leads back here doesn't
    // report it twice.
    if (std::exchange(lacksMemory_, lacksMemory) != lacksMemory && onMemoryNews) onMemoryNews();
    if (GetView()) {
        GetView()->setToolTip(lacksMemory ? "Недостаточно кэш-памяти для корректного рендера кадра композиции"
                                          : toolTip);
    }
    Invalidate();
}

void MVStatusStrip::OnTimer(int) {
    if (session_.GetPlayback().IsPlaying()) return;
    const bool isBusy = session_.GetRender().IsBusy();
    isSlow_ = false;
    // The dots run from none to three and start over, one step for each interval.
    Show(isBusy ? "Обновление предпросмотра" + std::string(static_cast<size_t>(dots_), '.') : "", "");
    dots_ = isBusy ? (dots_ + 1) % 4 : 0;
    if (isBusy) SetTimer(0, kInterval);
}

// A frame rate that is too low by one isn't reported, since frames and seconds don't begin at the same moment.
void MVStatusStrip::ShowFrameRate() {
    if (!session_.GetComposition()) return;
    const int shown = session_.GetPlayback().GetFrameRate();
    const double wanted = session_.GetComposition()->format.frameRate;
    // If 25 is wanted, 24 passes and 23 counts as slow.
    isSlow_ = shown + 1 < wanted;
    Show(FormatString("FPS: %d / %.2lf", shown, wanted),
         isSlow_ ? "Частота воспроизведения может быть слишком низкой. Попробуйте уменьшить настройки качества "
                   "предварительного просмотра, чтобы повысить производительность."
                 : "Текущая частота кадров воспроизведения (кадров в секунду)");
}

void MVStatusStrip::Paint(LPaintContext& context) {
    double x = kMargin;
    if (lacksMemory_) {
        const platform::Image icon = LoadResourceImage(LPicture::NotEnoughCache);
        context.DrawImage(icon, x, std::floor((GetHeight() - icon.size().h) / 2));
        x += icon.size().w + kGap;
    }
    context.SetTextColor(isSlow_ ? kWarning : kText);
    context.DrawTextFormatted(text_, {.valign = LDrawTextFormat::Middle, .trim = LDrawTextFormat::Ellipsis}, x, 0,
                              GetWidth() - x, GetHeight());
}
