/*
 * Fills a controller's button labels once from the edition's settings, then lets them appear and
 * fade with the controller's pitch. Start sets the texts in one pass, so later changes of the
 * settings do not reach them. Update writes the opacity to the canvas group in each frame; it
 * depends just on the object's rotation and on whether the splash screen is over.
 */
#include "xr/controllers/ControllerTooltips.h"

#include "engine/ui/Graphic.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/LocalizedText.h"
#include "foundation/ports/StartupFlags.h"

#include <algorithm>

namespace lumora {

void ControllerTooltips::Start() {
    const AppController& edition = Customization::Get().appController;
    auto set = [this](const std::string& name, bool shown, const std::string& text) {
        Object* label = GetObject().Descendant("Tooltips/Canvas/" + name);
        // A model may lack a label; the edition's settings for it are then ignored.
        if (!label) return;
        label->SetActive(shown);
        auto& words = *label->GetBelow<Label>(true);
        if (LanguageTools::HasTranslation(text))
            words.GetObject().Add<LocalizedText>().SetTerm(text);
        else
            words.SetText(text);
    };
    set("ButtonLabelA", edition.showButtonLabelA, edition.buttonTextA);
    set("ButtonLabelB", edition.showButtonLabelB, edition.buttonTextB);
    set("JoystickLabelRight", edition.showJoystickLabelRight, edition.joystickTextRight);
    set("TriggerLabelRight", edition.showTriggerLabelRight, edition.triggerTextRight);
    set("ButtonLabelX", edition.showButtonLabelX, edition.buttonTextX);
    set("ButtonLabelY", edition.showButtonLabelY, edition.buttonTextY);
    set("JoystickLabelLeft", edition.showJoystickLabelLeft, edition.joystickTextLeft);
    set("TriggerLabelLeft", edition.showTriggerLabelLeft, edition.triggerTextLeft);
}

void ControllerTooltips::Update() { tooltipCanvas->alpha = Opacity(GetObject()); }

float ControllerTooltips::Opacity(const Object& held) {
    if (!SplashController::splashFinished) return 0;
    // At a pitch of -35 degrees the difference is 25, which is 5 beyond showRange, so the opacity
    // is 1 - 5 / 10 = 0.5. From -80 to -40 the clamp holds it at 1.
    float angleDiff = std::abs(WrapSigned(EulerAngles(held.Rotation()).x - showAngle));
    return std::clamp(1 - (angleDiff - showRange) / fadeRange, 0.0f, 1.0f);
}

} // namespace lumora
