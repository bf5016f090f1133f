#pragma once

#include "engine/ui/Selectable.h"

#include <string>
#include <vector>

namespace lumora {

class HotspotVR;

/// On the text of a panel: its links open as hotspots do. Keys select the text when it has links, arrows choose one,
/// and Enter opens it.
class LinksInText : public Selectable, public PointerClick {
public:
    static void AddTo(Label& text, HotspotVR& hotspot);
    /// The addresses behind the links of a text that viewers read.
    static std::vector<std::string> In(const std::string& text);

    void OnPointerClick(PointerEvent& event) override;
    bool TakesKeys() const override;
    void OnSelect() override;
    void OnDeselect() override;
    bool OnMove(glm::ivec2 direction) override;
    void OnSubmit() override;

private:
    void Choose(size_t link);
    void Open(const std::string& address) const;

    Ref<Label> text;
    Ref<HotspotVR> hotspot;
    size_t chosen = 0;
    /// The text as it is without a chosen link, and with it.
    std::string plain, marked;
};

} // namespace lumora
