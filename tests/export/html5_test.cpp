// Tests exported web pages without a browser; html5_player_test.cpp uses one.
#include <gmock/gmock.h>

#include "audio/files/wave.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "effects/records/object_effects.h"
#include "export/html5/convert.h"
#include "export/html5/data_script.h"
#include "export/html5/export_html5.h"
#include "imagecodecs/codecs.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "tests/dialogs/dialogs_test.h"
#include "tests/support/stopped_task.h"
#include "tests/support/videos.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using File = MVHtml5Object::File;

LPlainTaskContext task;

class Html5Test : public DialogsTest {
protected:
    Html5Test() {
        RegisterImageCodecs();
        settings.Load();
        settings.canvas = {640, 360};
        project.activeComposition = scene.Serial();
    }

    template <class Object, class... Args>
    Object& Add(const Args&... args) {
        return scene.AppendChild(std::make_unique<Object>(args...));
    }
    MVObjectShape& AddSquare() {
        auto& shape = Add<MVObjectShape>("Квадрат");
        shape.GetVertexPath().SetRectangle(-0.25, -0.25, 0.5, 0.5);
        return shape;
    }

    std::string WriteData() { return WriteHtml5DataScript(ConvertCompositionForHtml5(scene, settings), settings); }
    // Evaluates an expression over the page's data in JavaScript.
    std::string Evaluate(const std::string& expression) {
        const std::string file = ScratchFolder() + "/data.js";
        EXPECT_TRUE(WriteWholeFile(file, WriteData() + "const objects = project.active().objects;\n" +
                                             "console.log(JSON.stringify(" + expression + "));"));
        std::string result = RunTool("node " + file);
        if (result.ends_with('\n')) result.pop_back();
        return result;
    }

    MVObjectImage& AddPhoto(bool isTransparent = false) {
        LImageBuffer pixels(PixelBGRA32, 64, 48);
        pixels.Fill(isTransparent ? 0x80FF0000 : 0xFFFF0000);
        const std::string path = ScratchFolder() + "/photo.png";
        EXPECT_TRUE(SaveImageFile(pixels, path));
        return Add<MVObjectImage>(MVImageSource(path, pixels.GetFormat()));
    }
    void AddTone() {
        const std::string path = ScratchFolder() + "/tone.wav";
        const LSoundWriterRef writer = CreatePcmFileWriter(path, 44100, 1, 16);
        writer->Write(std::vector<int32_t>(44100, 1 << 18).data(), 44100);
        ASSERT_TRUE(writer->Finish());
        Add<MVObjectSound>(MVAudioSource(path, 44100, 1, 44100));
    }
    static void AddEffect(MVObject& object, MVEffectId id, bool hasKeys = false) {
        auto effect = CloneEffectParams(id);
        if (hasKeys) CollectParameters(*effect).back()->AddKeyAtTime(100);
        object.GetEffects().AppendChild(std::move(effect));
    }

    const std::string folder = ScratchFolder() + "/page";
    MVProject project;
    MVSourceComposition& scene =
        *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Сцена", LAspectRatio{16, 9}, 10'000));
    MVManagerFileCache cache;
    MVHtml5ExportSettings settings;
};

}  // namespace

TEST_F(Html5Test, KeysAreThoseOfTheComposition) {
    const RussianLocale locale;
    MVObjectShape& shape = AddSquare();
    shape.origin = 1000;
    shape.inPoint = 500;
    shape.duration = 2000;
    auto& rotation = shape.GetTransform().GetRotation();
    rotation.SetKeyAtTime(0, 0);
    rotation.SetKeyAtTime(90.5, 2000).previous = {-100, 0.25};
    shape.GetTransform().GetOpacity().constant = std::nan("");
    EXPECT_EQ(Evaluate("objects.map(o => [o.type, o.start, o.stop, o.inpoint])"), "[[1003,1000,3000,500]]");
    EXPECT_EQ(Evaluate("objects[0].transform.rotation"),
              R"([{"time":1000,"value":[0]},{"time":3000,"value":[90.5],"cp1":{"time":-100,"value":[0.25]}}])");
    EXPECT_EQ(Evaluate("objects[0].opacity"), R"([{"time":0,"value":[0]}])");
    settings.loopCount = 2;
    EXPECT_EQ(Evaluate("[project.active().aspect, project.width, project.loops]"), "[1.777778,640,2]");
}

TEST_F(Html5Test, NothingIsSeenBetweenClips) {
    for (const int64_t end : {80, 99, 100, 101}) {  // a frame begins at 100
        scene.RemoveChildren();
        AddSquare().duration = end;
        AddSquare().origin = std::max<int64_t>(end, 100);
        EXPECT_EQ(Evaluate("objects.some(o => o.start == 0 && o.stop >= Math.max(...objects.map(o => o.start)))"),
                  "true")
            << end;
    }
    scene.RemoveChildren();
    scene.duration = 100;
    AddSquare().duration = 80;
    EXPECT_EQ(Evaluate("objects[0].stop"), "100") << "nor at the end";
}

TEST_F(Html5Test, ClipsAreNotSeenWithTheNextOne) {
    MVSourceComposition inner("Внутри", {16, 9}, 80);
    Add<MVObjectComposition>(&inner);
    Add<MVObjectComposition>(&inner).origin = 66;  // on the frame within which the first one ends
    EXPECT_EQ(Evaluate("objects.map(o => [o.start, o.stop])"), "[[66,146],[0,66]]");

    scene.Objects()[0].duration = 98;
    scene.Objects()[1].origin = 100;
    Add<MVObjectComposition>(&inner).duration = 99;
    EXPECT_EQ(Evaluate("objects.map(o => [o.start, o.stop])"), "[[0,100],[100,180],[0,100]]") << "all frames are whole";
}

TEST_F(Html5Test, OutlinesAndTheirFill) {
    MVObjectShape& line = AddSquare();
    line.fillKind = MVObjectShape::None;
    line.GetVertexPath().openPath = true;
    MVVertexPath& path = AddSquare().GetVertexPath();
    path.SetKeyAtTime(path.constant, 0);
    MVVertices more = path.constant;
    more.push_back({{1, 1}, {1, 1}, {1, 1}});
    path.SetKeyAtTime(more, 500);
    EXPECT_EQ(Evaluate("objects.map(({shape: s}) => [!!s.color, !!s.isOpen, s.vertexList.length])"),
              "[[true,false,5],[false,true,4]]");
    EXPECT_EQ(Evaluate("objects[0].shape.vertexList.map(({v}) => v.length)"), "[2,2,2,2,1]");
    EXPECT_EQ(Evaluate("objects[0].shape.counts.map(({count}) => count)"), "[4,5]");
}

// Special characters in texts must not end the script's strings.
TEST_F(Html5Test, TextsAndFontsStayTexts) {
    auto& text = Add<MVObjectText>("Текст");
    text.font = {.face = "Arial", .size = 40};
    MVString string;
    string.AppendText("</script>'\"\\");
    string.AddCommand(LTextFormat::Bold, 1);
    string.AppendText("\r\nжир\tно");
    string.AddCommand(LTextFormat::Bold, 0);
    string.AppendText(std::string(1000, 'x'));
    text.GetText().constant = string;
    EXPECT_EQ(Evaluate("objects[0].text.strings[0].text.map(({subtext}) => decodeURIComponent(subtext))"),
              R"(["</script>'\"\\\n","жир    но",")" + std::string(1000, 'x') + "\"]");
    EXPECT_EQ(Evaluate("objects[0].text.strings[0].text.map(({font}) => font.split('px')[0])"),
              R"(["30.5882","bold 30.5882","30.5882"])");

    settings.cacheUnsafeFonts = false;
    text.font.face = "O'Neil \"</script>\"\n";
    text.GetText().constant.SetText("x");
    EXPECT_THAT(Evaluate("objects[0].text.font"), HasSubstr("px"));
    EXPECT_THAT(WriteData(), Not(HasSubstr("</script>")));
}

TEST_F(Html5Test, HeavyFontsBecomeBold) {
    settings.saveVideo = false;
    auto& text = Add<MVObjectText>("Текст");
    text.font.face = "DejaVu Sans Bold";
    MVString string;
    string.AppendText("Чёрный");
    string.AddCommand(LTextFormat::Font, string.FindOrAddFont("DejaVu Serif"));
    string.AppendText("белый");
    text.GetText().SetKeyAtTime(string, 0);
    string.AppendText("!");
    text.GetText().SetKeyAtTime(string, 1000);
    text.GetTransform().GetAnchor().constant = {text.GetExtent().right, 0};
    EXPECT_EQ(Evaluate("objects[0].text.strings[0].text.map(({font}) => font.match(/bold|Arial/g))"),
              R"([["bold","Arial"],["Arial"]])");
    const MVHtml5Scene converted = ConvertCompositionForHtml5(scene, settings);
    const MVObject& shown = *converted.compositions[0].objects[0].object;
    EXPECT_NEAR(shown.GetTransform().GetAnchor().constant.x, shown.GetExtent().right, 1e-6);
}

// Checks how each kind of object is exported, with and without videos, and what the report says about it.
TEST_F(Html5Test, WhatIsRendered) {
    const auto addText = [&](const char* font) -> MVObjectText& {
        auto& text = Add<MVObjectText>("Текст");
        text.font.face = font;
        text.GetText().constant.SetText("Текст");
        return text;
    };
    const auto addTypewriter = [&](const char* font) {
        MVObjectText& text = addText(font);
        text.animationMode = MVTextAnimation::Typewriter;
        text.GetTextAnimParam(MVPropertyId::TextAnimation).SetKeyAtTime(0, 0);
        text.GetTextAnimParam(MVPropertyId::TextAnimation).SetKeyAtTime(1, 1000);
    };
    struct {
        const char* name;
        std::function<void()> add;
        File withVideos, without;
        const char* problem = "";  // reported if videos are off
    } const cases[] = {
        {"shape", [&] { AddSquare(); }, File::None, File::None},
        {"erased shape", [&] { AddSquare().AddEraserPoint({}, 20); }, File::Picture, File::Picture},
        {"sepia", [&] { AddEffect(AddSquare(), EffectSepia, true); }, File::None, File::None},
        {"tint", [&] { AddEffect(AddSquare(), EffectTint); }, File::Picture, File::Picture},
        {"keyed tint", [&] { AddEffect(AddSquare(), EffectTint, true); }, File::Video, File::None,
         "Эффект Окрашивание не поддерживается HTML5 и был отклонен."},
        {"keyed sepia before tint",
         [&] {
             MVObject& square = AddSquare();
             AddEffect(square, EffectSepia, true);
             AddEffect(square, EffectTint);
         },
         File::Video, File::Picture},
        {"echo", [&] { AddEffect(AddSquare(), EffectEcho); }, File::None, File::None},
        {"photo", [&] { AddPhoto(); }, File::Picture, File::Picture},
        {"text", [&] { addText("Arial"); }, File::None, File::None},
        {"rare font", [&] { addText("DejaVu Serif"); }, File::Picture, File::Picture},
        {"keyed text in a rare font", [&] { addText("DejaVu Serif").GetText().AddKeyAtTime(1000); }, File::Video,
         File::None,
         "Текстовый объект имеет анимированные параметры и не может быть кэширован как изображение. Шрифт изменен на "
         "'Arial', чтобы убедиться, что он поддерживается HTML5."},
        {"rare font on two slides",
         [&] {
             MVObjectText& text = addText("DejaVu Serif");
             for (const double time : {0, 1000}) text.GetFillColor().AddKeyAtTime(time);
         },
         File::Picture, File::Picture},
        {"typewriter", [&] { addTypewriter("Arial"); }, File::Video, File::None,
         "Анимация символов не поддерживается HTML5 и была отклонена."},
        {"typewriter in a rare font", [&] { addTypewriter("DejaVu Serif"); }, File::Video, File::Picture,
         "Анимация символов не поддерживается HTML5 и была отклонена."},
        {"snow on a turning square",
         [&] {
             MVObject& square = AddSquare();
             AddEffect(square, EffectSnow);
             square.GetTransform().GetRotation().SetKeyAtTime(0, 0);
             square.GetTransform().GetRotation().SetKeyAtTime(90, 1000);
         },
         File::FullScreenVideo, File::None, "Эффект Снег не поддерживается HTML5 и был отклонен."},
        {"blended", [&] { AddSquare().blendMode = 3; }, File::FullScreenVideo, File::None,
         "Режим смешивания не поддерживается HTML5 и был проигнорирован"},
    };
    for (const auto& [name, add, withVideos, without, problem] : cases) {
        scene.RemoveChildren();
        add();
        for (const bool saveVideo : {true, false}) {
            settings.saveVideo = saveVideo;
            const MVHtml5Scene converted = ConvertCompositionForHtml5(scene, settings);
            ASSERT_EQ(converted.compositions[0].objects.size(), 1u) << name;
            EXPECT_EQ(converted.compositions[0].objects[0].file, saveVideo ? withVideos : without) << name;
            const auto* const shown = converted.compositions[0].objects[0].object.get();
            const bool isSepiaLive =
                name == std::string("sepia") || (name == std::string("keyed sepia before tint") && !saveVideo);
            EXPECT_EQ(shown->GetEffects().GetChildren().size(), isSepiaLive) << name;
            const std::string told = converted.problems.empty() ? "" : converted.problems[0].message;
            EXPECT_EQ(told, saveVideo ? "" : problem) << name;
        }
    }
}

TEST_F(Html5Test, FullScreenIntervals) {
    const auto add = [](MVSourceComposition& to, int64_t origin, int64_t inPoint, int64_t duration) {
        auto& shape = to.AppendChild(std::make_unique<MVObjectShape>(""));
        shape.origin = origin;
        shape.inPoint = inPoint;
        shape.duration = duration;
        shape.blendMode = 1;
    };
    MVSourceComposition inner("Внутри", {16, 9}, 4000);
    add(inner, 500, 0, 1000);
    add(inner, 3500, 0, 1000);  // longer than its composition is shown
    auto& nested = scene.AppendChild(std::make_unique<MVObjectComposition>(&inner));
    nested.origin = 5000;
    add(scene, -500, 0, 1000);
    add(scene, 200, 300, 1500);  // adjoins the previous one
    add(scene, 9500, 0, 5000);
    add(scene, 10'000, 0, 1000);  // never visible
    EXPECT_THAT(CollectFullScreenIntervals(scene),
                ElementsAre(MVHtml5Interval{0, 2000}, MVHtml5Interval{5500, 6500}, MVHtml5Interval{8500, 9000},
                            MVHtml5Interval{9500, 10'000}));
}

// What is seen when it stands still stays until its end, also in a composition within it.
TEST_F(Html5Test, FullScreenIntervalsInPausedCompositions) {
    MVSourceComposition clip("Внутри", {16, 9}, 1000), middle("Между ними", {16, 9}, 1000);
    for (const int64_t start : {200, 600}) {
        auto& shape = clip.AppendChild(std::make_unique<MVObjectShape>(""));
        shape.origin = start;
        shape.duration = 300;
        shape.blendMode = 1;
    }
    middle.AppendChild(std::make_unique<MVObjectComposition>(&clip));
    auto& shown = scene.AppendChild(std::make_unique<MVObjectComposition>(&middle));
    shown.duration = 5000;
    for (const auto& [stillFrom, expected] : {std::pair{400, MVHtml5Interval{200, 5000}}, {550, {200, 500}}}) {
        shown.stillFrom = stillFrom;
        EXPECT_THAT(CollectFullScreenIntervals(scene), ElementsAre(expected)) << stillFrom;
    }
}

// A composition that is shown twice gets two sets of files, each with its own size and time.
TEST_F(Html5Test, NestedCompositions) {
    auto& inner =
        *project.compositions.emplace_back(std::make_unique<MVSourceComposition>("Внутри", LAspectRatio{1, 1}, 4000));
    auto& parent = inner.AppendChild(std::make_unique<MVObjectNull>("Родитель"));
    auto& shape = inner.AppendChild(std::make_unique<MVObjectShape>("Форма"));
    shape.GetVertexPath().SetRectangle(0, 0, 0.5, 0.5);
    shape.origin = 300;
    shape.GetTransform().LinkParent(&parent.GetTransform());
    shape.GetTransform().parentDelay = 300;
    parent.GetTransform().GetRotation().SetKeyAtTime(90, 100);
    for (const double speed : {1.0, 2.0}) {
        auto& nested = scene.AppendChild(std::make_unique<MVObjectComposition>(&inner));
        nested.origin = 9000;
        nested.ChangeSpeed(speed);
    }
    EXPECT_EQ(Evaluate("objects.map(o => [o.composition, o.start, o.stop, o.inpoint])"),
              "[[2,9000,10000,0],[1,9000,10000,0]]");
    const std::string keys =
        "project.compositions.slice(1).map(({objects}) => objects.map(o => [o.type, "
        "objects.findIndex(({id}) => id === o.transform.parent), "
        "o.transform.rotation[0].time]))";
    EXPECT_EQ(Evaluate(keys), "[[[1003,1,0],[1006,-1,400]],[[1003,1,0],[1006,-1,200]]]");
}

TEST_F(Html5Test, FilesOfAPage) {
    settings.saveVideo = true;
    settings.loopCount = 2;
    AddPhoto();
    AddPhoto(true);
    AddTone();
    Add<MVObjectImage>(MVImageSource("/missing.png", LImageFormat(PixelBGRA32, 10, 10))).SetName("Пропало");
    MVObjectShape& shape = AddSquare();
    AddEffect(shape, EffectTint, true);
    shape.duration = 1000;
    MVObjectShape& blended = AddSquare();
    blended.blendMode = 1;
    blended.duration = 500;
    MVHtml5ExportJob job(project, cache, settings, folder);
    ASSERT_EQ(ExportHtml5(task, job), LResult::Done);
    std::vector<std::string> names;
    for (LDirectoryIterator file(folder); file.Next();) names.push_back(PathExtension(file.Name()));
    std::ranges::sort(names);
    EXPECT_THAT(names, ElementsAre(".html", ".jpg", ".js", ".js", ".mp3", ".mp4", ".mp4", ".png"));
    ASSERT_EQ(job.problems.size(), 1u);
    EXPECT_EQ(job.problems[0].object, "Пропало");
    EXPECT_TRUE(job.problems[0].isSkipped);
}

// A trimmed video shows the same frames as in the editor. If it is masked, its alpha is stored below the colours.
TEST_F(Html5Test, Videos) {
    settings.saveVideo = true;
    settings.canvas = {1600, 880};  // so that the page doesn't scale the video
    for (const char* const change : {"", "colours", "mask"}) {
        const bool isMasked = change == std::string("mask");
        scene.RemoveChildren();
        const LMediaVideoFormat format(LImageFormat(PixelYUV420P, kTestVideoSize.width, kTestVideoSize.height),
                                       kTestVideoRate);
        auto& object = Add<MVObjectVideo>(
            MVVideoSource(TestVideo("video.mp4"), format, 10'000, kTestSoundRate, 1, 10 * kTestSoundRate));
        object.origin = 1000;
        object.inPoint = 2000;
        object.duration = 500;
        if (change == std::string("colours")) {
            AddEffect(object, EffectColorAdjust);
            AddEffect(object, EffectEcho);
        }
        if (isMasked) {
            object.GetMasks().AppendChild(MVMask::CreateRectangular({-1, -1, 0, 1}, "Маска"));
        }
        MVHtml5ExportJob job(project, cache, settings, folder + change);
        ASSERT_EQ(ExportHtml5(task, job), LResult::Done);
        const std::string video = job.folder + "/1.mp4";
        EXPECT_EQ(ProbeVideo(video, "stream=width,height,nb_frames"), isMasked ? "176,288,15\n" : "176,144,15\n");
        // Browsers ignore the colour matrix if these are missing.
        EXPECT_EQ(ProbeVideo(video, "stream=color_transfer,color_primaries"), "bt709,bt709\n");
        EXPECT_NEAR(std::stod(ProbeVideo(job.folder + "/2.mp3", "format=duration")), 0.5, 0.06);
        const std::string picture = ScratchFolder() + "/first.bmp";
        RunTool("ffmpeg -v error -i " + video + " -frames:v 1 " + picture);
        LImageBuffer first;
        ASSERT_TRUE(LoadImageFile(first, picture));
        if (!isMasked) {
            EXPECT_EQ(NumberInFrame(first), 60);
            continue;
        }
        ASSERT_TRUE(first.GetType() == PixelBGRA32 || first.GetType() == PixelBGR24);
        const size_t bytes = first.GetType() == PixelBGRA32 ? 4 : 3;
        EXPECT_GT(first.Row(200)[40 * bytes], 250);
        EXPECT_LT(first.Row(200)[130 * bytes], 5);
        EXPECT_NEAR(first.Row(20)[91 * bytes], first.Row(20)[86 * bytes], 20) << "no black is mixed into the edge";
    }
}

// Otherwise the object would be missing on the page, though the user was told that it has been saved.
TEST_F(Html5Test, AFileThatVanishesIsNamed) {
    const std::string path = AddPhoto().GetSource()->path;
    struct PulledOut : LPlainTaskContext {
        explicit PulledOut(const std::string& file) : path(file) {}
        void SetStatusLine(const std::string&, unsigned) override { unlink(path.c_str()); }
        const std::string path;
    } pulledOut(path);
    MVHtml5ExportJob job(project, cache, settings, folder);
    EXPECT_EQ(ExportHtml5(pulledOut, job), LResult::Failed);
    EXPECT_THAT(job.error, HasSubstr(path));
    EXPECT_FALSE(FileExists(folder));
}

// An export that fails or is cancelled leaves no files.
TEST_F(Html5Test, StoppedAndFailed) {
    settings.saveVideo = true;
    AddPhoto();
    AddTone();
    MVObjectShape& shape = AddSquare();
    AddEffect(shape, EffectTint, true);
    shape.duration = 200;
    LResult result = LResult::Cancelled;
    int stops = 0;
    for (int questions = 0; result == LResult::Cancelled; questions += 1 + questions / 4, ++stops) {
        MVHtml5ExportJob job(project, cache, settings, folder);
        StoppedTask stopped(questions);
        result = ExportHtml5(stopped, job);
        EXPECT_EQ(FileExists(folder), result == LResult::Done) << questions;
    }
    EXPECT_EQ(result, LResult::Done);
    EXPECT_GT(stops, 5);

    MVHtml5ExportJob again(project, cache, settings, folder);
    EXPECT_EQ(ExportHtml5(task, again), LResult::Failed);
    EXPECT_TRUE(FileExists(folder)) << "that of somebody else";
    for (const size_t room : {100, 1000, 5000, 10'000}) {
        const FullDisk full(room);
        MVHtml5ExportJob job(project, cache, settings, folder + "2");
        EXPECT_EQ(ExportHtml5(task, job), LResult::Failed) << room;
        EXPECT_FALSE(FileExists(job.folder)) << room;
    }
}
