/*
 * Renders the pictures, videos and sounds of a converted scene into files, and records in the
 * scene how to show them. MakeHtml5Media hands the objects that need a file to one MediaMaker,
 * which chooses size and pixel grid, renders, encodes, and stores the file name in the object. The
 * encoder pulls videos from an MVHtml5ExportSource, which renders one frame per read. The file
 * name also signals success: an object that needs a file but has no name afterwards is removed.
 * One renderer serves all objects, so they are processed one after another.
 */
#include "export/html5/media.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "audio/core/copy.h"
#include "audio/files/wave.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/threads/parallel.h"
#include "effects/records/effect_types.h"
#include "export/html5/convert.h"
#include "imaging/ops/premultiplied.h"
#include "media/export.h"
#include "model/source_object.h"
#include "model/time_math.h"
#include "render/manager_render.h"
#include "render/object_effects.h"
#include "render/sound_mix.h"

namespace {

constexpr LSize kLargestVideo = {1276, 716};  // also for videos with the alpha in their lower half
constexpr LSize kLargestPicture = {4096, 4096};
constexpr double kPulse = 1.3;  // what never gets larger than this is saved for its size at rest, and is sharp there

// The place of an object in the pixels of its file.
struct Place {
    LSize size;
    MVMatrix matrix;  // converts units of the object to pixels
};

MVRectangle GetBox(const MVQuad& quad) {
    MVRectangle box = {quad.corners[0].x, quad.corners[0].y, quad.corners[0].x, quad.corners[0].y};
    for (const MVPoint p : quad.corners) {
        box = {std::min(box.left, p.x), std::min(box.top, p.y), std::max(box.right, p.x), std::max(box.bottom, p.y)};
    }
    return box;
}

// Computes the size of an object's file, and its place there. Width and height become multiples of `step`. `toPage`
// says where the object rests on the page: its pixels there are those of the file, so that small letters stay sharp.
std::optional<Place> ComputeRasterBounds(const MVObject& object, double time, double pixelsPerUnit,
                                         const MVMatrix& toPage, LSize most, int step) {
    const MVRectangle extent = object.GetExtent();
    const MVMatrix toUnits = object.GetTransform().GetWorldMatrix(0);
    const MVRectangle bounds = GetBox(TransformQuad(toUnits, MVQuad(extent)));
    const MVEffectView view = GetEffectView(extent, toUnits * MVMatrix{.a = pixelsPerUnit, .d = pixelsPerUnit});
    // The soft edges of letters and shapes reach beyond these.
    const int edge = object.GetSourceFormat().GetWidth() > 0 ? 0 : 1;
    const int margin =
        std::max(GetEffectMargin(object, time, view.pixelScale, std::max(most.width, most.height)), edge);
    const int room = margin > 0 ? 1 : 0;  // to meet the page's pixels
    const double width = bounds.width() * pixelsPerUnit + 2 * margin + room;
    const double height = bounds.height() * pixelsPerUnit + 2 * margin + room;
    // Written with negations so that NaN is refused as well as zero. The callers then make no
    // file, and the object leaves the scene.
    if (!(width > 0) || !(height > 0) || !std::isfinite(width * height)) return std::nullopt;
    // One factor for both directions keeps the proportions. A stacked video of 1000 x 500 pixels
    // may have 1276 x 358, so the factor is 358 / 500 = 0.716 and the size 716 x 358.
    const double shrink = std::min({1.0, most.width / width, most.height / height});
    // Rounds up to whole steps: with step 2, 99.3 pixels become 100. The 1e-6 keeps a rounding
    // error from adding a step, so 100.0000001 stays 100. The limits must be multiples of the
    // step, as 1276, 358 and 4096 are, or the result could exceed them.
    const auto toPixels = [&](double length) {
        return std::max(static_cast<int>(std::ceil(length * shrink / step - 1e-6)), 1) * step;
    };
    Place place;
    place.size = {toPixels(width), toPixels(height)};
    if (margin > 0) {
        const double scale = pixelsPerUnit * shrink;
        // margin * shrink - start * scale would put the object's edge exactly behind the margin.
        // The result is up to a pixel more, with the same fraction as `rest`: for 12.2 and a rest
        // of 640.5 it is 640.5 - floor(628.3) = 12.5. `room` makes space for this shift.
        const auto align = [&](double start, double rest) {
            return rest - std::floor(rest - (margin * shrink - start * scale));
        };
        place.matrix = {
            .a = scale, .d = scale, .tx = align(bounds.left, toPage.tx), .ty = align(bounds.top, toPage.ty)};
    } else {  // photos fill the file, so that they get no transparent edges
        // The scale follows from the rounded size, separately for each direction. A width of 100.4
        // pixels that became 102 is stretched by 1.6%, instead of leaving a partly covered column
        // at the edge.
        place.matrix.a = pixelsPerUnit * place.size.width / width;
        place.matrix.d = pixelsPerUnit * place.size.height / height;
        place.matrix.tx = -bounds.left * place.matrix.a;
        place.matrix.ty = -bounds.top * place.matrix.d;
    }
    return place;
}

// Fits the composition into the canvas, and centres it.
Place PlaceOnCanvas(const MVSourceComposition& composition, LSize canvas) {
    // With an aspect of 2 on a canvas of 1000 x 800, the width allows 500 pixels per unit and the
    // height 800, so 500 is taken. The origin of the composition lands in the middle of the
    // canvas.
    const double pixels = std::min(canvas.width / composition.GetAspect(), 1.0 * canvas.height);
    return {canvas, {.a = pixels, .d = pixels, .tx = canvas.width / 2.0, .ty = canvas.height / 2.0}};
}

// Videos have fewer pixels for colours than for light. So what is transparent gets the colours beside it, or these
// would be mixed with black. In `frame`, empty pixels are 0.
void SpreadColors(LImageBuffer& frame, int height) {
    constexpr int kReach = 8;
    const int width = frame.GetWidth();
    std::vector<uint32_t> last(static_cast<size_t>(width));
    // Starting at kReach means that no colour has been met yet, so empty pixels before the first
    // coloured one stay empty.
    std::vector<int> distance(last.size(), kReach);
    // Copies the last colour of a lane into up to kReach empty pixels behind it: the distance is
    // compared before it grows, so 0 to 7 copy. Rows use lane 0, columns have a lane each.
    const auto spread = [&](uint32_t& pixel, size_t lane) {
        if (pixel) {
            last[lane] = pixel;
            distance[lane] = 0;
        } else if (distance[lane]++ < kReach) {
            pixel = last[lane];
        }
    };
    // Rows are filled in both directions, then columns. What one pass fills is a source for the
    // next: a gap of 10 pixels in a row gets 8 from the left and 2 from the right, and the columns
    // carry colours on to diagonal neighbours. As state passes from row to row, this can't be
    // split among threads as it stands.
    for (int y = 0; y < height; ++y) {
        auto* const row = frame.Row<uint32_t>(y);
        for (int x = 0; x < width; ++x) spread(row[x], 0);
        distance[0] = kReach;
        for (int x = width; x-- > 0;) spread(row[x], 0);
        // Otherwise the colour at the start of this row would run into the start of the next one,
        // and after the last row into the top of the first column, which also uses lane 0.
        distance[0] = kReach;
    }
    const auto spreadRow = [&](int y) {
        for (int x = 0; x < width; ++x) spread(frame.Row<uint32_t>(y)[x], static_cast<size_t>(x));
    };
    for (int y = 0; y < height; ++y) spreadRow(y);
    std::ranges::fill(distance, kReach);
    for (int y = height; y-- > 0;) spreadRow(y);
}

// Writes the straight colours into the upper half of `frame`, and their alpha as grey into the lower half.
void StackAlphaBelowColor(const LImageBuffer& picture, LImageBuffer& frame) {
    constexpr uint32_t kLeastAlpha = 16;  // what is fainter has few levels for colours, and takes those beside it
    // Rows can be done in parallel, since each writes only its own two rows of `frame`, which must
    // be twice as high as `picture`. SpreadColors has to wait until all are written.
    ParallelRows(picture.GetHeight(), [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            const auto* const from = picture.Row<uint32_t>(y);
            auto *const color = frame.Row<uint32_t>(y), *const alpha = frame.Row<uint32_t>(y + picture.GetHeight());
            for (int x = 0; x < picture.GetWidth(); ++x) {
                const uint32_t a = from[x] >> 24;
                // The forced alpha distinguishes real black, 0xFF000000, from an empty pixel,
                // which is 0 for SpreadColors.
                color[x] = a >= kLeastAlpha ? from[x] | 0xFF000000 : 0;
                alpha[x] = 0xFF000000 | a * 0x010101;
            }
        }
    });
    SpreadColors(frame, picture.GetHeight());
    ParallelRows(picture.GetHeight(), [&](int first, int last) {  // far from these, as in a wide glow, it has its own
        for (int y = first; y < last; ++y) {
            const auto* const from = picture.Row<uint32_t>(y);
            auto* const color = frame.Row<uint32_t>(y);
            for (int x = 0; x < picture.GetWidth(); ++x) {
                // Pixels with an alpha of 1 to 15 get their own colour back if no neighbour
                // reached them; wholly transparent ones stay 0.
                if (color[x] == 0 && from[x] >> 24) color[x] = from[x] | 0xFF000000;
            }
        }
    });
}

// Renders what a video on the page shows, at the times at which the exported composition has its frames. So both change
// with the same frame.
class MVHtml5ExportSource : public LMediaSource {
public:
    // `object`: the one that shows the video. `shown`: the times at which `composition` isn't empty.
    MVHtml5ExportSource(MVManagerRender& render, const MVSourceComposition& composition, const MVHtml5Interval& shown,
                        const Place& place, const MVHtml5Object& object, double frameRate)
        : render_(render),
          composition_(composition),
          shown_(shown),
          place_(place),
          isStacked_(object.isAlphaStacked),
          offset_(object.offset),
          first_(FrameSeenAt(object.start + object.offset, frameRate)) {
        const LSize size = place.size;
        format_ =
            LMediaVideoFormat(LImageFormat(PixelBGRA32, size.width, size.height * (isStacked_ ? 2 : 1)), frameRate);
        duration_ = object.inPoint + object.duration;
    }

    bool ReadFrame(LTaskContext& task, LVideoFrame& frame, uint32_t) override {
        if (IsFailed() || IsAtEnd()) return false;
        frame.time = TimeOf(next_);
        // A difference of two times rather than a fixed length: at 30 frames per second, a frame
        // isn't a whole number of milliseconds. This way each frame ends where the next one
        // begins.
        frame.duration = TimeOf(next_ + 1) - frame.time;
        if (!Render(task, frame)) {
            if (!task.ShouldStop()) Fail(LMediaStatus::Failed);
            return false;
        }
        ++next_;
        return true;
    }
    bool Seek(int64_t milliseconds) override {
        // Uses the frame grid of the exported composition, as TimeOf does, so a frame has the same
        // time whether it is reached by reading or by seeking.
        next_ = FrameSeenAt(TimeOfFrame(first_, format_.frameRate) + milliseconds, format_.frameRate) - first_;
        return true;
    }
    bool IsAtEnd() const override { return TimeOf(next_) >= duration_; }

private:
    int64_t TimeOf(int64_t frame) const {
        return TimeOfFrame(first_ + frame, format_.frameRate) - TimeOfFrame(first_, format_.frameRate);
    }

    bool Render(LTaskContext& task, LVideoFrame& frame) {
        const int64_t time = TimeOfFrame(first_ + next_, format_.frameRate) - offset_;
        // The frame seen at the object's start may have begun before it. Clamping renders the
        // nearest moment at which the composition has content, instead of an empty picture. The
        // end itself no longer belongs to the interval, hence end - 1.
        if (!render_.RenderFrame(task, composition_, std::clamp(time, shown_.start, shown_.end - 1), place_.matrix,
                                 place_.size, picture_)) {
            return false;
        }
        picture_.Unpremultiply();
        if (!frame.image.Create(format_)) return false;
        if (!isStacked_) return frame.image.CopyPixels(picture_);
        StackAlphaBelowColor(picture_, frame.image);
        return true;
    }

    MVManagerRender& render_;
    const MVSourceComposition& composition_;
    const MVHtml5Interval shown_;
    const Place place_;
    const bool isStacked_;
    // `offset_` leads from the time of `composition_` to that of the exported one. With an offset
    // of 2000 ms, an object that starts at 400 ms begins at 2400 ms there, which is frame 60 at 25
    // frames per second; it is rendered at 2400 - 2000 = 400 ms.
    const int64_t offset_, first_;  // `first_`: the number of the first frame in the exported composition
    int64_t next_ = 0;              // the frame that is read next, counted from the first one
    LImageBuffer picture_;
};

// True for photos and videos that cover their whole rectangle at any time.
bool IsAlwaysOpaque(const MVObject& object) {
    // Errs towards false: an enabled mask counts even if it hides nothing. A needless false costs
    // half of the video's height, while a wrong true would lose the alpha.
    const bool isPicture = object.Type() == MVNodeType::ImageObject || object.Type() == MVNodeType::VideoObject;
    const auto isOn = [](const auto& node) { return node.enabled; };
    const auto addsTransparency = [](const MVEffect& effect) {
        return effect.enabled && HasEffectTrait(effect.effectId, MVEffectType::AddsTransparency);
    };
    // If its place counts, the object is saved as it lies on the canvas, with nothing beside it.
    const bool isPlaced = object.GetTransform().GetWorldMatrix(0) != MVMatrix();
    return isPicture && !isPlaced && !HasAlpha(object.GetSourceFormat().GetType()) && object.erasedDiscs.empty() &&
           std::ranges::none_of(object.GetMasks().Masks(), isOn) &&
           std::ranges::none_of(object.GetEffects().Effects(), addsTransparency);
}

class MediaMaker {
public:
    MediaMaker(MVHtml5Scene& scene, const MVHtml5ExportSettings& settings, MVManagerFileCache& cache,
               const std::string& folder)
        : scene_(scene), settings_(settings), cache_(cache), folder_(folder) {
        render_.SetEffectThreads(false);
        render_.SetSmoothImages(ReadSettingInt("Settings", "InterpolationModeExport", 1) != 0);
    }

    LResult MakeBackground(LTaskContext& task);
    LResult RenderObjectMedia(LTaskContext& task, const MVHtml5Composition& composition, MVHtml5Object& object);

private:
    bool HasSource(const MVHtml5Object& object);
    LResult RenderPicture(LTaskContext& task, MVHtml5Object& object);
    LResult RenderVideo(LTaskContext& task, MVHtml5Object& object);
    LResult RenderFullScreenVideo(LTaskContext& task, MVHtml5Object& object);
    LResult ExportObjectSound(LTaskContext& task, const MVHtml5Composition& composition, MVHtml5Object& object);
    LResult SavePicture(LTaskContext& task, const MVSourceComposition& composition, const Place& place,
                        const std::function<std::string(const LImageBuffer& picture)>& chooseFile);
    LResult Encode(LTaskContext& task, const LMediaSourceRef& video, MVHtml5Object& object, const std::string& text);

    double GetFrameRate() const {
        constexpr double kUsualRate = 30;
        const double frameRate = scene_.compositions[0].source->format.frameRate;
        return frameRate > 0 ? frameRate : kUsualRate;
    }
    // Also marks the object as having a file, so call it only when one is about to be written.
    // Object 12 gets a name such as 12.mp4.
    std::string NameFile(MVHtml5Object& object, const char* extension) {
        object.fileName = FormatString("%d%s", object.id, extension);
        return JoinPath(folder_, object.fileName);
    }

    MVHtml5Scene& scene_;
    const MVHtml5ExportSettings& settings_;
    MVManagerFileCache& cache_;
    const std::string& folder_;
    MVManagerRender render_;
};

// Renders a composition that has nothing but the background. As it has no children, SavePicture
// takes the time 0. The name follows the id "0" of the background image on the page.
LResult MediaMaker::MakeBackground(LTaskContext& task) {
    const MVSourceComposition& exported = *scene_.compositions[0].source;
    MVSourceComposition background("", exported.aspect);
    background.background = exported.background;
    background.backgroundImage = exported.backgroundImage;
    return SavePicture(task, background, PlaceOnCanvas(exported, settings_.canvas),
                       [&](const LImageBuffer&) { return JoinPath(folder_, "0.png"); });
}

// False if the object's media file is missing, which is added to the problems.
bool MediaMaker::HasSource(const MVHtml5Object& object) {
    const MVObject* const shown = object.sound     ? object.sound.get()
                                  : object.content ? &object.content->Objects().front()
                                                   : nullptr;
    const auto* const source = shown ? As<MVMediaSource>(shown->GetSource()) : nullptr;
    if (!source || FileExists(source->path)) return true;
    const MVHtml5ExportProblem problem = {shown->GetName(), shown->Type(), true, "Файл не найден: " + source->path};
    // A video with sound has two files, but its problem is reported only once.
    if (std::ranges::find(scene_.problems, problem) == scene_.problems.end()) scene_.problems.push_back(problem);
    return false;
}

LResult MediaMaker::RenderObjectMedia(LTaskContext& task, const MVHtml5Composition& composition,
                                      MVHtml5Object& object) {
    if (task.ShouldStop()) return LResult::Cancelled;
    // Done rather than Failed: a missing source costs only this object, which stays without a file
    // name and is removed later.
    if (!HasSource(object)) return LResult::Done;
    switch (object.file) {
        case MVHtml5Object::Picture: return RenderPicture(task, object);
        case MVHtml5Object::Video: return RenderVideo(task, object);
        case MVHtml5Object::FullScreenVideo: return RenderFullScreenVideo(task, object);
        case MVHtml5Object::Sound: return ExportObjectSound(task, composition, object);
        case MVHtml5Object::None: break;
    }
    return LResult::Done;
}

LResult MediaMaker::RenderPicture(LTaskContext& task, MVHtml5Object& object) {
    const MVObject& shown = object.content->Objects().front();
    double pixelsPerUnit = object.pixelsPerUnit;
    // The root of the determinant is the mean scale: 400 pixels per unit across and 225 down give
    // sqrt(90000) = 300.
    const double atRest = std::sqrt(std::abs(object.toPage.determinant()));
    if (const LSize size = shown.GetSourceFormat().GetSize(); shown.Type() == MVNodeType::ImageObject) {
        pixelsPerUnit = std::min(pixelsPerUnit, 1 / GetImageSourceMatrix(size).a);  // photos aren't enlarged
    } else if (pixelsPerUnit < kPulse * atRest) {
        // With 300 at rest, a pixelsPerUnit of 360 is below 1.3 * 300 = 390, so the file is made
        // for 300; 400 would be kept.
        pixelsPerUnit = atRest;
    }
    const auto place = ComputeRasterBounds(shown, 0, pixelsPerUnit, object.toPage, kLargestPicture, 1);
    if (!place) return LResult::Done;
    object.toUnits = place->matrix.inverse();
    // The extension depends on the rendered pixels, so the name is chosen after rendering: JPEG
    // has no alpha and is taken only for opaque pictures.
    return SavePicture(task, *object.content, *place, [&](const LImageBuffer& picture) {
        return NameFile(object, IsOpaque(picture) ? ".jpg" : ".png");
    });
}

LResult MediaMaker::SavePicture(LTaskContext& task, const MVSourceComposition& composition, const Place& place,
                                const std::function<std::string(const LImageBuffer& picture)>& chooseFile) {
    task.SetStatusLine("Сохранение изображений");
    LImageBuffer picture;
    const int64_t time = composition.GetChildren().empty() ? 0 : composition.Objects().front().GetStart();
    if (!render_.RenderFrame(task, composition, time, place.matrix, place.size, picture)) {
        return task.ShouldStop() ? LResult::Cancelled : LResult::Failed;
    }
    return SaveImageFile(picture, chooseFile(picture), settings_.images) ? LResult::Done : LResult::Failed;
}

LResult MediaMaker::RenderVideo(LTaskContext& task, MVHtml5Object& object) {
    const MVObject& shown = object.content->Objects().front();
    // Set before the source is made, whose constructor reads it, and before `most`: both halves
    // together must fit into 716 rows, so each may have 358.
    object.isAlphaStacked = !IsAlwaysOpaque(shown);
    const LSize most = {kLargestVideo.width, kLargestVideo.height / (object.isAlphaStacked ? 2 : 1)};
    const auto place = ComputeRasterBounds(shown, static_cast<double>(object.start - shown.origin),
                                           object.pixelsPerUnit, object.toPage, most, 2);
    if (!place) return LResult::Done;
    object.toUnits = place->matrix.inverse();
    const MVHtml5Interval span = {shown.GetStart(), shown.GetEnd()};
    return Encode(task,
                  MakeCounted<MVHtml5ExportSource>(render_, *object.content, span, *place, object, GetFrameRate()),
                  object, "Сохранение видео");
}

LResult MediaMaker::RenderFullScreenVideo(LTaskContext& task, MVHtml5Object& object) {
    const MVSourceComposition& composition = *scene_.compositions[0].source;
    object.isAlphaStacked = composition.background == MVSourceComposition::None;
    const LSize canvas = settings_.canvas;
    // Odd sizes are rounded up, 801 to 802, while even ones stay. kLargestVideo doesn't apply
    // here.
    const Place place = PlaceOnCanvas(composition, {(canvas.width + 1) / 2 * 2, (canvas.height + 1) / 2 * 2});
    const MVHtml5Interval span = {0, composition.duration};
    render_.SetFrameRate(GetFrameRate());  // shows it as a film does
    const LResult result =
        Encode(task, MakeCounted<MVHtml5ExportSource>(render_, composition, span, place, object, GetFrameRate()),
               object, "Сохранение полноэкранного видео");
    // The renderer is shared with the objects that follow, so the rate is reset after a failure
    // too.
    render_.SetFrameRate(0);
    return result;
}

LResult MediaMaker::Encode(LTaskContext& task, const LMediaSourceRef& video, MVHtml5Object& object,
                           const std::string& text) {
    LOutputSettings output = settings_.video;
    // The source already delivers the final size and frames. Resizing would make toUnits wrong,
    // and another rate would break the match with the frames of the composition.
    output.resize = output.changeFrameRate = false;
    LExportSession session;
    session.video = video;
    session.lengthLimit = object.inPoint + object.duration;
    if (!BuildAudioConversionChain(task, session, {}, NameFile(object, ".mp4"), output)) return LResult::Failed;
    const LResult result = EncodePump(task, session, text);
    // Read here because the session ends with this call. WriteFiles needs it to explain a failure.
    scene_.isDiskFull = session.videoWriter->GetStatus() == LMediaStatus::DiskFull;
    return result;
}

LResult MediaMaker::ExportObjectSound(LTaskContext& task, const MVHtml5Composition& composition,
                                      MVHtml5Object& object) {
    const LSoundSource sound = CreateObjectSoundSource(cache_, *object.sound, FindWholeClips(*composition.source));
    if (!sound->IsUsable()) return LResult::Done;
    // The file begins at the object's start: 1500 ms at 48000 samples per second is sample 72000.
    sound->SetPosition(MillisecondsToSamples(object.start, sound->GetSampleRate()));
    const int channels = std::min<int>(sound->GetChannels(), 2);
    LSoundCopyJob job = {.title = "Кодирование mp3", .source = sound};
    job.writer = OpenMp3FileWriter(NameFile(object, ".mp3"), settings_.sound, sound->GetSampleRate(), channels);
    if (job.writer->IsFailed()) {  // the MP3 encoder is missing
        // Naming the file again replaces the .mp3 in the object, so the page refers to the .wav.
        job.writer = CreatePcmFileWriter(NameFile(object, ".wav"), sound->GetSampleRate(), channels, 16);
    }
    const LResult result = CopySoundToWriter(task, job);
    // Finish is called only after a complete copy, and its failure counts as a failure of the
    // export.
    return result == LResult::Done && !job.writer->Finish() ? LResult::Failed : result;
}

}  // namespace

LResult MakeHtml5Media(LTaskContext& task, MVHtml5Scene& scene, const MVHtml5ExportSettings& settings,
                       MVManagerFileCache& cache, const std::string& folder) {
    const auto needsFile = [](const MVHtml5Object& object) { return object.file != MVHtml5Object::None; };
    // Files are counted first, so that each gets an equal share of the progress: of 4, the third
    // covers 0.5 to 0.75. The background isn't counted.
    int64_t count = 0, done = 0;
    for (const MVHtml5Composition& composition : scene.compositions) {
        count += std::ranges::count_if(composition.objects, needsFile);
    }
    MediaMaker maker(scene, settings, cache, folder);
    if (scene.compositions[0].hasBackgroundImage) {
        LQuietTaskContext quiet(task);
        if (const LResult result = maker.MakeBackground(quiet); result != LResult::Done) return result;
    }
    for (MVHtml5Composition& composition : scene.compositions) {
        for (MVHtml5Object& object : composition.objects) {
            if (!needsFile(object)) continue;
            const double step = 1.0 / static_cast<double>(count);
            LRangeTaskContext part(task, static_cast<double>(done++) * step, step);
            const LResult result = maker.RenderObjectMedia(part, composition, object);
            // Files written so far are left in the folder; ExportHtml5 deletes it.
            if (result != LResult::Done) return result;
        }
        // Removes objects without any visible or audible content.
        std::erase_if(composition.objects,
                      [&](const MVHtml5Object& object) { return needsFile(object) && object.fileName.empty(); });
    }
    return LResult::Done;
}
