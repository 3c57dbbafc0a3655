// A button that shows the selected item, and opens a menu with all items. They are counted from 0, without the
// separators.
#pragma once

#include <string>

#include "controls/command_control.h"
#include "platform/controls.h"
#include "platform/image.h"

class LPullDownList : public LCommandControl<platform::PullDown> {
public:
    LPullDownList();

    // Returns the item's index.
    int AddItem(const std::string& title, int64_t data = -1, const platform::Image& image = {});
    int InsertItem(int index, const std::string& title, int64_t data = -1);  // at the end if there is no such item
    void AddSeparator();
    void InsertSeparator(int index);  // after the item
    void ClearSeparators();
    void DeleteItem(int index);  // if it was selected, the item before it is selected
    void Clear();

    int GetCount() const;
    // Null if there is none. Its tag is the item's data; call menu->changed() after changes.
    platform::MenuItem* GetItem(int index) const;
    int FindItem(const std::string& title) const;
    int FindData(int64_t data) const;

    void Select(int index);  // -1 selects none
    int GetSelection() const;
    bool IsMenuOpen() const { return isOpen_; }

protected:
    ~LPullDownList() override;
    void willOpen() override;
    void didClose() override;
    void picked() override { Send(LControlEvent::Action); }
    void focusLost() override;

private:
    int IndexOf(const platform::MenuItem* item) const;
    size_t PlaceOf(int index) const;  // the position in the menu; its end if there is no such item

    bool isOpen_ = false;
};
