/*
 * Sends a yes-or-no question through the session's requests and returns the answer; later calls
 * return false without asking.
 */
#include "editor/enable_animation.h"

#include "editor/messages.h"
#include "editor/session.h"

bool AskEnableAnimation(MVEditorSession& session) {
    static bool wasAsked = false;
    // The flag is set before the question is sent, so a call during it doesn't ask again.
    if (std::exchange(wasAsked, true)) return false;
    bool isWanted = false;
    // The answer is written into a local variable, which stays false unless the user agrees.
    session.requests.Send(editor::AskUser{
        .text = "Вы хотите включить анимацию для этого параметра?\n\nЭто добавит ключевые кадры в начальную и текущую "
                "позиции. Для уже анимированных свойств ключевые кадры добавляются автоматически. В противном случае "
                "первый ключевой кадр необходимо добавить вручную.",
        .headline = "Включить анимацию?",
        .yes = "Включить",
        .no = "Не включать",
        .answer = &isWanted});
    return isWanted;
}
