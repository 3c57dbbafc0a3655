// The pages of the export wizard for the destination: first the kind, then the destination itself. Each is a column of
// large buttons, which shows only what is possible at the moment.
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
    int article;  // of the knowledge base; 0: use the topic
    const char* topic;
    std::span<const MVExportChoice> choices;
};

// In the order in which they are asked. The first one asks for a way, and its choices stand for all destinations there.
std::span<const MVExportQuestion> ListExportQuestions();

class LExportChoicePage : public LPagedDialog {
public:
    LExportChoicePage(const MVExportQuestion& question, MVExportSettings& settings, const MVExportServices& services);

    bool IsPageEnabled() override;  // only if there is a choice
    void Build() override;
    void OnPageEntered() override;
    void Layout(platform::Rect area) override;
    void OnCommand(int id, int notifyCode) override;
    void ShowHelp() override;

private:
    bool AsksForWay() const;
    const MVExportChoice* FindChosen() const;  // the one in the settings

    const MVExportQuestion& question_;
    MVExportSettings& settings_;
    std::vector<MVExportChoice> choices_;  // the choices that are possible now
};
