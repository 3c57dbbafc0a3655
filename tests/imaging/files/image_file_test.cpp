/*
 * Checks loading and saving of image files with two small codecs in place of real ones. The file
 * extension picks a codec, which turns bytes into pixels or back, while a task context receives
 * status lines and can ask to stop. The tests look at the messages, the result and what is left
 * behind: no pixels after a failed load, and the old file after a failed save. The fixture
 * installs the codecs before each test and works in a scratch folder. The last test covers the
 * limits of the save settings.
 */
#include "imaging/files/image_file.h"

#include <filesystem>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/settings/settings.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;

namespace {

// Decodes a file of eight digits, which are the colour of a single pixel.
LResult DecodeDigits(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    task.SetStatusLine("...");
    task.SetProgress(0.5);
    image.Create(PixelBGRA32, 1, 1);
    image.Fill(static_cast<uint32_t>(std::stoul(std::string(file), nullptr, 16)));
    // The image is already filled when a wrong length is reported, so the loader has to drop the
    // pixels of a failed decoder.
    return file.size() == 8 ? LResult::Done : LResult::Failed;
}

LResult EncodeDigits(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings&, std::string& file) {
    // The text is written before the result is known. A caller that saved it without looking at
    // the result would replace a good file.
    file = testing::PrintToString(image.Row<uint32_t>(0)[0]);
    return task.ShouldStop() ? LResult::Cancelled : image.GetWidth() == 1 ? LResult::Done : LResult::Failed;
}

// The second codec has no encoder, so its files can be loaded but not saved.
constexpr LImageCodec kCodecs[] = {{"DIGITS", "dig digit", DecodeDigits, EncodeDigits},
                                   {"", "read", DecodeDigits, nullptr}};

// Writes down what a task reports: final messages begin with "! ", progress lines with their
// number. Setting stopped before the call makes the task find itself cancelled from the start.
class Diary : public LPlainTaskContext {
public:
    bool ShouldStop() override { return stopped; }
    void SetStatus(const std::string& text) override { lines.push_back("! " + text); }
    void SetStatusLine(const std::string& text, unsigned line) override {
        lines.push_back(std::to_string(line) + " " + text);
    }
    void SetProgress(double fraction) override { progress = fraction; }

    std::vector<std::string> lines;
    double progress = 0;
    bool stopped = false;
};

class ImageFile : public testing::Test {
protected:
    ImageFile() { SetImageCodecs(kCodecs); }

    std::vector<std::string> Load(const std::string& name) {
        Diary diary;
        result = LoadImageFileWithTask(diary, image, folder + name);
        // The image is shared by all loads of a test, so pixels of an earlier success must be gone
        // after a failure.
        EXPECT_EQ(image.HasPixels(), result == LResult::Done);
        return diary.lines;
    }
    std::vector<std::string> Save(const LImageBuffer& image, const std::string& name) {
        Diary diary;
        result = SaveImageFileWithTask(diary, image, folder + name);
        return diary.lines;
    }

    const std::string folder = ScratchFolder() + "/";
    LImageBuffer image;
    LResult result = LResult::Done;
};

}  // namespace

TEST_F(ImageFile, LoadingTellsWhatItDoes) {
    EXPECT_TRUE(WriteWholeFile(folder + "a.DIGIT", "80FF0000"));
    // The codec lists "digit" in small letters, so the extension is compared without regard to
    // case.
    EXPECT_THAT(Load("a.DIGIT"), ElementsAre("0 Загрузка a.DIGIT", "1 Декодирование образа DIGITS", "1 ..."));
    EXPECT_EQ(image.Row<uint32_t>(0)[0], 0x80FF0000u);

    EXPECT_TRUE(WriteWholeFile(folder + "b.dig", "12"));
    EXPECT_TRUE(WriteWholeFile(folder + "b.tar.gz", ""));
    std::filesystem::create_directory(folder + "c.dig");
    EXPECT_THAT(Load("b.dig").back(), "! Не удалось загрузить изображение.");
    // Only the last extension, gz, counts, and no codec has it. The decoder never sees the empty
    // text, on which std::stoul would throw.
    EXPECT_THAT(Load("b.tar.gz").back(), "! Не удалось распознать тип файла.");
    EXPECT_THAT(Load("c.dig").back(), "! Не удалось открыть файл.");
    EXPECT_THAT(Load("d.dig").back(), "! Файл не найден.");

    Diary stopped;
    stopped.stopped = true;
    EXPECT_EQ(LoadImageFileWithTask(stopped, image, folder + "a.DIGIT"), LResult::Cancelled);
    // The request to stop is noticed before even the first status line.
    EXPECT_TRUE(stopped.lines.empty());
}

TEST_F(ImageFile, EncodersGetStraightColors) {
    LImageBuffer image(PixelBGRA32, 1, 1, LAlpha::Premultiplied);
    image.Fill(0x80FF0000);
    EXPECT_THAT(Save(image, "a.dig"), ElementsAre("0 Сохранение a.dig", "1 Кодирование образа DIGITS"));
    // Fill stores the premultiplied 0x80800000, but the encoder must see 0x80FF0000. It writes the
    // number in decimal.
    EXPECT_EQ(ReadWholeFile(folder + "a.dig"), std::to_string(0x80FF0000u));
    LImageFormat format(PixelNV12, 1, 1);
    // NV12 has no strides of its own, and without them the buffer would get no memory.
    format.SetStrides(4, 4);
    LImageBuffer video(format);
    video.Fill(0xFFFFFFFF);
    Save(video, "a.dig");
    EXPECT_EQ(result, LResult::Done);
}

TEST_F(ImageFile, AFailedSaveLeavesTheOldFile) {
    EXPECT_TRUE(WriteWholeFile(folder + "a.dig", "old"));
    EXPECT_TRUE(WriteWholeFile(folder + "a.read", "old"));
    LImageBuffer good(PixelBGRA32, 1, 1);
    good.Fill(0xFFFFFFFF);
    const LImageBuffer bad(PixelBGRA32, 2, 1);
    EXPECT_THAT(Save(bad, "a.dig").back(), "! Не удалось сохранить изображение");
    // The encoder reads the first pixel without a check, so an image without pixels must be turned
    // away before it.
    EXPECT_THAT(Save(LImageBuffer(), "a.dig").back(), "! Не удалось сохранить изображение");
    EXPECT_THAT(Save(good, "a.read").back(), "! Формат файла не поддерживается.");
    EXPECT_THAT(Save(good, "a").back(), "! Не удалось распознать тип файла.");
    EXPECT_THAT(Save(good, "no/a.dig").back(), "! Не удалось открыть файл.");
    {
        // The disk is full only within these braces, so the cancelled save below isn't affected by
        // it.
        const FullDisk full(4);
        EXPECT_THAT(Save(good, "a.dig").back(), "! Не удалось записать файл.");
    }
    Diary stopped;
    stopped.stopped = true;
    EXPECT_EQ(SaveImageFileWithTask(stopped, good, folder + "a.dig"), LResult::Cancelled);
    EXPECT_EQ(ReadWholeFile(folder + "a.dig"), "old");
    // The two are a.dig and a.read from the beginning. Any temporary file of a failed save must be
    // removed.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 2) << "nothing else is left";
}

TEST_F(ImageFile, SettingsStayInTheirLimits) {
    WriteSetting("Images", "JPEGQuality", "150");
    WriteSetting("Images", "JPEG2000Quality", "101");
    WriteSetting("Images", "JPEG2000Mode", "7");
    WriteSetting("Images", "PNMType", "-1");
    WriteSetting("Images", "WebPQuality", "40");
    LImageSaveSettings settings;
    settings.Read("Images");
    EXPECT_EQ(settings.jpegQuality, 100);
    EXPECT_EQ(settings.jpeg2000Quality, 90);
    EXPECT_TRUE(settings.jpeg2000Lossy);
    // A bad value isn't simply moved to the nearest limit: -1 gives 5, although 4 is accepted
    // below.
    EXPECT_EQ(settings.pnmType, 5);
    EXPECT_EQ(settings.webpQuality, 40);

    // The five fields checked above get other values here, so one that Write or Read forgets would
    // show.
    const LImageSaveSettings all = {.jpegQuality = 1,
                                    .jpeg2000Quality = 2,
                                    .jpeg2000Lossy = false,
                                    .webpQuality = 3,
                                    .bmpHasAlpha = false,
                                    .pnmType = 4,
                                    .pnmThreshold = 5};
    all.Write("Images");
    settings.Read("Images");
    EXPECT_EQ(settings, all);
}
