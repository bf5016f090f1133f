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
    /// Shows the graphic only where its innermost clip hides: for what surrounds a hole.
    void SetOutsideClip(bool on);
    bool OutsideClip() const { return outsideClip; }
    /// Whether pointers meet the graphic, and how far beyond its edges.
    bool pointerTarget = true;
    float targetPadding = 0;
    /// Whether a pointer meets the graphic at this point of its rectangle: a round mark has none at its corners.
    virtual bool Covers(glm::vec2 local) const;

    virtual void Paint(CanvasPainter& painter) = 0;

protected:
    /// Has the graphic painted anew for the next frame. A change of its rectangle does so too.
    void Changed() { changed = true; }
    /// Whether a point lies in the rectangle with these round corners, padding included.
    bool CoversBox(glm::vec2 local, float radius) const;
    bool CoversBox(glm::vec2 local, glm::vec4 radii) const;
    Colour tint{1};

private:
    friend class CanvasContent;
    bool changed = true, outsideClip = false;
    /// The last painting, and the rectangle for which it was made.
    CanvasPainter picture;
    Rect paintedIn;
};

/// A rounded rectangle with a border and a shadow.
class Plate : public Graphic {
public:
    void Paint(CanvasPainter& painter) override;
    bool Covers(glm::vec2 local) const override;

    Plate& SetRadius(float all) { return SetRadii(glm::vec4(all)); }
    /// The radii of the lower left, upper left, upper right and lower right corner.
    Plate& SetRadii(glm::vec4 values);
    Plate& SetBorder(float width, const Colour& colour);
    /// A shadow like that of a style sheet, `drop` below the plate and soft over `blur`.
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
    /// The angle at which the ring begins, clockwise from the top.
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
    /// The part of the texture that shows, 0 to 1.
    Picture& SetPart(const Rect& newPart);
    Picture& SetRadius(float all) { return SetRadii(glm::vec4(all)); }
    /// The radii of the lower left, upper left, upper right and lower right corner.
    Picture& SetRadii(glm::vec4 values);
    /// On: the picture is cut to fit, instead of being stretched.
    Picture& SetCover(bool on);
    /// A material for the picture instead of the usual one. It gets the picture as `_Texture`, and `_RightEye` is 1 for
    /// the camera of the right eye.
    Picture& SetMaterial(MaterialPtr newMaterial);

private:
    TexturePtr texture;
    MaterialPtr material;
    Rect part{{0, 0}, {1, 1}};
    glm::vec4 radii{0};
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
    /// The first shadow lies on top. A shadow costs as much to draw as the text.
    void SetShadows(std::vector<TextShadow> newShadows);

    /// The text's size when it may be this wide; 0: every paragraph on a single line.
    glm::vec2 SizeFor(float width) const;
    /// The text as it is set in the rectangle now.
    const TextLayout& Layout() const;

    // Points are those of the rectangle; places count bytes of Layout().PlainText().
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
