// The base of the panels with settings for an upload service. The upload page shows the panel of the chosen service.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "export/pages/export_page.h"
#include "platform/look.h"

class LUploadPanel : public LExportPanel {
public:
    explicit LUploadPanel(const MVExportContext& context) : context_(context) {}

    virtual void Entered() {}             // called after the panel has become visible
    virtual bool ValidateAndStore() = 0;  // false if something is wrong; the user has been told

protected:
    struct Field {
        int labelId;
        const char* label;
        int id;
        const char* toolTip;
        double height = platform::look::kHeight;
    };
    void CreateLabels(std::span<const Field> fields);  // the fields must exist; they get tooltips
    double GetLabelWidth(std::span<const Field> fields) const;
    // If `firstHelp` isn't 0, each field gets a help button. The ids of these buttons begin with `firstHelp`.
    void AddFields(LGUILayoutTable& rows, std::span<const Field> fields, double labelWidth, int firstHelp = 0);

    const MVExportContext context_;
};

std::unique_ptr<LUploadPanel> MakeYouTubePanel(const MVExportContext& context);
std::unique_ptr<LUploadPanel> MakeFlickrPanel(const MVExportContext& context);
std::unique_ptr<LUploadPanel> MakeVimeoPanel(const MVExportContext& context);

std::string CleanDescription(std::string_view typed);  // without superfluous blanks
