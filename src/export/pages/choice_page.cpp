/*
 * Provides the questions of the wizard about the destination, and the page that asks one of them.
 * The pages communicate through the destination in the shared settings: the first one picks a
 * destination that stands for a kind of export, and a later one replaces it by another of its own
 * choices. The constructor keeps the choices that the services can serve now; the rest of the page
 * works on this reduced list. A page takes part if it offers at least two choices and the current
 * destination belongs to one of them.
 */
#include "export/pages/choice_page.h"

#include <algorithm>

#include "controls/command_link.h"
#include "corelib/os/help.h"
#include "gui/paint/pictures.h"

namespace {

using enum MVDestination;

// The destinations here are representatives, compared by WayOf and not directly. The constructor
// may put another destination of the same kind in their place.
constexpr MVExportChoice kWays[] = {
    {1000, "Файл", "Экспортировать в файл на компьютер", LPicture::LargeFile, Computer},
    {1001, "Диск", "Экспорт на DVD", LPicture::LargeDisc, DvdVideo},
    {1002, "Загрузить", "Загрузка на YouTube, Flickr, Google Диск, Dropbox, Vimeo, Microsoft OneDrive",
     LPicture::LargeUpload, YouTube},
};
constexpr MVExportChoice kFiles[] = {
    {1100, "Видео файл...", "Экспорт в видеофайл", LPicture::LargeVideoFile, Computer},
    {1101, "Переносное устройство", "Экспорт в видеофайл, воспроизводимый определенным портативным устройством",
     LPicture::LargePortableDevice, Portable},
    {1103, "Последовательность изображений...", "Экспорт в последовательность файлов изображений",
     LPicture::LargeImageSequence, ImageSequence},
};
constexpr MVExportChoice kDiscs[] = {
    {1301, "Диск с фильмом", "Диск с фильмом воспроизводится в автономном DVD", LPicture::LargeVideoDisc, DvdVideo},
    {1302, "Диск Blu-ray с фильмом", "Диск с фильмом воспроизводится в проигрывателе Blu-ray",
     LPicture::LargeBlurayDisc, BlurayVideo},
    {1300, "Диск c данными", "Диск содержит только видеофайл", LPicture::LargeDataDisc, DvdData},
};
constexpr MVExportChoice kUploads[] = {
    {1400, "YouTube...", "Экспорт видео на YouTube", LPicture::LargeYoutube, YouTube},
    {1402, "Flickr...", "Экспорт видео на Flickr", LPicture::LargeFlickr, Flickr},
    {1403, "Google Диск...", "Экспорт видео на Google Drive", LPicture::LargeGoogleDrive, GoogleDrive},
    {1404, "Dropbox...", "Экспорт видео в Dropbox", LPicture::LargeDropbox, Dropbox},
    {1405, "Vimeo...", "Экспорт как видео на Vimeo", LPicture::LargeVimeo, Vimeo},
    {1406, "Onedrive...", "Экспорт как видео на OneDrive", LPicture::LargeOneDrive, OneDrive},
};
// The question about the kind of export must stay the first element, because AsksForWay recognizes
// it by its address.
constexpr MVExportQuestion kQuestions[] = {
    {"Выберите тип экспорта", 0, "finalise_saving", kWays},
    {"Выберите тип файла", 0, "finalise_saving", kFiles},
    {"Выберите тип диска с данными", 10227, "", kDiscs},
    {"Выберите куда загружать", 0, "finalise_sharing", kUploads},
};

constexpr double kIndent = UnitX(1.5), kGap = UnitY(0.75);

// Files and numbered images are one choice on the first page; the next page separates them.
int WayOf(MVDestination destination) {
    // The destination must be one that FindDestination knows, as its result is used without a
    // check.
    const MVExportStep step = FindDestination(destination)->step;
    return static_cast<int>(step == MVExportStep::Pictures ? MVExportStep::File : step);
}

}  // namespace

std::span<const MVExportQuestion> ListExportQuestions() { return kQuestions; }

LExportChoicePage::LExportChoicePage(const MVExportQuestion& question, MVExportSettings& settings,
                                     const MVExportServices& services)
    : LPagedDialog(false, true), question_(question), settings_(settings) {
    // Each choice is copied, because its destination may be changed below while the tables stay
    // constant.
    for (MVExportChoice choice : question.choices) {
        const auto leadsThere = [&](const MVDestinationInfo& info) {
            return services.Serve(info) && (AsksForWay() ? WayOf(info.destination) == WayOf(choice.destination)
                                                         : info.destination == choice.destination);
        };
        // Takes the first destination that can be served. If YouTube can't be served now but Vimeo
        // can, the upload button of the first page remains and leads to a destination that works.
        // On later pages only the exact destination matches, so the assignment below changes
        // nothing there.
        const auto destination = std::ranges::find_if(ListDestinations(), leadsThere);
        if (destination == ListDestinations().end()) continue;
        choice.destination = destination->destination;
        choices_.push_back(choice);
    }
}

// Compares addresses, not contents. The page therefore has to be made with an element of
// ListExportQuestions(); a copy of the first question would be treated as a later one.
bool LExportChoicePage::AsksForWay() const { return &question_ == kQuestions; }

// The pointer leads into `choices_`. It stays valid because the vector is filled in the
// constructor and not changed afterwards.
const MVExportChoice* LExportChoicePage::FindChosen() const {
    const auto found = std::ranges::find_if(choices_, [&](const MVExportChoice& choice) {
        return AsksForWay() ? WayOf(choice.destination) == WayOf(settings_.destination)
                            : choice.destination == settings_.destination;
    });
    return found == choices_.end() ? nullptr : &*found;
}

// The second condition selects the branch of the wizard: while the destination is YouTube, the
// pages for files and discs don't find it among their choices and are left out.
bool LExportChoicePage::IsPageEnabled() { return choices_.size() > 1 && FindChosen(); }

void LExportChoicePage::Build() {
    for (const MVExportChoice& choice : choices_) {
        CreateCommandLinkButton(choice.id, choice.title, choice.note);
        FindControl<LCommandLinkButton>(choice.id)->image = LoadResourceImage(choice.picture);
    }
}

// Sets the focus to the choice in the settings.
void LExportChoicePage::OnPageEntered() {
    if (const MVExportChoice* const chosen = FindChosen()) GetNativeWindow()->setFocus(FindControl(chosen->id));
}

void LExportChoicePage::Layout(platform::Rect area) {
    double y = area.y + kGap;
    for (const MVExportChoice& choice : choices_) {
        // The height of a button is asked for the width that it is going to have, so the width
        // must be known first.
        const double width = area.w - 2 * kIndent,
                     height = FindControl<LCommandLinkButton>(choice.id)->GetHeight(width);
        SetControlRect(choice.id, {area.x + kIndent, y, width, height});
        y += height + kGap;
    }
    // `y` already includes the gap below the last button. The page fills at least the given area
    // and grows if the column is taller.
    SetClientSize({area.w, std::max(area.h, y)});
}

void LExportChoicePage::OnCommand(int id, int notifyCode) {
    const auto choice = std::ranges::find(choices_, id, &MVExportChoice::id);
    if (choice == choices_.end()) return LPagedDialog::OnCommand(id, notifyCode);
    // If the button already stands for the current destination, that destination is kept. With
    // Vimeo in the settings, the upload button of the first page would otherwise put its own
    // representative, such as YouTube, in its place, and the next page would forget the earlier
    // choice.
    if (&*choice != FindChosen()) settings_.destination = choice->destination;
    GetWizard()->NextPage();
}

void LExportChoicePage::ShowHelp() {
    if (question_.article) return OpenKnowledgeBaseArticle(question_.article);
    OpenHelpTopic(question_.topic);
}
