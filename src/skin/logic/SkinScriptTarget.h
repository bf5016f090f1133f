#pragma once

#include "engine/scene/Object.h"
#include "scripts/ScriptTarget.h"

namespace lumora {

class SkinElement;

/// What scripts do with any element of a skin: show it, hide it, click it, and fill in its placeholders.
class SkinScriptTarget : public Component, public ScriptTarget {
public:
    /// Scripts find the element by its id from now on, and a hotspot by the tour's id too. One whose type has named
    /// it keeps that name.
    static void Add(SkinElement& element);

    /// After its type.
    int Order() const override { return 100; }
    bool SetVisible(bool visible) override;
    bool Click() override;
    std::optional<std::string> Format(std::string_view text) const override;
};

} // namespace lumora
