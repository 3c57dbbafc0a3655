/*
 * Runs the sample library against a server held in memory: a map from address to content feeds the
 * downloader, so each test decides what an address returns. The fixture empties the samples folder
 * and sets the library host before a test, and clears both afterwards, so nothing passes from one
 * test to the next. A test fills or clears the map, asks for the list, a sample or a thumbnail,
 * and checks the result and the files that are then on disk.
 */
#include "project/sample_library.h"

#include <filesystem>
#include <map>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/library_files.h"
#include "corelib/settings/settings.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "model/source_object.h"
#include "project/project_file.h"
#include "project/project_items.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr char kServer[] = "http://library/components/morvanetemplates/";

class SampleLibrary : public testing::Test {
protected:
    SampleLibrary() {
        DeleteFolderTree(GetSamplesFolder());
        WriteSetting("ServiceHosts", "Library", "library");
        // An address without an entry fails like a missing file. The lambda captures this, so the
        // destructor has to replace it before the map goes.
        SetLibraryDownloader([this](LTaskContext&, const std::string& url, const std::string& path) {
            const auto file = server.find(url);
            if (file == server.end()) return LResult::Failed;
            return WriteWholeFile(path, file->second) ? LResult::Done : LResult::Failed;
        });
    }
    ~SampleLibrary() override {
        DeleteSetting("ServiceHosts", "Library");
        SetLibraryDownloader({});
        DeleteFolderTree(GetSamplesFolder());
    }

    void SetList(const std::string& text) { server[std::string(kServer) + "manifest.txt"] = text; }

    // The project refers to the image by its author's path.
    std::string MakeProjectWithPicture(const std::string& picture) {
        MVProject project;
        project.compositions.push_back(std::make_unique<MVSourceComposition>("Сцена"));
        project.compositions[0]->AppendChild(MVImageSource(picture).CreateObject());
        return WriteProject(project);
    }

    std::map<std::string, std::string> server;  // address -> content
    LPlainTaskContext task;
};

}  // namespace

TEST_F(SampleLibrary, TakesPlainNamesOnly) {
    // Covers a byte order mark, CRLF, an empty line and a quoted comma; fields after the second
    // are ignored. Lines with a missing or empty field are left out, as are names with slashes,
    // backslashes or a leading dot.
    SetList(
        "\xEF\xBB\xBFText Animation,Hello\r\n\r\n\"Свои, новые\",\"Дом\",more\nalone\n,Nobody\nText Animation,\n"
        "Evil,../../.bashrc\nEvil,a/b\nEvil,..\nEvil,a\\b\nEvil,.hidden\n");
    EXPECT_EQ(DownloadManifest(task), LResult::Done);
    EXPECT_THAT(ReadManifest(), ElementsAre(MVSample{"Анимация текста", "Hello"}, MVSample{"Свои, новые", "Дом"}));
}

TEST_F(SampleLibrary, KeepsTheListWhenAnotherPageComes) {
    SetList("Text Animation,Hello\n");
    EXPECT_EQ(DownloadManifest(task), LResult::Done);
    // Two lines of this page hold a comma and could pass for entries, so finding entries is not
    // enough to replace the old list.
    SetList("<html>\n<p>Welcome, guest</p>\nLog in, please\n</html>\n");
    EXPECT_EQ(DownloadManifest(task), LResult::Failed);
    server.clear();
    EXPECT_EQ(DownloadManifest(task), LResult::Failed);
    EXPECT_THAT(ReadManifest(), ElementsAre(MVSample{"Анимация текста", "Hello"}));
}

TEST_F(SampleLibrary, BringsProjectsWithTheirFiles) {
    const MVSample sample{"Анимация текста", "Мой дом"};
    // The name is sent as percent-encoded UTF-8: М becomes %D0%9C and the space %20.
    const std::string project = std::string(kServer) + "projects/%D0%9C%D0%BE%D0%B9%20%D0%B4%D0%BE%D0%BC.apj";
    server[project] = "<html>Log in</html>";
    EXPECT_EQ(DownloadSample(task, sample), LResult::Failed);
    // Only the last part of the author's path is used: the picture is looked for at
    // resources/a%20b.png.
    server[project] = MakeProjectWithPicture("/Users/author/Pictures/a b.png");
    EXPECT_EQ(DownloadSample(task, sample), LResult::Failed) << "there is no picture";
    server[std::string(kServer) + "resources/a%20b.png"] = "picture";
    EXPECT_EQ(DownloadSample(task, sample), LResult::Done);
    // With an empty server, only files already on disk can make this succeed.
    server.clear();
    EXPECT_EQ(DownloadSample(task, sample), LResult::Done) << "all of it is here";

    MVProject opened;
    ASSERT_EQ(LoadProject(task, GetSamplePath(sample), opened), LResult::Done);
    const std::string picture = CollectMediaItems(opened).at(0)->path;
    EXPECT_EQ(picture, JoinPath(GetSamplesFolder(), "resources/a b.png"));
    EXPECT_EQ(ReadWholeFile(picture), "picture");

    const std::string own = ScratchFolder() + "/own.png";  // the user has changed the sample
    EXPECT_TRUE(WriteWholeFile(own, "own"));
    SetMediaPath(*CollectMediaItems(opened)[0], own);
    EXPECT_TRUE(SaveProject(GetSamplePath(sample), opened));
    EXPECT_EQ(DownloadSample(task, sample), LResult::Done);
    // The changed sample now needs a file that is neither here nor on the server. The download
    // fails, yet the sample must keep the user's path.
    std::filesystem::remove(own);  // its disk may be back later
    EXPECT_EQ(DownloadSample(task, sample), LResult::Failed);
    ASSERT_EQ(LoadProject(task, GetSamplePath(sample), opened), LResult::Done);
    EXPECT_EQ(CollectMediaItems(opened).at(0)->path, own);
}

TEST_F(SampleLibrary, HasPicturesWhereTheyAreGood) {
    const MVSample sample{"", "Hello"};
    // Content that can't be decoded gives an empty image, and this failure must not be remembered
    // for the next call.
    server[std::string(kServer) + "thumbnails/Hello.jpg"] = "<html>";
    EXPECT_FALSE(LoadThumbnail(task, sample));
    RegisterImageCodecs();
    LImageBuffer picture(PixelBGR24, 6, 4);
    std::string file;
    ASSERT_TRUE(EncodeImageMemory(picture, file, "png"));
    // The content is a PNG under a .jpg address, so decoding can't depend on the extension.
    server[std::string(kServer) + "thumbnails/Hello.jpg"] = file;
    EXPECT_EQ(LoadThumbnail(task, sample).size(), (platform::Size{6, 4})) << "once the network is there";
}
