#include "editor/commands/slides.h"

#include <functional>
#include <random>

#include "corelib/text/format.h"
#include "model/time_math.h"
#include "tests/editor/editor_test.h"

namespace {

using testing::ElementsAre;

class SlidesTest : public EditorSessionTest {
protected:
    SlidesTest() { Composition().duration = 3000; }

    MVPointParameter& position(size_t index) { return Object(index).GetTransform().GetPosition(); }
    std::vector<double> starts() {
        std::vector<double> times;
        for (const MVSlide& slide : ListSlides(Composition())) times.push_back(slide.start);
        return times;
    }
    LPlainTaskContext task;
};

TEST_F(SlidesTest, BeginWhereTheLookOfAnObjectHasKeys) {
    position(0).SetKeyAtTime({}, 500);
    position(1).SetKeyAtTime({}, 500);
    Object(1).GetTransform().GetOpacity().SetKeyAtTime(1, 1200);
    position(1).SetKeyAtTime({}, 3000);
    position(1).SetKeyAtTime({}, 6000);
    EXPECT_THAT(ListSlides(Composition()), ElementsAre(MVSlide{500, 1200}, MVSlide{1200, 3000}));
}

TEST_F(SlidesTest, TheFirstOneLastsASecondAndTheNextOnesAreCopies) {
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(Composition().duration, 1000);
    EXPECT_EQ(Object(0).duration, 1000);
    EXPECT_TRUE(Object(1).GetTransform().GetOpacity().HasKeys());
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000));
    EXPECT_EQ(Composition().duration, 2000);
    EXPECT_THAT(UndoAll(), ElementsAre("Добавить ключ анимации", "Добавить ключ анимации"));
    EXPECT_EQ(Composition().duration, 3000);
    EXPECT_TRUE(starts().empty());
}

// At the boundary of 1000 ms only one object has a key. The other one is moving from 0 to 3.
TEST_F(SlidesTest, KeepWhatObjectsLookLikeAtTheirBoundaries) {
    position(0).SetKeyAtTime({0, 0}, 0);
    position(0).SetKeyAtTime({3, 0}, 2999);
    position(1).SetKeyAtTime({}, 1000);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3999));
    EXPECT_EQ(Composition().duration, 4000);
    EXPECT_DOUBLE_EQ(position(0).GetValueAtTime(1000).x, 0);
    EXPECT_NEAR(position(0).GetValueAtTime(2000).x, 1, 1e-3);
    EXPECT_DOUBLE_EQ(position(0).GetValueAtTime(3999).x, 3);
}

TEST_F(SlidesTest, TakeTheirPicturesAlong) {
    Composition().RemoveChildren();
    const auto add = [&](const std::vector<const char*>& names) {
        std::vector<std::unique_ptr<MVObject>> objects;
        for (const char* name : names) {
            auto& picture = objects.emplace_back(std::make_unique<MVObjectShape>(name));
            static_cast<MVObjectShape&>(*picture).GetVertexPath().SetEllipse({0, 0}, 0.1, 0.1);
        }
        objects.push_back(MVAudioSource("/песня.wav", 1000, 1, 17'000).CreateObject());
        MVEdit edit(session, "Добавить файл в проект");
        PlaceOnSlides(edit.ChangeProject(), Composition(), objects);
        for (auto& object : objects) Composition().AppendChild(std::move(object));
    };
    const auto times = [&] {
        std::string text;
        for (const MVObject& each : Composition().Objects()) {
            text += FormatString("%s %d-%d ", each.GetName(), each.GetStart(), each.GetEnd());
        }
        return text;
    };
    add({"a", "b"});
    EXPECT_EQ(times(), "a 0-5000 b 5000-10000 песня 0-10000 ");
    EXPECT_EQ(Object(1).GetTransform().GetScale().constant.x, 5) << "as high as the frame";
    add({"c", "d"});
    const std::string before = times();
    EXPECT_EQ(before, "a 0-5000 b 5000-10000 песня 0-17000 c 10000-15000 d 15000-20000 песня 0-17000 ");

    const struct {
        std::function<LResult()> change;
        const char* times;
    } changes[] = {
        {[&] { return MoveSlide(task, session, 2, 0); },
         "a 5000-10000 b 10000-15000 песня 0-17000 c 0-5000 d 15000-20000 песня 0-17000 "},
        {[&] { return MoveSlide(task, session, 3, 2); },
         "a 0-5000 b 5000-10000 песня 0-17000 c 15000-20000 d 10000-15000 песня 0-17000 "},
        {[&] { return SetSlideLength(task, session, 0, 1000); },
         "a 0-1000 b 1000-6000 песня 0-16000 c 6000-11000 d 11000-16000 песня 0-16000 "},
        {[&] { return DuplicateSlide(task, session, 1); },
         "a 0-5000 b 1 10000-15000 b 5000-10000 песня 0-17000 c 15000-20000 d 20000-25000 песня 0-17000 "},
        {[&] { return DeleteSlide(task, session, 1); },
         "a 0-5000 песня 0-15000 c 5000-10000 d 10000-15000 песня 0-15000 "},
    };
    for (const auto& each : changes) {
        EXPECT_EQ(each.change(), LResult::Done);
        EXPECT_EQ(times(), each.times);
        EXPECT_EQ(static_cast<int64_t>(ListSlides(Composition()).back().end), Composition().duration);
        session.Undo();
        EXPECT_EQ(times(), before);
    }
}

// The right object has been dragged to the second slide, but begins a frame early.
TEST_F(SlidesTest, DoNotShareAnObjectForAFrame) {
    Composition().format.frameRate = 30;
    for (const double start : {0, 1000, 2000}) position(0).SetKeyAtTime({}, start);
    Object(0).duration = 3000;
    Object(1).origin = 966;
    Object(1).duration = 1000;
    EXPECT_EQ(MoveSlide(task, session, 1, 2), LResult::Done);
    EXPECT_EQ(Object(1).GetStart(), 2000);
    session.Undo();
    EXPECT_EQ(DeleteSlide(task, session, 1), LResult::Done);
    EXPECT_EQ(Names(), "левый");
}

TEST_F(SlidesTest, LastAsLongAsTheirVideos) {
    Composition().RemoveChildren();
    session.showsStoryboard = true;
    std::vector<std::unique_ptr<MVObject>> videos;
    for (const char* path : {"/a.mp4", "/b.mp4"}) {
        videos.push_back(MVVideoSource(path, LMediaVideoFormat(LImageFormat(PixelBGRA32, 16, 9)), 4000).CreateObject());
    }
    PlaceOnSlides(session.GetProject(), Composition(), videos);
    for (auto& video : videos) Composition().AppendChild(std::move(video));
    const auto times = [&] {
        std::string text;
        for (const MVSlide& slide : ListSlides(Composition())) text += FormatString("%g-%g ", slide.start, slide.end);
        for (const MVObject& each : Composition().Objects()) {
            text += FormatString("%s %d-%d ", each.GetName(), each.GetStart(), each.GetEnd());
        }
        return text;
    };
    const std::string before = times();
    EXPECT_EQ(before, "0-4000 4000-8000 a 0-4000 b 4000-8000 ");
    const struct {
        size_t video;
        double speed;
        const char* times;
    } changes[] = {
        {0, 2, "0-2000 2000-6000 a 0-2000 b 2000-6000 "},
        {0, -0.5, "0-8000 8000-12000 a 0-8000 b 8000-12000 "},
        {1, 4, "0-4000 4000-5000 a 0-4000 b 4000-5000 "},
    };
    for (const auto& [video, speed, expected] : changes) {
        SetObjectSpeed(session, Object(video).Serial(), speed);
        EXPECT_EQ(times(), expected);
        EXPECT_THAT(session.GetUndoSteps().GetUndoCaption(), testing::EndsWith("Изменить скорость объекта"));
        session.Undo();
        EXPECT_EQ(times(), before);
    }
    SetObjectDuration(session, Object(0).Serial(), 1500);
    EXPECT_EQ(times(), "0-1500 1500-5500 a 0-1500 b 1500-5500 ");
}

// After any operations on random slides, each slide still looks the same.
TEST_F(SlidesTest, AreRearrangedWithoutLosingAnything) {
    std::mt19937 random(5);
    for (int round = 0; round < 60; ++round) {
        for (size_t i = 0; i < 2; ++i) {
            Object(i).duration = 3000;
            position(i).RemoveKeys();
            for (int key = 0; key < 4; ++key) {
                position(i).SetKeyAtTime({random() % 100 / 10.0, 0}, static_cast<double>(random() % 2900));
            }
        }
        Composition().duration = 3000;
        std::vector<std::array<double, 3>> expected;  // x of both objects, and the length of the slide
        const auto read = [&] {
            std::vector<std::array<double, 3>> slides;
            for (const MVSlide& slide : ListSlides(Composition())) {
                slides.push_back({position(0).GetValueAtTime(slide.start).x, position(1).GetValueAtTime(slide.start).x,
                                  slide.GetLength()});
            }
            return slides;
        };
        expected = read();
        const size_t count = expected.size(), from = random() % count, to = random() % count;
        const auto at = expected.begin() + static_cast<ptrdiff_t>(from);
        const auto slide = *at;
        switch (round % 4) {
            case 0:
                expected.insert(at, slide);
                EXPECT_EQ(DuplicateSlide(task, session, from), LResult::Done);
                break;
            case 1:
                expected.erase(at);
                EXPECT_EQ(DeleteSlide(task, session, from), LResult::Done);
                break;
            case 2:
                expected.erase(at);
                expected.insert(expected.begin() + static_cast<ptrdiff_t>(to), slide);
                EXPECT_EQ(MoveSlide(task, session, from, to) == LResult::Done, from != to);
                break;
            default: (*at)[2] = 777; EXPECT_EQ(SetSlideLength(task, session, from, 777), LResult::Done);
        }
        const auto found = read();
        ASSERT_EQ(found.size(), expected.size()) << round;
        for (size_t i = 0; i < found.size(); ++i) {
            for (size_t j = 0; j < 3; ++j) EXPECT_NEAR(found[i][j], expected[i][j], 1e-9) << round << " " << i;
        }
    }
}

}  // namespace
