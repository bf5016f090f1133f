#pragma once

#include "foundation/edition/SettingsClass.h"
#include "images/ImageView.h"
#include "state/skin/SkinPlaceholders.h"

namespace lumora {

// Small components that put one picture, or one text, on their object's rectangle.

/// A picture of the open tour, or of the edition where no tour is open. It keeps its shape within the rectangle.
class LoadImage : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;
    void LoadImageNow(const std::string& address);
    Event<bool /*shown*/> onLoaded;

    SETTING(std::string, fileName, "", "the picture that is shown from the start");
};

/// A picture that a server announces with a version. A copy is kept on the device, and shown until the server names
/// another address or version, and where the new one does not come.
class LoadTexture : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override { ShowCopy(); }
    void SetImage(std::string address, int version);

    SETTING(std::string, imageId, "", "what the server calls it");

private:
    Path CopyFile() const;
    void ShowCopy();
    Routine Fetch(std::string address, int version);
    RoutineHandle fetching;
};

/// Keeps the placeholders in the label beside it filled in.
class TextFormatter : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void OnEnable() override;
    void UpdateOriginalText(std::string text);

    SETTING(std::string, originalText, "", "with placeholders; empty: the label's own text");
    SETTING(float, updateInterval, 0, "seconds after which it is filled in anew; 0: only when it is shown");

private:
    Routine Refresh();
    RoutineHandle refreshing;
};

} // namespace lumora
