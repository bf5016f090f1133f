#pragma once

#include "engine/graphics/Drawable.h"
#include "panorama/CubeLevel.h"

#include <string>

namespace lumora {

/// One tile of a panorama. It fetches its picture, shows it, and counts itself into the node's progress: once, whatever
/// happens to it later.
class QuadHandler : public Drawable {
public:
    struct Tile {
        std::string address;
        /// How much of the picture's width and height is drawn, around its middle.
        glm::vec2 shownPart{1};
        /// Pixels; a larger picture is made smaller.
        int largestSide = 8192;
        bool multiRes = false;
        TileRole role = TileRole::Own;
    };
    explicit QuadHandler(Tile tile) : tile(std::move(tile)) {}

    void Awake() override;
    void Collect(const Camera& camera, DrawList& list) override;

    const std::string& Address() const { return tile.address; }
    /// Null until it has come.
    const TexturePtr& Picture() const { return picture; }

    /// Nobody has answered so far, rather than that the picture is not there.
    bool Unreachable() const { return unreachable || !counted; }
    /// A server was waited for in vain, which takes long.
    bool Unanswered() const { return unanswered; }
    /// It has given up, for want of a connection or of a server that works.
    bool WaitsForConnection() const { return !picture && !loading.Running() && unreachable; }
    /// One more try.
    void AskAgain() { loading = StartRoutine(Attempt()); }

    /// All tiles are drawn without colour.
    static inline bool grayscale = false;

private:
    /// Tries four times, with longer and longer pauses, as long as another try may help.
    Routine Load();
    Routine Attempt();
    bool MayUpload() const;
    void Show(TexturePtr texture);
    void Failed(const std::string& reason);

    const Tile tile;
    TexturePtr picture;
    Material material{"unlit"};
    RoutineHandle loading;
    bool counted = false;
    /// Why the last try failed: nobody answered, or what came was no picture.
    bool unreachable = false, unanswered = false, damaged = false;
};

} // namespace lumora
