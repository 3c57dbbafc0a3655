#include "editor/commands/slides.h"

#include <random>

#include "model/time_math.h"
#include "tests/editor/editor_test.h"

namespace {

using testing::ElementsAre;

class SlidesTest : public EditorSessionTest {
protected:
    SlidesTest() { scene().duration = 3000; }

    MVPointParameter& position(size_t index) { return object(index).GetTransform().GetPosition(); }
    std::vector<double> starts() {
        std::vector<double> times;
        for (const MVSlide& slide : ListSlides(scene())) times.push_back(slide.start);
        return times;
    }
    LPlainTaskContext task;
};

TEST_F(SlidesTest, BeginWhereTheLookOfAnObjectHasKeys) {
    position(0).SetKeyAtTime({}, 500);
    position(1).SetKeyAtTime({}, 500);
    object(1).GetTransform().GetOpacity().SetKeyAtTime(1, 1200);
    position(1).SetKeyAtTime({}, 3000);
    position(1).SetKeyAtTime({}, 6000);
    EXPECT_THAT(ListSlides(scene()), ElementsAre(MVSlide{500, 1200}, MVSlide{1200, 3000}));
}

TEST_F(SlidesTest, TheFirstOneLastsASecondAndTheNextOnesAreCopies) {
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_EQ(scene().duration, 1000);
    EXPECT_EQ(object(0).duration, 1000);
    EXPECT_TRUE(object(1).GetTransform().GetOpacity().HasKeys());
    EXPECT_EQ(AddSlide(task, session), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000));
    EXPECT_EQ(scene().duration, 2000);
    EXPECT_THAT(undoAll(), ElementsAre("Добавить ключ анимации", "Добавить ключ анимации"));
    EXPECT_EQ(scene().duration, 3000);
    EXPECT_TRUE(starts().empty());
}

// The boundary at 1000 has a key of one object only: the other one is on its way from 0 to 3.
TEST_F(SlidesTest, KeepWhatObjectsLookLikeAtTheirBoundaries) {
    position(0).SetKeyAtTime({0, 0}, 0);
    position(0).SetKeyAtTime({3, 0}, 2999);
    position(1).SetKeyAtTime({}, 1000);
    EXPECT_EQ(DuplicateSlide(task, session, 0), LResult::Done);
    EXPECT_THAT(starts(), ElementsAre(0, 1000, 2000, 3999));
    EXPECT_EQ(scene().duration, 4000);
    EXPECT_DOUBLE_EQ(position(0).GetValueAtTime(1000).x, 0);
    EXPECT_NEAR(position(0).GetValueAtTime(2000).x, 1, 1e-3);
    EXPECT_DOUBLE_EQ(position(0).GetValueAtTime(3999).x, 3);
}

// Whatever is done to random slides, each of them still looks as it did.
TEST_F(SlidesTest, AreRearrangedWithoutLosingAnything) {
    std::mt19937 random(5);
    for (int round = 0; round < 60; ++round) {
        for (size_t i = 0; i < 2; ++i) {
            position(i).RemoveKeys();
            for (int key = 0; key < 4; ++key) {
                position(i).SetKeyAtTime({random() % 100 / 10.0, 0}, static_cast<double>(random() % 2900));
            }
        }
        scene().duration = 3000;
        std::vector<std::array<double, 3>> expected;  // x of both objects, and the length
        const auto read = [&] {
            std::vector<std::array<double, 3>> slides;
            for (const MVSlide& slide : ListSlides(scene())) {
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
