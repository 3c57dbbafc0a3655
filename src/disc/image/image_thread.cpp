/*
 * Plans a disc image on its own thread, then writes or compares it on the caller's thread. Wait
 * must come between Start and Write.
 */
#include "disc/image/image_thread.h"

bool LDataDiscThread::Start() {
    return thread_.StartThread(
        [this](LTaskContext& task) { planned_ = PlanDiscImage(task, disc_, type_, options_, plan_); });
}

LBurnStatus LDataDiscThread::Wait(LTaskContext& task) {
    const bool isPlanned = task.WaitSignal(thread_.Finished()) == LWait::Ready;
    // The thread has to end before `planned_` is read, even if waiting was interrupted.
    thread_.StopAndWait();
    return {isPlanned ? planned_ : LBurnCode::Cancelled};
}

LBurnStatus LDataDiscThread::Write(LTaskContext& task, LBlockSink& sink, bool compares) {
    if (!compares) {
        task.SetStatusLine(GetInfo().udf ? "Запись системной информации UDF" : "Запись ввода/вывода", 1);
    }
    return WriteDiscImage(task, plan_, sink, compares);
}
