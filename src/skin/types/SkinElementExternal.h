#pragma once

#include "skin/elements/ElementHotspot.h"
#include "skin/types/SkinPicture.h"

namespace lumora {

/// A picture from an address that may be translated, hold placeholders and be set by actions. In a hotspot, "_custom"
/// is that hotspot's own picture.
class SkinElementExternal : public SkinElementSubComponent {
public:
    void InitElement() override;
    void OnEnable() override;
    void OnDisable() override;
    void UpdateSize(float width, float height) override;
    bool SetValue(const std::string& value, const std::string& kind) override;
    std::optional<std::string> Content() const override { return url; }
    void OnContextChanged() override { SetImage(true); }
    PictureState GetPictureState() const override { return image ? image->GetState() : PictureState::None; }

private:
    /// Loads when the address has become another.
    void SetImage(bool stealth);
    void OnSettled();
    void TellViewer() const;
    const ElementHotspot* Hotspot() const;
    void SizeCustomImage();
    /// In units of its canvas; none where there is no telling.
    std::optional<glm::vec2> CustomImageSize() const;

    Ref<SkinPicture> image;
    /// The address as the skin gives it, and the one that is fetched.
    std::string url, usingUrl;
    bool unloadonhide = false;
    /// Whether a click has put the picture here.
    bool isOpened = false;
    RoutineHandle sizing;
};

} // namespace lumora
