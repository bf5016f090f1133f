#pragma once

#include "skin/types/SkinPicture.h"

namespace lumora {

/// An element with a picture, and two more that may lie over it: under a pointer, and while it is pressed.
class ThreeStatePicture : public SkinElementSubComponent {
public:
    void InitElement() override;
    void UpdateSize(float width, float height) override;
    void OnPointerStateChanged() override;
    PictureState GetPictureState() const override { return image ? image->GetState() : PictureState::None; }

protected:
    /// The ending that the export gives to its files; empty: the one that is written.
    virtual std::string_view Format() const;
    virtual bool Animates() const { return false; }

private:
    /// Null when the element names no picture.
    SkinPicture* AddPicture(const char* property, std::string_view suffix);
    Ref<SkinPicture> image, imageOver, imageActive;
};

class SkinElementButton : public ThreeStatePicture {};

/// An element whose pictures may be animations.
class SkinElementImage : public ThreeStatePicture {
    bool Animates() const override { return true; }
};

/// An edition, or the skin's variable "lumo_use_png", may prefer the PNG of the same name.
class SkinElementSvg : public ThreeStatePicture {
    std::string_view Format() const override;
};

} // namespace lumora
