#include "platform/outline.h"

#include <gmock/gmock.h>

#include "tests/platform/recorder.h"

using namespace platform;
using testing::ElementsAre;

namespace {

// A tree of names.
struct Node {
    std::string name, kind;
    std::vector<std::unique_ptr<Node>> inside;
    Node* above = nullptr;
    bool checked = false;

    Node& add(std::string text, std::string type = {}) {
        inside.push_back(std::make_unique<Node>());
        inside.back()->name = std::move(text);
        inside.back()->kind = std::move(type);
        inside.back()->above = this;
        return *inside.back();
    }
};

struct Tree : RowSource {
    Node root;

    const Node& at(Row row) const { return row ? *static_cast<Node*>(row) : root; }
    int count(Row parent) override { return static_cast<int>(at(parent).inside.size()); }
    Row child(Row parent, int index) override { return at(parent).inside[static_cast<size_t>(index)].get(); }
    bool canExpand(Row row) override { return !at(row).inside.empty(); }
    Cell cell(Row row, int column) override { return {.text = column == 0 ? at(row).name : at(row).kind}; }
};

struct List : OutlineView {
    List(Log& log, RowSource& source, Rect frame) : OutlineView(source, frame), log(log) { tag = 1; }
    void selectionChanged() override {
        std::string rows;
        for (const int row : selection()) rows += " " + std::to_string(row);
        log.push_back("selected" + rows);
    }
    Log& log;
};

class Outlines : public testing::Test {
protected:
    App app{"test"};
    Log log;
    Tree tree;
    const Ref<TestWindow> window = makeRef<TestWindow>();
    const Ref<List> list = makeRef<List>(log, tree, Rect{10, 10, 280, 180});

    void SetUp() override {
        window->content()->insert(list);
        window->show();
    }
    void drive(const std::function<void(Driver&)>& script) {
        log.clear();
        EXPECT_EQ(runDriven(script), 0);
    }
};

}  // namespace

TEST_F(Outlines, AClickSelectsTheRow) {
    tree.root.add("Закат.mp4", "Видео");
    tree.root.add("Море.mp4", "Видео");
    list->setColumns({{.title = "Имя", .stretches = true}, {.title = "Тип"}});
    list->reload();
    drive([&](Driver& user) { user.click({.tag = 1, .at = Point{50, 60}}); });
    EXPECT_THAT(log, ElementsAre("selected 1"));
}
