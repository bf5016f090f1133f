#pragma once

#include "LUMO-Image-Core/AnimLruBudget.h"
#include "engine/base/Event.h"
#include "engine/graphics/Texture.h"
#include "engine/scene/Component.h"

#include <functional>
#include <map>
#include <memory>
#include <string>

namespace lumora {

class AnimImagePlayer;
class SvgPicture;

struct ImageRequest {
    /// Whole, as it is fetched. Those who ask for the same one share one picture.
    std::string address;
    /// The file itself, where the caller has it: the address is only its name then.
    std::shared_ptr<const std::string> preloaded;
    /// Off: an animation gives its first frame alone.
    bool animate = true;
    /// Its frames are kept for a while after the last holder has gone.
    bool retain = false;
    /// An animation rests while no holder sees it.
    std::function<bool()> isVisible;
};

/// A picture, a frame of one, or why there is none.
struct ImageResult {
    TexturePtr texture;
    /// Of an SVG, which can be drawn sharper than its texture is.
    std::shared_ptr<SvgPicture> svg;
    /// Pixels, as its file tells them; the texture may be smaller.
    glm::vec2 size{0};
    /// Dark shapes without a ground, such as a logo made for white paper: nobody sees them on a dark panel.
    bool needsLightGround = false;
    bool isAnimated = false;
    int frameIndex = 0;
    std::string error;

    explicit operator bool() const { return texture != nullptr; }
};

/// Keeps a picture, and its frames coming. Nobody is called after its end.
using AnimImageHandle = Subscription;

/// Every picture of a tour but its tiles comes from here: fetched, told by its content, decoded on a worker, shared by
/// its address, and freed with its last holder.
class AnimImageService : public Component, public Singleton<AnimImageService> {
public:
    /// `onFrame` is called on the main thread, never inside this call: once with a failure or a still picture, with
    /// each frame of an animation.
    [[nodiscard]] static AnimImageHandle Load(ImageRequest request, std::function<void(const ImageResult&)> onFrame);

    static constexpr size_t kByteCacheCeilingBytes = 64 << 20, kResidentCeilingBytes = 128 << 20;

    void Awake() override;
    void Update() override;

private:
    friend class AnimImagePlayer;
    using Player = std::shared_ptr<AnimImagePlayer>;
    /// Its last holder has gone.
    void Park(const std::string& key);

    std::map<std::string, Player> players;
    /// Those that have something to do in a frame.
    std::vector<std::weak_ptr<AnimImagePlayer>> busy;
    AnimLruBudget<Player> idle{kResidentCeilingBytes};
    /// Files from the web.
    AnimLruBudget<std::shared_ptr<const std::string>> files{kByteCacheCeilingBytes};
};

} // namespace lumora
