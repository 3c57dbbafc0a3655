/*
 * Exercises views, painting and scrolling on real Qt widgets. A test creates App before its views,
 * then changes frames, order or visibility and compares what the views report. Recorder and
 * Painted write to a Log that the test declares before them, since they go on using it. For
 * pixels, a shown window is grabbed through runDriven into a PNG file, which is loaded again, and
 * one row of it is turned into letters for the colours. Tests of scaling set QT_SCALE_FACTOR
 * before they create App.
 */
#include "platform/view.h"

#include <QPlainTextEdit>
#include <QScrollBar>
#include <cstdlib>

#include <gmock/gmock.h>

#include "platform/image.h"
#include "platform/paint.h"
#include "platform/text.h"
#include "platform/windows/view_impl.h"
#include "tests/platform/recorder.h"
#include "tests/support/scratch.h"

using namespace platform;
using testing::ElementsAre;

namespace {

// A view in a single colour that logs its tag at each draw. The log isn't owned and may be null.
struct Painted : View {
    Painted(Rect frame, Colour colour, Log* log = nullptr) : View(frame), colour(colour), log(log) {}
    void draw(Painter& painter, Rect dirty) override {
        painter.setAntialias(false);
        painter.fill({-100, -100, 1000, 1000}, Brush::solid(colour));  // clipped to the bounds of the view
        // Kept so that a test can see which part was asked for, not just that something was
        // painted.
        last = dirty;
        if (log) log->push_back(std::to_string(tag));
    }
    Colour colour;
    Log* log;
    Rect last;
};

constexpr Colour kRed{1, 0, 0}, kGreen{0, 1, 0}, kBlue{0, 0, 1};

// 'r', 'g', 'b', or '.' for each pixel of a row.
std::string colours(const Image& image, int y) {
    const PixelView pixels = image.pixels();
    std::string row;
    for (int x = 0; x < pixels.width; ++x) {
        // The bytes lie in the order blue, green, red. A blurred edge mixes two colours, so it
        // matches none of the pure ones and shows up as '.'.
        const uint8_t* p = pixels.data + y * pixels.stride + x * 4;
        row += p[2] == 255 && !p[1] && !p[0]   ? 'r'
               : p[1] == 255 && !p[0] && !p[2] ? 'g'
               : p[0] == 255 && !p[1] && !p[2] ? 'b'
                                               : '.';
    }
    return row;
}

// The view must already have this tag and lie in a shown window, since the driver finds it by the
// tag. Each call overwrites the same file.
Image imageOf(int64_t tag) {
    const std::string path = ScratchFolder() + "/view.png";
    EXPECT_EQ(runDriven([&](Driver& user) { EXPECT_TRUE(user.grab({.tag = tag}, path)); }), 0);
    return Image::load(path);
}

}  // namespace

// Qt reports the new size of a hidden widget only when the widget is shown again.
TEST(View, FrameChangesAreToldAtOnceAndInsideOut) {
    App app("test");
    Log log;
    const auto outer = makeRef<Recorder>(log, "outer", Rect{0, 0, 100, 100});
    const auto inner = makeRef<Recorder>(log, "inner", Rect{70, 0, 30, 20});
    // The outer view grows by 10.25 and 30. KeepRight moves the inner one from 70 to 80.25, and
    // Height stretches it from 20 to 50.
    inner->stretch = View::KeepRight | View::Height;
    outer->setHidden(true);
    outer->insert(inner);
    outer->setFrame({5.3, 0, 110.25, 130});
    EXPECT_THAT(log, ElementsAre("inner: frame", "outer: frame"));
    EXPECT_EQ(inner->frame(), (Rect{80.25, 0, 30, 50}));
    EXPECT_EQ(outer->frame(), (Rect{5.3, 0, 110.25, 130}));

    log.clear();
    // An unchanged frame isn't reported; tellFrameChanged below reports it all the same, but for
    // this view alone.
    outer->setFrame(outer->frame());
    EXPECT_THAT(log, ElementsAre());
    outer->tellFrameChanged();
    EXPECT_THAT(log, ElementsAre("outer: frame"));
}

TEST(View, TellsWhetherItIsShownWhoeverHidIt) {
    App app("test");
    Log log;
    const auto window = makeRef<TestWindow>();
    const auto outer = window->add(log, "outer", {0, 0, 100, 100}, 1);
    const auto inner = makeRef<Recorder>(log, "inner");
    outer->insert(inner);
    window->show();
    outer->setHidden(true);
    // The inner view is already gone with the outer one, so this logs nothing. It does keep the
    // inner view hidden when the outer one returns, until its own setHidden(false).
    inner->setHidden(true);
    outer->setHidden(false);
    inner->setHidden(false);
    outer->remove();
    EXPECT_THAT(log, ElementsAre("outer: shown", "inner: shown", "outer: gone", "inner: gone", "outer: shown",
                                 "inner: shown", "outer: gone", "inner: gone"));
}

TEST(View, ChildrenKeepTheirOrder) {
    App app("test");
    Log log;
    const auto parent = makeRef<View>();
    const auto a = makeRef<View>(), b = makeRef<View>(), c = makeRef<View>();
    parent->insert(a);
    parent->insert(c);
    parent->insert(b, 1);
    EXPECT_THAT(parent->children(), ElementsAre(a.get(), b.get(), c.get()));
    // Inserting a child again moves it to the end instead of listing it twice.
    parent->insert(a);
    EXPECT_THAT(parent->children(), ElementsAre(b.get(), c.get(), a.get()));
    a->insert(parent);
    EXPECT_EQ(parent->parent(), nullptr) << "a view can't lie in itself";
    // A view has one parent, so going into b takes it out of its old place.
    b->insert(a);
    EXPECT_THAT(parent->children(), ElementsAre(b.get(), c.get()));
    EXPECT_EQ(a->parent(), b.get());
}

TEST(View, OnePassPaintsADialogThatAsksToWait) {
    App app("test");
    Log log;
    const auto window = makeRef<TestWindow>();
    window->content()->insert(makeRef<Painted>(Rect{0, 0, 100, 100}, kRed, &log));
    // The test never calls show: the one pass has to bring up the window and paint it. The view
    // has no tag of its own and logs "0".
    ModalSession(*window).pass();
    EXPECT_THAT(log, testing::Contains("0"));
}

TEST(Painting, OncePerPassTheParentFirst) {
    App app("test");
    Log log;
    const auto window = makeRef<TestWindow>();
    const auto outer = makeRef<Painted>(Rect{0, 0, 100, 100}, kRed, &log);
    const auto inner = makeRef<Painted>(Rect{10, 10, 50, 50}, kGreen, &log);
    // Starts at 200, beyond the outer view's width of 100, so it must never be drawn.
    const auto unseen = makeRef<Painted>(Rect{200, 0, 50, 50}, kBlue, &log);
    outer->tag = 1;
    inner->tag = 2;
    unseen->tag = 3;
    outer->insert(inner);
    outer->insert(unseen);
    window->content()->insert(outer);
    ModalSession(*window).pass();  // a single pass must paint everything, since dialogs with "please wait" run only one
    EXPECT_THAT(log, ElementsAre("1", "2"));
    EXPECT_EQ(unseen->visibleRect(), Rect());

    // Uses up what is still waiting, so that late paints don't get into the log cleared below.
    while (runOnce(0.01) == Pass::Handled) {
    }
    log.clear();
    // Both requests become one paint of the rectangle around them: from 0,0 to 25,25. The parent
    // is painted too, and first, because it lies beneath.
    inner->update({0, 0, 5, 5});
    inner->update({20, 20, 5, 5});
    while (runOnce(0.01) == Pass::Handled) {
    }
    EXPECT_THAT(log, ElementsAre("1", "2"));
    EXPECT_EQ(inner->last, (Rect{0, 0, 25, 25}));

    log.clear();
    inner->update();
    inner->displayNow();
    EXPECT_THAT(log, ElementsAre("1", "2")) << "before it returns";

    log.clear();
    EXPECT_EQ(runDriven([](Driver& user) {
                  user.moveTo({.tag = 2});
                  user.moveTo({.at = Point{250, 150}});
              }),
              0);
    EXPECT_THAT(log, ElementsAre()) << "nothing changed for the pointer";
}

struct ScaledView : testing::TestWithParam<const char*> {
    // Qt reads the variable when the application is created, and the fixture is constructed before
    // the test's body creates App.
    ScaledView() { setenv("QT_SCALE_FACTOR", GetParam(), 1); }
    ~ScaledView() override { unsetenv("QT_SCALE_FACTOR"); }
};
INSTANTIATE_TEST_SUITE_P(Scales, ScaledView, testing::Values("1.25", "1.5", "1.75", "2", "3"));

TEST_P(ScaledView, EdgesAreSharpAndLinesEquallyThin) {
    struct Lines : View {
        using View::View;
        void draw(Painter& painter, Rect) override {
            painter.fill(bounds(), Brush::solid(kBlue));
            // Nine red lines at 1, 3, up to 17, each one point wide with a blue point after it.
            for (int x = 1; x < 18; x += 2) painter.fill({double(x), 0, 1, 2}, Brush::solid(kRed));
            Path frame;
            // With a width of 1, the stroke covers 20 to 21 and 38 to 39, the last point of the
            // view. Top and bottom lie outside, so a row crosses just the two sides.
            frame.addRect({20.5, -5.5, 18, 20});
            painter.stroke(frame, {.width = 1}, Brush::solid(kGreen));
        }
    };
    App app("test");
    const auto window = makeRef<TestWindow>();
    const auto lines = makeRef<Lines>(Rect{0, 0, 39, 2});
    lines->tag = 1;
    window->content()->insert(lines);
    window->show();
    const double scale = std::strtod(GetParam(), nullptr);
    EXPECT_EQ(window->scale(), scale);
    // The width of a line is the scale rounded down: one pixel at 1.25, 1.5 and 1.75, two at 2,
    // three at 3.
    const std::string row = colours(imageOf(1), 1), line(static_cast<size_t>(scale), 'r');
    EXPECT_EQ(row.find('.'), row.npos) << row;
    // Takes each red run in turn and expects blue right after it, so a line that is a pixel too
    // wide or too narrow fails.
    for (size_t i = row.find('r'); i < row.size(); i = row.find('r', i + line.size())) {
        EXPECT_EQ(row.substr(i, line.size() + 1), line + 'b') << row;
    }
    EXPECT_THAT(row, testing::EndsWith('b' + std::string(line.size(), 'g'))) << "the right edge of the frame";
    EXPECT_EQ(std::ranges::count(row, 'g'), 2 * std::ssize(line)) << row;
}

TEST_P(ScaledView, NeighboursLeaveNoGap) {
    App app("test");
    const auto window = makeRef<TestWindow>();
    const auto area = makeRef<Painted>(Rect{0, 0, 12, 2}, kBlue);
    area->tag = 1;
    for (int x = 1; x < 11; x += 2) {
        // At 1.25 the edges fall on 1.25, 2.5, 3.75 and so on. Neighbours must round a shared edge
        // alike, or the blue beneath shows between them.
        area->insert(makeRef<Painted>(Rect{double(x), 0, 1, 2}, kRed));
        area->insert(makeRef<Painted>(Rect{x + 1.0, 0, 1, 2}, kGreen));
    }
    window->content()->insert(area);
    window->show();
    const std::string row = colours(imageOf(1), 1);
    // The first blue after the first red must come right after the last green.
    EXPECT_EQ(row.find('b', row.find('r')), row.rfind('g') + 1) << row;
}

TEST(View, HalfPointsCanBeWholePixels) {
    setenv("QT_SCALE_FACTOR", "2", 1);
    App app("test");
    const auto window = makeRef<TestWindow>();
    const auto area = makeRef<Painted>(Rect{0, 0, 12, 2}, kBlue);
    area->tag = 1;
    area->insert(makeRef<Painted>(Rect{1, 0, 4.5, 2}, kRed));
    const auto second = makeRef<Painted>(Rect{5.5, 0, 4, 2}, kGreen);
    second->insert(makeRef<Painted>(Rect{1, 0, 1, 2}, kRed));
    area->insert(second);
    window->content()->insert(area);
    window->show();
    // Two pixels to a point: red from 1 to 5.5 takes nine pixels, the second view begins at pixel
    // 11, and its red child at 5.5 + 1 = 6.5, pixel 13.
    EXPECT_EQ(colours(imageOf(1), 1), "bbrrrrrrrrrggrrggggbbbbb");
    // The edges are rounded, not the width: 0.2 goes to 0, and 0.2 + 1.2 = 1.4 goes to 1.5.
    EXPECT_EQ(second->alignToPixels({0.2, 0, 1.2, 1}), (Rect{0, 0, 1.5, 1}));
    unsetenv("QT_SCALE_FACTOR");
}

TEST(ScrollView, ScrollersTakeRoomAndTheDocumentFillsTheRest) {
    App app("test");
    struct Scrolled : ScrollView {
        using ScrollView::ScrollView;
        void scrolled() override { ++calls; }
        int calls = 0;
    };
    const auto view = makeRef<Scrolled>(Rect{0, 0, 100, 100});
    const auto document = makeRef<View>(Rect{0, 0, 50, 300});
    view->setDocument(document);
    EXPECT_TRUE(view->scrollerShown(true));
    EXPECT_FALSE(view->scrollerShown(false));
    // The document is 300 high, so a vertical scroller takes 15 of the width. The document is
    // widened from 50 to the remaining 85.
    EXPECT_EQ(view->visibleSize(), (Size{85, 100}));
    EXPECT_EQ(document->frame(), (Rect{0, 0, 85, 300}));

    view->calls = 0;
    // The document is no wider than the visible part, so the 10 is dropped.
    view->scrollTo({10, 120});
    EXPECT_EQ(view->origin(), (Point{0, 120}));
    EXPECT_EQ(document->visibleRect(), (Rect{0, 120, 85, 100}));
    EXPECT_EQ(document->toWindow({0, 130}), (Point{0, 10}));
    // The origin can be at most 300 - 200 = 100, so it moves back from 120. That is the second
    // call of scrolled after the one for scrollTo.
    view->setFrame({0, 0, 100, 200});
    EXPECT_EQ(view->origin(), (Point{0, 100})) << "nothing below the document shows";
    EXPECT_EQ(view->calls, 2);

    document->setFrame({0, 0, 95, 90});
    EXPECT_FALSE(view->scrollerShown(true));
    EXPECT_EQ(document->frame(), (Rect{0, 0, 100, 200}));
    // A height of 210 exceeds 200 and brings the vertical scroller. That leaves a width of 85, too
    // little for 95, so the horizontal one follows.
    document->setFrame({0, 0, 95, 210});
    EXPECT_TRUE(view->scrollerShown(true));
    EXPECT_TRUE(view->scrollerShown(false)) << "the other one has taken the room";
}

// Text views and lists scroll their content themselves.
TEST(ScrollView, DocumentsThatScrollThemselves) {
    App app("test");
    const auto window = makeRef<TestWindow>();
    const auto view = makeRef<ScrollView>(Rect{0, 0, 100, 100});
    const auto document = makeRef<View>();
    auto* text = new QPlainTextEdit(QString("word\n").repeated(100));
    document->impl().embed(text);
    document->impl().scrollArea = text;
    view->setDocument(document);
    window->content()->insert(view);
    const Size before = view->visibleSize();
    window->show();
    EXPECT_EQ(view->visibleSize(), before);
    // The document keeps the full size because the scrollers belong to the text widget inside it.
    EXPECT_EQ(document->frame(), (Rect{0, 0, 100, 100}));
    EXPECT_TRUE(view->scrollerShown(true));
    EXPECT_FALSE(view->scrollerShown(false));
    EXPECT_LE(view->visibleSize().w, 100 - ScrollView::scrollerWidth());
    view->scrollTo({0, 7});
    EXPECT_EQ(view->origin(), (Point{0, 7}));
    // QPlainTextEdit counts its vertical position in lines, so the 7 here means lines, not points.
    EXPECT_EQ(text->verticalScrollBar()->value(), 7);
}

TEST(ScrollView, Wheel) {
    App app("test");
    const auto window = makeRef<TestWindow>();
    const auto outer = makeRef<ScrollView>(Rect{0, 0, 100, 100}), inner = makeRef<ScrollView>(Rect{0, 0, 80, 80});
    outer->setDocument(makeRef<View>(Rect{0, 0, 80, 500}));
    outer->document()->insert(inner);
    inner->setDocument(makeRef<View>(Rect{0, 0, 50, 100}));
    inner->document()->tag = 1;
    window->content()->insert(outer);
    window->show();
    EXPECT_EQ(runDriven([](Driver& user) {
                  user.wheel({.tag = 1, .at = Point{10, 50}}, 0, -3);
                  user.wheel({.tag = 1, .at = Point{10, 50}}, 0, -1);
              }),
              0);
    // The inner view can move by no more than 100 - 80 = 20; the outer one has 500 - 100 = 400 to
    // go.
    EXPECT_EQ(inner->origin(), (Point{0, 20}));
    EXPECT_EQ(outer->origin(), (Point{0, 48})) << "goes on where the inner one ends";
}

TEST(ScrollView, TabShowsWhatItReaches) {
    struct Field : View {
        using View::View;
        bool acceptsFocus() const override { return true; }
    };
    App app("test");
    const auto window = makeRef<TestWindow>();
    const auto view = makeRef<ScrollView>(Rect{0, 0, 100, 100});
    view->setDocument(makeRef<View>(Rect{0, 0, 80, 500}));
    for (const double y : {10, 300}) view->document()->insert(makeRef<Field>(Rect{0, y, 50, 20}));
    window->content()->insert(view);
    window->show();
    std::vector<double> places;
    for (int i = 0; i < 3; ++i) {
        window->moveFocus(true);
        places.push_back(view->origin().y);
    }
    // The field at 10 is already visible. The one at 300 ends at 320, and 320 - 100 = 220 just
    // shows it. The third step returns to the first field, whose top needs 10, not 0.
    EXPECT_THAT(places, ElementsAre(0, 220, 10));
}

// If distant parts have changed, Qt asks for several rectangles at once.
TEST(View, LettersPaintedAnewInPartsLookAsBefore) {
    struct Words : View {
        using View::View;
        void draw(Painter& painter, Rect) override {
            for (const double y : {0, 20, 40}) painter.draw(TextLayout("Слово"), {0, y});
        }
    };
    App app("test");
    const auto words = makeRef<Words>(Rect{0, 0, 60, 60});
    const auto paint = [&](const QRegion& region) {
        QImage image(60, 60, QImage::Format_RGB32);
        image.fill(Qt::white);
        // The offset equals the region's corner, so each pixel keeps its place in the image. Empty
        // flags leave out the window's background, and the white stays.
        words->impl().widget->render(&image, region.boundingRect().topLeft(), region, {});
        return image;
    };
    const QImage whole = paint(QRect(0, 0, 60, 60)), parts = paint(QRegion(0, 0, 60, 20) + QRect(0, 40, 60, 20));
    // Letters have soft edges that would turn darker if painted twice over, so the pixels are
    // compared exactly.
    EXPECT_EQ(parts.copy(0, 0, 60, 20), whole.copy(0, 0, 60, 20));
    EXPECT_EQ(parts.copy(0, 40, 60, 20), whole.copy(0, 40, 60, 20));
    // Shows that the middle word was really left out; otherwise the comparisons above would prove
    // nothing about parts.
    EXPECT_NE(parts, whole);
}
