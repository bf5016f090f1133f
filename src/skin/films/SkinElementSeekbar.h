#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"
#include "skin/elements/SkinElementSubComponent.h"

namespace lumora {

class ElementControl;

/// A skin's bar that shows the progress of a film or sound, and moves through it when it is clicked or dragged. The
/// element is active while the medium plays.
class SkinElementSeekbar : public SkinElementSubComponent, public PointerClick, public PointerDrag {
public:
    void InitElement() override;
    void UpdateSize(float width, float height) override;
    bool SetValue(const std::string& mediaId, const std::string& kind) override;
    std::optional<std::string> Content() const override { return mediaElement; }
    void Update() override;
    void OnDisable() override { EndDrag(); }

    void OnPointerClick(PointerEvent& event) override;
    void OnBeginDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnEndDrag(PointerEvent& event) override;

    /// The id of a skin's element, or of one of the tour's; empty: the id that the author set.
    void SetMediaForSeekbar(std::string id);
    void SeekTime(float fraction, bool precise);

private:
    void SeekAndTell(float fraction, bool precise);
    void EndDrag();
    void Draw();
    void Run(std::string_view source);

    std::string mediaElement;
    Ref<ElementControl> targetControl;
    Ref<Rectangle> track, playbackProgressbar, playbackHead;
    std::optional<float> dragFraction;
    float playbackFraction = 0;
    bool linked = false, initialized = false, isPlaying = false;
};

} // namespace lumora
