#include "ui/widgets/VRButtonDebug.h"

#include "foundation/edition/Customization.h"
#include "foundation/preferences/Preferences.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/look/Look.h"
#include "ui/widgets/ScreenLog.h"

namespace lumora {

static Object& BuildDebugCanvas() {
    constexpr float margin = 24, inset = 12;
    const AppSettings& settings = Customization::Get().appSettings;
    Rectangle& canvas = PanelCanvas::Create("Debug", Look::ScreenOrder::Message);

    Rectangle& readOut = Rectangle::Create("DebugText", canvas).Fill(margin, 88, margin, 88);
    Look::AddSmallPlate(readOut).pointerTarget = false;
    Label& lines = Look::AddText("Lines", readOut, {}, {.size = 13, .lineHeight = 17, .maxLines = 30});
    lines.SetAlignment(AlignX::Left, AlignY::Top);
    lines.Place().Fill(inset, inset, inset, inset);
    canvas.GetObject().Add<ScreenLog>(lines);
    readOut.GetObject().SetActive(false);

    // An edition for a client must not name the program's maker.
    std::string words = settings.brandedVersion ? "" : settings.debugButtonTextValue;
    auto parts = Look::AddButton("DebugButton", canvas, words, Look::Icon::command);
    parts.place->Pin({0, 0}, {margin, margin}, parts.place->Size());
    parts.button->onToggle.Add(readOut, [&shown = readOut.GetObject()] { shown.SetActive(!shown.Active()); });
    return canvas.GetObject();
}

void VRButtonDebug::Build() {
    auto follow = [shown = std::make_shared<Ref<Object>>()](bool showTools) {
        Ref<Object>& canvas = *shown;
        bool wanted = !Customization::Get().appSettings.disableDebugButton || showTools;
        if (wanted && !canvas) canvas = BuildDebugCanvas();
        if (canvas) canvas->SetActive(wanted);
    };
    preferences.showDebugTools.Follow(Object::Create("DebugTools"), follow);
}

} // namespace lumora
