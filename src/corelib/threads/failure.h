// Reports an error and returns Failed: return Fail(task, "Файл не найден.");
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

inline LResult Fail(LTaskContext& task, const std::string& message) {
    task.SetStatus(message);
    return LResult::Failed;
}
