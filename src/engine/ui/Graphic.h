#pragma once

#include "engine/graphics/Material.h"
#include "engine/graphics/Mesh.h"
#include "engine/text/TextLayout.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasPainter.h"
#include "engine/ui/Layout.h"
#include "engine/ui/Rectangle.h"

#include <functional>
#include <memory>
#include <string>

namespace lumora {

/// Something drawn in its rectangle by the canvas above.
class Graphic : public Component {
public:
    void OnEnable() override;
    void OnDisable() override;

    Rectangle& Place() const;
    const Colour& Tint() const { return tint; }
    void SetTint(const Colour& colour);
    /// Shows only where its innermost clip hides: what surrounds a hole.
    void SetOutsideClip(bool on);
    bool OutsideClip() const { return outsideClip; }
    /// Whether pointers meet it, and how far beyond its edges.
    bool pointerTarget = true;
    float targetPadding = 0;
    /// Points of the rectangle that pointers go through: outside a round mark, say.
    virtual bool Covers(glm::vec2 local) const;

    virtual void Paint(CanvasPainter& painter) = 0;

protected:
    /// Paints it anew for the next frame; also done when its rectangle has changed.
    void Changed() { changed = true; }
    /// Whether a point lies in the rectangle with so round corners, padding included.
    bool CoversBox(glm::vec2 local, float radius) const;
    bool CoversBox(glm::vec2 local, glm::vec4 radii) const;
    Colour tint{1};

private:
    friend class CanvasContent;
    bool changed = true, outsideClip = false;
    /// What it painted last, and in which rectangle.
    CanvasPainter picture;
    Rect paintedIn;
};

/// A rounded rectangle with a border and a shadow.
class Plate : public Graphic {
public:
    void Paint(CanvasPainter& painter) override;
    bool Covers(glm::vec2 local) const override;

    Plate& SetRadius(float all) { return SetRadii(glm::vec4(all)); }
    /// Lower left, upper left, upper right, lower right.
    Plate& SetRadii(glm::vec4 values);
    Plate& SetBorder(float width, const Colour& colour);
    /// Lies below by `drop`, soft over `blur`, like the shadow of a style sheet.
    Plate& SetShadow(float drop, float blur, const Colour& colour) { return SetShadow({0, drop}, blur, 0, colour); }
    Plate& SetShadow(glm::vec2 offset, float blur, float spread, const Colour& colour);

private:
    glm::vec4 radii{0};
    glm::vec2 shadowOffset{0};
    float border = 0, shadowBlur = 0, shadowSpread = 0;
    Colour borderColour{0}, shadowColour{0};
};

/// A ring or a sector, filled clockwise from the top.
class Ring : public Graphic {
public:
    void Paint(CanvasPainter& painter) override;
    bool Covers(glm::vec2 local) const override;
    /// Thickness 0: a full sector.
    Ring& SetThickness(float value);
    Ring& SetFill(float fraction);
    float Fill() const { return fill; }
    /// Where it begins, clockwise from the top.
    Ring& SetStart(float degrees);

private:
    float thickness = 0, fill = 1, start = 0;
};

/// A texture, or a part of it.
class Picture : public Graphic, public LayoutSource {
public:
    void Paint(CanvasPainter& painter) override;
    bool Covers(glm::vec2 local) const override;
    LayoutSize Measure(int axis) const override;

    Picture& SetTexture(TexturePtr newTexture);
    const TexturePtr& GetTexture() const { return texture; }
    /// The part that shows, 0 to 1.
    Picture& SetPart(const Rect& newPart);
    Picture& SetRadius(float all) { return SetRadii(glm::vec4(all)); }
    /// Lower left, upper left, upper right, lower right.
    Picture& SetRadii(glm::vec4 values);
    /// Cuts what does not fit, instead of stretching.
    Picture& SetCover(bool on);
    /// How much shows, from the left.
    Picture& SetFill(float fraction);
    float Fill() const { return fill; }
    /// An own look. It gets the picture as `_Texture`, and 1 as `_RightEye` for a camera that is that eye.
    Picture& SetMaterial(MaterialPtr newMaterial);

private:
    TexturePtr texture;
    MaterialPtr material;
    Rect part{{0, 0}, {1, 1}};
    glm::vec4 radii{0};
    float fill = 1;
    bool cover = false;
};

/// Text in its rectangle.
class Label : public Graphic, public LayoutSource {
public:
    void Paint(CanvasPainter& painter) override;
    LayoutSize Measure(int axis) const override;

    void SetText(std::string_view newText);
    const std::string& Text() const { return text; }
    /// The style's own colour is multiplied by the tint.
    void SetStyle(TextStyle newStyle);
    const TextStyle& Style() const { return style; }
    void SetAlignment(AlignX x, AlignY y);
    void SetWeight(FontWeight weight);
    /// The first one lies on top. Each costs as much as the text.
    void SetShadows(std::vector<TextShadow> newShadows);

    /// Its size when it may be so wide; 0: on one line for each paragraph.
    glm::vec2 SizeFor(float width) const;
    /// The text as it is set in the rectangle now.
    const TextLayout& Layout() const;

    // Points are those of the rectangle, places count bytes of Layout().PlainText().
    std::string LinkAt(glm::vec2 local) const;
    size_t IndexAt(glm::vec2 local) const;
    Rect CaretAt(size_t index) const;
    std::vector<Rect> BoxesOf(size_t start, size_t end) const;

private:
    void SetAnew();
    /// The upper left corner of the text.
    glm::vec2 Origin() const;
    std::string text;
    TextStyle style;
    AlignY vertical = AlignY::Middle;
    std::vector<TextShadow> shadows;
    mutable std::unique_ptr<TextLayout> layout;
    mutable float layoutWidth = -1, measuredWidth = -1;
    mutable glm::vec2 measured{0};
};

/// Draws with its own mesh and material, in the units of its rectangle.
class MeshGraphic : public Graphic {
public:
    void Paint(CanvasPainter& painter) override;
    void SetMesh(MeshPtr newMesh, MaterialPtr newMaterial);

private:
    MeshPtr mesh;
    MaterialPtr material;
};

} // namespace lumora
