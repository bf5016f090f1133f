#pragma once

#include "engine/graphics/Camera.h"
#include "engine/graphics/Drawable.h"

namespace lumora {

/// Draws the frame: every enabled camera by depth, then what lies over the finished view. A frame that would look the
/// same as the last one is not drawn.
class Renderer {
public:
    /// Draws in the world's Render stage for as long as this lives.
    Renderer();

    /// Fills the camera's part of its target with its clear colour, and draws these things there, as the camera sees
    /// them.
    static void Draw(const Camera& camera, const DrawList& list);
    /// Draws in pixels from the lower left, over whatever is there: for the screen's own interface.
    static void DrawOverlay(const DrawList& list, glm::ivec2 size);
    /// The same over a camera's picture, which shows only this part of the window.
    static void DrawOverlay(const DrawList& list, const Rect& part, const Camera& camera);
    /// Fills the target with a texture seen through a material that has `_Texture`.
    static void Blit(const TexturePtr& from, RenderTarget& to, Material& through);
    /// Copies what the second camera would see from the first one's target.
    static void Mirror(const Camera& from, const Camera& to);

    /// Copies what a camera has just drawn, as large as this part of the target; null: the finished view, in
    /// EndOfFrame.
    static void Copy(const Camera* from, const RenderTarget& to, const Rect& part = {{0, 0}, {1, 1}});

    /// Call this when the display has lost its picture: the next frame is then always drawn.
    static void Forget();
    /// Draws the present frame if it was left out. Call this before reading the picture.
    static void DrawLeftOut();

    /// Raised after all cameras, to draw over the whole view. Raised twice in a frame that is first compared with the
    /// last one and then drawn.
    static Event<>& Overlay();

    /// Figures of the last frame that was really drawn.
    struct Statistics {
        /// The number of different pictures so far.
        long number = 0;
        int cameras = 0, items = 0, triangles = 0;
    };
    static const Statistics& LastFrame();

private:
    static void DrawFrame();
    static bool ShowsTheSame();
    static bool IsWatched();
    static void LeaveUnseen();
    static void DrawAll();
    Subscription draw, present;
};

} // namespace lumora
