// Compositions as web pages. What the player makes of them is tried in a browser by tests/player.
#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "export/html5/convert.h"
#include "export/html5/data_script.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "tests/dialogs/dialogs_test.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using File = MVHtml5Object::File;

class Html5Test : public DialogsTest {
protected:
    Html5Test() {
        scene.duration = 10'000;
        settings.canvas = {640, 360};
    }

    template <class Object, class... Args>
    Object& Add(const Args&... args) {
        return scene.AppendChild(std::make_unique<Object>(args...));
    }
    MVObjectShape& AddSquare() {
        auto& shape = Add<MVObjectShape>("Квадрат");
        shape.GetVertexPath().SetRectangle(-0.25, -0.25, 0.5, 0.5);
        return shape;
    }

    std::string WriteData() { return WriteHtml5DataScript(ConvertCompositionForHtml5(scene, settings), settings); }
    // What a browser's language makes of the data.
    std::string Evaluate(const std::string& expression) {
        const std::string file = ScratchFolder() + "/data.js";
        EXPECT_TRUE(WriteWholeFile(file, WriteData() + "const objects = project.active().objects;\n" +
                                             "console.log(JSON.stringify(" + expression + "));"));
        std::string result = RunTool("node " + file);
        if (result.ends_with('\n')) result.pop_back();
        return result;
    }

    MVSourceComposition scene{"Сцена", {16, 9}};
    MVHtml5ExportSettings settings;
};

}  // namespace

TEST_F(Html5Test, KeysAreThoseOfTheComposition) {
    const RussianLocale locale;
    MVObjectShape& shape = AddSquare();
    shape.origin = 1000;
    shape.inPoint = 500;
    shape.duration = 2000;
    auto& rotation = shape.GetTransform().GetRotation();
    rotation.SetKeyAtTime(0, 0);
    rotation.SetKeyAtTime(90.5, 2000).previous = {-100, 0.25};
    shape.GetTransform().GetOpacity().constant = std::nan("");
    EXPECT_EQ(Evaluate("objects.map(o => [o.type, o.start, o.stop, o.inpoint])"), "[[1003,1000,3000,500]]");
    EXPECT_EQ(Evaluate("objects[0].transform.rotation"),
              R"([{"time":1000,"value":[0]},{"time":3000,"value":[90.5],"cp1":{"time":-100,"value":[0.25]}}])");
    EXPECT_EQ(Evaluate("objects[0].opacity"), R"([{"time":0,"value":[0]}])");
    EXPECT_EQ(Evaluate("[project.active().aspect, project.width, project.loops]"), "[1.777778,640,0]");
}
