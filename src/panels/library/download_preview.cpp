/*
 * Shows a picture from the disk, or has it downloaded first by a single background thread.
 * ShowFile leaves its request in waiting_, where a newer one replaces it until the thread takes
 * it. The thread posts the result back, and OnFetched drops it if the number has changed since.
 * Only waiting_ and isWorking_ are shared with the thread, under lock_; the picture and the state
 * are left to the window's side.
 */
#include "panels/library/download_preview.h"

#include <cmath>
#include <utility>

#include "corelib/files/path.h"
#include "imaging/files/image_file.h"
#include "imaging/ops/scale.h"
#include "paint/image_painter.h"

namespace {

constexpr LGuiColorAlpha kWhite = {255, 255, 255, 255};
constexpr double kTextSize = 16;  // line height

}  // namespace

void LDownloadProgressControl::SetState(State state) {
    state_ = state;
    Invalidate();
}

void LDownloadProgressControl::ShowFile(const std::string& path, Fetch fetch) {
    // Also raises the number, so that a download still running can't replace this picture later.
    Clear();
    if (FileExists(path)) {
        LoadImageFile(picture_, path);
        return SetState(State::Showing);
    }
    SetState(State::Downloading);
    const std::lock_guard guard(lock_);
    waiting_ = {number_, path, std::move(fetch)};
    if (isWorking_) return;
    // Waiting with the lock held can't block: isWorking_ was cleared under the same lock, and Work
    // doesn't take it again after that.
    thread_.StopAndWait();  // the thread has finished its work
    isWorking_ = thread_.StartThread([this](LTaskContext& task) { Work(task); });
}

void LDownloadProgressControl::Clear() {
    ++number_;
    picture_.Clear();
    // Makes Paint scale the next picture even if the control's size is the same.
    scaledFor_ = {};
    SetState(State::Blank);
}

void LDownloadProgressControl::Work(LTaskContext& task) {
    while (!task.ShouldStop()) {
        Request request;
        {
            const std::lock_guard guard(lock_);
            // Checked and cleared in one locked step. Otherwise ShowFile could leave a request
            // just as the thread ends, and nobody would take it.
            isWorking_ = waiting_.has_value();
            if (!isWorking_) return;
            request = *std::exchange(waiting_, std::nullopt);
        }
        // Runs without the lock, so that ShowFile needn't wait for the download.
        const LResult result = request.fetch(task);
        notify_.PostNotifyData([this, request, result] { OnFetched(request, result); });
    }
}

void LDownloadProgressControl::OnFetched(const Request& request, LResult result) {
    if (request.number != number_) return;  // another file was requested meanwhile
    const bool isShown = result == LResult::Done && LoadImageFile(picture_, request.path);
    SetState(isShown ? State::Showing : State::Blank);
}

void LDownloadProgressControl::Paint(LPaintContext& context) {
    context.FillRect(kWhite, 0, 0, GetWidth(), GetHeight());
    if (state_ == State::Downloading) {
        context.SetFont(LGuiFont::System(kTextSize / kFontScaleRatio));
        context.DrawTextFormatted("Загрузка...", {.align = LDrawTextFormat::Centre, .valign = LDrawTextFormat::Middle},
                                  0, 0, GetWidth(), GetHeight());
    }
    if (state_ != State::Showing) return;

    const LSize size = {static_cast<int>(std::round(GetWidth() * GetScale())),
                        static_cast<int>(std::round(GetHeight() * GetScale()))};
    // Scales again only for a new picture or size, counted in device pixels: a width of 128 at
    // scale 1.5 gives 192.
    if (picture_.HasPixels() && scaledFor_ != size) {
        LImageBuffer scaled;
        scaled_ = ScaleTo(picture_, scaled, size, true) ? MakeImage(scaled, GetScale()) : platform::Image();
        scaledFor_ = size;
    }
    const platform::Size shown = picture_.HasPixels() ? scaled_.size() : GetSize();
    context.FillRect(TransparencyBrush(), 0, 0, shown.w, shown.h);
    if (picture_.HasPixels()) context.DrawImage(scaled_, 0, 0);
}
