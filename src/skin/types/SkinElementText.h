#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/ScrollView.h"
#include "skin/elements/SkinElement.h"
#include "skin/types/ElementText.h"

#include <set>

namespace lumora {

/// A text of the skin: translated, with its placeholders filled in, and its HTML or markdown as rich text. One that
/// begins with "<web>" or holds an iframe is a web page (SkinWebContent).
class SkinElementText : public SkinElementSubComponent {
public:
    void InitElement() override;
    void OnEnable() override { FollowTheView(); }
    void UpdateSize(float width, float height) override;
    bool SetValue(const std::string& value, const std::string&) override;
    void OnContextChanged() override { UpdateText(); }

    /// It is filled in anew whenever the language, or something that it names, changes.
    void SetText(std::string inputText);
    void SetTextColor(Colour colour, Transition transition = {});
    /// True when the pointer is on a link: the click is the link's then.
    bool TryHandleLinkClick(const PointerEvent& event);

    ElementText text;

private:
    void AddScrolling();
    void UpdateText();
    void WatchPlaceholders(const std::string& source);
    void FollowTheView();
    /// What came from outside is still sealed in it.
    void Show(const std::string& filledIn);
    bool ShowsPage() const;
    void ShowInLabel(std::string richText);
    void AutoSizeText();
    void PlaceLabel();

    Ref<Label> textObject;
    /// Only a text with a scroll bar has one.
    Ref<ScrollView> scrollObject;
    glm::vec2 room{0};
    std::set<std::string> watched;
    /// It tells where the camera looks.
    bool forceFrameUpdates = false;
    RoutineHandle following;
};

} // namespace lumora
