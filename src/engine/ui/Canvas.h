#pragma once

#include "engine/graphics/Drawable.h"
#include "engine/ui/Rectangle.h"

namespace lumora {

/// Shows the interface below it: over the screen, filling a camera's view, or standing in the world. It may change
/// between them while it is shown. A canvas below another one may only change the drawing order.
class Canvas : public Drawable {
public:
    enum class Kind { Screen, Camera, World };

    static Rectangle& CreateOnScreen(std::string name, int order = 0, Object* parent = nullptr);
    /// `unitSize` is the length of one unit in metres.
    static Rectangle& CreateInWorld(std::string name, glm::vec2 size, float unitSize, Object* parent = nullptr);

    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void Collect(const Camera& camera, DrawList& list) override;

    void SetKind(Kind newKind, Camera* newCamera = nullptr, float newDistance = 1);
    Kind GetKind() const { return kind; }

    /// One unit is a pixel when the screen has this size. Weight 0 follows the width, 1 the height.
    void SetReference(glm::vec2 resolution, float weight = 1);
    /// Pixels of the screen for each unit; 1 in the world.
    float UnitScale() const;
    /// Its own sorting layer and order, instead of those of the canvas above.
    bool overrideSorting = false;

    /// The canvas at or above this object that draws it.
    static Canvas* Of(const Object& object);

private:
    Kind kind = Kind::Screen;
    Ref<lumora::Camera> camera;
    float distance = 1;
    glm::vec2 reference{1280, 720};
    float weight = 1;
};

/// Fades, stops or lets through everything below it.
class CanvasGroup : public Component {
public:
    float alpha = 1;
    bool interactable = true;
    /// Off: pointers go through to what lies behind.
    bool blocksRays = true;
    bool ignoreParents = false;

    /// What all groups at and above an object come to.
    struct Effect {
        float alpha = 1;
        bool interactable = true, blocksRays = true;
    };
    static Effect On(const Object& object);
    /// Moves alpha by a tween; done is not called when a newer fade replaces it.
    void FadeTo(float to, float seconds, std::function<void()> done = {}, int ease = -1);
};

/// Hides what is below it and outside its rectangle, with these rounded corners.
class Clip : public Component {
public:
    float radius = 0;
};

} // namespace lumora
