/*
 * Builds the VIDEO_TS folder of a DVD from its titles and menus, and adds the files to the
 * compilation. MakeFiles clears old files, links titles and menus by player commands, renders the
 * menus, encodes the videos, writes the IFO files and lists the result, and it stops at the first
 * step that doesn't return Done. The steps share titles_ and menus_: encoding stores units and
 * sizes there, from which the IFO files are made.
 */
#include "disc/dvd/authoring.h"

#include <algorithm>

#include <unistd.h>

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "disc/dvd/encode.h"
#include "disc/dvd/menus.h"

namespace {

constexpr size_t kMostTitles = 99;
constexpr char kStep[] = "Авторизация видео DVD";
constexpr char kVideoFolder[] = "VIDEO_TS", kAudioFolder[] = "AUDIO_TS";  // the second folder is always empty

bool IsOfDvd(const std::string& name) {
    const std::string extension = PathExtension(name);
    return std::ranges::any_of(std::initializer_list<const char*>{".IFO", ".BUP", ".VOB"},
                               [&](const char* other) { return EqualNoCase(extension, other); });
}

// Removes commands and chains that an earlier run has added to the title set.
void Reset(LDvdVtsWriter& set) {
    set.commands = {};
    set.chains.clear();
    for (LDvdMenuPgc& menu : set.menus) menu.commands = {};
}

}  // namespace

// Numbers outside 1 to 99 mean the first title. A number beyond the existing titles appends just
// one: with two titles, GetTitle(7) creates and returns title 3. References returned earlier stay
// valid, because appending to a deque doesn't move its elements.
LDvdVtsWriter& LDvdVmgWriter::GetTitle(int number) {
    const auto index = static_cast<size_t>(number >= 1 && number <= static_cast<int>(kMostTitles) ? number - 1 : 0);
    return index < titles_.size() ? titles_[index] : titles_.emplace_back(static_cast<int>(titles_.size()) + 1);
}

// Also removes the menus of this disc. `other` must be a different object, since the own titles
// are cleared before it is read.
void LDvdVmgWriter::CopyTitlesFrom(const LDvdVmgWriter& other) {
    titles_.clear();
    menus_.menus.clear();
    for (const LDvdVtsWriter& title : other.titles_) {
        LDvdVtsWriter& copy = titles_.emplace_back(title.number);
        copy.name = title.name;
        copy.format = title.format;
        copy.encodedLength = title.encodedLength;
        copy.vobBytes = title.vobBytes;
        copy.ifoSectors = title.ifoSectors;
    }
}

LBurnStatus LDvdVmgWriter::Author(LTaskContext& task) {
    switch (MakeFiles(task)) {
        case LResult::Done: return {};
        case LResult::Cancelled: return {LBurnCode::Cancelled};
        default: return {LBurnCode::DvdAuthoringFailed};
    }
}

LResult LDvdVmgWriter::MakeFiles(LTaskContext& task) {
    task.SetStatusLine(kStep);
    if (outputFolder.empty()) return LResult::Failed;
    const std::string folder = JoinPath(outputFolder, kVideoFolder);
    CreateFolderTree(folder, 0700);
    CreateFolderTree(JoinPath(outputFolder, kAudioFolder), 0700);
    LResult result = ClearFolder(task, folder);
    // all_of is true for an empty list, so a disc without titles has to be ruled out separately.
    const bool isWhole = !titles_.empty() && std::ranges::all_of(titles_, &LDvdVtsWriter::IsInUse);
    if (result == LResult::Done && !isWhole) result = LResult::Failed;
    if (result != LResult::Done) return result;

    const std::string looped = ReadSetting("Settings", "LoopedDVD");
    BuildTitleLinks(!looped.empty() && looped[0] != '0');
    result = RenderMenus(task);
    if (result == LResult::Done) result = EncodeVideos(task, folder);
    if (result == LResult::Done) result = WriteIfos(task, folder);
    return result == LResult::Done && !ListFiles(folder) ? LResult::Failed : result;
}

// Deletes the files of an earlier run, except videos that are used again.
LResult LDvdVmgWriter::ClearFolder(LTaskContext& task, const std::string& folder) const {
    // The videos of title 1 begin with "VTS_01_". A title that is already encoded isn't encoded
    // again, so its videos must survive; IFO and BUP files are written anew.
    const auto isNeeded = [&](const std::string& name) {
        return EqualNoCase(PathExtension(name), ".VOB") &&
               std::ranges::any_of(titles_, [&](const LDvdVtsWriter& title) {
                   return title.isEncoded && name.starts_with(FormatString("VTS_%.2d_", title.number));
               });
    };
    // The paths are collected first, so that nothing is deleted while the folder is still being
    // read.
    std::vector<std::string> old;
    for (LDirectoryIterator entry(folder); entry.Next();)
        if (IsOfDvd(entry.Name()) && !isNeeded(entry.Name())) old.push_back(entry.Path());
    for (const std::string& path : old) {
        if (task.ShouldStop()) return LResult::Cancelled;
        unlink(path.c_str());
    }
    return LResult::Done;
}

// The disc begins with its first menu or, without menus, with its first title. After each title, the next one is
// played.
void LDvdVmgWriter::BuildTitleLinks(bool isLooped) {
    // Without this, a second run would append its title chains after the old ones, and the chain
    // numbers would no longer fit.
    Reset(menus_);
    std::ranges::for_each(titles_, Reset);
    firstPlay_.commands.before = {LDvdCommand::GoToChain(1)};
    for (LDvdVtsWriter& title : titles_) {
        // The order must match GetChainOfTitle. With 2 menus and 3 titles, chain 3 plays title 1
        // and chain 5 plays title 3.
        menus_.chains.emplace_back().commands.before = {LDvdCommand::PlayTitle(title.number)};
        const bool isLast = &title == &titles_.back();
        // In this example, title 1 continues with chain 4, and a looped disc returns from title 3
        // to chain 3.
        title.commands.after = {isLast && !isLooped
                                    ? LDvdCommand::Stop()
                                    : LDvdCommand::CallChain(GetChainOfTitle(isLast ? 1 : title.number + 1))};
    }
}

LResult LDvdVmgWriter::RenderMenus(LTaskContext& task) {
    // Gives each button its command before the menu is rendered. The caller supplies getCommand,
    // because menus of the disc and of a title need different commands.
    const auto render = [&](LDvdVtsWriter& set, const auto& getCommand) {
        for (LDvdMenuPgc& menu : set.menus) {
            if (task.ShouldStop()) return LResult::Cancelled;
            for (LDvdMenuButton& button : menu.buttons) button.command = getCommand(button);
            if (const LResult result = RenderMenu(task, menu, profile); result != LResult::Done) return result;
        }
        return LResult::Done;
    };
    LResult result = render(menus_, [&](const LDvdMenuButton& button) {
        // Chapter 1 starts the title directly. Otherwise a target menu takes precedence over the
        // chain of the target title.
        if (button.targetChapter == 1) return LDvdCommand::PlayTitle(button.targetTitle);
        return LDvdCommand::GoToChain(button.targetMenu ? button.targetMenu : GetChainOfTitle(button.targetTitle));
    });
    for (auto title = titles_.begin(); result == LResult::Done && title != titles_.end(); ++title) {
        result = render(*title, [](const LDvdMenuButton& button) {
            return button.targetChapter ? LDvdCommand::PlayChapter(button.targetChapter)
                                        : LDvdCommand::ShowMenuOfTitle(button.targetTitle);
        });
    }
    return result;
}

LResult LDvdVmgWriter::EncodeVideos(LTaskContext& task, const std::string& folder) {
    const auto encode = [&](LDvdVtsWriter& set) {
        return task.ShouldStop() ? LResult::Cancelled : EncodeTitleSet(task, set, folder, profile, error);
    };
    LResult result = menus_.menus.empty() ? LResult::Done : encode(menus_);
    for (auto title = titles_.begin(); result == LResult::Done && title != titles_.end(); ++title)
        result = encode(*title);
    return result;
}

// The file of the disc is written last, since it contains the positions of the titles' files.
LResult LDvdVmgWriter::WriteIfos(LTaskContext& task, const std::string& folder) {
    task.SetStatusLine(kStep);
    for (LDvdVtsWriter& title : titles_) {
        if (task.ShouldStop()) return LResult::Cancelled;
        // This also sets ifoSectors, which the title list of the disc needs: 10 IFO sectors, 100
        // menu sectors and 5000 video sectors put the next title 2 * 10 + 100 + 5000 = 5120
        // sectors further on.
        if (!title.WriteIfo(folder)) return LResult::Failed;
    }
    if (WriteIfo(folder)) return LResult::Done;
    error = "Не удается создать выходной файл VIDEO_TS.IFO";
    return LResult::Failed;
}

bool LDvdVmgWriter::ListFiles(const std::string& folder) {
    // Drops the entries of an earlier run before the folder is listed again.
    compilation.ResetTree();
    LDiscFileNode* const videos = compilation.Root().AddFolder(kVideoFolder);
    compilation.Root().AddFolder(kAudioFolder);
    for (LDirectoryIterator entry(folder); entry.Next();)
        if (IsOfDvd(entry.Name()) && !videos->AddFile(entry.Path())) return false;
    return true;
}
