// The pages of the export wizard that ask for the destination: first for the kind of export, then for the destination
// itself. Each page is a column of large buttons, with a button for each choice that is possible now.
#pragma once

#include <span>
#include <vector>

#include "export/pages/export_page.h"
#include "export/run/services.h"

struct MVExportChoice {
    int id;
    const char* title;
    const char* note;
    int picture;
    MVDestination destination;
};

struct MVExportQuestion {
    const char* title;
    int article;  // in the knowledge base; if 0, `topic` is used
    const char* topic;
    std::span<const MVExportChoice> choices;
};

// Returns the questions in the order of their pages. The first one asks for the kind of export; each of its choices
// stands for all destinations of that kind.
std::span<const MVExportQuestion> ListExportQuestions();

class LExportChoicePage : public LPagedDialog {
public:
    LExportChoicePage(const MVExportQuestion& question, MVExportSettings& settings, const MVExportServices& services);

    bool IsPageEnabled() override;  // false if there is nothing to choose
    void Build() override;
    void OnPageEntered() override;
    void Layout(platform::Rect area) override;
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override;

private:
    bool AsksForWay() const;
    const MVExportChoice* FindChosen() const;  // the choice in the settings; null if it isn't possible now

    const MVExportQuestion& question_;
    MVExportSettings& settings_;
    std::vector<MVExportChoice> choices_;  // the choices that are possible now
};
