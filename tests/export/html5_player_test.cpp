// Exported pages in a browser must look like frames from our own renderer.
#include <filesystem>

#include <gtest/gtest.h>

#include "audio/files/wave.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "effects/records/object_effects.h"
#include "export/html5/export_html5.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "platform/loop.h"
#include "project/project_file.h"
#include "render/manager_render.h"
#include "tests/project/full_composition.h"
#include "tests/support/scratch.h"

namespace {

// Returns the fraction of the image that looks different. Compares blocks of pixels, since browsers smooth edges in
// their own way.
double CompareBlocks(const LImageBuffer& a, const LImageBuffer& b, int side) {
    // The difference that a pixel may have on average in one channel. A block of 8 x 8 counts as
    // different once the sum for a channel goes beyond 20 * 64 = 1280.
    constexpr int kVisible = 20;
    int blocks = 0, different = 0;
    // Strips at the right and at the bottom that don't fill a block are left out. At 640 x 360
    // with blocks of 8 there are none, which makes 80 * 45 = 3600 blocks.
    for (int top = 0; top + side <= a.GetHeight(); top += side) {
        for (int left = 0; left + side <= a.GetWidth(); left += side, ++blocks) {
            // Differences keep their signs while they are summed, so a pixel that is too bright
            // makes up for a neighbour that is too dark. That forgives edges smoothed in another
            // way, but not a block that is lighter or darker as a whole.
            int apart[3] = {};
            for (int y = top; y < top + side; ++y) {
                for (int x = left; x < left + side; ++x) {
                    // A pixel takes four bytes, and the fourth isn't compared. Rows of b are read
                    // by the size of a, so b must be at least as large.
                    for (int i = 0; i < 3; ++i) apart[i] += a.Row(y)[x * 4 + i] - b.Row(y)[x * 4 + i];
                }
            }
            different += std::ranges::any_of(apart, [=](int sum) { return std::abs(sum) > kVisible * side * side; });
        }
    }
    // Needs images with room for at least one block, as blocks would be 0 otherwise.
    return 1.0 * different / blocks;
}

// Export writes a project as a page, Browse opens that page and leaves a picture for each time
// asked for, and Compare sets such a picture against a frame from render. ExpectSameLook does all
// three. Every test gets a fresh object, so a test may change settings for itself, but it has to
// do so before Export.
class Html5PlayerTest : public testing::Test {
protected:
    Html5PlayerTest() {
        RegisterImageCodecs();
        render.SetEffectThreads(false);
        // Loads the remembered settings first, so that the two values below hold whatever is
        // stored. Several tests calculate with the canvas of 640 x 360.
        settings.Load();
        settings.canvas = {640, 360};
        settings.saveVideo = true;
    }

    // Returns the page's folder.
    std::string Export(const MVProject& project) {
        const std::string folder = JoinPath(ScratchFolder(), "page");
        MVHtml5ExportJob job(project, cache, settings, folder);
        // Not an ASSERT, which can't be used in a function that returns a value. After a failure
        // the test goes on with the folder as it is.
        EXPECT_EQ(ExportHtml5(task, job), LResult::Done);
        return folder;
    }

    // The page's folder is passed twice, as the address to open and as the place for pictures. A
    // step that is a number saves the picture <number>.png and prints nothing; an expression
    // prints its result on a line of its own. Expressions stand in single quotes, so they may only
    // use double quotes inside.
    static std::string Browse(const std::string& page, const std::string& steps) {
        return RunTool(FormatString(BROWSER " file://%s/index.html %s %s", page, page, steps));
    }

    // Builds an expression that looks at the condition every 10 milliseconds and gives true once
    // it holds. It has no time limit of its own.
    static std::string WaitUntil(const std::string& condition) {
        return "(async () => { while (!(" + condition + ")) await new Promise((done) => setTimeout(done, 10)); " +
               "return true; })()";
    }

    // The newest scene becomes the active one, which is what ExpectSameLook compares, so a nested
    // scene has to be added before the scene that shows it. References from earlier calls stay
    // valid while the list grows, since it holds pointers. The serial number is read before the
    // pointer is moved away.
    static MVSourceComposition& AddScene(MVProject& project, int64_t duration) {
        auto scene = std::make_unique<MVSourceComposition>("Сцена", LAspectRatio{16, 9}, duration);
        project.activeComposition = scene->Serial();
        return *project.compositions.emplace_back(std::move(scene));
    }

    // Compares a frame with the page. The gallery gets both, one above the other.
    double Compare(const MVSourceComposition& scene, int64_t time, const std::string& page, int side = 8) {
        const LSize size = settings.canvas;
        // A scene is 1 high and as wide as its aspect, with its origin in the centre. At 16:9 both
        // limits give 360 pixels for one unit; with another aspect the smaller one makes the whole
        // scene fit. Places in the tests below turn into pixels by this factor.
        const double scale = std::min(size.width / scene.GetAspect(), 1.0 * size.height);
        const MVMatrix view = {.a = scale, .d = scale, .tx = size.width / 2.0, .ty = size.height / 2.0};
        LImageBuffer frame, shown, both(PixelBGRA32, size.width, 2 * size.height);
        EXPECT_TRUE(render.RenderFrame(task, scene, time, view, size, frame));
        EXPECT_TRUE(LoadImageFile(shown, FormatString("%s/%d.png", page, time)));
        // A picture of the wrong size, or one that failed to load, counts as wholly different.
        // This also keeps CompareBlocks from reading beyond its rows.
        if (shown.GetSize() != size) return 1;
        both.Part({0, 0, size.width, size.height}).CopyPixels(frame);
        // The numbers are edges and not sizes, so the lower half ends at twice the height.
        both.Part({0, size.height, size.width, 2 * size.height}).CopyPixels(shown);
        EXPECT_TRUE(SaveImageFile(both, GalleryPath(FormatString("html5_%s_%d", scene.name, time))));
        return CompareBlocks(frame, shown, side);
    }

    // The parts are fractions of the scene's duration. most limits the share of blocks that may
    // differ: 0.01 of 3600 allows 35 of them, and 0.002 allows 7.
    void ExpectSameLook(const MVProject& project, std::initializer_list<double> parts, double most = 0.01) {
        const MVSourceComposition& scene = *project.GetActiveComposition();
        const std::string page = Export(project);
        std::string steps;
        // The time is cut to whole milliseconds here exactly as in the loop below. The two must
        // agree, because the time is the name of the picture.
        for (const double part : parts) AppendFormat(steps, "%d ", static_cast<int64_t>(part * scene.duration));
        EXPECT_EQ(Browse(page, steps), "");
        for (const double part : parts) {
            const auto time = static_cast<int64_t>(part * scene.duration);
            const double difference = Compare(scene, time, page);
            EXPECT_LT(difference, most) << scene.name << " at " << time;
        }
    }

    // Declared first, so it is there before the other members are built and goes after them.
    const platform::App app{"export_tests"};
    LPlainTaskContext task;
    MVManagerFileCache cache;
    MVManagerRender render;
    MVHtml5ExportSettings settings;
};

}  // namespace

TEST_F(Html5PlayerTest, SamplesLookLikeOurFrames) {
    settings.usePressToPlay = false;
    for (const auto& entry : std::filesystem::directory_iterator(SAMPLES)) {
        if (PathExtension(entry.path().string()) != ".apj") continue;
        MVProject project;
        ASSERT_EQ(LoadProject(task, entry.path(), project), LResult::Done);
        ExpectSameLook(project, {0, 0.2, 0.45, 0.7, 0.98});
    }
}

TEST_F(Html5PlayerTest, EveryKindOfObjectLooksLikeOurFrames) {
    const auto project = MakeReferenceProject();
    for (const auto& scene : project->compositions) {
        constexpr std::string_view kScenes[] = {"Объекты", "Маски", "Смешивание", "Скорости"};
        // Scenes are picked by name, so one that is renamed in the reference project would drop
        // out of this test without a failure.
        if (std::ranges::find(kScenes, scene->name) == std::end(kScenes)) continue;  // other compositions contain it
        project->activeComposition = scene->Serial();
        ExpectSameLook(*project, {0.1, 0.6});
    }
}

TEST_F(Html5PlayerTest, TextsLookLikeOurFrames) {
    MVProject project;
    MVSourceComposition& scene = AddScene(project, 1000);
    for (int i = 0; i < 3; ++i) {
        auto& text = scene.AppendChild(std::make_unique<MVObjectText>("Текст"));
        MVString& string = text.GetText().constant;
        string.AppendText("Большие ");
        // Each command holds for the text appended after it. Two of the changes fall inside a
        // word, the size in "ма|лые" and the underline in "ёж|ика", where the pieces have to join
        // without a gap.
        string.AddCommand(LTextFormat::Bold, 1);
        string.AppendText("и ма");
        string.AddCommand(LTextFormat::Size, 60);
        string.AppendText("лые\nбуквы ёж");
        string.AddCommand(LTextFormat::Underline, 1);
        string.AppendText("ика\nна трёх строках");
        text.font.face = i == 0 ? "Arial" : i == 1 ? "Times New Roman" : "Courier New";
        // Relies on the alignments having the values 0 to 2. The first text also has a stroke of
        // width 0, so one of the three goes without an outline.
        text.alignment = static_cast<MVTextAlign>(i);
        text.GetStrokeWidth().constant = i * 0.2;
        text.GetStrokeColor().constant = {1, 0, 0};
        text.GetTransform().GetPosition().constant = {-0.85 + 0.3 * i, -0.45 + i * 0.27};
        text.GetTransform().GetScale().constant = {0.6, 0.6};
    }
    ExpectSameLook(project, {0.5}, 0.08);  // browsers align lines of text to whole pixels
}

TEST_F(Html5PlayerTest, LinesBelowALargerOne) {
    MVProject project;
    auto& text = AddScene(project, 300).AppendChild(std::make_unique<MVObjectText>("Текст"));
    MVString& string = text.GetText().constant;
    // The first line is much larger than the two below it, so the distance between lines can't be
    // the same for the whole text.
    string.AddCommand(LTextFormat::Size, 60);
    string.AppendText("Имя\n");
    string.AddCommand(LTextFormat::Size, 24);
    string.AppendText("должность\nгород");
    text.font.face = "Arial";
    text.GetTransform().GetPosition().constant = {-0.6, -0.4};
    ExpectSameLook(project, {0.5}, 0.02);
}

TEST_F(Html5PlayerTest, LinesEndWhereTheirLettersDo) {
    for (const bool isSlanted : {false, true}) {  // a slanted "f" reaches beyond its underline
        MVProject project;
        auto& text = AddScene(project, 300).AppendChild(std::make_unique<MVObjectText>("Текст"));
        // Aligned to the right, a line shows any error in its measured width. The emoji takes two
        // units in a JavaScript string, so counting units isn't the same as counting characters.
        text.GetText().constant.SetText(isSlanted ? "Широкая строка\nBehind it: f" : "С праздником!😀\nУра");
        text.font = {.face = "Arial", .size = 30, .bold = true, .italic = isSlanted, .underline = isSlanted};
        text.alignment = MVTextAlign::Right;
        text.GetTransform().GetPosition().constant = {-0.8, -0.4};
        text.GetTransform().GetScale().constant = {0.7, 1.2};
        ExpectSameLook(project, {0.5}, 0.005);
    }
}

TEST_F(Html5PlayerTest, EmojiStandUprightInItalics) {
    MVProject project;
    auto& text = AddScene(project, 300).AppendChild(std::make_unique<MVObjectText>("Текст"));
    // The last sign is a plain digit 1 followed by two marks that turn it into an emoji, so the
    // first character alone doesn't tell which parts must stay upright.
    text.GetText().constant.SetText("Ура😀! 1️⃣");
    text.font = {.face = "Arial", .size = 50, .italic = true};
    text.GetTransform().GetPosition().constant = {-0.8, -0.4};
    ExpectSameLook(project, {0.5}, 0.005);
}

// Browsers make other fonts bold by themselves, and then outlines cover the letters.
TEST_F(Html5PlayerTest, BoldLettersThatTheFontLacksHaveOutlines) {
    for (const char* const face : {"Arial", "Times New Roman", "Courier New"}) {
        MVProject project;
        auto& text = AddScene(project, 300).AppendChild(std::make_unique<MVObjectText>("Текст"));
        text.GetText().constant.SetText("199 ₽ ☎");
        text.font = {.face = face, .size = 40, .bold = true};
        text.GetStrokeWidth().constant = 0.5;
        // Red, to make it visible when an outline covers the letters.
        text.GetStrokeColor().constant = {1, 0, 0};
        text.GetTransform().GetPosition().constant = {-0.8, 0.2};
        ExpectSameLook(project, {0.5}, 0.005);
    }
}

TEST_F(Html5PlayerTest, KeysOfATextHaveTheirOwnPlaces) {
    MVProject project;
    auto& text = AddScene(project, 1000).AppendChild(std::make_unique<MVObjectText>("Текст"));
    text.font = {.face = "Arial", .size = 20};
    text.GetTransform().GetPosition().constant = {-0.6, -0.4};
    // A size of 0 leaves the command out, so that key says nothing about its size.
    const auto add = [&](const char* characters, int size, int64_t time) {
        MVString string;
        if (size) string.AddCommand(LTextFormat::Size, size);
        string.AppendText(characters);
        text.GetText().SetKeyAtTime(string, static_cast<double>(time));
    };
    add("", 0, 0);
    add("Один", 20, 300);
    add("Два", 80, 600);
    // One time for each key: nothing is written at 0, "Один" is shown at 400 and "Два" at 800.
    ExpectSameLook(project, {0, 0.4, 0.8}, 0.02);
    // Aligned to the right, words of different widths have to begin at different places, so the
    // position of one key won't do for the others.
    text.alignment = MVTextAlign::Right;
    text.alignedEdge = 90;
    ExpectSameLook(project, {0, 0.4, 0.8}, 0.02);
}

TEST_F(Html5PlayerTest, SmallTextsThatRestAreAsSharpAsInOurFrames) {
    MVProject project;
    MVSourceComposition& inner = AddScene(project, 1000);
    MVSourceComposition& scene = AddScene(project, 1000);
    // 0.123 * 360 = 44.28 pixels, so the nested scene doesn't lie on whole pixels. The text inside
    // it has to be as sharp as the one placed directly in the scene.
    scene.AppendChild(std::make_unique<MVObjectComposition>(&inner)).GetTransform().GetPosition().constant.y = 0.123;
    for (MVSourceComposition* const each : {&inner, &scene}) {
        auto& text = each->AppendChild(std::make_unique<MVObjectText>("Цена"));
        text.GetText().constant.AppendText("разнотравье, липа, гречиха");
        text.font = {.face = "DejaVu Sans", .size = 7};
        text.GetTransform().GetPosition().SetKeyAtTime({-0.8, -0.2}, 0);
        // The text comes to rest between pixels, at -155.6 and -44.4 from the centre. The move
        // ends at 300 and the pulse at 200, so nothing changes any more at 700, the time compared.
        text.GetTransform().GetPosition().SetKeyAtTime({-0.4321, -0.1234}, 300);
        const double scales[] = {1, 1.2, 1};  // it pulses
        for (const int i : {0, 1, 2}) text.GetTransform().GetScale().SetKeyAtTime({scales[i], scales[i]}, 100 * i);
    }
    const std::string page = Export(project);
    EXPECT_EQ(Browse(page, "700"), "");
    // With blocks of one pixel nothing evens out: no pixel may be off by more than 20 in a
    // channel.
    EXPECT_EQ(Compare(scene, 700, page, 1), 0);
}

TEST_F(Html5PlayerTest, BlanksAndDirectionsOfTexts) {
    for (const MVTextAlign alignment : {MVTextAlign::Left, MVTextAlign::Centre, MVTextAlign::Right}) {
        MVProject project;
        auto& text = AddScene(project, 1000).AppendChild(std::make_unique<MVObjectText>("Текст"));
        MVString& string = text.GetText().constant;
        // Blanks at the start of a line move its letters, and blanks at the end matter once a line
        // is underlined or aligned to the right. The lines after that mix Hebrew, which runs from
        // right to left, with Latin letters and digits, and change the size within the Hebrew.
        string.AppendText("   Строка с отступом и больше\nшире\n");
        string.AddCommand(LTextFormat::Underline, 1);
        string.AppendText("  под чертой  \n");
        string.AppendText("שלום abc 123, \n");
        string.AppendText("אבג ");
        string.AddCommand(LTextFormat::Size, 40);
        string.AppendText("דהו");
        text.font = {.face = "DejaVu Sans", .size = 12};
        text.alignment = alignment;
        text.GetTransform().GetPosition().constant = {-0.8, -0.45};
        settings.cacheUnsafeFonts = false;
        ExpectSameLook(project, {0.5}, 0.08);
    }
}

TEST_F(Html5PlayerTest, WhatMovesLooksLikeOurFrames) {
    MVProject project;
    MVSourceComposition& scene = AddScene(project, 4000);
    auto& parent = scene.AppendChild(std::make_unique<MVObjectNull>("Центр"));
    MVNumberParameter& turn = parent.GetTransform().GetRotation();
    turn.SetKeyAtTime(0, 0);
    turn.SetKeyAtTime(200, 4000);
    // The handles are set once both keys exist, so the turn speeds up and slows down instead of
    // running evenly.
    for (const auto& key : turn.Keys()) turn.SetEaseHandles(key);
    for (int i = 0; i < 4; ++i) {
        auto& shape = scene.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.GetVertexPath().SetRectangle(-0.1, -0.1, 0.2, 0.2);
        // The origins run from -300 to 0 and the durations fall from 5000 to 1400, so the shapes
        // begin and end at different times. An object's own time is therefore not the time of the
        // scene.
        shape.origin = 100 * i - 300;
        shape.inPoint = 350;
        shape.duration = 5000 - 1200 * i;
        shape.GetTransform().LinkParent(&parent.GetTransform());
        shape.GetTransform().GetPosition().constant = {i * 0.25 - 0.4, i * 0.1};
        shape.GetTransform().GetScale().SetKeyAtTime({1, 1}, 0);
        shape.GetTransform().GetScale().SetKeyAtTime({2, 0.5}, 3000);
        shape.GetStrokeWidth().constant = 0.02;
        // A copy taken before the path has keys. It is the first key as it stands and the second
        // one with a corner moved.
        MVVertices outline = shape.GetVertexPath().constant;
        shape.GetVertexPath().SetKeyAtTime(outline, 0);
        outline[2].point = outline[2].point + MVPoint{0.2, 0.1};
        shape.GetVertexPath().SetKeyAtTime(outline, 3500);
        shape.GetFillColor().SetKeyAtTime({1, 0.5, 0}, 0);
        shape.GetFillColor().SetKeyAtTime({0, 0.3, 1}, 3000);
        // The last shape has a gradient and the others one effect each.
        if (i == 3) {
            shape.fillKind = MVObjectShape::Gradient;
            MVGradient gradient = shape.GetGradient().constant;
            gradient.stops = {{{1, 1, 0}, 0}, {{0, 0.5, 0}, 1}};
            shape.GetGradient().SetKeyAtTime(gradient, 0);
            gradient.stops[0].color = {1, 0, 1};
            shape.GetGradient().SetKeyAtTime(gradient, 3000);
        } else {
            // Counts on three effects with consecutive numbers from EffectBlackWhite on, whose
            // first parameter is a number; the cast below doesn't check that.
            auto& effect = shape.GetEffects().AppendChild(CloneEffectParams(EffectBlackWhite + i));
            static_cast<MVNumberParameter&>(*effect.GetChildren()[0]).constant = 70;
        }
    }
    ExpectSameLook(project, {0, 0.15, 0.4, 0.65, 0.95});
}

// What changes at once does so on the same frame, wherever the video begins.
TEST_F(Html5PlayerTest, VideosHaveTheFramesOfTheFilm) {
    for (const bool isFullScreen : {false, true}) {
        MVProject project;
        MVSourceComposition& scene = AddScene(project, 1000);
        scene.format.frameRate = 12;
        auto& text = scene.AppendChild(std::make_unique<MVObjectText>("Текст"));
        text.font = {.face = "DejaVu Sans", .size = 40};
        // At 12 frames a second the third frame begins at 2 * 1000 / 12 = 166.7, cut to 166. In
        // one case the text begins with that frame, in the other at 100, between two frames.
        text.origin = isFullScreen ? 100 : 166;  // the third frame begins at 166
        // A blend mode takes a video of the whole page; without one, the video covers only the
        // object.
        text.blendMode = isFullScreen ? 1 : 0;
        text.GetTransform().GetPosition().constant = {-0.8, -0.4};
        for (const int time : {166, 333, 500}) {
            MVString string;
            string.AppendText(std::string(time / 100, 'W'));
            // Keys count from the object's origin, so the time of the scene is converted. The
            // texts have 1, 3 and 5 letters, which makes a wrong key easy to see.
            text.GetText().SetKeyAtTime(string, static_cast<double>(time - text.origin));
        }
        // Both times, 340 and 510, lie just after the changes at 333 and 500, so a page that is
        // one frame late fails.
        ExpectSameLook(project, {0.34, 0.51});
    }
}

TEST_F(Html5PlayerTest, NestedCompositionsFadeAsAWhole) {
    MVProject project;
    MVSourceComposition& inner = AddScene(project, 1000);
    MVSourceComposition& scene = AddScene(project, 1000);
    // The first two squares overlap between -0.3 and -0.1. If each shape were faded by itself, the
    // lower one would shine through there; faded as a whole, only the upper one is seen. The third
    // stands apart.
    for (const double left : {-0.5, -0.3, 0.4}) {
        auto& shape = inner.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.GetVertexPath().SetRectangle(left, left / 2, 0.4, 0.4);
        shape.GetFillColor().constant = {left + 0.5, 0.5, 0};
    }
    scene.AppendChild(std::make_unique<MVObjectComposition>(&inner)).GetTransform().GetOpacity().constant = 0.5;
    ExpectSameLook(project, {0.5}, 0.002);
}

// They are paused until their words end.
TEST_F(Html5PlayerTest, PausedCompositionsStandStill) {
    MVProject project;
    MVSourceComposition& inner = AddScene(project, 1000);
    MVSourceComposition& scene = AddScene(project, 2000);
    auto& ball = inner.AppendChild(std::make_unique<MVObjectShape>("Мяч"));
    ball.GetVertexPath().SetEllipse({0, 0}, 0.2, 0.2);
    ball.duration = 1000;
    ball.GetTransform().GetPosition().SetKeyAtTime({-0.5, 0}, 0);
    ball.GetTransform().GetPosition().SetKeyAtTime({0.5, 0}, 1000);
    // One copy stops at the end of the inner scene and the other halfway, where the ball is in the
    // middle. The heights of 0.1 and -0.1 keep them apart. At 800 only the second stands still, at
    // 1800 both do.
    for (const int64_t stillFrom : {1000, 500}) {
        MVObject& shown = scene.AppendChild(std::make_unique<MVObjectComposition>(&inner));
        shown.duration = 2000;
        shown.stillFrom = stillFrom;
        shown.GetTransform().GetPosition().constant.y = stillFrom / 2500.0 - 0.3;
    }
    ExpectSameLook(project, {0.4, 0.9}, 0.002);

    auto& light = scene.AppendChild(std::make_unique<MVObjectShape>("Свет"));  // needs a video of the whole page
    light.GetVertexPath().SetEllipse({0.6, 0.3}, 0.1, 0.1);
    light.duration = 1000;
    light.blendMode = 4;
    // The light lasts 1000 and this looks at 1800, so the paused balls are what has to be right in
    // the video.
    ExpectSameLook(project, {0.9}, 0.002);
}

TEST_F(Html5PlayerTest, OutlinesAndMasksThatChange) {
    MVProject project;
    MVSourceComposition& scene = AddScene(project, 4000);
    auto& morph = scene.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    MVVertexPath& path = morph.GetVertexPath();
    path.SetRectangle(-0.7, -0.4, 0.3, 0.3);
    const MVVertices square = path.constant;
    MVVertices more = square;
    // Two more corners than the square has, so the outline changes between four and six points, in
    // both directions.
    for (const MVPoint p : {MVPoint{-0.8, 0}, {-0.8, -0.3}}) more.push_back({p, p, p});
    path.SetKeyAtTime(square, 0);
    path.SetKeyAtTime(more, 1600);
    path.SetKeyAtTime(square, 3000);
    morph.fillKind = MVObjectShape::Gradient;
    MVGradientParameter& gradient = morph.GetGradient();
    gradient.SetKeyAtTime({.stops = {{{1, 0, 0}, 0}, {{1, 1, 0}, 1}}}, 0);
    gradient.SetKeyAtTime({.stops = {{{0, 0, 1}, 0}, {{0, 1, 1}, 1, 0.5f}}}, 4000);
    // Set after the key at 4000 although it comes before it in time. Its stops aren't in order
    // either, and there are three of them against two in its neighbours.
    gradient.SetKeyAtTime({.stops = {{{0, 1, 1}, 1}, {{0, 0, 1}, 0}, {{1, 1, 1}, 0.3f}}}, 2200);
    for (const auto& key : gradient.Keys()) gradient.SetEaseHandles(key);

    auto& parent = scene.AppendChild(std::make_unique<MVObjectNull>("Центр"));
    parent.GetTransform().GetScale().SetKeyAtTime({0.2, 0.2}, 0);
    parent.GetTransform().GetScale().SetKeyAtTime({1, 1}, 4000);
    auto& masked = scene.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    masked.GetVertexPath().SetRectangle(-0.2, -0.4, 0.9, 0.8);
    // The shape grows with its parent from a fifth to full size, and its mask has to grow with it.
    masked.GetTransform().LinkParent(&parent.GetTransform());
    MVMask& mask = masked.GetMasks().AppendChild(std::make_unique<MVMask>());
    mask.GetVertexPath().SetRectangle(0, -0.2, 0.4, 0.4);
    mask.GetExpansion().constant = 5;
    ExpectSameLook(project, {0.1, 0.2, 0.4, 0.6, 0.75, 0.95});
}

TEST_F(Html5PlayerTest, SoftMasksGoOnBeyondThePage) {
    MVProject project;
    auto& shape = AddScene(project, 300).AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    // The page reaches from -0.89 to 0.89 across and from -0.5 to 0.5 down, so only the right edge
    // of shape and mask is in sight. The other edges are softened outside, and the page's border
    // must not look soft because of them.
    shape.GetVertexPath().SetRectangle(-1.5, -1, 2, 2);
    MVMask& mask = shape.GetMasks().AppendChild(std::make_unique<MVMask>());
    mask.GetVertexPath().SetRectangle(-1.5, -1, 2, 2);
    mask.GetFeather().constant = 20;
    mask.GetExpansion().constant = -5;
    ExpectSameLook(project, {0});
}

TEST_F(Html5PlayerTest, BrowsersWithoutFilters) {
    MVProject project;
    MVSourceComposition& scene = AddScene(project, 300);
    auto& shape = scene.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    shape.GetVertexPath().SetRectangle(-0.7, -0.4, 1.4, 0.8);
    shape.GetFillColor().constant = {0.1, 0.4, 1};
    shape.GetEffects().AppendChild(CloneEffectParams(EffectSepia));
    MVMask& mask = shape.GetMasks().AppendChild(std::make_unique<MVMask>());
    mask.GetVertexPath().SetRectangle(-0.5, -0.25, 1, 0.5);
    mask.GetFeather().constant = 20;
    // data.js belongs to the page, so a line put in front of its content takes the filter away
    // before the rest of that script runs. The sepia and the soft mask then have to be drawn
    // without it.
    const std::string page = Export(project), data = page + "/data.js";
    ASSERT_TRUE(
        WriteWholeFile(data, "delete CanvasRenderingContext2D.prototype.filter;\n" + ReadWholeFile(data).value_or("")));
    EXPECT_EQ(Browse(page, "100"), "");
    EXPECT_LT(Compare(scene, 100, page), 0.01);
}

TEST_F(Html5PlayerTest, ShapesOfSeveralFigures) {
    MVProject project;
    MVSourceComposition& scene = AddScene(project, 300);
    for (const bool winding : {false, true}) {
        auto& shape = scene.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.GetTransform().GetPosition().constant = {winding ? 0.4 : -0.4, 0};
        shape.GetStrokeWidth().constant = 0.02;
        MVVertexPath& path = shape.GetVertexPath();
        path.winding = winding;
        path.openPath = true;
        // One entry for a vertex: the fourth ends the first figure and closes it. The vertices of
        // the second figure have no such mark, which leaves it open.
        path.figureEnds = {0, 0, 0, MVPathLayout::Closed};
        // The squares overlap between -0.1 and 0.1, the area where the two ways of filling differ.
        for (const double from : {-0.3, -0.1}) {  // two squares that overlap; the second one is open
            for (const MVPoint p : {MVPoint{0, 0}, {0.4, 0}, {0.4, 0.4}, {0, 0.4}})
                path.AddVertex(p + MVPoint{from, from});
        }
    }
    auto& closed = scene.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    // So wide that an outline drawn around the empty figure in the middle would be plain to see.
    closed.GetStrokeWidth().constant = 0.3;
    MVVertexPath& path = closed.GetVertexPath();
    path.SetRectangle(-0.4, -0.4, 0.8, 0.8);
    path.figureEnds = {0, 0, 0, MVPathLayout::Closed};
    for (int i = 0; i < 4; ++i) path.AddVertex({0, 0});  // a hole that has yet to open
    ExpectSameLook(project, {0});
}

TEST_F(Html5PlayerTest, NothingIsLeftAroundAMask) {
    MVProject project;
    auto& shape = AddScene(project, 300).AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    shape.GetVertexPath().SetRectangle(-1, -0.5, 2, 1);
    MVMask& mask = shape.GetMasks().AppendChild(std::make_unique<MVMask>());
    // The mask begins at 320 - 76.5 = 243.5 pixels, so pixel 243 is half covered and pixels 0 to
    // 242 lie outside. Row 100 is within the mask's height, from 90 to 270.
    mask.GetVertexPath().SetRectangle(-76.5 / 360, -0.25, 2 * 76.5 / 360, 0.5);  // half of a pixel at each side
    // Reads pixels 0 to 242 of the row and counts the different byte values, alpha included. A
    // result of 1 means that the row is even right up to the mask.
    const char* const countColors = "new Set(screen2d.getImageData(0, 100, 243, 1).data).size";
    EXPECT_EQ(Browse(Export(project), "'" + WaitUntil("player.isPlaying") + "' 'drawFrame(0), " + countColors + "'"),
              "true\n1\n");
}

TEST_F(Html5PlayerTest, PlaysAsOftenAsSetOnceItIsSeen) {
    MVProject project;
    AddScene(project, 300);
    settings.loopCount = 2;
    const std::string page = Export(project), data = page + "/data.js";
    // Makes the page believe that it is hidden for its first 1500 milliseconds.
    const char* const startHidden =
        "Object.defineProperty(document, 'hidden', {get: () => performance.now() < 1500});\n";
    ASSERT_TRUE(WriteWholeFile(data, startHidden + ReadWholeFile(data).value_or("")));
    // The start must wait for the page to be seen, with 100 milliseconds to spare in the check.
    // Two rounds of 300 take at least 600 from then on, so counting must not begin while the page
    // is hidden.
    EXPECT_EQ(Browse(page, "'" + WaitUntil("player.isPlaying") + "' '" + WaitUntil("!player.isPlaying") +
                               "' 'player.startTime > 1400 && performance.now() - player.startTime >= 600'"),
              "true\ntrue\ntrue\n");
}

TEST_F(Html5PlayerTest, VideosKeepTheirPictureWhileTheySeek) {
    MVProject project;
    MVSourceComposition& scene = AddScene(project, 600);
    auto& shape = scene.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    shape.GetVertexPath().SetRectangle(-0.5, -0.3, 1, 0.6);
    shape.blendMode = 1;
    settings.loopCount = 1;
    // Replaces drawImage with a counter and goes back to 100 after the film has ended, which makes
    // the video seek. The expected [1, true] says that a picture was drawn even though the seek
    // was still under way.
    const char* const countPictures =
        "(() => { let drawn = 0; screen2d.drawImage = () => ++drawn; drawFrame(100); "
        "return [drawn, document.querySelector(\"video\").seeking]; })()";
    EXPECT_EQ(Browse(Export(project), "'" + WaitUntil("player.isPlaying") + "' '" + WaitUntil("!player.isPlaying") +
                                          "' '" + countPictures + "'"),
              "true\ntrue\n[1, true]\n");
}

// Some browsers tell nothing of a video's frames before it is played, and hang if its speed changes during a seek.
TEST_F(Html5PlayerTest, VideosInBrowsersThatNeedCare) {
    MVProject project;
    auto& shape = AddScene(project, 2000).AppendChild(std::make_unique<MVObjectShape>("Фигура"));
    shape.GetVertexPath().SetRectangle(-0.5, -0.3, 1, 0.6);
    shape.blendMode = 1;
    const std::string page = Export(project), data = page + "/data.js";
    // The replacement never calls back, so a player that waits for news of a frame before it
    // starts would hang here.
    ASSERT_TRUE(WriteWholeFile(
        data, "HTMLVideoElement.prototype.requestVideoFrameCallback = () => 0;\n" + ReadWholeFile(data).value_or("")));
    // Asks for a time at least 0.9 seconds away from the present one, whichever half of the film
    // is playing, so that the video must seek. The speed has to remain 1 meanwhile.
    const char* const seek =
        "(() => { const [video] = playedMedia, {element} = video; element.playbackRate = 1; "
        "video.follow(element.currentTime < 1 ? 1900 : 0); return [element.seeking, element.playbackRate]; })()";
    EXPECT_EQ(Browse(page, "'" + WaitUntil("player.isPlaying") + "' '" + seek + "'"), "true\n[true, 1]\n");
}

TEST_F(Html5PlayerTest, IsSharpOnDenseScreens) {
    MVProject project;
    AddScene(project, 300);
    // Changes the density after the page has started, so drawFrame has to notice it. The canvas
    // then has twice the pixels, 1280, and keeps its width of 640 on the page.
    EXPECT_EQ(Browse(Export(project), "'" + WaitUntil("player.isPlaying") +
                                          "' 'devicePixelRatio = 2; drawFrame(0); [canvas.width, canvas.clientWidth]'"),
              "true\n[1280, 640]\n");
}

TEST_F(Html5PlayerTest, PlaysSilentlyUntilAClickWhenSoundIsRefused) {
    MVProject project;
    MVSourceComposition& scene = AddScene(project, 5000);
    const std::string path = JoinPath(ScratchFolder(), "tone.wav");
    const LSoundWriterRef writer = CreatePcmFileWriter(path, 44100, 1, 16);
    writer->Write(std::vector<int32_t>(5 * 44100, 1000).data(), 5 * 44100);
    // The file must be complete before Export reads it.
    ASSERT_TRUE(writer->Finish());
    scene.AppendChild(std::make_unique<MVObjectSound>(MVAudioSource(path, 44100, 1, 5 * 44100)));
    // The page starts without a click, and browsers refuse sound until the user has done
    // something. The steps check that the film runs while the audio is paused, and that a click
    // then starts the audio.
    settings.usePressToPlay = false;
    const std::string audio = "document.querySelector(\"audio\")";
    EXPECT_EQ(Browse(Export(project), "'" + WaitUntil("player.isPlaying") + "' '" + audio + ".paused' click '" +
                                          WaitUntil("!" + audio + ".paused") + "'"),
              "true\ntrue\ntrue\n");
}
