// The command "Сохранить HTML5": settings, export and report.
#pragma once

#include "export/save_video.h"

MVCommand GetHtml5Command(LWindow& window, const MVExportHost& host);
