// "Сохранить HTML5": its settings, the export, and the report.
#pragma once

#include "export/save_video.h"

MVCommand GetHtml5Command(LWindow& window, const MVExportHost& host);
