#pragma once

#include "LUMO-Image-Core/AnimLruBudget.h"
#include "engine/base/Event.h"
#include "engine/graphics/Texture.h"
#include "engine/net/Address.h"
#include "engine/scene/Component.h"

#include <functional>
#include <map>
#include <memory>
#include <string>

namespace lumora {

class AnimImagePlayer;
class SvgPicture;

struct ImageRequest {
    /// Requests with the same address share one picture.
    Address address;
    /// The file itself, if the caller has it: then the address is only its name.
    std::shared_ptr<const std::string> preloaded;
    /// Off: only the first frame of an animation is shown.
    bool animate = true;
    /// On: the frames are kept for a while after the last holder has gone.
    bool retain = false;
    /// Whether the holder is visible: an animation rests while none is.
    std::function<bool()> isVisible;
};

/// A picture, a frame of an animation, or the reason of a failure.
struct ImageResult {
    TexturePtr texture;
    /// Set for an SVG, which can be drawn sharper than its texture is.
    std::shared_ptr<SvgPicture> svg;
    /// The size in pixels that the file states; the texture may be smaller.
    glm::vec2 size{0};
    /// The picture has dark shapes without a ground, such as a logo made for white paper: nobody would see them on a
    /// dark panel.
    bool needsLightGround = false;
    bool isAnimated = false;
    int frameIndex = 0;
    Failure error;

    explicit operator bool() const { return texture != nullptr; }
};

/// Holds a picture, and keeps its frames coming. After the handle's end, nothing is called any more.
using AnimImageHandle = Subscription;

/// Loads every picture of a tour but its tiles. A picture is fetched, recognised by its content, decoded on a worker,
/// shared by its address, and freed with its last holder.
class AnimImageService : public Component, public Singleton<AnimImageService> {
public:
    /// `onFrame` is called on the main thread, never inside this call: once with a failure or a still picture, or with
    /// each frame of an animation.
    [[nodiscard]] static AnimImageHandle Load(ImageRequest request, std::function<void(const ImageResult&)> onFrame);

    static constexpr size_t kByteCacheCeilingBytes = 64 << 20, kResidentCeilingBytes = 128 << 20;

    void Awake() override;
    void Update() override;

private:
    friend class AnimImagePlayer;
    using Player = std::shared_ptr<AnimImagePlayer>;
    /// Keeps a picture for a while when its last holder has gone.
    void Park(const std::string& key);

    std::map<std::string, Player> players;
    /// Pictures that have something to do in this frame.
    std::vector<std::weak_ptr<AnimImagePlayer>> busy;
    AnimLruBudget<Player> idle{kResidentCeilingBytes};
    /// Files from the web.
    AnimLruBudget<std::shared_ptr<const std::string>> files{kByteCacheCeilingBytes};
};

} // namespace lumora
