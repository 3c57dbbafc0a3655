/*
 * Hosts the settings panel of the chosen upload service inside one wizard page. On entry the page
 * looks up the destination in kPanels, creates its panel if there is none yet, shows it and hides
 * the others. Storing the settings, showing help and the work after entry are passed on to that
 * panel. The destination is read anew from the shared settings each time, so no separate "current
 * panel" has to be kept in step.
 */
#include "export/pages/upload_page.h"

#include <algorithm>

#include "export/cloud/cloud_upload_panel.h"

namespace {

constexpr int kEntered = 11500;

// Three services share this panel class, but panels_ is keyed by destination, so each still gets
// an object of its own.
std::unique_ptr<LUploadPanel> MakeCloudPanel(const MVExportContext& context) {
    return std::make_unique<LCloudUploadPanel>(context);
}

struct PanelKind {
    MVDestination destination;
    const char* title;
    std::unique_ptr<LUploadPanel> (*make)(const MVExportContext& context);
};
constexpr PanelKind kPanels[] = {
    {MVDestination::YouTube, "Выбрать настройки YouTube", MakeYouTubePanel},
    {MVDestination::Flickr, "Выбрать настройки Flickr", MakeFlickrPanel},
    {MVDestination::Dropbox, "Выбрать настройки Dropbox", MakeCloudPanel},
    {MVDestination::GoogleDrive, "Выбрать настройки Google Drive", MakeCloudPanel},
    {MVDestination::Vimeo, "Выбрать настройки Vimeo", MakeVimeoPanel},
    {MVDestination::OneDrive, "Выбрать настройки OneDrive", MakeCloudPanel},
};

}  // namespace

LUploadPanel* LUploadExportPage::FindPanel() const {
    const auto found = panels_.find(context_.settings.destination);
    return found == panels_.end() ? nullptr : found->second.get();
}

void LUploadExportPage::OnPageEntered() {
    const auto* const kind = std::ranges::find(kPanels, context_.settings.destination, &PanelKind::destination);
    // A destination without a row here isn't an upload, and the page stays as it was.
    if (kind == std::end(kPanels)) return;
    // A panel is created at the first visit and then kept, so what was typed remains when the user
    // switches services and comes back.
    if (!FindPanel()) {
        std::unique_ptr<LUploadPanel>& panel = panels_[kind->destination] = kind->make(context_);
        panel->CreateAndFit(*this);
    }
    for (const auto& [destination, panel] : panels_) panel->ShowWindow(destination == kind->destination);
    auto table = std::make_unique<LGUILayoutTable>(this);
    table->Add(std::make_unique<LEmbeddedWindowItem>(*FindPanel()));
    SetLayout(std::move(table));
    SetTitle(kind->title);
    QueueCommand(kEntered);  // later, since it may contact the service, and the wizard must be visible first
}

void LUploadExportPage::TearDown() {
    for (const auto& [destination, panel] : panels_) panel->DestroyWindow();
}

void LUploadExportPage::OnCommand(int id, int notifyCode) {
    if (id != kEntered) return LExportWizardPage::OnCommand(id, notifyCode);
    if (LUploadPanel* const panel = FindPanel()) panel->Entered();
}

bool LUploadExportPage::OnOK() {
    // This must precede ValidateAndStore, which may put the new panel's own output settings in
    // place.
    context_.settings.output = {.profile = kOutputProfile};  // drops the settings of another panel
    LUploadPanel* const panel = FindPanel();
    return panel && panel->ValidateAndStore();
}

void LUploadExportPage::ShowHelp() {
    if (LUploadPanel* const panel = FindPanel()) panel->ShowHelp();
}
