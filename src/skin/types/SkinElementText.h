#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/ScrollView.h"
#include "skin/elements/SkinElement.h"
#include "skin/types/ElementText.h"

#include <set>

namespace lumora {

/// A text of the skin: translated, with its placeholders filled in, and its HTML or markdown as rich text. A text that
/// begins with "<web>" or contains an iframe is a web page (SkinWebContent).
class SkinElementText : public SkinElementSubComponent {
public:
    void InitElement() override;
    void OnEnable() override { FollowTheView(); }
    void UpdateSize(float width, float height) override;
    bool SetValue(const std::string& value, const std::string&) override;
    std::optional<std::string> Content() const override { return text.default_text; }
    /// How far the text is scrolled.
    std::string GetState() const override;
    void SetState(std::string_view json) override;
    void OnContextChanged() override { UpdateText(); }

    /// The text is updated whenever the language, or a value in it, changes.
    void SetText(std::string inputText);
    void SetTextColor(Colour colour, Transition transition = {});
    /// True when the pointer is on a link: the click is the link's then.
    bool TryHandleLinkClick(const PointerEvent& event);

    /// Call this in each frame: tells the author which variables in the skin's texts don't exist. By then, the
    /// scripts of the first node have made theirs.
    static void TellOfUnfilledNames();

    ElementText text;

private:
    void TellOfNames() const;
    void AddScrolling();
    void UpdateText();
    void WatchPlaceholders(const std::string& source);
    void FollowTheView();
    /// Text from outside is still sealed in `filledIn`.
    void Show(const std::string& filledIn);
    bool ShowsPage() const;
    void ShowInLabel(std::string richText);
    void AutoSizeText();
    float LineWidth() const;
    void PlaceLabel();

    Ref<Label> textObject;
    /// Only for a text with a scroll bar.
    Ref<ScrollView> scrollObject;
    glm::vec2 room{0};
    std::set<std::string> watched;
    /// The text was looked through for variables that don't exist.
    bool namesTold = false;
    /// The text shows where the camera looks, so it is updated in each frame.
    bool forceFrameUpdates = false;
    RoutineHandle following;
};

} // namespace lumora
