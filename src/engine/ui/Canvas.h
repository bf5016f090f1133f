#pragma once

#include "engine/graphics/Camera.h"
#include "engine/graphics/Drawable.h"
#include "engine/pointers/Pointer.h"
#include "engine/scene/Ancestry.h"
#include "engine/scene/Tween.h"
#include "engine/ui/Rectangle.h"

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace lumora {

class CanvasContent;

/// Shows the interface below it: over the screen, filling a camera's view, or standing in the world. The kind may
/// change while the canvas is shown. A canvas below another one may only change the drawing order.
class Canvas final : public Drawable {
public:
    enum class Kind { Screen, Camera, World };

    Canvas();
    ~Canvas() override;
    static Rectangle& CreateOnScreen(std::string name, int order = 0, Object* parent = nullptr);
    /// `unitSize` is the length of one unit in metres.
    static Rectangle& CreateInWorld(std::string name, glm::vec2 size, float unitSize, Object* parent = nullptr);

    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void Collect(const Camera& camera, DrawList& list) override;

    void SetKind(Kind newKind, Camera* newCamera = nullptr, float newDistance = 1);
    Kind GetKind() const { return kind; }
    /// The camera whose view the canvas fills.
    Camera* GetCamera() const { return camera.Get(); }

    /// Sets the screen size at which a unit is one pixel. Weight 0 follows the width, 1 the height.
    void SetReference(glm::vec2 resolution, float weight = 1);
    /// Pixels of the screen for each unit; 1 in the world.
    float UnitScale() const;
    /// Below another canvas: its own sorting layer and order, instead of those of the canvas above.
    void OverrideSorting(bool on);
    bool OverridesSorting() const { return overrides; }

    /// On: a canvas in the world covers and is covered by those over the screen as its order says, also for pointers.
    /// Without it, it lies below all of them. It makes no difference in a headset.
    bool amongScreens = false;

    /// The canvas at or above this object that draws it.
    static Canvas* Of(const Object& object);
    /// The outermost canvas at or above this one. It stands on the screen or in the world.
    Canvas& Outermost();

    /// Call this when an object below that is drawn has come, left or changed its place among the others.
    static void ContentChanged(const Object& object);

private:
    friend class Interface;
    /// Places the canvas where the screen or the camera wants it.
    void FitIntoView();
    static void FitAll();
    /// The canvases over the screen, and those in the world that are drawn among them, in the order of drawing.
    static std::vector<Canvas*> OnScreen();
    bool IsAmongScreens(const lumora::Camera* window);
    /// Leaves out what is on one of the layers `without`.
    static void DrawScreen(DrawList& list, uint32_t without = 0);
    static void Cast(const Ray& ray, std::optional<glm::vec2> position, std::vector<PointerHit>& hits);
    bool DrawsItself();
    int Nesting() const;
    glm::vec2 PixelSize() const;

    /// How many numbers in the order of drawing every canvas has for itself.
    static constexpr int mostBatches = 1000, mostGraphics = 100000;
    std::unique_ptr<CanvasContent> content;
    Kind kind = Kind::Screen;
    Ref<lumora::Camera> camera;
    float distance = 1;
    glm::vec2 reference{1280, 720};
    float weight = 1;
    bool overrides = false;
};

/// Fades, stops or lets through everything below it.
class CanvasGroup final : public Component {
public:
    void OnEnable() override;
    void OnDisable() override;

    /// A value that widgets below hear of by Version().
    class Switch {
    public:
        Switch(bool on) : on(on) {}
        Switch& operator=(bool now) {
            if (std::exchange(on, now) != now) changes++;
            return *this;
        }
        operator bool() const { return on; }

    private:
        bool on;
    };
    float alpha = 1;
    Switch interactable = true;
    /// Off: pointers go through to what lies behind.
    bool blocksRays = true;
    Switch ignoreParents = false;

    /// The combined effect of all groups at and above an object.
    struct Effect {
        float alpha = 1;
        bool interactable = true, blocksRays = true;
    };
    static Effect On(const Object& object);
    /// As long as the version stays, `interactable` is the same for every object.
    static uint64_t Version() { return changes + Ancestry::Version(); }
    /// Moves alpha by a tween. `done` is not called when a newer fade replaces this one.
    void FadeTo(float to, float seconds, std::function<void()> done = {}, Ease ease = Ease::QuadOut);

private:
    void CameOrWent();
    static inline uint64_t changes = 0;
};

/// Shows what is below it only inside its rectangle.
class Clip final : public Component {
public:
    void OnEnable() override;
    void OnDisable() override;
    /// The roundness of the corners.
    float radius = 0;
    /// How far outside the rectangle things still show, such as the ring around what the keys have reached.
    float beyond = 0;
};

} // namespace lumora
