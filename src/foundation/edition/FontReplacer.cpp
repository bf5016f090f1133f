/*
 * Sets the font family of labels to the one that the loaded edition names. Init reports missing
 * families and then sends the listed scene objects through ChangeFont, which can also be called
 * directly for objects made later. Both read the settings afresh from Customization, so an edition
 * must be loaded before.
 */
#include "foundation/edition/FontReplacer.h"

#include "engine/base/Log.h"
#include "engine/text/Fonts.h"
#include "engine/ui/Graphic.h"
#include "foundation/edition/Customization.h"
#include "foundation/values/ScenePaths.h"

namespace lumora {

/// Texts in a font that isn't there have another one.
static void TellMissing(const AppFonts& fonts) {
    // An empty family means that none was chosen, so it isn't reported.
    for (auto& [setting, family] : {std::pair("hotspotFontAsset", fonts.hotspotFontAsset),
                                    {"fontAsset", fonts.fontAsset},
                                    {"defaultFont", fonts.defaultFont},
                                    {"boldFont", fonts.boldFont},
                                    {"bolderFont", fonts.bolderFont},
                                    {"lighterFont", fonts.lighterFont}})
        if (!family.empty() && !Fonts::Has(family))
            Log::Error("[FontReplacer] AppFonts.{}: there is no font \"{}\"", setting, family);
}

void FontReplacer::Init() {
    const AppFonts& fonts = Customization::Get().appFonts;
    // Comes before the switch is tested, so missing fonts are logged even when nothing is
    // replaced.
    TellMissing(fonts);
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
        // Without isHotspot, a "UT-" label gets the general font.
        bool title = isHotspot && label->GetObject().Name().starts_with("UT-");
        const std::string& family = title ? fonts.hotspotFontAsset : fonts.fontAsset;
        if (family.empty()) continue;
        TextStyle style = label->Style();
        // Icons are letters of a font of their own, which others have as signs of some language, or not at all.
        if (style.font == "Phosphor") continue;
        // Only the family changes; size and the rest of the style stay.
        style.font = family;
        label->SetStyle(style);
    }
}

} // namespace lumora
