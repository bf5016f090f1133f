#pragma once

#include "engine/video/VideoPlayer.h"
#include "foundation/edition/SettingsClass.h"

#include <map>

namespace lumora {

/// Shows the first frames of films as still pictures beside each other, a few films at a time. They lie on its object's
/// rectangle, or stand in the scene, each a metre wide.
class VideoManager : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Update() override;

    SETTING(std::vector<std::string>, videoList, {},
            "the films that wait for their picture: whole addresses, or files of the edition");
    SETTING(int, maxConcurrent, 2, "how many are open at once");
    SETTING(bool, reduceResolution, false, "pictures are halved, up to four times, to below twice the target size");
    SETTING(int, targetWidth, 512, "pixels; a picture is as wide on a panel");
    SETTING(int, targetHeight, 256, "pixels");

    /// The pictures by address; a film that can't be played has none.
    std::map<std::string, TexturePtr> videoTextures;

private:
    void Open(const std::string& address);
    TexturePtr Reduced(TexturePtr picture) const;
    void Show(const TexturePtr& picture);
    Ref<Object> row;
    int openFilms = 0;
};

} // namespace lumora
