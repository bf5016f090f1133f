#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/scene/Component.h"

#include <string>

namespace lumora {

struct HttpResponse;

/// One tile of a panorama. It fetches its picture, shows it, and counts itself into the node's progress: once, whatever
/// happens to it later.
class QuadHandler : public Component {
public:
    QuadHandler(std::string address, bool multiRes) : address(std::move(address)), multiRes(multiRes) {}

    void Awake() override;

    const std::string& Address() const { return address; }
    /// Null until it has come.
    TexturePtr Picture() const { return material ? material->GetTexture("_Texture") : nullptr; }

private:
    /// Tries four times, with longer and longer pauses, as long as another try may help.
    Routine Load();
    void Show(const TexturePtr& texture);
    void Failed(const std::string& reason);

    std::string address;
    bool multiRes = false;
    int failures = 0;
    MaterialPtr material;
};

} // namespace lumora
