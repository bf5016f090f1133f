#pragma once

#include "engine/base/Json.h"
#include "engine/net/Address.h"
#include "skin/elements/ElementLook.h"
#include "skin/elements/SkinElement.h"

#include <map>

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
    void ShowFirstVariables() const;

    /// Gives an element its first look with these changes.
    void Show(SkinElement& element, std::string_view changes = "{}") const;
    /// Gives all of them their first look.
    void ShowAll() const;

private:
    struct First {
        Ref<SkinElement> element;
        ElementLook look;
    };
    std::map<const SkinElement*, First> firsts;
    Address tour;
    /// As parts of the quiz.
    std::map<std::string, std::string> firstVariables;
};

} // namespace lumora
