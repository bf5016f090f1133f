#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"
#include "skin/elements/SkinElement.h"
#include "skin/types/ElementText.h"

namespace lumora {

/// A text of the skin: translated, with its placeholders filled in, and its HTML or markdown as rich text.
class SkinElementText : public SkinElementSubComponent {
public:
    void InitElement() override;
    bool SetValue(const std::string& value, const std::string&) override;

    /// It is filled in anew whenever the language, or something that it names, changes.
    void SetText(std::string inputText);
    void SetTextColor(Colour colour, Transition transition = {});
    /// True when the pointer is on a link: the click is the link's then.
    bool TryHandleLinkClick(const PointerEvent& event);

    ElementText text;
};

} // namespace lumora
