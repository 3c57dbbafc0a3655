// The pages of the export wizard on which the user sets up a destination. Each is shown for the destinations that it is
// made for, checks and stores in OnOK, and hosts panels such as the video page, which get the same context.
#pragma once

#include "dialogs/wizard.h"
#include "export/settings/export_settings.h"
#include "gui/layout/layout.h"

// The film, as far as pages need to know it.
struct MVExportSource {
    LSize size;  // the composition's shape, as large as 1920 x 1080 holds
    double frameRate = 30;
    bool keepsFrameRate = false;     // whatever rate a template has
    int64_t duration = 0;            // milliseconds
    bool canExportLossless = false;  // it could be copied without encoding it again
};

struct MVExportContext {
    MVExportSettings& settings;  // of the export that is being set up; outlives the pages
    const MVExportSource& source;
};

class LExportPage : public LPagedDialog {
public:
    LExportPage(const MVExportContext& context, MVExportStep step)
        : LPagedDialog(false, true), context_(context), step_(step) {}

    bool IsPageEnabled() override;

protected:
    const MVExportContext context_;

private:
    const MVExportStep step_;
};

std::string DescribeFilmSize(double megabytes);  // "1.20GB"

// A panel in the layout of its page.
class LEmbeddedWindowItem : public LGUILayoutItem {
public:
    explicit LEmbeddedWindowItem(LEmbeddedWindow& window) : window_(window) {}
    void Place(platform::Rect area) override { window_.MoveWindow(area); }
    void Show(bool show) override { window_.ShowWindow(show); }
    bool IsShown() const override { return window_.IsVisible(); }

private:
    LEmbeddedWindow& window_;
};
