// What the user decides about a film for one of the services that take films. The upload page shows the panel of the
// service that is chosen.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "export/pages/export_page.h"
#include "platform/look.h"

class LUploadPanel : public LEmbeddedWindow {
public:
    explicit LUploadPanel(const MVExportContext& context) : context_(context) {}

    virtual void Entered() {}             // the user has come to it, and it shows
    virtual bool ValidateAndStore() = 0;  // into the settings; false: the user has been told why not

protected:
    struct Field {
        int labelId;
        const char* label;
        int id;
        const char* toolTip;
        double height = platform::look::kHeight;
    };
    void CreateLabels(std::span<const Field> fields);  // the fields are there already, and get their tips
    double GetLabelWidth(std::span<const Field> fields) const;
    // With `firstHelp` each field has a help button, whose ids follow one another.
    void AddFields(LGUILayoutTable& rows, std::span<const Field> fields, double labelWidth, int firstHelp = 0);

    static constexpr double kGap = kRowGap;  // between rows

    const MVExportContext context_;
};

std::unique_ptr<LUploadPanel> MakeYouTubePanel(const MVExportContext& context);
std::unique_ptr<LUploadPanel> MakeFlickrPanel(const MVExportContext& context);
std::unique_ptr<LUploadPanel> MakeVimeoPanel(const MVExportContext& context);

std::string CleanDescription(std::string_view typed);  // without blanks that nobody meant
