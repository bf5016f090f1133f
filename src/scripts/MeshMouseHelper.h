#pragma once

#include "engine/ui/PointerPlace.h"
#include "foundation/edition/SettingsClass.h"
#include "ui/widgets/HoverRelays.h"

#include <string>

namespace lumora {

/// Runs tour scripts when pointers come to its object, leave it and click it. An object without a shape gets a cube of
/// one metre. Nothing is sent to other devices.
class MeshMouseHelper : public HoverCounter, public PointerClick, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override { GiveShape(GetObject()); }
    void OnPointerClick(PointerEvent&) override { Run(OnClick); }

    SETTING(std::string, OnEnter, "", "a tour script");
    SETTING(std::string, OnExit, "", "another");
    SETTING(std::string, OnClick, "", "a third");

private:
    void OnHover(bool hovered) override { Run(hovered ? OnEnter : OnExit); }
    void Run(const std::string& script);
};

} // namespace lumora
