#pragma once

#include "engine/graphics/Material.h"
#include "library/MenuSheet.h"

namespace lumora {

/// A panorama that stands around the viewer while a menu's sheet is seen. Without a picture it is the sheet's plain
/// ground.
class PanoramaAround : public Component {
public:
    static PanoramaAround& AddTo(MenuSheet& sheet);
    void OnEnable() override { Update(); }
    void Update() override;
    void OnDestroy() override;

    /// Its `_Texture` may also be set directly.
    MaterialPtr material;
    void SetPicture(TexturePtr picture) { material->Set("_Texture", std::move(picture)); }

private:
    Ref<MenuSheet> sheet;
    Ref<Object> sphere;
};

} // namespace lumora
