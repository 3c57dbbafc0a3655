// Exported videos, checked with ffprobe and ImageMagick.
#include <gmock/gmock.h>

#include "audio/core/samples.h"
#include "audio/files/wave.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "export/run/discs.h"
#include "export/run/run_export.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/time_math.h"
#include "tests/dialogs/dialogs_test.h"
#include "tests/support/fake_drive.h"
#include "tests/support/images.h"
#include "tests/support/stopped_task.h"
#include "tests/support/videos.h"

using platform::Driver;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// For the tests that call RunExportJob directly, with no progress dialog.
LPlainTaskContext task;

// Tests change `settings` and `project` first and then make a job from them, directly or through
// Export. Both members are new for each test, so nothing has to be restored.
class ExportJobTest : public DialogsTest {
protected:
    // A composition of 0.3 seconds with a red square in the middle.
    ExportJobTest() {
        RegisterImageCodecs();
        // Tests choose presets by name, such as "TV PAL", so the presets have to be written first.
        WriteAllPresets();
        auto composition = std::make_unique<MVSourceComposition>("Сцена", LAspectRatio{16, 9}, 3000);
        // With no background, everything around the square stays transparent, which
        // PicturesKeepTransparency relies on.
        composition->background = MVSourceComposition::None;
        auto& shape = composition->AppendChild(std::make_unique<MVObjectShape>("Квадрат"));
        shape.GetVertexPath().SetRectangle(-0.25, -0.25, 0.5, 0.5);
        shape.GetFillColor().constant = {1, 0, 0};
        // Times are in milliseconds. The video ends with the last object, after 300, and not at
        // the 3000 given to the composition.
        shape.duration = 300;
        // The serial number must be read before the next line moves the composition away and
        // leaves the pointer null.
        project.activeComposition = composition->Serial();
        project.compositions.push_back(std::move(composition));
        settings.computer.path = folder + "/video.mp4";
        settings.pictures.folder = folder + "/pictures";
        settings.pictures.width = 64;
        settings.pictures.height = 36;
    }

    void AddSound() {
        // The sound goes to a folder other than `folder`, where tests expect to find nothing but
        // the exported video.
        const std::string path = JoinPath(ScratchFolder(), "tone.wav");
        const LSoundWriterRef writer = CreatePcmFileWriter(path, 44100, 1, 16);
        // 13230 samples at 44100 per second last 0.3 seconds, as long as the square. The temporary
        // vector lives until Write has returned.
        writer->Write(std::vector<int32_t>(13230, kFullScale / 2).data(), 13230);
        // A failed ASSERT only leaves this function; the test that called it goes on.
        ASSERT_TRUE(writer->Finish());
        project.GetActiveComposition()->AppendChild(
            std::make_unique<MVObjectSound>(MVAudioSource(path, 44100, 1, 13230)));
    }

    // Exports with a script that answers the dialogs, and returns the job's error.
    std::string Export(
        LResult expected, const MVExportServices& services,
        const std::function<void(Driver& user)>& script = [](Driver&) {}) {
        MVExportJob job(project, cache, settings);
        Drive([&] { EXPECT_EQ(RunExportWithProgress(&owner, job, services), expected) << job.error; }, script);
        // Whatever the result was, no folder with a leading dot may remain among the caches, so
        // each call also checks that the job cleaned up its work.
        for (LDirectoryIterator left(GetCachesFolder()); left.Next();) {
            EXPECT_FALSE(left.IsFolder() && left.Name().starts_with('.')) << left.Name();
        }
        return job.error;
    }
    // The image path is used as long as a test doesn't choose a drive by setting disc.drive.
    void ChooseDisc(MVDestination destination, const std::string& name) {
        settings.destination = destination;
        settings.disc.name = name;
        settings.disc.imagePath = folder + "/disc.iso";
    }
    // A full disk or a cancelled export must not leave an image file.
    void ExpectNoUnfinishedImage() {
        // Another name than the one ChooseDisc sets, as that image already exists from the
        // successful export. This function changes the settings and the lengths of the objects, so
        // it belongs at the end of a test.
        settings.disc.imagePath = folder + "/other.iso";
        {
            // The block ends the shortage of space before the next export, which must fail by
            // being cancelled and for no other reason.
            const FullDisk full(20'000);
            EXPECT_THAT(Export(LResult::Failed, discServices), HasSubstr("места"));
        }
        // Three seconds of video instead of 0.3 give the script time to cancel while the export
        // runs.
        for (MVObject& object : project.GetActiveComposition()->Objects()) object.duration = 3000;
        Export(LResult::Cancelled, discServices, [](Driver& user) {
            // Escape asks whether to stop, and Return confirms it.
            user.key("Escape");
            user.key("Return");
        });
        EXPECT_FALSE(FileExists(settings.disc.imagePath));
    }

    // Members are initialized before the constructor's body, which builds its paths from this
    // folder.
    const std::string folder = ScratchFolder();
    const MVExportServices discServices{.discs = MakeDiscService({})};
    MVProject project;
    MVManagerFileCache cache;
    MVExportSettings settings;
};

}  // namespace

TEST_F(ExportJobTest, AVideoIsWhatTheSettingsSay) {
    AddSound();
    struct {
        const char* preset;
        const char* expected;
    } const videos[] = {
        {"Widescreen TV", "1024,576,30000/1001"}, {"YouTube 480p", "854,480,30000/1001"}, {"TV PAL", "768,576,25/1"}};
    for (const auto& [preset, expected] : videos) {
        settings.computer.preset = preset;
        MVExportJob job(project, cache, settings);
        // The length is known as soon as the job is made, before anything is exported.
        EXPECT_EQ(job.length, 300);
        ASSERT_EQ(RunExportJob(task, job), LResult::Done) << job.error;
        EXPECT_THAT(ProbeVideo(job.path, "stream=width,height,r_frame_rate", "-select_streams v"), HasSubstr(expected));
        // The source is mono, but the video gets two channels.
        EXPECT_THAT(ProbeVideo(job.path, "stream=codec_name,channels", "-select_streams a"), HasSubstr("aac,2"));
        // The tolerance is one frame of the slowest preset: 1 / 25 = 0.04 seconds.
        EXPECT_NEAR(std::stod(ProbeVideo(job.path, "format=duration")), 0.3, 0.04) << preset;
    }
    // All three exports wrote to the same path, so each replaced the one before and left no other
    // file.
    EXPECT_THAT(FilesIn(folder), ElementsAre("video.mp4"));
}

TEST_F(ExportJobTest, AFileThatVanishesIsNamed) {
    AddSound();
    // Made while the sound file is still whole, so the damage done below is found only when the
    // job runs.
    MVExportJob job(project, cache, settings);
    // The cast holds because AddSound has just appended the sound as the last object.
    const auto& object = static_cast<MVObjectSound&>(project.GetActiveComposition()->Objects().back());
    const std::string sound = object.GetSource()->path;
    ASSERT_TRUE(WriteWholeFile(sound, "short"));
    Drive([&] { EXPECT_EQ(RunExportWithProgress(&owner, job, {}), LResult::Failed); }, [](Driver&) {});
    EXPECT_THAT(job.error, HasSubstr(sound));
    EXPECT_FALSE(FileExists(settings.computer.path));
    // Now the file is gone before Export makes its job, and the same project must export without
    // an error.
    unlink(sound.c_str());
    EXPECT_EQ(Export(LResult::Done, {}), "") << "the user knew that it is missing";
}

// An object that begins on a frame of the composition appears on the same frame of the video.
TEST_F(ExportJobTest, CutsStayOnTheirFrames) {
    constexpr double kCinemaRate = 23.976;
    MVSourceComposition& composition = *project.GetActiveComposition();
    composition.format.frameRate = kCinemaRate;
    // Frame 24 begins at 24 / 23.976 = 1.001 seconds, so a time rounded the wrong way would show
    // as a shift by one frame.
    composition.Objects().front().origin = TimeOfFrame(24, kCinemaRate);
    settings.output.SelectProfile(LOutputKind::Mp4, "ExportTest");
    settings.output.frameRate = kCinemaRate;
    settings.output.changeFrameRate = settings.output.fixedFrameRate = true;
    MVExportJob job(project, cache, settings);
    ASSERT_EQ(RunExportJob(task, job), LResult::Done) << job.error;
    // ffmpeg crops the 2 by 2 pixels in the middle of each frame and scales them to one gray
    // pixel, so the output has one byte for each frame and a byte's index is its frame number.
    const std::string middles =
        RunTool("ffmpeg -v error -i " + job.path + " -vf crop=2:2,scale=1:1,format=gray -f rawvideo -");
    // Red has a gray level of about 54 to 76, depending on the color matrix. That is above 32 and
    // below 128, so it works whether char is signed or not. 24 dark frames, numbered 0 to 23, must
    // come first.
    EXPECT_EQ(std::ranges::find_if(middles, [](char level) { return level > 32; }) - middles.begin(), 24);
}

TEST_F(ExportJobTest, PicturesKeepTransparency) {
    settings.destination = MVDestination::ImageSequence;
    settings.pictures.format = 5;
    ASSERT_TRUE(CreateFolderTree(settings.pictures.folder));
    MVExportJob job(project, cache, settings);
    ASSERT_EQ(RunExportJob(task, job), LResult::Done) << job.error;
    const std::vector<std::string> files = FilesIn(job.path);
    // 0.3 seconds make nine pictures, 00001 to 00009, and the tenth file is the sound, written
    // although the project has none. It sorts last because digits come before letters.
    EXPECT_EQ(files.size(), 10u);
    EXPECT_EQ(files.back(), "sound.wav");
    const std::string pixels = ReadImages({JoinPath(job.path, "00009.png")});
    // Four bytes for each pixel of a 64 by 36 picture, with no header or row padding.
    ASSERT_EQ(pixels.size(), 64u * 36 * 4);
    EXPECT_EQ(pixels.substr(0, 4), std::string(4, '\0'));
    // The pixel in the middle, column 32 of row 18, starts at byte (18 * 64 + 32) * 4 = 4736. The
    // bytes are in the order blue, green, red, alpha, so this is opaque red. The length is given
    // because the text begins with zero bytes, which would otherwise end it.
    EXPECT_EQ(pixels.substr((18 * 64 + 32) * 4, 4), std::string("\0\0\xFF\xFF", 4));
}

TEST_F(ExportJobTest, NeverReplacesWhatTheProjectShows) {
    const auto add = [&](const std::string& name) {
        const std::string path = JoinPath(settings.pictures.folder, name);
        ASSERT_TRUE(WriteWholeFile(path, "photo"));
        // Each picture becomes an object of the project, which is what protects its file from the
        // export.
        project.GetActiveComposition()->AppendChild(MVImageSource(path).CreateObject()).duration = 300;
    };
    CreateFolderTree(settings.pictures.folder);
    settings.destination = MVDestination::ImageSequence;
    // The export writes names like 00003.jpg here. None of these is such a name: one lacks the
    // zeros, one has another extension and one has no number.
    for (const char* name : {"1.jpg", "00001.png", "title.jpg"}) add(name);
    EXPECT_EQ(Export(LResult::Done, {}), "") << "other names";
    // Puts "photo" at the path of the third picture, so the next export would have to replace a
    // file that the project shows.
    add("00003.jpg");
    EXPECT_THAT(Export(LResult::Failed, {}), HasSubstr("/00003.jpg"));
    settings.destination = MVDestination::Computer;
    // The detour through ".." names the same file with different text, so comparing the paths as
    // strings wouldn't find it.
    settings.computer.path = settings.pictures.folder + "/../pictures/00003.jpg";
    EXPECT_THAT(Export(LResult::Failed, {}), HasSubstr("используется в проекте"));
    EXPECT_TRUE(ReadWholeFile(settings.pictures.folder + "/00003.jpg") == "photo");
}

// An export that fails or is cancelled leaves no file, and doesn't change an older one.
TEST_F(ExportJobTest, StoppedAndFailed) {
    ASSERT_TRUE(WriteWholeFile(settings.computer.path, "older"));
    settings.computer.preset = "Internet Video";  // a small video
    for (MVObject& object : project.GetActiveComposition()->Objects()) object.duration = 1000;
    LFile user;  // opens the file that is to be replaced
    // Uses the settings of the moment, so each call below first brings about one cause of failure.
    // The old video must remain unchanged and alone in the folder.
    const auto expectFailure = [&](const char* reason) {
        MVExportJob job(project, cache, settings);
        EXPECT_EQ(RunExportJob(task, job), LResult::Failed) << reason;
        // Ends the lock of the last case before the file is read back.
        user.Close();
        EXPECT_THAT(job.error, HasSubstr(reason));
        EXPECT_THAT(FilesIn(folder), ElementsAre("video.mp4")) << reason;
        EXPECT_EQ(ReadWholeFile(folder + "/video.mp4"), "older") << reason;
    };
    for (const MVDestination destination : {MVDestination::Computer, MVDestination::ImageSequence}) {
        settings.destination = destination;
        // Three limits let the cancellation arrive at different stages of the export.
        for (const int questions : {0, 5, 20}) {
            CreateFolderTree(settings.pictures.folder);
            MVExportJob job(project, cache, settings);
            StoppedTask stopped(questions);
            EXPECT_EQ(RunExportJob(stopped, job), LResult::Cancelled);
            // rmdir removes only an empty folder, so a picture left behind would keep it there.
            rmdir(settings.pictures.folder.c_str());
            EXPECT_THAT(FilesIn(folder), ElementsAre("video.mp4"));
        }
        // The last cancelled pass removed the folder. It is needed again so that the export fails
        // for lack of space and not for lack of a folder.
        if (destination == MVDestination::ImageSequence) CreateFolderTree(settings.pictures.folder);
        // Declared after the cancelled exports, which need their space, and in effect until the
        // end of the loop's body.
        const FullDisk full(100);
        expectFailure("Недостаточно свободного места на диске");
    }
    // The disk has room again, and the destination is still the picture sequence, the last one of
    // the loop.
    expectFailure("Указанная папка не может быть записана в:\n");

    settings.destination = MVDestination::Computer;
    // The assertion makes sure that the lock is really held; without it, the export would simply
    // replace the file.
    ASSERT_TRUE(user.Open(settings.computer.path, LFile::Update) && user.Lock(true, 0));
    expectFailure("заблокирован:\n");
}

namespace {

// Fails a given number of times, then accepts the video.
struct FakeUploads : MVUploadService {
    // Only Vimeo is served, so the test has to choose that destination to reach this service.
    bool Serves(MVDestination destination) const override { return destination == MVDestination::Vimeo; }
    std::unique_ptr<LExportWizardPage> MakePage(const MVExportContext& context) override {
        return std::make_unique<LExportWizardPage>(context, MVExportStep::Upload);
    }
    // Refusing here must end the export with this error before Upload is called.
    bool CanUpload(LTaskContext&, MVExportJob& job) override {
        if (!hasAccount) job.error = "Нет канала";
        return hasAccount;
    }
    LResult Upload(LTaskContext& task, MVExportJob& job) override {
        // Recorded before the result is decided, as the test's script waits for it to know that an
        // upload has begun.
        path = job.path;
        EXPECT_TRUE(FileExists(path));
        // With `failures` at 2, two calls fail and the third succeeds. The counter drops below
        // zero afterwards, so the test sets it again for each run.
        if (failures-- <= 0) return LResult::Done;
        // The text goes to the status and not to job.error; the script looks for it in the dialog
        // that offers another attempt.
        task.SetStatus("Сервер занят.");
        return LResult::Failed;
    }

    bool hasAccount = true;
    int failures = 0;
    std::string path;
};

}  // namespace

TEST_F(ExportJobTest, UploadsAreTriedAgain) {
    // Shared with the services, so the test can change the fake's answers between runs.
    const auto uploads = std::make_shared<FakeUploads>();
    const MVExportServices services{.uploads = uploads};
    settings.destination = MVDestination::Vimeo;
    settings.vimeo.width = 64;
    settings.vimeo.height = 36;
    settings.vimeo.videoBitrate = settings.vimeo.audioBitrate = 100;
    struct {
        int failures;
        std::vector<const char*> keys;  // a key that answers each failure
        LResult result;
    } const runs[] = {
        {0, {}, LResult::Done}, {1, {"Return"}, LResult::Done}, {2, {"Return", "Escape"}, LResult::Failed}};
    for (const auto& run : runs) {
        uploads->failures = run.failures;
        // An old path would end the script's wait before this run has started its upload.
        uploads->path.clear();
        MVExportJob job(project, cache, settings);
        Drive([&] { EXPECT_EQ(RunExportWithProgress(&owner, job, services), run.result) << job.error; },
              [&](Driver& user) {
                  // The video has to be encoded first, so the upload can't be expected at once.
                  EXPECT_TRUE(user.waitFor([&] { return !uploads->path.empty(); }));
                  for (const char* const key : run.keys) {
                      // The dialog must show the reason and also where the video is, because the
                      // file is kept if the user gives up.
                      EXPECT_THAT(user.tree({}), AllOf(HasSubstr("Сервер занят."), HasSubstr(uploads->path)));
                      user.key(key);
                  }
              });
        // In the last run Return tries again and Escape gives up, so the file stays. After a
        // successful upload it must be gone.
        EXPECT_EQ(FileExists(uploads->path), run.result != LResult::Done) << "only what is uploaded goes";
        EXPECT_EQ(job.isCopyKept, run.result != LResult::Done);
    }
    uploads->hasAccount = false;
    uploads->path.clear();
    MVExportJob job(project, cache, settings);
    Drive([&] { EXPECT_EQ(RunExportWithProgress(&owner, job, services), LResult::Failed); }, [](Driver&) {});
    EXPECT_EQ(job.error, "Нет канала");
    // Still empty, which proves that Upload was never called.
    EXPECT_EQ(uploads->path, "");
}

namespace {

struct FakeDiscs : MVDiscService {
    bool Serves(MVDestination) const override { return true; }
    std::unique_ptr<LExportWizardPage> MakePage(const MVExportContext&) override { return nullptr; }
    // Reports success without writing a disc, so the test below deals only with the questions
    // asked about the image file.
    LResult WriteDisc(LWindow*, MVExportJob&) override { return LResult::Done; }
};

}  // namespace

TEST_F(ExportJobTest, ADiscImageReplacesNothingUnasked) {
    const MVExportServices services{.discs = std::make_shared<FakeDiscs>()};
    ChooseDisc(MVDestination::DvdVideo, "Video");
    Export(LResult::Done, services);

    // Holds a lock on the image like another program would, so that it can't be written.
    LFile user;
    ASSERT_TRUE(user.Open(settings.disc.imagePath, LFile::Update) && user.Lock(true, 0));
    // The image exists by now, so the export asks before replacing it, and Escape must cancel the
    // export.
    Export(LResult::Cancelled, services, [](Driver& driver) { driver.key("Escape"); });
    Export(LResult::Done, services, [&](Driver& driver) {
        // Agrees to replace the image, which fails while the lock is held. Return tries again:
        // first with the same message, and after Close with success.
        driver.click({.tag = 2});
        EXPECT_THAT(driver.tree({}), HasSubstr("Не удалось открыть файл для записи"));
        driver.key("Return");
        EXPECT_THAT(driver.tree({}), HasSubstr("Не удалось открыть файл для записи"));
        user.Close();
        driver.key("Return");
    });
}

TEST_F(ExportJobTest, ADataDiscHoldsTheVideo) {
    ChooseDisc(MVDestination::DvdData, "Мой фильм");
    EXPECT_EQ(Export(LResult::Done, discServices), "");
    // The name of the disc also becomes the name of the video on it.
    EXPECT_THAT(RunTool("7z l '" + settings.disc.imagePath + "'"), HasSubstr("Мой фильм.mp4"));
    const std::string video = folder + "/video.mp4";
    // 7z writes the contents of all files to its output one after another, so this gives back the
    // video only because the disc holds nothing else.
    RunTool("7z x -so '" + settings.disc.imagePath + "' > " + video);
    EXPECT_NEAR(std::stod(ProbeVideo(video, "format=duration")), 0.3, 0.04);
    ExpectNoUnfinishedImage();
}

TEST_F(ExportJobTest, ABlurayDiscPlaysTheVideo) {
    ChooseDisc(MVDestination::BlurayVideo, "Video");
    Export(LResult::Done, discServices);
    const std::string video = folder + "/video.m2ts", frame = folder + "/frame.png";
    // One title, with one chapter and one clip. The sound track must be there although the project
    // has no sound.
    EXPECT_THAT(RunTool("bd_list_titles -a " + settings.disc.imagePath + " 2>&1"),
                HasSubstr("chapters:   1 angles:  1 clips:   1 (playlist: 00000.mpls) V:1 A:1 "));
    // Joins the clips of playlist 0, the one listed above, into a file that ffprobe can read.
    RunTool("bd_splice -p 0 " + settings.disc.imagePath + " " + video + " 2>&1");
    EXPECT_NEAR(std::stod(ProbeVideo(video, "format=duration")), 0.3, 0.05);
    EXPECT_THAT(ProbeVideo(video, "stream=r_frame_rate", "-select_streams v"), HasSubstr("30000/1001"));
    RunTool("ffmpeg -v error -i " + video + " -frames:v 1 " + frame);
    LImageBuffer image;
    ASSERT_TRUE(LoadImageFile(image, frame));
    EXPECT_EQ(image.GetSize(), (LSize{1920, 1080}));
    // The middle of the frame, at byte 960 * 4 of its row, must be red: byte 2 is red and byte 1
    // is green. The limits leave room for losses of the encoder. The pixel near the corner must be
    // dark, as a disc has no transparency.
    EXPECT_GT(image.Row(540)[960 * 4 + 2], 240);
    EXPECT_LT(image.Row(540)[960 * 4 + 1], 10);
    EXPECT_LT(image.Row(10)[10 * 4 + 2], 10);
    ExpectNoUnfinishedImage();
}

TEST_F(ExportJobTest, ADvdPlaysTheVideoWithItsBookmarksAsChapters) {
    ChooseDisc(MVDestination::DvdVideo, "Video");
    MVSourceComposition& composition = *project.GetActiveComposition();
    for (MVObject& object : composition.Objects()) object.duration = 1500;
    // The bookmarks are out of order, and only the one at 600 falls within the 1500 of the film.
    // It gives two chapters, the first 0.6 seconds long.
    composition.bookmarks = {{.time = 2000}, {.time = 600}};  // the first is after the end of the film
    // Made here and not by Export, because the bitrates that were chosen are read from the job
    // afterwards.
    MVExportJob job(project, cache, settings);
    Drive([&] { EXPECT_EQ(RunExportWithProgress(&owner, job, discServices), LResult::Done) << job.error; },
          [](Driver&) {});
    EXPECT_THAT(RunTool("lsdvd -x " + settings.disc.imagePath + " 2>&1"),
                AllOf(HasSubstr("Disc Title: VIDEO"), HasSubstr("Chapters: 02"), HasSubstr("Aspect ratio: 16/9"),
                      HasSubstr("Chapter: 01, Length: 00:00:00.600")));
    EXPECT_EQ(job.output.dvd.averageBitrate, 9000) << "there is room for the best quality";
    EXPECT_EQ(job.output.dvd.audioBitrate, 192) << "music keeps its high notes";
}

// The disc is checked before the video is made, which may take hours, and again before writing.
TEST_F(ExportJobTest, AVideoDiscIsBurnedOnTheRightDisc) {
    FakeDisc disc;
    const FakeDrives drives({&disc});
    ChooseDisc(MVDestination::BlurayVideo, "Video");
    // Choosing a drive sends the disc there instead of to the image file.
    settings.disc.drive = 0;
    EXPECT_EQ(
        Export(LResult::Failed, discServices),
        "Тип записываемого вами диска Видео Blu-ray, а вы загрузили DVD+R. Пожалуйста, вставьте правильный диск.");
    // The right type now, but with data on it, so the check must go on from the type to the
    // contents.
    disc.profile = 0x41;  // BD-R
    disc.state = 2;
    EXPECT_THAT(Export(LResult::Failed, discServices), HasSubstr("содержит данные"));
    disc.isThere = false;
    EXPECT_THAT(Export(LResult::Failed, discServices), HasSubstr("нет диска"));

    disc.isThere = true;
    // Blank again, so the first check passes and the encoding can start.
    disc.state = 0;
    const auto isAsked = [](Driver& user, const char* question) {
        return user.waitFor([&] { return user.tree({}).find(question) != std::string::npos; });
    };
    Export(LResult::Done, discServices, [&](Driver& user) {
        // The disc may be removed only after the encoding has begun; any earlier, the first check
        // would fail as it did above.
        EXPECT_TRUE(isAsked(user, "Кодирование"));
        // Changed on the main thread, so that the change can't fall into the middle of a check
        // made there.
        user.onMain([&] { disc.isThere = false; });
        EXPECT_TRUE(isAsked(user, "заново вставьте диск"));
        user.onMain([&] { disc.isThere = true; });
        user.key("Return");
    });
    EXPECT_THAT(disc.log, HasSubstr("write"));
    // The bytes with which a Blu-ray playlist file begins, so the structure of a video disc was
    // written and not just a file.
    EXPECT_THAT(disc.bytes, HasSubstr("MPLS0100"));
}

TEST_F(ExportJobTest, ADataDiscIsBurned) {
    FakeDisc disc;
    const FakeDrives drives({&disc});
    ChooseDisc(MVDestination::DvdData, "video");
    settings.disc.drive = 0;
    Export(LResult::Done, discServices, [](Driver& user) {
        // After a successful burn the dialog offers another disc. Escape declines, and the result
        // is still Done.
        EXPECT_TRUE(user.waitFor([&] { return user.tree({}).find("Записать еще диск") != std::string::npos; }));
        user.key("Escape");
    });
    // The mark in the header of an MP4 file shows that the video itself reached the disc.
    EXPECT_THAT(disc.bytes, HasSubstr("ftyp"));
    EXPECT_THAT(disc.log, HasSubstr("write close1 close5"));
    // The same disc is still in the drive and now has the video on it, so a second export must
    // refuse it.
    EXPECT_THAT(Export(LResult::Failed, discServices), HasSubstr("содержит данные"));
}
