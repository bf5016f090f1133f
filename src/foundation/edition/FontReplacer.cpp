#include "foundation/edition/FontReplacer.h"

#include "engine/base/Log.h"
#include "engine/ui/Graphic.h"
#include "foundation/edition/Customization.h"
#include "foundation/values/ScenePaths.h"

namespace lumora {

void FontReplacer::Init() {
    const AppFonts& fonts = Customization::Get().appFonts;
    if (!fonts.replaceFonts) return;
    for (auto& path : fonts.changeObjects)
        if (Object* object = FindInScene(path))
            ChangeFont(*object);
        else
            Log::Error("[FontReplacer] Object not found: {}", path);
}

void FontReplacer::ChangeFont(Object& mainObject, bool isHotspot) {
    const AppFonts& fonts = Customization::Get().appFonts;
    if (!fonts.replaceFonts) return;
    for (Label* label : mainObject.GetAllBelow<Label>(true)) {
        bool title = isHotspot && label->GetObject().Name().starts_with("UT-");
        const std::string& family = title ? fonts.hotspotFontAsset : fonts.fontAsset;
        if (family.empty()) continue;
        TextStyle style = label->Style();
        // Icons are letters of a font of their own, which others have as signs of some language, or not at all.
        if (style.font == "Phosphor") continue;
        style.font = family;
        label->SetStyle(style);
    }
}

} // namespace lumora
