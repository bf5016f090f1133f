#pragma once

#include "engine/video/VideoPlayer.h"
#include "foundation/edition/SettingsClass.h"

#include <map>

namespace lumora {

/// Makes still pictures of the first frames of films, a few films at a time.
class VideoManager : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Update() override;

    SETTING(std::vector<std::string>, videoList, {}, "whole addresses of the films that wait for their picture");
    SETTING(int, maxConcurrent, 2, "how many are open at once");
    SETTING(bool, reduceResolution, false, "pictures are halved, up to four times, to below twice the target size");
    SETTING(int, targetWidth, 512, "pixels");
    SETTING(int, targetHeight, 256, "pixels");

    /// The pictures by address; a film that can't be played has none.
    std::map<std::string, TexturePtr> videoTextures;

private:
    void Open(const std::string& address);
    TexturePtr Reduced(TexturePtr picture) const;
    int openFilms = 0;
};

} // namespace lumora
