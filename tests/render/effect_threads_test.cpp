/*
 * Checks that a renderer may finish effects on other threads while it goes on showing frames, and
 * that the results end up right. Most tests follow one cycle: change an object, mark it as
 * changed, paint a frame that may still be the older one, run the event loop until IsBusy is
 * false, and paint again. The outcome is compared byte by byte with a frame from a new renderer
 * that has effect threads switched off. The last tests cover edits during painting and which
 * thread may call the task.
 */
#include <filesystem>
#include <random>
#include <thread>

#include <gtest/gtest.h>

#include "effects/records/object_effects.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "platform/loop.h"
#include "render/manager_render.h"

namespace {

LPlainTaskContext task;
constexpr LSize kSize = {320, 180};

// The composition owns the shape, and the reference lets a test edit it later. Blur and feathered
// mask together give each object an image that has to be computed apart from plain painting.
MVObjectShape& AddBlurred(MVSourceComposition& composition, MVPoint position) {
    auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Пятно"));
    shape.GetVertexPath().SetEllipse({}, 0.2, 0.2);
    shape.GetTransform().GetPosition().constant = position;
    auto& blur = shape.GetEffects().AppendChild(std::make_unique<MVEffect>(16));
    blur.AppendChild(
        std::make_unique<MVNumberParameter>(static_cast<MVPropertyId>(40), MVAnimationBase::Range{-100, 100}, 30));
    shape.GetMasks().AppendChild(MVMask::CreateRectangular({-0.2, -0.1, 0.2, 0.2}, "Маска")).GetFeather().constant = 2;
    return shape;
}

class EffectThreads : public testing::Test {
public:
    EffectThreads() { view = GetUnitsToPixels(kSize, composition.GetAspect()); }

    // Copies the raw pixels, so that frames can be kept and compared as strings. The comparisons
    // are wrapped in EXPECT_TRUE, which keeps a mismatch from printing whole images.
    std::string Frame(MVManagerRender& render) {
        LImageBuffer frame;
        EXPECT_TRUE(render.RenderFrame(task, composition, 0, view, kSize, frame));
        return {reinterpret_cast<const char*>(frame.Row(0)), frame.GetFormat().GetByteSize()};
    }
    // The reference picture: a new renderer has nothing older to show, and without effect threads
    // its frame is complete when it returns.
    std::string FinalFrame() {
        MVManagerRender render;
        render.SetEffectThreads(false);
        return Frame(render);
    }

    // Declared first, so it exists before the composition and outlives it.
    const platform::App app{"render_tests"};
    MVSourceComposition composition{"Сцена", {16, 9}};
    MVMatrix view;
};

}  // namespace

TEST_F(EffectThreads, ShowTheOlderPictureMeanwhile) {
    MVObjectShape& shape = AddBlurred(composition, {});
    MVManagerRender render;
    int arrived = 0;
    render.onRendersArrived = [&] { ++arrived; };
    // With no earlier image to fall back on, even a renderer that uses threads has to deliver the
    // finished picture at once.
    const std::string first = Frame(render);
    EXPECT_TRUE(first == FinalFrame()) << "there is no older one";
    EXPECT_FALSE(render.IsBusy());

    shape.GetFillColor().constant = {1, 0, 0};
    render.MarkObjectChanged(shape.Serial());
    EXPECT_TRUE(Frame(render) == first);
    EXPECT_TRUE(render.IsBusy());
    while (render.IsBusy()) platform::runOnce(1);
    // One object was recomputed, so there is exactly one notice, and it comes through the event
    // loop that ran above.
    EXPECT_EQ(arrived, 1);
    EXPECT_TRUE(Frame(render) == FinalFrame());
    EXPECT_FALSE(render.IsBusy()) << "nothing is left to do";

    // The old image is shown until the new one is ready.
    render.MarkObjectChanged(shape.Serial());
    // Starts computing the red image. The shape turns blue before that one arrives, so the arrival
    // is already outdated.
    Frame(render);
    shape.GetFillColor().constant = {0, 0, 1};
    render.MarkObjectChanged(shape.Serial());
    while (render.IsBusy()) platform::runOnce(1);
    // Paints with the outdated image and starts the blue one, which is why the renderer is busy
    // again right after it had become idle.
    Frame(render);
    EXPECT_TRUE(render.IsBusy());
    while (render.IsBusy()) platform::runOnce(1);
    EXPECT_TRUE(Frame(render) == FinalFrame());

    // The old image isn't shown if it lacks a part of the new one.
    shape.GetVertexPath().SetEllipse({}, 0.3, 0.2);
    render.MarkObjectChanged(shape.Serial());
    // The ellipse grew from 0.2 to 0.3 in width, so the older image would be cut off at the sides.
    // This frame must be right without any turn of the event loop.
    EXPECT_TRUE(Frame(render) == FinalFrame());
}

// Two tones go by a small image of the composition, in which the effects of its objects are applied as well.
TEST_F(EffectThreads, FinishTheObjectsInsideOthers) {
    MVSourceComposition inner("Внутри", {16, 9});
    inner.background = MVSourceComposition::None;
    MVObjectShape& shape = AddBlurred(inner, {});
    auto& nested = composition.AppendChild(std::make_unique<MVObjectComposition>(&inner));
    nested.GetEffects().AppendChild(CloneEffectParams(EffectTwoTone));
    MVManagerRender render;
    Frame(render);
    shape.GetFillColor().constant = {1, 1, 0};
    // Zero is passed in place of a serial where the change isn't limited to one object of the
    // outer composition.
    render.MarkObjectChanged(0);
    std::string frame;
    // Waiting once isn't enough: when the inner blur has arrived, the next frame may start the
    // outer effect on top of it. The loop ends only when a frame leaves nothing running.
    do {
        while (render.IsBusy()) platform::runOnce(1);
        frame = Frame(render);
    } while (render.IsBusy());
    EXPECT_TRUE(frame == FinalFrame());
}

TEST_F(EffectThreads, AreFewForManyObjects) {
    // On Linux this folder has one entry for each thread of the process.
    const auto countThreads = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}); };
    constexpr int kObjects = 200;
    for (int i = 0; i < kObjects; ++i) AddBlurred(composition, {0.005 * i - 0.5, 0});
    MVManagerRender render;
    Frame(render);
    for (MVObject& object : composition.Objects())
        static_cast<MVObjectShape&>(object).GetFillColor().constant = {1, 0, 0};
    render.MarkObjectChanged(0);
    // Counted just before the frame that starts the work. With 200 changed objects fewer than 100
    // threads may be added, so one thread per object would fail.
    const auto before = countThreads();
    Frame(render);
    EXPECT_TRUE(render.IsBusy());
    EXPECT_LT(countThreads(), before + kObjects / 2);
    while (render.IsBusy()) platform::runOnce(1);
    EXPECT_TRUE(Frame(render) == FinalFrame());
}

// The cache has room for one image of the object, but not for a second one.
TEST_F(EffectThreads, ArriveWithoutRoomToKeepThem) {
    MVObjectShape& shape = AddBlurred(composition, {});
    // No room for whole frames and 48 << 10 = 49,152 for everything else.
    MVManagerRender render(std::make_unique<MVPainterBitmap>(), {.frames = 0, .others = 48 << 10});
    for (const MVColor color : {MVColor{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}) {
        shape.GetFillColor().constant = color;
        render.MarkObjectChanged(shape.Serial());
        // Each new colour needs another image while the previous one still fills the cache. The
        // result must reach the next frame even though it can't be stored beside the old one.
        Frame(render);
        while (render.IsBusy()) platform::runOnce(1);
        EXPECT_TRUE(Frame(render) == FinalFrame());
    }
}

// Effects run on separate threads, and the frame is painted on another one.
TEST_F(EffectThreads, ObjectsAreEditedAndDeletedMeanwhile) {
    // A fixed seed repeats the same edits in each run, though the timing of the threads still
    // varies.
    std::mt19937 random(5);
    for (int round = 0; round < 3; ++round) {
        MVManagerRender render;
        for (int edit = 0; edit < 40; ++edit) {
            // The preview begins and ends on this thread, and only Run happens on the other. The
            // edits below change the composition between these two calls, so the job must not
            // depend on objects that may be gone by then.
            const auto job = render.BeginPreview(composition, 0, view, kSize);
            std::thread painter([&] {
                LPlainTaskContext own;
                EXPECT_TRUE(job->Run(own));
            });
            const std::vector<MVObject*> objects = composition.ListObjects();
            MVObject* const object = objects.empty() ? nullptr : objects[random() % objects.size()];
            switch (random() % 6) {
                case 0: AddBlurred(composition, {random() % 100 * 0.01 - 0.5, 0}); break;
                case 1:
                    if (object) composition.DeleteObject(*object);
                    break;
                case 2:
                    if (object) object->GetMasks().RemoveChildren();
                    break;
                // Gives false only for 0, so effect threads are on in three of four cases.
                case 3: render.SetEffectThreads(random() % 4); break;
                default:
                    if (!object) break;
                    object->GetTransform().GetPosition().constant.x += 0.01;
                    render.MarkObjectChanged(object->Serial());
            }
            // Handles results that have arrived, without waiting, while the painter may still be
            // at work.
            platform::runOnce(0);
            // The painter refers to the job, so it has to be done before the job is ended and
            // released.
            painter.join();
            EXPECT_TRUE(render.EndPreview(*job));
        }
    }
}

// Calls of the task may handle events, so only the thread that has started the frame may call it.
TEST_F(EffectThreads, OnlyTheCallerAsksTheTask) {
    struct Task : LPlainTaskContext {
        explicit Task(int patience) : patience(patience) {}
        bool ShouldStop() override {
            EXPECT_EQ(std::this_thread::get_id(), caller);
            // Counts down and asks to stop below zero: with a patience of 1 the first call goes on
            // and the second one stops.
            return --patience < 0;
        }
        // Set when the task is created, on the thread of the test, which also starts the frames.
        const std::thread::id caller = std::this_thread::get_id();
        int patience;
    } patient(1'000'000), hasty(1);
    for (int i = 0; i < 20; ++i) AddBlurred(composition, {0.05 * i - 0.5, 0});
    MVManagerRender render;
    render.SetEffectThreads(false);
    LImageBuffer frame;
    EXPECT_TRUE(render.RenderFrame(patient, composition, 0, view, kSize, frame));
    // Without this the second frame could reuse finished images and be done before the hasty task
    // is asked twice.
    render.MarkObjectChanged(0);
    EXPECT_FALSE(render.RenderFrame(hasty, composition, 0, view, kSize, frame));
}
