/*
 * Gives clipboard code a listener that does nothing and answers false when asked before a paste.
 */
#pragma once

#include "model/clipboard.h"

// Ignores all events of a clipboard.
class NoEvents : public MVEditEvents {
    void BeforeEdit(const std::string&) override {}
    bool BeforePaste(MVObject&, const MVModelNode&) override { return false; }
    void ObjectsAdded(const MVObject&, int) override {}
    void EditDone() override {}
};
