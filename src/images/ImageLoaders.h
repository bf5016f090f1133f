#pragma once

#include "foundation/edition/SettingsClass.h"
#include "images/ImageView.h"
#include "state/skin/SkinPlaceholders.h"

namespace lumora {

// Small components that put one picture, or one text, on their object's rectangle, or on a board where it has none.

/// A picture that keeps its shape within the rectangle.
class LoadImage : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;
    /// Loads a picture of the open tour.
    void LoadImageNow(const std::string& address);
    Event<const ImageResult&> onLoaded;

    SETTING(std::string, fileName, "", "a picture of the edition that is shown from the start");

protected:
    /// The address must be complete.
    void Show(Address address);
};

/// A picture that a server announces with a version. A copy is kept on the device. It is shown until the server names
/// another address or version, and also when the new picture can't be fetched.
class LoadTexture : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void OnEnable() override;
    void Start() override;
    /// While its object is hidden, the picture waits until that is shown.
    void SetImage(Address address, int version);

    SETTING(std::string, imageId, "", "what the server calls it: splash, menupano or screenlogo");
    SETTING(std::string, filePath, "", "the address that is fetched while no copy is kept");
    SETTING(bool, isUrl, true, "off: nothing is fetched, and only the copy is shown");
    SETTING(bool, useCache, true, "a copy is kept");
    SETTING(bool, useTourFolder, false, "the copy lies with the tours, not with the program's own files");
    SETTING(std::string, defaultTexture, "", "a picture of the edition, shown when there is no other");
    SETTING(bool, fadeInOnLoaded, false, "its object is unseen until the picture is there");
    SETTING(float, fadeDuration, 2, "seconds");

private:
    void Load();
    Path CopyFile() const;
    Address DefaultAddress() const;
    void ShowCopy() { Show({Address::OfProgram("file://" + CopyFile().string())}); }
    void Show(ImageRequest request);
    void FadeIn();
    Routine Fetch(Address address, int version);
    RoutineHandle fetching;
    /// The address and version of the picture that shall be shown.
    std::optional<std::pair<Address, int>> announced;
    bool isLoading = false;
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
    Ref<Label> label;
    RoutineHandle refreshing;
};

} // namespace lumora
