#pragma once

#include "engine/base/Json.h"
#include "foundation/values/TimeTexts.h"
#include "skin/elements/ElementLook.h"
#include "skin/elements/SkinElement.h"

#include <map>
#include <set>

namespace lumora {

/// How the elements of the open tour's interface looked at first, and what has changed since.
class TourBeginning {
public:
    /// The changes as JSON, by the elements' scene paths.
    using Changes = std::map<std::string, std::string>;

    /// Call this when a place stands: elements that are new since the last call begin as they are now.
    void Note();
    Changes ChangesSince() const;

    /// The same for the tour's variables. Only what has changed is for other devices: some variables follow the size of
    /// the window. Those into which questions save are each user's own.
    void NoteVariables();
    std::vector<std::string> ChangedVariables() const;
    void ShowFirstVariables();

    /// Changes an element's look as it has changed on another device, or here before.
    void Show(SkinElement& element, std::string_view changes) const;
    /// Gives all of them their first look.
    void ShowAll() const;
    /// Call this after ShowAll for whoever is led: the first looks lack what the tour's timers have shown since, and
    /// hold what a saved quiz had brought back. Other logic may follow the place, which is another than at first.
    void FollowVariables() const;

private:
    /// `now` is a part of the quiz.
    bool HasChanged(const std::string& variable, const std::string& now) const;

    struct First {
        Ref<SkinElement> element;
        ElementLook look;
    };
    std::map<const SkinElement*, First> firsts;
    /// When the tour was opened, or begun anew.
    WallTime start;
    /// As parts of the quiz.
    std::map<std::string, std::string> firstVariables;
    /// The names, in lower case, of those that the tour's timers have set since, or a saved quiz had brought back.
    std::set<std::string> laterVariables;
};

} // namespace lumora
