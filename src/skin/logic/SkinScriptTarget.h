#pragma once

#include "engine/scene/Object.h"
#include "scripts/ScriptTarget.h"

namespace lumora {

class SkinElement;

/// Lets scripts show, hide and click any element of a skin, and fill in its placeholders.
class SkinScriptTarget : public Component, public ScriptTarget {
public:
    /// From now on scripts find the element by its id, and a hotspot by the tour's id too. An id that the element's
    /// type has set is kept.
    static void Add(SkinElement& element);

    /// Scripts ask this target after that of the element's type.
    int Order() const override { return 100; }
    bool SetVisible(bool visible) override;
    bool Click() override;
    /// Only the player's own marks have a title that can be changed: tells the author.
    bool SetTitle(std::string_view title) override;
    std::optional<std::string> Format(std::string_view text) const override;
};

} // namespace lumora
