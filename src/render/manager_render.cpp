#include "render/manager_render.h"

#include <algorithm>
#include <cmath>

#include "corelib/os/memory.h"
#include "corelib/settings/settings.h"
#include "corelib/threads/parallel.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "model/values/gradient_brush.h"
#include "paint/image_painter.h"

namespace {

constexpr uint64_t kShinesThrough = 1;  // tells the objects behind from the same ones in front
constexpr double kNowOpacity = 0.8;
constexpr int64_t kPauseAhead = 250;  // in milliseconds, between two times that are read ahead
constexpr size_t kFirstBatch = 16;    // objects drawn before the first check whether they hide the others
constexpr size_t kMore = 16;          // growth of the batches, since threads wait for each other after each one

size_t LimitInSettings(std::string_view key) {
    return static_cast<size_t>(std::max(0, ReadSettingInt("Settings", key, 1000))) << 20;
}

// Returns what the time of a frame lacks, since it is cut to whole milliseconds. Without that, videos would show some
// pictures twice and leave others out while their pictures and the frames slowly pass each other.
double GetRest(int64_t time, double frameRate) {
    if (IsNearZero(frameRate)) return 0;
    const auto whole = static_cast<double>(time);
    const double rest = static_cast<double>(FrameAt(whole, frameRate)) * 1000 / frameRate - whole;
    return rest > 0 && rest < 1 ? rest : 0;
}

// Returns the whole millisecond at which objects are there. The speed of a nested composition multiplies what the time
// lacks, so that an object that has just ended could still be seen.
int64_t GetMoment(double time, double rest, int64_t duration) {
    constexpr double kRounding = 0.01;
    const int64_t moment = LimitTime(RoundToInteger(std::floor(time + rest + kRounding)));
    const bool isWithin = time >= 0 && time <= static_cast<double>(duration);
    return isWithin ? std::clamp<int64_t>(moment, 0, duration) : moment;
}

// Clips of odd lengths or speeds end within a frame, but the next ones begin with a frame, and so does what follows the
// composition. What such a cut leaves empty shows what was there when its frame began.
int64_t GetMomentBeforeCut(const MVSourceComposition& composition, int64_t moment) {
    const double frameRate = composition.format.frameRate;
    const int64_t frame = FrameSeenAt(moment, frameRate);
    const int64_t start = TimeOfFrame(frame, frameRate), next = TimeOfFrame(frame + 1, frameRate);
    bool hasEnd = false, hasStart = moment < composition.duration && composition.duration <= next;
    for (const MVObject& object : composition.Objects()) {
        hasEnd |= start < object.GetEnd() && object.GetEnd() <= moment;
        hasStart |= moment < object.GetStart() && object.GetStart() <= next;
    }
    return hasEnd && hasStart ? start : moment;
}

// Plain shapes need only their own data, so all cores can draw them at once.
bool IsPlainShape(const MVObject& object) {
    return object.Type() == MVNodeType::ShapeObject && !MVObjectEffects::AreOn(object);
}

// For films and nested compositions. Clips may end a millisecond before the frame on which the next one begins. At
// another rate, a frame of the film may begin just there.
void LeaveCut(const MVSourceComposition& composition, int64_t& moment, double& time) {
    const int64_t near = OnNearFrame(moment, composition.format.frameRate),
                  frame = near < composition.duration ? near : moment;
    if (frame > moment) time = std::max(time, static_cast<double>(frame));  // nothing from before a cut is seen
    moment = GetMomentBeforeCut(composition, frame);
    if (moment < frame) time = static_cast<double>(moment);  // later, nested compositions would be empty
}

using DrawOne = std::function<void(MVDrawing& to, const MVObject& object)>;

// Draws the objects on a layer of their own, so that blend modes don't affect what is below the composition.
void DrawBlended(MVDrawing& drawing, std::span<MVObject* const> objects, const DrawOne& draw) {
    MVDrawing::Group layer = {.content = std::make_unique<MVDrawing>(drawing.GetSize()), .isLayer = true};
    for (const MVObject* object : objects) {
        MVDrawing::Group group = {.content = std::make_unique<MVDrawing>(drawing.GetSize()),
                                  .isLayer = object->blendMode != 0,
                                  .mode = static_cast<LBlendMode>(object->blendMode)};
        draw(*group.content, *object);
        layer.content->AddGroup({}, std::move(group));
    }
    drawing.AddGroup({}, std::move(layer));
}

// Draws from front to back, in growing batches, and stops when everything behind is hidden.
void DrawFromFront(MVDrawing& drawing, std::span<MVObject* const> objects, const DrawOne& draw) {
    std::vector<MVDrawing> parts;
    parts.reserve(objects.size());
    for (size_t i = 0; i < objects.size(); ++i) parts.emplace_back(drawing.GetSize());
    std::vector<uint8_t> isDrawn(objects.size());
    bool isHidden = false;
    size_t lowest = objects.size();
    for (size_t batch = kFirstBatch; lowest > 0 && !isHidden; batch *= kMore) {
        const size_t end = std::exchange(lowest, lowest - std::min(lowest, batch));
        ParallelRows(static_cast<int>(end - lowest), [&](int first, int last) {
            size_t part = lowest + static_cast<size_t>(first);  // of all shapes up to the next other object
            for (size_t i = part; i < lowest + static_cast<size_t>(last); ++i) {
                isDrawn[i] = IsPlainShape(*objects[i]);
                if (isDrawn[i]) {
                    draw(parts[part], *objects[i]);
                } else {
                    part = i + 1;
                }
            }
        });
        for (size_t i = end; i-- > lowest && !isHidden;) {
            if (!isDrawn[i]) draw(parts[i], *objects[i]);
            isHidden = parts[i].Hides(drawing.GetArea());
            if (isHidden) lowest = i;
        }
    }
    drawing.Append(std::span(parts).subspan(lowest));
}

void FillAll(MVDrawing& drawing, const LGuiBrush& brush) {
    platform::Path path;
    path.addRect({0, 0, 1.0 * drawing.GetSize().width, 1.0 * drawing.GetSize().height});
    drawing.AddFill({}, path, brush, true);
}

// Repeats the outermost pixels once.
platform::Image WithEdges(const platform::Image& image) {
    if (!image) return {};
    const platform::PixelView inner = image.pixels();
    const int width = inner.width + 2, height = inner.height + 2;
    std::vector<uint32_t> pixels;
    pixels.reserve(static_cast<size_t>(width) * static_cast<size_t>(height));
    for (int y = 0; y < height; ++y) {
        const auto* const row =
            reinterpret_cast<const uint32_t*>(inner.data + std::clamp(y - 1, 0, inner.height - 1) * inner.stride);
        pixels.push_back(row[0]);
        pixels.insert(pixels.end(), row, row + inner.width);
        pixels.push_back(row[inner.width - 1]);
    }
    return platform::Image({reinterpret_cast<uint8_t*>(pixels.data()), width, height, width * 4, inner.layout});
}

}  // namespace

LGuiBrush TransparencyGrid(LSize size) {
    return CheckerboardBrush(std::max({2, size.width / 50, size.height / 50}), {220, 220, 220}, {175, 175, 175});
}

MVRenderLimits MVRenderLimits::ForMemory(size_t frames, size_t others, uint64_t physical) {
    if (physical == 0) return {frames, others};  // not known
    frames = std::min<size_t>(frames, physical / 4);
    return {frames, std::min<size_t>(others, physical / 2 - frames)};
}

MVRenderLimits MVRenderLimits::FromSettings() {
    return ForMemory(LimitInSettings("PreviewRAMLimit"), LimitInSettings("CacheRAMLimit"), GetPhysicalMemory());
}

MVManagerRender::MVManagerRender(std::unique_ptr<MVPainter> painter, MVRenderLimits limits,
                                 std::shared_ptr<MVManagerRenderCache> cache)
    : painter_(std::move(painter)),
      cache_(cache ? std::move(cache) : std::make_shared<MVManagerRenderCache>(limits.others)),
      frames_(limits.frames),
      threads_([this](const MVObjectPlace& place, MVObjectRender render) {
          cache_->StoreEffectRender(place, std::move(render));
          if (threads_.IsIdle() && onRendersArrived) onRendersArrived();
      }),
      smoothsImages_(ReadSettingInt("Settings", "InterpolationModePreview", 0) != 0) {}

bool MVManagerRender::RenderFrame(LTaskContext& task, const MVSourceComposition& composition, int64_t time,
                                  const MVMatrix& view, LSize size, LImageBuffer& frame) {
    const std::shared_ptr<LImageBuffer> target(std::shared_ptr<void>(), &frame);
    const auto job = BeginFrame(composition, time, view, size, target);
    job->Run(task);
    return EndFrame(*job);
}

std::shared_ptr<MVFrameJob> MVManagerRender::BeginFrame(const MVSourceComposition& composition, int64_t time,
                                                        const MVMatrix& view, LSize size,
                                                        std::shared_ptr<LImageBuffer> frame) {
    const auto job = Begin(size, std::move(frame));
    DrawComposition(job->drawing_, composition, time, {view}, std::nullopt);
    return job;
}

std::shared_ptr<const LImageBuffer> MVManagerRender::RenderPreview(LTaskContext& task,
                                                                   const MVSourceComposition& composition, int64_t time,
                                                                   const MVMatrix& view, LSize size) {
    if (auto frame = FindPreview(composition, time, view, size)) return frame;
    const auto job = BeginPreview(composition, time, view, size);
    job->Run(task);
    return EndPreview(*job);
}

std::shared_ptr<const LImageBuffer> MVManagerRender::FindPreview(const MVSourceComposition& composition, int64_t time,
                                                                 const MVMatrix& view, LSize size) {
    frames_.SetView(size, view);
    return frames_.Find(composition.Serial(), time);
}

std::shared_ptr<MVFrameJob> MVManagerRender::BeginPreview(const MVSourceComposition& composition, int64_t time,
                                                          const MVMatrix& view, LSize size,
                                                          std::optional<int64_t> through) {
    std::swap(previews_[0], previews_[1]);  // the latest one is still being shown
    auto& preview = previews_[0];
    if (!preview || preview.use_count() > 1) preview = std::make_shared<LImageBuffer>();
    const bool isTransparent = composition.background == MVSourceComposition::None;
    const auto grid = isTransparent ? std::optional(TransparencyGrid(size)) : std::nullopt;
    const auto job = Begin(size, preview);
    if (through) {
        DrawComposition(job->drawing_, composition, *through, {view, 1, kShinesThrough}, grid);
        MVDrawing::Group now = {.content = std::make_unique<MVDrawing>(size), .isLayer = true, .opacity = kNowOpacity};
        DrawComposition(*now.content, composition, time, {view}, grid);
        job->drawing_.AddGroup({}, std::move(now));
    } else {
        DrawComposition(job->drawing_, composition, time, {view}, grid);
    }
    if (!usesThreads_) job->final_ = {composition.Serial(), time, view};
    return job;
}

std::shared_ptr<const LImageBuffer> MVManagerRender::EndPreview(MVFrameJob& job) {
    if (!EndFrame(job)) return nullptr;
    const auto& kept = job.final_;
    auto frame = std::move(job.frame_);  // its memory is reused, even if the job lives longer
    if (kept && job.changed_.empty() && frames_.IsView(frame->GetSize(), kept->view)) {
        frames_.Store(kept->composition, kept->time, frame);
    }
    return frame;
}

void MVManagerRender::ReadAhead(const MVSourceComposition& composition, int64_t time, const MVMatrix& view,
                                LSize size) {
    if (std::abs(time - timeAhead_) < kPauseAhead || ahead_.IsRunning()) return;
    timeAhead_ = time;
    for (const auto& file : std::exchange(filesAhead_, {})) cache_->StoreFile(file);  // their sizes are known now
    const std::shared_ptr<MVFrameJob> job(new MVFrameJob(*painter_, size, nullptr));
    job->isAhead_ = true;
    jobs_.push_back(job);
    DrawObjects(job->drawing_, composition, static_cast<double>(time), {view});
    std::erase(jobs_, job);
    if (job->photosAhead_.empty()) return;
    for (const auto& [file, photo] : job->photosAhead_) filesAhead_.push_back(file);
    ahead_.StartThread([photos = std::move(job->photosAhead_)](LTaskContext& task) {
        for (const auto& [file, photo] : photos) {
            if (!task.ShouldStop()) file->Read(*photo);
        }
    });
}

std::shared_ptr<MVFrameJob> MVManagerRender::Begin(LSize size, std::shared_ptr<LImageBuffer> frame) {
    cache_->BeginFrame();
    parts_.BeginFrame();
    return jobs_.emplace_back(new MVFrameJob(*painter_, size, std::move(frame)));
}

bool MVManagerRender::EndFrame(MVFrameJob& job) {
    // If the caches were cleared in the meantime, the results are dropped.
    if (!std::erase_if(jobs_, [&](const auto& open) { return open.get() == &job; })) return job.isDone_;
    for (const auto& file : job.files_) cache_->StoreFile(file);
    for (MVFrameJob::ObjectWithEffects& made : job.objects_) {
        if (!made.render.image || !made.isFinal) continue;
        made.render.isValid = std::ranges::none_of(job.changed_, [&](MVSerial object) {
            return object == 0 || object == made.place.object || made.render.isComposition;
        });
        if (!made.showsOlder) {
            cache_->StoreEffectRender(made.place, std::move(made.render));
        } else if (made.render.isValid) {
            threads_.Start(made.place, std::move(made.effects), std::move(made.render));
        }
    }
    return job.isDone_;
}

void MVManagerRender::SetEffectThreads(bool on) {
    usesThreads_ = on;
    if (!on) threads_.Stop();
}

void MVManagerRender::MarkObjectChanged(MVSerial object) {
    cache_->InvalidateEffectRenders(object);
    threads_.MarkChanged(object);
    frames_.Clear();
    for (const auto& job : jobs_) job->changed_.push_back(object);
}

void MVManagerRender::Clear() {
    threads_.Stop();
    cache_->Clear();
    filesAhead_.clear();
    frames_.Clear();
    previews_ = {};
    jobs_.clear();
}

void MVManagerRender::DrawComposition(MVDrawing& drawing, const MVSourceComposition& composition, int64_t time,
                                      const View& view, const std::optional<LGuiBrush>& behind) {
    const double frameRate = frameRate_ > 0 ? frameRate_ : composition.format.frameRate;
    jobs_.back()->rest_ = GetRest(time, frameRate);
    jobs_.back()->length_ = FrameLength(frameRate);
    MVDrawing objects(drawing.GetSize());
    DrawObjects(objects, composition, static_cast<double>(time), view);
    if (!objects.Hides(drawing.GetArea())) {
        if (behind) FillAll(drawing, *behind);
        DrawBackground(drawing, composition, view.toPixels);
    }
    drawing.Append(std::move(objects));
}

void MVManagerRender::DrawBackground(MVDrawing& drawing, const MVSourceComposition& composition, const MVMatrix& view) {
    const auto fill = [&](const LGuiBrush& brush) { FillAll(drawing, brush); };
    const double aspect = composition.GetAspect();
    const MVRectangle area = TransformLine(view, {-aspect / 2, -0.5, aspect / 2, 0.5});
    switch (composition.background) {
        case MVSourceComposition::None: break;
        case MVSourceComposition::Solid: fill(SolidBrush(composition.backgroundColor.ToGuiColor())); break;
        case MVSourceComposition::Image: DrawBackgroundImage(drawing, composition.backgroundImage, area); break;
        default: fill(CreateGradientBrush(composition.backgroundGradient, area, 255).value_or(SolidBrush(LGuiColor())));
    }
}

// Tiles the image. It has its own size in Full HD, and grows and shrinks with the composition. One that nearly fills it
// grows until it does, since its edges would show; so does a large one in banners of any shape.
void MVManagerRender::DrawBackgroundImage(MVDrawing& drawing, const std::shared_ptr<const MVEmbeddedImage>& image,
                                          const MVRectangle& area) {
    constexpr double kFullHDHeight = 1080;
    if (!image || area.empty() || !image->GetPixels().HasPixels()) return;
    const LSize size = image->GetPixels().GetSize();
    double scale = std::min(area.width(), area.height()) / kFullHDHeight;
    const double filling = std::max(area.width() / size.width, area.height() / size.height);
    const bool fills = filling < 2 * scale || std::min(size.width, size.height) >= kFullHDHeight;
    if (fills) scale = std::max(scale, filling);

    const double shrunk = std::min(scale, 1.0);
    // The painter mixes the edges of enlarged tiles with the next ones, which would show as a line around the frame.
    const int edge = fills && scale > 1 ? 1 : 0;
    const auto toPixels = [&](int length) { return std::max(1, static_cast<int>(std::round(length * shrunk))); };
    if (backgroundImage_ != image || backgroundScale_ != shrunk ||
        backgroundTile_.size().w != toPixels(size.width) + 2 * edge) {
        backgroundImage_ = image;
        backgroundScale_ = shrunk;
        backgroundTile_ = MakeImage(image->GetPixels());
        if (shrunk < 1) backgroundTile_ = backgroundTile_.scaledTo(toPixels(size.width), toPixels(size.height));
        if (edge) backgroundTile_ = WithEdges(backgroundTile_);
    }
    LGuiBrush tiles = PatternBrush(backgroundTile_);
    const double grown = scale / shrunk;
    tiles.place = {
        .a = grown, .d = grown, .tx = std::round(area.left) - edge * grown, .ty = std::round(area.top) - edge * grown};
    FillAll(drawing, tiles);
}

void MVManagerRender::DrawObjects(MVDrawing& drawing, const MVSourceComposition& composition, double time,
                                  const View& view) {
    int64_t moment = GetMoment(time, jobs_.back()->rest_, composition.duration);
    const bool isOnCanvas = view.shownBy == 0 && frameRate_ == 0;
    if (!isOnCanvas) {
        LeaveCut(composition, moment, time);
        // Only the composition on the canvas still shows its last objects at their end.
        if (moment == GetLastEnd(composition) && moment < composition.duration) return;
    }
    const std::vector<MVObject*> objects = composition.GetVisibleObjectsAt(moment);
    const bool isBlended = std::ranges::any_of(objects, [](const MVObject* object) { return object->blendMode != 0; });
    View seen = view;
    if (isBlended) seen.opacity = 1;
    const auto draw = [&](MVDrawing& to, const MVObject& object) {
        DrawObject(to, object, time - static_cast<double>(object.origin), seen);
    };
    isBlended ? DrawBlended(drawing, objects, draw) : DrawFromFront(drawing, objects, draw);
}

void MVManagerRender::DrawObject(MVDrawing& drawing, const MVObject& object, double time, const View& view) {
    if (object.Type() == MVNodeType::NullObject || object.Type() == MVNodeType::SoundObject) return;
    View seen = view;
    seen.opacity *= std::clamp(object.GetTransform().GetOpacity().GetValueAtTime(time), 0.0, 1.0);
    if (!(seen.opacity > 0)) return;
    if (MVObjectEffects::AreOn(object) && !jobs_.back()->isAhead_) {
        DrawObjectWithEffects(drawing, object, time, seen);
    } else {
        DrawPlainObject(drawing, object, time, seen);
    }
}

void MVManagerRender::DrawPlainObject(MVDrawing& drawing, const MVObject& object, double time, const View& view) {
    if (jobs_.back()->isAhead_ && !object.GetSource()) return;
    View seen = view;
    seen.toPixels = object.GetTransform().GetWorldMatrix(time) * view.toPixels;
    switch (object.Type()) {
        case MVNodeType::CompositionObject: DrawNestedComposition(drawing, object, time, seen); break;
        case MVNodeType::ImageObject:
        case MVNodeType::VideoObject: DrawImageObject(drawing, object, time, seen); break;
        case MVNodeType::ShapeObject:
            DrawShapeObject(drawing, static_cast<const MVObjectShape&>(object), time, seen);
            break;
        case MVNodeType::TextObject:
            DrawTextObject(drawing, static_cast<const MVObjectText&>(object), time, seen);
            break;
        default: break;
    }
}
