/*
 * Follows library assets from the catalogue through download, cache and decoding to the preview
 * and the dialogs that offer them. Host takes the place of the download server while it exists: it
 * answers from a map and records what was asked, so a test can tell a kept file from a fetched
 * one. A Host without files also serves as a missing network. Its settings are global, so a test
 * must create it before the fetches it is meant to answer.
 */
#include <atomic>
#include <filesystem>
#include <map>

#include "audio/files/stock_file.h"
#include "audio/files/wave.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/library_files.h"
#include "corelib/settings/settings.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "media/import_sound.h"
#include "panels/library/clipart_dialog.h"
#include "panels/library/download_preview.h"
#include "panels/library/stock_sounds.h"
#include "panels/library/stock_sounds_dialog.h"
#include "tests/dialogs/dialogs_test.h"

using platform::Driver;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// What a network may send in place of any file until the user logs in. The download itself
// succeeds, so only a look at the contents can reveal it.
constexpr char kLogInPage[] = "\n<!DOCTYPE html><html>Войдите в сеть</html>";

LPlainTaskContext task;

// A download server with some files.
class Host {
public:
    // The downloader is shared by the whole program and holds this object's address, so a Host
    // must not be copied or moved, and two must not overlap: the destructor of either would remove
    // the downloader of both.
    Host() {
        WriteSetting("ServiceHosts", "Library", "library.example");
        SetLibraryDownloader([this](LTaskContext&, const std::string& url, const std::string& path) {
            // The request is recorded before the lookup, so asked also holds those that fail.
            asked.push_back(url);
            // Without scheme and host, the address is the key in files, such as /texts/index.csv,
            // with its escapes left in place.
            const auto file = files.find(url.substr(std::string("http://library.example").size()));
            if (file == files.end()) return LResult::Failed;
            return WriteWholeFile(path, file->second) ? LResult::Done : LResult::Failed;
        });
    }
    ~Host() {
        SetLibraryDownloader({});
        DeleteSetting("ServiceHosts", "Library");
    }

    std::map<std::string, std::string> files;
    std::vector<std::string> asked;
};

LAssetLibrary MakeLibrary(const std::string& root) {
    // The check tells a real text from a log-in page. It dereferences the result of the read at
    // once, so it must be given a file that can be read.
    return {root, "/texts", ".txt", [](const std::string& file) { return ReadWholeFile(file)->starts_with("text"); }};
}

// Names regular files alone, so an empty result allows for folders that were created on the way
// but not for partial downloads. The folder itself must exist, or the iterator throws.
std::string ListTree(const std::string& folder) {
    std::string names;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
        if (entry.is_regular_file()) names += GetFileName(entry.path().string()) + " ";
    }
    return names;
}

}  // namespace

TEST(AssetCatalogue, TakesNothingThatLeavesItsFolder) {
    // A line that ends in index.csv names a subfolder, and other lines are rows whose first field
    // is a name. Names that are empty, contain a separator or a control character, are dots, or
    // are far too long lose their whole row. In folder lines a backslash counts as a slash, but no
    // part may be empty or dots.
    const LAssetCatalogue catalogue = ParseCatalogue(
        "Природа/index.csv\r\n"
        "Nature/Trees/index.csv\n"
        "Winter\\index.csv\n"
        "../index.csv\n/etc/index.csv\na/../../b/index.csv\na//index.csv\n./index.csv\nindex.csv\n"
        "Солнце,2048\n"
        "\n"
        "Луна, поздно,,x\n"
        "../Солнце,1\n..,1\n.,1\n,5\na\\b,1\n\x01,1\n" +
        std::string(5000, 'x') + ",1\nКонец");
    EXPECT_THAT(catalogue.folders, ElementsAre("Природа", "Nature/Trees", "Winter"));
    // Spaces and empty fields are kept as they are, and the last line counts without a line break.
    EXPECT_THAT(catalogue.rows, ElementsAre(ElementsAre("Солнце", "2048"), ElementsAre("Луна", " поздно", "", "x"),
                                            ElementsAre("Конец")));
}

TEST(AssetLibrary, AsksForEachFileUntilItHasIt) {
    Host host;
    const std::string scratch = ScratchFolder(), root = scratch + "/cache";
    const LAssetLibrary library = MakeLibrary(root);
    LAssetCatalogue catalogue;
    std::string path;
    EXPECT_EQ(library.LoadCatalogue(task, "", catalogue), LResult::Failed) << "nobody answers";
    // Both answers are log-in pages, so both calls must fail and leave no file behind; a kept page
    // would be taken for the asset from then on. The address has the UTF-8 bytes, the space and
    // the percent sign escaped, but not the slashes.
    host.files["/texts/index.csv"] = host.files["/texts/%D0%90/b%20%25/one.txt"] = kLogInPage;
    EXPECT_EQ(library.LoadCatalogue(task, "", catalogue), LResult::Failed);
    EXPECT_EQ(library.FetchFile(task, "А/b %/one.txt", path), LResult::Failed);
    EXPECT_EQ(ListTree(scratch), "");

    host.files["/texts/index.csv"] = "А/b %/index.csv\n";
    host.files["/texts/%D0%90/b%20%25/one.txt"] = "text";
    EXPECT_EQ(library.LoadCatalogue(task, "", catalogue), LResult::Done);
    EXPECT_THAT(catalogue.folders, ElementsAre("А/b %"));
    EXPECT_EQ(library.FetchFile(task, "А/b %/one.txt", path), LResult::Done);
    EXPECT_EQ(path, root + "/А/b %/one.txt");

    // With the server emptied, success can only come from the cache, and asked shows that it
    // wasn't even tried.
    host.files.clear();
    host.asked.clear();
    EXPECT_EQ(library.LoadCatalogue(task, "", catalogue), LResult::Done);
    EXPECT_EQ(library.FetchFile(task, "А/b %/one.txt", path), LResult::Done);
    EXPECT_THAT(host.asked, IsEmpty()) << "what is kept needs no network";
}

TEST(StockFile, DecodesToWhatItWas) {
    const std::string folder = ScratchFolder(), plain = folder + "/a.wav", stock = folder + "/a.snd";
    const std::string sound = "RIFF" + std::string(200'000, '\xA7');
    ASSERT_TRUE(WriteWholeFile(plain, sound));
    ASSERT_TRUE(EncodeStockFile(plain, stock));
    EXPECT_TRUE(IsStockFile(stock));
    EXPECT_FALSE(IsStockFile(plain));
    ASSERT_TRUE(DecodeStockFile(stock, folder + "/b.wav"));
    EXPECT_EQ(ReadWholeFile(folder + "/b.wav"), sound);

    // A missing or truncated file must not replace a good one.
    ASSERT_TRUE(WriteWholeFile(stock, "14 bytes long."));
    EXPECT_FALSE(DecodeStockFile(stock, plain));
    EXPECT_FALSE(DecodeStockFile(folder + "/none.snd", plain));
    EXPECT_EQ(ReadWholeFile(plain), sound);
    // One byte more than above is enough for a header with no sound after it. That decodes to an
    // empty file, which does replace the good one.
    ASSERT_TRUE(WriteWholeFile(stock, "15 bytes and no"));
    EXPECT_TRUE(DecodeStockFile(stock, plain));
    EXPECT_EQ(ReadWholeFile(plain), "");
}

TEST(StockSounds, AreDecodedOnce) {
    const LAssetLibrary library = GetStockLibrary();
    std::string sound, preview;
    ASSERT_EQ(FetchStockSound(task, library, "Интерфейс", "Клик", sound), LResult::Done);
    ASSERT_EQ(FetchStockPreview(task, library, "Интерфейс", "Клик", preview), LResult::Done);
    for (const std::string& path : {sound, preview}) {
        LSoundSource source;
        EXPECT_EQ(ImportSoundFile(task, path, source), LResult::Done) << path;
        EXPECT_GT(source->GetLength(), 4000) << path;
    }

    Host offline;
    // Only the decoded file is removed. The encoded one is still kept, so the sound can be decoded
    // again without a request.
    ASSERT_EQ(std::remove(sound.c_str()), 0);
    EXPECT_EQ(FetchStockSound(task, library, "Интерфейс", "Клик", sound), LResult::Done);
    EXPECT_TRUE(OpenWaveReader(sound)->IsUsable());
    EXPECT_THAT(offline.asked, IsEmpty());

    offline.files["/stock/audio/a/b.snd"] = kLogInPage;
    EXPECT_EQ(FetchStockSound(task, library, "a", "b", sound), LResult::Failed);
    // The path must be set even on failure: sound would otherwise still name the file decoded
    // above, which exists.
    EXPECT_FALSE(FileExists(sound));
}

TEST(StockSounds, TellTheirTimeInTenths) {
    EXPECT_EQ(FormatDurationTenths(0), "0:00:00.0");
    EXPECT_EQ(FormatDurationTenths(65'349), "0:01:05.3");
    // Times are rounded to the nearest tenth, not cut off: 65,349 ms gives 5.3 seconds, while
    // 3,599,950 ms is half a tenth short of an hour and carries through seconds and minutes. The
    // sign is put in front of the whole.
    EXPECT_EQ(FormatDurationTenths(-3'599'950), "-1:00:00.0");
}

class DownloadPreviewTest : public DialogsTest {
protected:
    struct Window : LWindow {
        // The window has to go while preview still exists. By the time the base destructor runs,
        // the members are already destroyed.
        ~Window() override { DestroyWindow(); }
        void Build() override {
            preview.Attach(*this, 5);
            SetControlRect(5, {0, 0, 100, 100});
        }
        LDownloadProgressControl preview;
    };

    static std::string MakePicture(uint32_t argb) {
        const std::string path = ScratchFolder() + "/picture.png";
        LImageBuffer image(PixelBGRA32, 20, 20);
        image.Fill(argb);
        EXPECT_TRUE(SaveImageFile(image, path));
        return path;
    }
};

// A fetch that ends late reports its result, but doesn't replace the preview of a later request.
TEST_F(DownloadPreviewTest, ShowsWhatWasAskedForLast) {
    RegisterImageCodecs();
    const std::string red = MakePicture(0xFFFF0000), blue = ScratchFolder() + "/blue.png";
    const std::string shot = ScratchFolder() + "/shot.png";
    // Read by the fetching thread while the driver changes it, hence atomic. It is declared before
    // the window so that it outlives it.
    std::atomic<bool> isHeld = true;
    Window window;
    EXPECT_EQ(platform::runDriven([&](Driver& user) {
                  user.onMain([&] {
                      window.CreateNativeWindow({200, 200}, platform::Window::Titled);
                      window.ShowModeless(nullptr, LPlacement::OnScreen);
                      // This fetch is held until all three requests have been made, so it is sure
                      // to end after a later one has taken its place. A true result from Sleep
                      // ends the wait, too.
                      window.preview.ShowFile("/none.png", [&](LTaskContext& thread) {
                          while (isHeld && !thread.Sleep(1)) continue;
                          return LResult::Failed;
                      });
                      window.preview.ShowFile(blue, [&](LTaskContext&) {
                          return WriteWholeFile(blue, *ReadWholeFile(red)) ? LResult::Done : LResult::Failed;
                      });
                      window.preview.ShowFile(red, {});
                  });
                  isHeld = false;
                  // The second fetch must run to its end although a third request has followed it.
                  // Settling afterwards gives late results time to reach the control before the
                  // picture is taken.
                  EXPECT_TRUE(user.waitFor([&] { return FileExists(blue); }));
                  user.settle();
                  EXPECT_TRUE(user.grab({.tag = 5}, shot));
                  user.onMain([&] { window.DestroyWindow(); });
              }),
              0);
    LImageBuffer seen;
    ASSERT_TRUE(LoadImageFile(seen, shot));
    EXPECT_EQ(seen.Row<uint32_t>(50)[50] & 0xFFFFFF, 0xFF0000u);
}

// The library dialogs with the files that come with the program, offline.
class LibraryDialogsTest : public DialogsTest {
protected:
    LibraryDialogsTest() {
        // The fixture is constructed anew for each test, but a static local is initialized once,
        // so the codecs are registered a single time.
        static const bool registered = (RegisterImageCodecs(), true);
        (void)registered;
    }
};

TEST_F(LibraryDialogsTest, GiveBackThePictureThatWasChosen) {
    LClipartDialog dialog;
    Drive([&] { EXPECT_TRUE(dialog.Run(&owner)); },
          [&](Driver& user) {
              // The rows arrive after the dialog opens, so a click before this would hit an empty
              // list.
              EXPECT_TRUE(user.waitFor([&] { return dialog.GetListViewRowCount(101) > 5; }));
              user.click({.tag = 101, .at = platform::Point{60, 60}}, 0, 0, 2);
          });
    LImageBuffer picture;
    EXPECT_TRUE(LoadImageFile(picture, dialog.picture));
    EXPECT_EQ(picture.GetWidth(), 1024);
    EXPECT_EQ(std::filesystem::status(dialog.picture).permissions(), std::filesystem::perms(0600));
}

TEST_F(LibraryDialogsTest, SayWhenThereIsNoLibrary) {
    Host nobody;
    // Pictures kept from earlier runs would fill the dialog even without a server.
    DeleteFolderTree(MakeAppDataSubfolder("Clipart"));
    LClipartDialog dialog;
    Drive([&] { EXPECT_FALSE(dialog.Run(&owner)); },
          [&](Driver& user) {
              EXPECT_TRUE(user.waitFor([&] { return platform::modalWindow() != dialog.GetNativeWindow(); }));
              user.key("Return");
          });
}

TEST_F(LibraryDialogsTest, GiveBackEverySoundOnce) {
    LStockSoundsDialog dialog;
    std::vector<std::string> sounds;
    Drive([&] { sounds = dialog.Run(&owner); },
          [&](Driver& user) {
              // The third click takes the second sound again and must add nothing. Below, Command
              // extends the selection to the row at 100, so two sounds are added at once, of which
              // one is new: three in all.
              for (const double y : {60, 80, 80}) {
                  user.click({.tag = 106, .at = platform::Point{60, y}});
                  user.click({.tag = 114});
              }
              user.click({.tag = 106, .at = platform::Point{60, 100}}, 0, platform::Command);  // together with the last
              user.click({.tag = 114});
              // Leaving with Escape still gives back the sounds added so far.
              user.key("Escape");
          });
    ASSERT_EQ(sounds.size(), 3u);
    for (const std::string& sound : sounds) EXPECT_TRUE(OpenWaveReader(sound)->IsUsable()) << sound;
}
