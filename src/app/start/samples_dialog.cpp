/*
 * Lets the user pick a sample project and returns the path of its project file once it has been
 * downloaded. When the dialog is ready, a first task fetches the manifest and fills the list with
 * thumbnails, grouped by category. A click in the list comes back as a command and starts a second
 * task, which downloads that sample; if it succeeds, the path is set and the dialog ends with OK.
 * The data of a list item is an index into samples_, so that vector must stay as it is once the
 * list is filled.
 */
#include "app/start/samples_dialog.h"

#include <algorithm>
#include <cmath>

#include "controls/painted/icon_list.h"
#include "corelib/os/help.h"
#include "dialogs/message_box.h"
#include "dialogs/wait_dialog.h"
#include "gui/windows/window_dialog.h"
#include "platform/look.h"
#include "project/sample_library.h"

using namespace std::chrono_literals;
using platform::Rect;

namespace {

enum Control { kCaption = 3000, kSamples, kSampleClicked = 3100 };

constexpr platform::Size kDialogSize{105, 36}, kLeastSize{70, 20};  // in character cells
constexpr double kMargin = kDialogMargin, kCaptionTop = UnitY(1), kGridTop = UnitY(2.75);
// Room that the pictures can't use: the margins are taken off in each column, the scroll bar once
// for the whole list.
constexpr double kColumns = 3, kCellMargins = 24, kScroller = 16;
constexpr double kAspect = 16.0 / 9;  // of the images

// The progress after downloading the list of samples, and after reading it.
constexpr double kListLoaded = 0.1, kListRead = 0.15;

class LSampleProjectsDialog : public LWindowDialog {
public:
    std::string Run(LWindow& owner) {
        return OpenAsWindow(&owner, "SamplesDialog", kDialogSize, kLeastSize) ? chosen_ : "";
    }

protected:
    void Build() override {
        SetTitle("Выбрать пример проекта");
        CreateStaticText(kCaption, "Выберите пример проекта:");
        list_.Attach(*this, kSamples);
        list_.SetBackgroundColor(platform::look::kControl);
        list_.clickCommand = kSampleClicked;
        CreateSeparator(kButtonRowLine);
        CreateCancelButton();
        CreateHelpButton();
    }

    void OnReady() override {
        const LWindowId self = Id();
        const LResult result = RunTask(this, {.title = "Обновление данных примеров", .delay = kWaitDelay},
                                       [this](LTaskContext& task) { return UpdateSampleData(task); });
        // The window may have gone while the task ran, so it is looked up by the id taken
        // beforehand, before the dialog is used again.
        if (!FindWindow(self)) return;
        if (result == LResult::Done) {
            GetNativeWindow()->setFocus(list_.GetView());
            return;
        }
        if (result == LResult::Failed) {
            LMessageBox{.message = "Примеры проектов не загружены",
                        .detail =
                            "Пожалуйста, проверьте подключение к Интернету, это необходимо для первой загрузки и "
                            "проверки наличия новых примеров."}
                .DoModal(this);
        }
        // Reached after a failure and after a cancelled task, which shows no message. Without
        // samples there is nothing to choose, so the dialog closes too, unless it has gone while
        // the message was open.
        if (FindWindow(self)) Cancel();
    }

    void Layout(Rect area) override {
        const double width = area.w - 2 * kMargin, bottom = area.bottom() - GetButtonRowHeight() - UnitY(1);
        SetControlRect(kCaption, {area.x + kMargin, area.y + kCaptionTop, width, kButtonHeight});
        SetControlRect(kSamples, {area.x + kMargin, area.y + kGridTop, width, bottom - kGridTop - UnitY(0.5)});
        PlaceDialogButtons(area);
        // A list 800 wide gives floor(784 / 3 - 24) = 237 for the picture, and a height of
        // floor(237 / (16 / 9)) = 133.
        const double picture = std::floor((width - kScroller) / kColumns - kCellMargins);
        list_.SetIconSize({picture, std::floor(picture / kAspect)});
    }

    void OnCommand(int id, int notifyCode) override {
        if (id == kSampleClicked) return Open(list_.GetSelectedItem());
        LWindowDialog::OnCommand(id, notifyCode);
    }

    void ShowHelp() override { OpenHelpTopic("samples"); }

private:
    LResult UpdateSampleData(LTaskContext& task) {
        task.SetStatusLine("Скачивание описания примеров");
        LRangeTaskContext listing(task, 0, kListLoaded);
        // A failed download doesn't end the task: it goes on with whatever ReadManifest can still
        // deliver, and fails if that is nothing.
        if (DownloadManifest(listing) == LResult::Cancelled) return LResult::Cancelled;
        task.SetStatusLine("Загрузка данных примеров");
        samples_ = ReadManifest();
        if (samples_.empty()) return LResult::Failed;
        task.SetProgress(kListRead);

        task.SetStatusLine("Загрузка предпросмотров примеров");
        std::vector<std::string> groups;
        // The rest of the progress is split evenly. With 17 samples, a share is 0.85 / 17 = 0.05,
        // and the third sample starts at 0.25. The division needs the check for an empty list
        // above.
        const double share = (1 - kListRead) / static_cast<double>(samples_.size());
        for (size_t i = 0; i < samples_.size() && IsCreated(); ++i) {
            const MVSample& sample = samples_[i];
            task.SetStatusLine(sample.category, 1);
            LRangeTaskContext loading(task, kListRead + static_cast<double>(i) * share, share);
            const platform::Image picture = LoadThumbnail(loading, sample);
            // Tested after the thumbnail has been loaded and before the list is changed, so a
            // stopped task adds no further item.
            if (task.ShouldStop()) return LResult::Cancelled;
            // Groups are numbered from 1 in the order in which their categories first appear: A,
            // B, A gives 1, 2, 1. The iterator is taken from insert, since the old one is invalid
            // once the vector grows.
            auto group = std::ranges::find(groups, sample.category);
            if (group == groups.end()) {
                group = groups.insert(groups.end(), sample.category);
                list_.AddGroup(static_cast<int>(groups.size()), sample.category);
            }
            list_.AddItem(sample.name, list_.AddImage(picture), static_cast<int64_t>(i),
                          static_cast<int>(group - groups.begin()) + 1);
        }
        return LResult::Done;
    }

    void Open(int item) {
        // A negative index means that no item is selected.
        if (item < 0) return;
        const MVSample sample = samples_[static_cast<size_t>(list_.GetItem(item).data)];
        const LWindowId self = Id();
        const LResult result = RunTask(this, {.title = "Загрузка проекта примера", .delay = kWaitDelay},
                                       [&](LTaskContext& task) { return DownloadSample(task, sample); });
        // If the user cancels the download, neither branch below applies, and the dialog stays
        // open for another choice.
        if (!FindWindow(self)) return;
        if (result == LResult::Done) {
            chosen_ = GetSamplePath(sample);
            EndDialog(kCommandOK);
        } else if (result == LResult::Failed) {
            LMessageBox{.message = "Пример проекта не загружен",
                        .detail =
                            "Для загрузки этого примера необходимо подключиться к Интернету. Пожалуйста, "
                            "проверьте интернет-соединение."}
                .DoModal(this);
        }
    }

    std::vector<MVSample> samples_;
    LPaintListControl list_;
    std::string chosen_;
};

}  // namespace

// Each call makes a new dialog, since nothing in the class resets the chosen path or empties the
// list.
std::string RunSampleProjectsDialog(LWindow& owner) { return LSampleProjectsDialog().Run(owner); }
