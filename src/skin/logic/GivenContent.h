#pragma once

#include "engine/scene/Component.h"

#include <optional>
#include <string>

namespace lumora {

class SkinElement;
struct ElementAction;

/// Beside an element that an action has given something to show: a text, a picture, a film, a document or a page. Other
/// devices are told which action that was, and never the content: each runs it by itself, for its own viewer and from
/// its own copy of the tour. So nobody can hand them a text or a page.
class GivenContent : public Component {
public:
    /// An action, as all devices can find it.
    struct Giver {
        /// The scene path of the element that has acted; empty for a part of a mark.
        std::string element;
        /// The mark whose values the action fills in, and its place. Both are empty when there is none.
        std::string node, mark;
        /// Its number among the actions that the skin's file has for that element, or for all parts of that mark.
        int action = -1;
        bool operator==(const Giver&) const = default;
    };

    /// Does for one target what an action does that sets a value.
    static void Give(SkinElement& target, const SkinElement& acting, const ElementAction& action);
    /// Who has given the element what it shows; an empty one while that is the author's own.
    static Giver GiverOf(const SkinElement& element);
    /// Shows what that action gives, also when its mark stands in a place that was left; for an empty one, what the
    /// author has given.
    static void ShowFrom(const Giver& giver, SkinElement& target);

private:
    static void Take(SkinElement& target, std::string value, const std::string& kind, Giver giver);

    Giver giver;
    std::string authored;
};

} // namespace lumora
