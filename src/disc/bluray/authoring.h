// Creates a Blu-ray disc with videos. Each clip becomes a separate stream, and a playlist contains all of them. The
// files that start playback come from a template.
#pragma once

#include <deque>

#include "disc/authoring/menu_page.h"
#include "disc/authoring/project.h"
#include "media/output/output_settings.h"

class LBlurayTitle : public MVDiscVideoObject {
public:
    // The reference stays valid when more pages are added.
    MVBluRayMenuPage& AddBluRayMenuPage() { return pages_.emplace_back(); }
    const std::deque<MVBluRayMenuPage>& GetPages() const { return pages_; }

private:
    std::deque<MVBluRayMenuPage> pages_;
};

class LBlurayAuthoringJob : public LDiscAuthoringProject {
public:
    LBlurayAuthoringJob() : LDiscAuthoringProject(LDiscType::BlurayVideo) {}

    MVDiscVideoObject& GetTitle(int number) override;
    void CopyTitlesFrom(const LBlurayAuthoringJob& other);  // doesn't copy the clips and menus

    LBlurayTitle menu;  // contains the menu pages of the disc

protected:
    LBurnStatus Author(LTaskContext& task) override;

private:
    LResult AuthorBluRayDisc(LTaskContext& task);
    LResult EncodeTitles(LTaskContext& task);
    LResult EncodeBluRayClip(LTaskContext& task, LBlurayTitle& title, LDiscClip& clip, LOutputSettings settings);
    bool WriteBluRayFileSet() const;
    LResult RenderMenu(LTaskContext& task) const;
    bool ListFiles();

    std::deque<LBlurayTitle> titles_;
};
