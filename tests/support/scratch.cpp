#include "tests/support/scratch.h"

#include <algorithm>
#include <cerrno>
#include <clocale>
#include <csignal>
#include <cstdio>
#include <filesystem>

#include <gmock/gmock.h>
#include <sched.h>
#include <stdlib.h>
#include <sys/mount.h>
#include <sys/resource.h>

namespace {

std::string scratchRoot;

// Sets up the folders, fonts and language that the program finds through the environment.
void SetUpHome() {
    std::string pattern = std::filesystem::temp_directory_path() / "morvane-test-XXXXXX";
    scratchRoot = mkdtemp(pattern.data());
    const std::string home = scratchRoot + "/home";
    const std::string runtime = scratchRoot + "/run";
    std::filesystem::create_directories(home);
    std::filesystem::create_directories(runtime);
    std::filesystem::permissions(runtime, std::filesystem::perms::owner_all);
    setenv("HOME", home.c_str(), 1);
    setenv("XDG_RUNTIME_DIR", runtime.c_str(), 1);
    setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);  // so that tests open no panels on the user's desktop
    setenv("FONTCONFIG_FILE", TEST_FONTS, 1);
    setenv("LANG", "C.UTF-8", 1);
    for (const char* name :
         {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME", "LC_ALL", "LC_MESSAGES", "LANGUAGE"})
        unsetenv(name);
}

}  // namespace

// Called by the leak checker. These libraries keep buffers until the process ends.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libdbus-1\nleak:libfontconfig\nleak:libx265\nleak:libwayland-client";
}

// Called by the memory checker: requests that are too large return null, as without the checker.
extern "C" const char* __asan_default_options() { return "allocator_may_return_null=1"; }

std::string GalleryPath(const std::string& name) {
    const char* const wanted = std::getenv("GALLERY");
    const std::string folder = wanted ? wanted : ScratchFolder();
    std::filesystem::create_directories(folder);
    return folder + "/" + name + ".png";
}

std::string ScratchFolder() {
    static int count = 0;
    const std::string folder = scratchRoot + "/" + std::to_string(++count);
    std::filesystem::create_directories(folder);
    return folder;
}

std::vector<std::string> FilesIn(const std::string& folder) {
    std::vector<std::string> names;
    std::error_code isMissing;
    for (const auto& entry : std::filesystem::directory_iterator(folder, isMissing))
        names.push_back(entry.path().filename());
    std::ranges::sort(names);
    return names;
}

std::string RunTool(const std::string& commandLine) {
    std::string output;
    FILE* pipe = popen(commandLine.c_str(), "r");
    if (!pipe) {
        ADD_FAILURE() << "can't start " << commandLine;
        return output;
    }
    char block[4096];
    while (const size_t got = fread(block, 1, sizeof block, pipe)) output.append(block, got);
    EXPECT_EQ(pclose(pipe), 0) << commandLine << "\n" << output;
    return output;
}

RussianLocale::RussianLocale() {
    setenv("LOCPATH", TEST_LOCALES, 1);
    EXPECT_STREQ(setlocale(LC_ALL, "ru_RU.UTF-8"), "ru_RU.UTF-8");
    EXPECT_STREQ(localeconv()->decimal_point, ",");
}

RussianLocale::~RussianLocale() {
    setlocale(LC_ALL, "C");
    unsetenv("LOCPATH");  // otherwise the C library loses memory when threads ask for a locale
}

FullDisk::FullDisk(size_t bytes) {
    signal(SIGXFSZ, SIG_IGN);  // otherwise a full disk would end the program
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    limit.rlim_cur = bytes;
    setrlimit(RLIMIT_FSIZE, &limit);
}

FullDisk::~FullDisk() {
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_FSIZE, &limit);
}

SmallDisk::SmallDisk(size_t bytes) {
    const std::string size = "size=" + std::to_string(bytes);
    const auto hidesMounts = [] {  // from the rest of the machine; in a chroot, "/" isn't a mount that could be hidden
        return mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 || errno == EINVAL;
    };
    isThere_ =
        unshare(CLONE_NEWNS) == 0 && hidesMounts() && mount("tmpfs", folder_.c_str(), "tmpfs", 0, size.c_str()) == 0;
}

SmallDisk::~SmallDisk() {
    if (isThere_) umount2(folder_.c_str(), MNT_DETACH);
}

int main(int argc, char** argv) {
    SetUpHome();
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    setenv("PLATFORM_AUDIO", "clock", 0);
    setenv("SPLIT_VARIANTS", "off", 0);
    testing::InitGoogleMock(&argc, argv);
    const int result = RUN_ALL_TESTS();
    std::error_code ignored;
    std::filesystem::remove_all(scratchRoot, ignored);
    return result;
}
