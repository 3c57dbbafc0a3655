/*
 * Builds the pages of the export wizard in a fixed order and runs it as a modal dialog. The pages
 * work on the settings in the shared context. Settings pages are added without a look at the
 * chosen destination; only those for discs and uploads depend on whether their service exists.
 */
#include "export/wizard.h"

#include <memory>
#include <vector>

#include "export/pages/choice_page.h"
#include "export/pages/file_page.h"
#include "export/pages/image_sequence_page.h"

namespace {

constexpr platform::Size kPageSize{UnitX(87.5), UnitY(28)};

}  // namespace

bool RunExportWizard(LWindow* owner, const MVExportContext& context, const MVExportServices& services,
                     bool asksForDestination) {
    LWizard wizard;
    wizard.finishText = "Создать";
    // Owns the pages until DoModal has returned, since the wizard is given only references. A
    // growing vector moves the pointers, not the pages, so these references stay valid.
    std::vector<std::unique_ptr<LPagedDialog>> pages;
    const auto add = [&](std::unique_ptr<LPagedDialog> page, const char* title) {
        // Must precede the move, which leaves `page` null.
        wizard.AddPage(*page, kPageSize, title, {}, true);
        pages.push_back(std::move(page));
    };
    if (asksForDestination) {
        for (const MVExportQuestion& question : ListExportQuestions())
            add(std::make_unique<LExportChoicePage>(question, context.settings, services), question.title);
    }
    constexpr char kSettings[] = "Настройки экспорта";
    add(std::make_unique<LFileExportPage>(context, MVDestination::Computer, context.settings.computer), kSettings);
    add(std::make_unique<LFileExportPage>(context, MVDestination::Portable, context.settings.portable), kSettings);
    add(std::make_unique<LImageSequenceExportPage>(context), kSettings);
    if (services.discs) add(services.discs->MakePage(context), "Выберите параметры диска");
    if (services.uploads) add(services.uploads->MakePage(context), "Выберите настройки загрузки");
    return wizard.DoModal(owner, "Экспортировать видео");
}
