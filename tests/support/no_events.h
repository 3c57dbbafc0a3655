#pragma once

#include "model/clipboard.h"

// For clipboards whose changes nobody needs to hear of.
class NoEvents : public MVEditEvents {
    void BeforeEdit(const std::string&) override {}
    void ObjectChanged(const MVObject&) override {}
    void ObjectsAdded(const MVObject&, int) override {}
    void EditDone() override {}
};
