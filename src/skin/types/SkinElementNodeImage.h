#pragma once

#include "skin/types/SkinPicture.h"

namespace lumora {

/// The preview of a node: of its clone's node, of the node to which its hotspot leads, or of one that it names. In a
/// scroll area it is loaded when it comes near the visible part.
class SkinElementNodeImage : public SkinElementSubComponent {
public:
    void InitElement() override;
    void OnEnable() override { TryLazyLoad(); }
    void UpdateSize(float width, float height) override;
    void OnContextChanged() override;
    PictureState GetPictureState() const override { return image ? image->GetState() : PictureState::None; }

private:
    std::string NodeOfContext() const;
    glm::vec4 CornerRadii() const;
    SkinPictureSources Sources() const;
    void TryLazyLoad();
    Routine LoadWhenNear();
    bool IsNearView() const;

    Ref<SkinPicture> image;
    std::string nodeId;
    RoutineHandle waiting;
};

} // namespace lumora
