#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Object.h"

#include <string>

namespace lumora {

/// The sounds and flares of the menu and the splash, which a device's settings file may name: `<menu><sound id="waves"
/// url="waves.mp3" loop="0"/><flare pan="40" tilt="25"/></menu>`. Elements with the id "splash" belong to the splash.
class MenuMedia : public Component {
public:
    /// Reads the file, if there is one.
    void Init();

private:
    Routine Play();
    void ShineOverSplash();
    static void CreateLensFlares(const std::string& scene, Object& parent);

    /// The flares of the splash, and their drawing over it.
    Ref<Object> splash;
    Subscription shining;
};

} // namespace lumora
