#include "export/pages/upload_page.h"

#include <algorithm>

#include "export/cloud/cloud_upload_panel.h"
#include "export/pages/flickr_panel.h"
#include "export/pages/vimeo_panel.h"
#include "export/pages/youtube_panel.h"

namespace {

constexpr int kEntered = 11500;

template <class Panel>
std::unique_ptr<LUploadPanel> Make(const MVExportContext& context) {
    return std::make_unique<Panel>(context);
}

struct PanelKind {
    MVDestination destination;
    const char* title;
    std::unique_ptr<LUploadPanel> (*make)(const MVExportContext& context);
};
constexpr PanelKind kPanels[] = {
    {MVDestination::YouTube, "Выбрать настройки YouTube", Make<LYouTubeUploadPage>},
    {MVDestination::Flickr, "Выбрать настройки Flickr", Make<LFlickrUploadPage>},
    {MVDestination::Dropbox, "Выбрать настройки Dropbox", Make<LCloudUploadPanel>},
    {MVDestination::GoogleDrive, "Выбрать настройки Google Drive", Make<LCloudUploadPanel>},
    {MVDestination::Vimeo, "Выбрать настройки Vimeo", Make<LVimeoUploadPanel>},
    {MVDestination::OneDrive, "Выбрать настройки OneDrive", Make<LCloudUploadPanel>},
};

}  // namespace

LUploadPanel* LUploadExportPage::FindPanel() const {
    const auto found = panels_.find(context_.settings.destination);
    return found == panels_.end() ? nullptr : found->second.get();
}

void LUploadExportPage::OnPageEntered() {
    const auto* const kind = std::ranges::find(kPanels, context_.settings.destination, &PanelKind::destination);
    if (kind == std::end(kPanels)) return;
    if (!FindPanel()) {
        std::unique_ptr<LUploadPanel>& panel = panels_[kind->destination] = kind->make(context_);
        panel->CreateAndFit(*this);
    }
    for (const auto& [destination, panel] : panels_) panel->ShowWindow(destination == kind->destination);
    auto table = std::make_unique<LGUILayoutTable>(this);
    table->Add(std::make_unique<LEmbeddedWindowItem>(*FindPanel()));
    SetLayout(std::move(table));
    SetTitle(kind->title);
    QueueCommand(kEntered);  // it may ask the service, but not before the wizard shows
}

void LUploadExportPage::TearDown() {
    for (const auto& [destination, panel] : panels_) panel->DestroyWindow();
}

void LUploadExportPage::OnCommand(int id, int notifyCode) {
    if (id != kEntered) return LExportPage::OnCommand(id, notifyCode);
    if (LUploadPanel* const panel = FindPanel()) panel->Entered();
}

bool LUploadExportPage::OnOK() {
    context_.settings.output = {.profile = kOutputProfile};  // another panel may have left its own
    LUploadPanel* const panel = FindPanel();
    return panel && panel->ValidateAndStore();
}

void LUploadExportPage::ShowHelp() {
    if (LUploadPanel* const panel = FindPanel()) panel->ShowHelp();
}
