#pragma once

#include "engine/graphics/Material.h"
#include "library/MenuSheet.h"

namespace lumora {

/// A panorama around the viewer while a sheet of the menu is visible. Without a picture it has the sheet's plain
/// colour.
class PanoramaAround : public Component {
public:
    static PanoramaAround& AddTo(MenuSheet& sheet);
    void OnEnable() override { Update(); }
    void Update() override;
    void OnDestroy() override;

    /// The panorama's material. Its `_Texture` may also be set directly.
    MaterialPtr material;
    void SetPicture(TexturePtr picture) { material->Set("_Texture", std::move(picture)); }

private:
    Ref<MenuSheet> sheet;
    Ref<Object> sphere;
};

} // namespace lumora
