#pragma once

#include "model/clipboard.h"

// Ignores all events of a clipboard.
class NoEvents : public MVEditEvents {
    void BeforeEdit(const std::string&) override {}
    void BeforePaste(MVObject&, const MVModelNode&) override {}
    void ObjectsAdded(const MVObject&, int) override {}
    void EditDone() override {}
};
