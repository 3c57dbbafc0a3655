// Creates a DVD with titles, menus, and the commands that connect them.
//
//   LDvdVmgWriter dvd;
//   dvd.GetTitle(1).clips.push_back(...);
//   dvd.outputFolder = folder;
//   dvd.imagePath = "/home/anna/video.iso";
//   if (dvd.Run(task) == LResult::Failed) ShowError(window, dvd.error);
#pragma once

#include <deque>

#include "disc/authoring/project.h"
#include "disc/dvd/title_set.h"

class LDvdVmgWriter : public LDiscAuthoringProject {
public:
    LDvdVmgWriter() : LDiscAuthoringProject(LDiscType::DvdVideo) {}

    LDvdVtsWriter& GetTitle(int number) override;
    LDvdVtsWriter& GetMenuDomain() { return menus_; }  // the menus of the whole disc

    // Copies the names and the encoding results of the titles, but not their clips and menus.
    void CopyTitlesFrom(const LDvdVmgWriter& other);

    // Writes "VIDEO_TS.IFO" and its backup. The IFO files of the titles must have been written before.
    [[nodiscard]] bool WriteIfo(const std::string& folder);

private:
    LBurnStatus Author(LTaskContext& task) override;
    LResult MakeFiles(LTaskContext& task);
    LResult ClearFolder(LTaskContext& task, const std::string& folder) const;
    void BuildTitleLinks(bool isLooped);
    LResult RenderMenus(LTaskContext& task);
    LResult EncodeVideos(LTaskContext& task, const std::string& folder);
    LResult WriteIfos(LTaskContext& task, const std::string& folder);
    bool ListFiles(const std::string& folder);

    // Returns the number of the chain that plays a title. These chains come after those of the disc's own menus.
    int GetChainOfTitle(int title) const { return static_cast<int>(menus_.menus.size()) + title; }

    std::deque<LDvdVtsWriter> titles_;
    LDvdVtsWriter menus_{0};
    LDvdPgcBase firstPlay_;
};
