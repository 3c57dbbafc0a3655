// Draws each type of object.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "model/source_object.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "render/manager_render.h"
#include "render/object_look.h"

namespace {

constexpr double kErasedPixels = 500;  // of a photo, for an eraser of 1
constexpr double kTextUnit = 0.01;     // outlines of texts are laid out in hundredths
constexpr size_t kMostAhead = 8;       // photos that are read ahead for one frame; others may hide the rest
constexpr int kMostNested = 10'000;    // the number may double with each level of a damaged project

// The time in the object's video or composition, at the object's speed. Backwards it starts from the end.
double SourceTime(const MVObject& object, double time) {
    const auto end = static_cast<double>(object.GetSourceDuration());
    const double source = object.speed * time + (object.speed < 0 ? end : 0), step = std::abs(object.speed);
    // The object's duration is in whole milliseconds, so its last one may be slightly beyond the source.
    return source > -step && source < end + step ? std::clamp(source, 0.0, end) : source;
}

// The times at which an object was cut and placed are cut to whole milliseconds. Together they may be two milliseconds
// early, and the speed multiplies this error.
// `pace` is that of the composition with the object.
double TimeError(const MVObject& object, double pace) {
    constexpr double kSlowest = 0.01;  // for slower objects, the tolerance would be longer than a frame
    return std::max({pace, 1.0, 1 / std::max(std::abs(object.speed), kSlowest)});
}

// Keeps more than all tolerances away from the end: the next picture was cut off.
double TimeBeforeEnd(const MVObject& object, double time, double error) {
    const auto length = static_cast<double>(object.duration), end = static_cast<double>(object.inPoint) + length;
    const double played = object.stillFrom > 0 ? std::min(static_cast<double>(object.stillFrom), end) : end;
    return std::min(time, played - std::min(4 * error, length / 2));
}

// Without a tolerance, clips would skip some pictures and show others twice. The video reader tolerates another
// millisecond.
double VideoTime(const MVObject& object, double time, double pace, double rest) {
    const double error = TimeError(object, pace);
    time = TimeBeforeEnd(object, time, error);
    return std::max(SourceTime(object, time) + (rest + 2 * error) * object.speed - 1, 0.0);
}

// For the same reason, what changes at once in a nested composition would change a frame late. So its own frames are
// shown as they are. `passing` is how long the frame lasts. `rest`, which is what the time lacks, becomes that of
// the result.
double CompositionTime(const MVObject& object, double time, double frameRate, double passing, double& rest) {
    double source = SourceTime(object, time);
    if (object.speed < 0) {  // a frame shows how it began forwards, or keys would run ahead of the objects
        const double frame = std::min(passing * -object.speed, FrameLength(frameRate));
        source = std::max(source - frame, std::min(source, 0.0));
    }
    const double speed = std::abs(object.speed),
                 exact = FrameLength(frameRate) * static_cast<double>(FrameAt(source, frameRate));
    const auto onFrame = static_cast<double>(std::min(TimeOnFrame(source, frameRate), object.GetSourceDuration()));
    const bool isOnFrame = std::abs(onFrame - source) <= 2 * speed;
    rest = isOnFrame ? std::clamp(exact - onFrame, 0.0, 1.0) : rest * speed;
    return isOnFrame ? onFrame : source;
}

// The size of an image in the frame, before it is rotated.
LSize ShownSize(const MVMatrix& place, LSize size) {
    const auto toPixels = [](double length) { return static_cast<int>(std::ceil(std::min(length, 1e6) - 0.01)); };
    return {toPixels(size.width * std::hypot(place.a, place.b)), toPixels(size.height * std::hypot(place.c, place.d))};
}

// True if no pixel shows parts of two lines, however the text is turned.
bool AreLinesApart(const MVTextDrawing& text, double strokeWidth, const MVMatrix& toPixels) {
    const double height =
        std::abs(toPixels.determinant()) / std::hypot(toPixels.a, toPixels.b);  // of a unit, in pixels
    double bottom = -HUGE_VAL;
    for (const auto& [whole, shown, place] : text.lines) {
        if (shown->bounds.empty()) continue;
        if (!((shown->bounds.top + place.y - bottom - strokeWidth) * height >= std::numbers::sqrt2)) return false;
        bottom = shown->bounds.bottom + place.y;
    }
    return true;
}

}  // namespace

struct MVManagerRender::Outline {
    MVObjectLook& look;
    const platform::Path& path;
    MVMatrix place;  // maps it to pixels
};

struct MVManagerRender::Outlines {
    std::vector<Outline> parts;  // no pixel shows two of them
    double strokeWidth;
    LGuiColor strokeColor;
    std::vector<platform::TextPicture> pictures = {};  // of emoji
};

// `getFill` returns the fill for a part and an alpha, or null. With an opacity below 1 the fill doesn't show through
// the stroke.
template <class GetFill>
void MVManagerRender::DrawOutlines(MVDrawing& drawing, const MVObject& object, const Outlines& outlines,
                                   GetFill getFill, const View& view) {
    const MVMatrix& place = view.toPixels;
    const double scale =
        std::sqrt(std::max(place.a * place.a + place.b * place.b, place.c * place.c + place.d * place.d));
    if ((outlines.parts.empty() && outlines.pictures.empty()) || !(scale > 0)) return;
    const bool hasStroke = outlines.strokeWidth > 0;
    const bool isLayer =
        hasStroke && view.opacity < 1 && !outlines.parts.empty() && getFill(outlines.parts[0], uint8_t{255});
    const auto alpha = static_cast<uint8_t>(isLayer ? 255 : RoundToInteger(view.opacity * 255));
    const auto draw = [&](MVDrawing& to) {
        for (const Outline& part : outlines.parts) {
            const auto add = [&](MVDrawing::FillRef fill) {
                if (fill && fill->isLong) {
                    to.AddFill(part.place, *parts_.Get(fill->path, part.place), fill->brush, fill->winding);
                } else if (fill) {
                    to.AddFill(part.place, std::move(fill));
                }
            };
            add(getFill(part, alpha));
            if (hasStroke) {
                add(part.look.GetStroke(part.path, outlines.strokeWidth, scale, {outlines.strokeColor, alpha},
                                        view.shownBy));
            }
        }
        for (const auto& [image, area] : outlines.pictures) {
            const platform::Size size = image.size();
            MVMatrix where = MVMatrix{.a = area.w / size.w, .d = area.h / size.h, .tx = area.x, .ty = area.y} * place;
            const MVDrawing::Image seen = MVObjectLook::Of(object).GetPicture(image).GetFor(where, alpha / 255.0, true);
            to.AddImage(where, seen);
        }
    };
    if (!isLayer && object.erasedDiscs.empty()) {
        draw(drawing);
        return;
    }
    MVDrawing::Group group = {.content = std::make_unique<MVDrawing>(drawing.GetSize()),
                              .isLayer = isLayer,
                              .opacity = isLayer ? view.opacity : 1};
    draw(*group.content);
    if (!object.erasedDiscs.empty()) group.outside = MVObjectLook::Of(object).GetErased(object.erasedDiscs);
    drawing.AddGroup(place, std::move(group));
}

void MVManagerRender::DrawShapeObject(MVDrawing& drawing, const MVObjectShape& shape, double time, const View& view) {
    const bool isKnown = shape.fillKind == MVObjectShape::Solid || shape.fillKind == MVObjectShape::Gradient ||
                         shape.fillKind == MVObjectShape::None;
    if (!isKnown) return;  // a fill kind of a later version
    MVObjectLook& look = MVObjectLook::Of(shape);
    const platform::Path& path = look.GetOutline(shape, time).GetPath();
    if (path.empty()) return;
    DrawOutlines(
        drawing, shape,
        {.parts = {{look, path, view.toPixels}},
         .strokeWidth = shape.GetStrokeWidth().GetValueAtTime(time),
         .strokeColor = shape.GetStrokeColor().GetValueAtTime(time).ToGuiColor()},
        [&](const Outline&, uint8_t alpha) { return look.GetFill(shape, time, alpha); }, view);
}

void MVManagerRender::DrawTextObject(MVDrawing& drawing, const MVObjectText& text, double time, const View& view) {
    const MVTextDrawing& drawn = text.LayoutAtTime(time);
    const MVMatrix place = MVMatrix{.a = kTextUnit, .d = kTextUnit} * view.toPixels;
    Outlines outlines = {.parts = {},
                         .strokeWidth = text.GetStrokeWidth().GetValueAtTime(time),
                         .strokeColor = text.GetStrokeColor().GetValueAtTime(time).ToGuiColor(),
                         .pictures = drawn.GetPictures()};
    const auto add = [&](MVObjectLook& look, const platform::Path& path, const MVMatrix& where) {
        if (!path.empty()) outlines.parts.push_back({look, path, where});
    };
    if (AreLinesApart(drawn, outlines.strokeWidth, place)) {  // a letter that is typed then changes only its line
        for (const auto& [whole, shown, start] : drawn.lines) {
            add(MVObjectLook::Of(*shown), shown->outline, MVMatrix{.tx = start.x, .ty = start.y} * place);
        }
    } else {
        add(MVObjectLook::Of(text), drawn.GetOutline(), place);
    }
    const LGuiColor color = text.GetFillColor().GetValueAtTime(time).ToGuiColor();
    DrawOutlines(drawing, text, outlines,
                 [&](const Outline& part, uint8_t alpha) {
                     return part.look.GetFill(part.path, true, {color, alpha});
                 },
                 {place, view.opacity, view.shownBy});
}

void MVManagerRender::DrawImageObject(MVDrawing& drawing, const MVObject& object, double time, const View& view) {
    const auto& source = static_cast<const MVMediaSource&>(*object.GetSource());
    const MVMatrix toUnits = GetImageSourceMatrix(source.format.GetSize());
    const MVMatrix place = toUnits * view.toPixels;

    const LSize size = source.format.GetSize();
    const auto draw = [=, opacity = view.opacity, smooth = object.isSketch || smoothsImages_](
                          const MVMediaFile::Image& image, MVMatrix& where) -> MVDrawing::Image {
        if (!image.pixels) return {};
        // A file whose size has changed since it was added keeps its place.
        where = MVMatrix{.a = static_cast<double>(size.width) / image.pixels->GetSize().width,
                         .d = static_cast<double>(size.height) / image.pixels->GetSize().height} *
                place;
        return image.pixels->GetFor(where, opacity, smooth);
    };
    const bool isVideo = source.Type() == MVNodeType::VideoItem;
    MVFrameJob& job = *jobs_.back();
    if (job.isAhead_ && isVideo) return;
    const std::shared_ptr<MVMediaFile> file = cache_->GetFile(source.path, isVideo);
    const std::shared_ptr<MVMediaFile::Image> image = file->Ask(
        isVideo ? VideoTime(object, time, view.speed, job.rest_) : 0, ShownSize(place, size), cache_->GetFrame());
    if (job.isAhead_ && !image->isRead) {
        if (job.photosAhead_.size() < kMostAhead) job.photosAhead_.emplace_back(file, image);
        return;
    }
    job.files_.insert(file);
    MVDrawing::Group group = {.content = std::make_unique<MVDrawing>(drawing.GetSize())};
    if (image->isRead) {
        MVMatrix where;
        const MVDrawing::Image seen = draw(*image, where);
        group.content->AddImage(where, seen);
    } else {
        group.content->AddLater(TouchedPixels(place, {0, 0, 1.0 * size.width, 1.0 * size.height}),
                                {[=](LTaskContext&, MVMatrix& where, MVDrawing::Image& seen) {
                                    file->Read(*image);
                                    seen = draw(*image, where);
                                    return true;
                                }});
    }
    if (!object.erasedDiscs.empty()) {
        std::vector<MVObject::ErasedDisc> discs = object.erasedDiscs;
        for (MVObject::ErasedDisc& disc : discs) {
            disc = {toUnits.inverse().map(disc.centre), disc.radius * kErasedPixels};
        }
        group.outside = MVObjectLook::Of(object).GetErased(std::move(discs));
    }
    drawing.AddGroup(place, std::move(group));
}

void MVManagerRender::DrawNestedComposition(MVDrawing& drawing, const MVObject& object, double time, const View& view) {
    const auto* const composition = static_cast<const MVObjectComposition&>(object).GetSource();
    if (!composition || ++jobs_.back()->nested_ > kMostNested) return;
    const double aspect = composition->GetAspect(), scale = aspect > 1 ? 1 / aspect : 1;
    const MVMatrix place = MVMatrix{.a = scale, .d = scale} * view.toPixels;
    MVDrawing::Group group = {.content = std::make_unique<MVDrawing>(drawing.GetSize()),
                              .inside = {-aspect / 2, -0.5, aspect, 1},
                              .isLayer = view.opacity < 1,  // else one would see through the objects in front
                              .opacity = view.opacity};
    const uint64_t shownBy = view.shownBy * 0x9E3779B97F4A7C15 + static_cast<uint64_t>(object.Serial());
    MVFrameJob& job = *jobs_.back();
    const double passing = job.length_ * view.speed, rest = job.rest_;
    time = TimeBeforeEnd(object, time, TimeError(object, view.speed));
    const double source = CompositionTime(object, time, composition->format.frameRate, passing, job.rest_);
    DrawObjects(*group.content, *composition, source, {place, 1, shownBy, view.speed * std::abs(object.speed)});
    job.rest_ = rest;
    drawing.AddGroup(place, std::move(group));
}
