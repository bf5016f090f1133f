#include "ui/widgets/PasteToInputfield.h"

#include "ui/InterfaceWorld.h"
#include "ui/widgets/PointerClickTrigger.h"

namespace lumora {
namespace {

using Pasting = InterfaceWorld;

TEST_F(Pasting, AClickPutsTheClipboardInPlaceOfTheText) {
    Rectangle& screen = Canvas::CreateOnScreen("Screen");
    Rectangle& place = Rectangle::Create("Field", screen, {200, 48});
    auto& field = place.GetObject().Add<InputField>();
    field.SetParts(Rectangle::Create("Text", place).Fill().GetObject().Add<Label>());
    field.SetText("old");

    Object& key = Rectangle::Create("Paste", screen, {48, 48}).SetPosition({200, 0}).GetObject();
    key.Add<Plate>();
    auto& paste = key.Add<PasteToInputfield>(field);
    key.Add<PointerClickTrigger>().onClick.Add(paste, [&](auto&) { paste.PasteFromClipboard(); });
    world.Step();
    for (auto* clipboard : {"https://example.org/tour/", ""}) {
        world.input.SetClipboard(clipboard);
        Click(key);
        EXPECT_EQ(field.Text(), clipboard);
    }
}

} // namespace
} // namespace lumora
