// A Blu-ray disc with videos. Each clip becomes a stream of its own, and a playlist shows them all. Players start it by
// files that come from a template.
#pragma once

#include <deque>

#include "corelib/settings/output_settings.h"
#include "disc/authoring/menu_page.h"
#include "disc/authoring/project.h"

class LBlurayTitle : public MVDiscVideoObject {
public:
    MVBluRayMenuPage& AddBluRayMenuPage() { return pages_.emplace_back(); }  // keeps its address when others are added
    const std::deque<MVBluRayMenuPage>& GetPages() const { return pages_; }

private:
    std::deque<MVBluRayMenuPage> pages_;
};

class LBlurayAuthoringJob : public LDiscAuthoringProject {
public:
    LBlurayAuthoringJob() : LDiscAuthoringProject(LDiscType::BlurayVideo) {}

    MVDiscVideoObject& GetTitle(int number) override;
    void CopyTitlesFrom(const LBlurayAuthoringJob& other);  // without their clips and menus

    LBlurayTitle menu;  // its pages are the disc's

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
