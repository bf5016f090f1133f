#pragma once

#include "engine/scene/Object.h"
#include "engine/xr/HeadsetState.h"
#include "foundation/edition/BrandHandler.h"

#include <functional>
#include <string_view>

namespace lumora {

/// Below a controller's object: holds the model that fits the headset, as soon as the headset has told its name.
class ControllerModels : public Component {
public:
    /// Builds a model below an object that points along z from the controller's tip.
    using Builder = std::function<void(Object& parent, Side hand, ControllerShape shape)>;
    ControllerModels(Side hand, Builder build) : hand(hand), build(std::move(build)) {}
    void OnEnable() override;

    /// An unknown headset gets the plain controller.
    static ControllerShape GetControllerModel(std::string_view deviceName);

    const Side hand;

private:
    Routine LoadModel();
    Builder build;
    bool modelLoaded = false;
};

} // namespace lumora
