#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/net/Http.h"
#include "panorama/CubeLevel.h"

#include <string>

namespace lumora {

/// A tile of a panorama. It fetches its picture, shows it, and counts itself once into the node's progress, whatever
/// happens to it later.
class QuadHandler : public Drawable {
public:
    struct Tile {
        lumora::Address address;
        /// The part of the picture's width and height that is drawn, around its middle.
        glm::vec2 shownPart{1};
        /// In pixels; a larger picture is made smaller.
        int largestSide = 8192;
        bool multiRes = false;
        TileRole role = TileRole::Own;
    };
    explicit QuadHandler(Tile tile) : tile(std::move(tile)) {}

    void Awake() override;
    void Collect(const Camera& camera, DrawList& list) override;

    static HttpRequest RequestFor(const lumora::Address& picture);
    /// How a tile's picture is drawn. The second way is for a picture that is drawn smaller.
    static std::array<Material, 2> LooksFor(TileRole role, bool grey = false);

    const std::string& Address() const { return tile.address.Text(); }
    /// Null until the picture has come.
    const TexturePtr& Picture() const { return picture; }

    /// Why the last try to load the picture has failed; none when it did not, or is not over.
    const Failure& Reason() const { return failure; }
    /// Whether the server did not answer in time, so that the wait was long.
    bool Unanswered() const { return failure == Failure::Kind::ServerSilent; }
    /// Whether the tile has given up because there is no connection or no working server.
    bool WaitsForConnection() const { return !picture && !loading.Running() && failure.MayPass(); }
    /// Tries once more to load the picture.
    void AskAgain() { loading = StartRoutine(Attempt()); }

    /// On: all tiles are drawn without colour.
    static inline bool grayscale = false;

private:
    /// Tries up to four times, with longer and longer pauses, as long as repeating may help.
    Routine Load();
    Routine Attempt();
    bool MayUpload() const;
    bool IsDrawnSmaller(const Camera& camera) const;
    void Show(TexturePtr texture);
    void Fail(Failure reason);
    void TellOfMissing() const;

    const Tile tile;
    TexturePtr picture;
    /// In colour, and in grey.
    std::array<std::array<Material, 2>, 2> materials{LooksFor(tile.role), LooksFor(tile.role, true)};
    RoutineHandle loading;
    bool counted = false;
    Failure failure;
    /// Whether the last answer was no picture.
    bool damaged = false;
};

} // namespace lumora
