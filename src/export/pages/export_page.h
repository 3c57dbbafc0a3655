// The base of the export wizard's pages with settings for a destination. OnOK checks and stores them. Pages may host
// panels such as the video page, which get the same context.
#pragma once

#include <algorithm>

#include "dialogs/wizard.h"
#include "export/settings/export_settings.h"
#include "gui/layout/layout.h"

// Facts about the video for the pages.
struct MVExportSource {
    LSize size;                                       // the composition fitted into 1920 x 1080
    LAspectRatio aspect = {size.width, size.height};  // that of the composition, without rounding
    double frameRate = 30;
    bool keepsFrameRate = false;  // true if the frame rate of templates is ignored
    int64_t duration = 0;         // milliseconds
};

struct MVExportContext {
    MVExportSettings& settings;  // of the export that is being set up; outlives the pages
    const MVExportSource& source;
};

class LExportWizardPage : public LPagedDialog {
public:
    LExportWizardPage(const MVExportContext& context, MVExportStep step)
        : LPagedDialog(false, true), context_(context), step_(step) {}

    bool IsPageEnabled() override;

protected:
    const MVExportContext context_;

private:
    const MVExportStep step_;
};

std::string DescribeVideoSize(double megabytes);  // for example "1.20GB"

// A panel that is part of a page.
class LExportPanel : public LEmbeddedWindow {
public:
    using LEmbeddedWindow::GetLayout;
};

// Places a panel in the layout of its page, which scrolls if the panel doesn't fit.
class LEmbeddedWindowItem : public LGUILayoutItem {
public:
    explicit LEmbeddedWindowItem(LExportPanel& window) : window_(window) {}
    void SetWidth(double width) override {
        LGUILayoutTable* const layout = window_.GetLayout();
        if (!layout) return;
        layout->SetWidth(width);
        size.height = std::max(size.height, layout->size.height);
    }
    void Place(platform::Rect area) override { window_.MoveWindow(area); }
    void Show(bool show) override { window_.ShowWindow(show); }
    bool IsShown() const override { return window_.IsVisible(); }

private:
    LExportPanel& window_;
};
