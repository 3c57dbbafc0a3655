// A field with a list of proposals. A typed text is added to the list when the user leaves the field, unless it is
// there already. Items are counted from 0, without the separator.
#pragma once

#include <string>
#include <vector>

#include "controls/text/text_input.h"

class LComboBox : public LInputControl<platform::ComboBox> {
public:
    LComboBox();

    int AddItem(const std::string& text, int64_t data = 0);  // returns its index, also if it was there already
    int InsertItem(int index, const std::string& text);
    void SetItemImage(int index, const platform::Image& image, const platform::Image& whileChosen = {});
    void AddSeparator();
    void DeleteItem(int index);
    void Clear();

    int GetCount() const;
    int64_t GetItemData(int index) const;
    void SetItemData(int index, int64_t data);
    int FindItem(const std::string& text) const;

    void Select(int index);  // -1 clears the field
    int GetSelection() const;

protected:
    ~LComboBox() override;
    void willOpen() override { Send(LControlEvent::MenuOpen); }
    void willClose() override { Send(LControlEvent::MenuClose); }
    void rowPicked() override;
    void editEnded(platform::EditEnd how) override;

private:
    struct Item {
        std::string text;
        int64_t data = 0;
        platform::Image image = {}, imageWhileChosen = {};
        bool IsSeparator() const { return text == kSeparator; }
    };

    size_t RowOf(int index) const;
    int IndexOf(int row) const;
    void ShowItems();

    std::vector<Item> items_;
};
