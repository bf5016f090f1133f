#pragma once

#include "engine/ui/Rectangle.h"

namespace lumora {

/// What an object asks for in a layout. Sizes below 0 are not given.
struct LayoutSize {
    float smallest = 0, preferred = 0, flexible = 0;
};

/// Has a say in its own size: labels, pictures, groups.
class LayoutSource {
public:
    virtual LayoutSize Measure(int axis) const = 0;

protected:
    ~LayoutSource() = default;
};

/// Fixed wishes, before those of the other components. Negative: no wish.
class LayoutElement : public Component, public LayoutSource {
public:
    LayoutSize Measure(int axis) const override;
    glm::vec2 smallest{-1}, preferred{-1}, flexible{-1};
    bool ignore = false;
};

/// Measures and places its children. A group of one's own overrides Measure and Arrange. After a change of its fields,
/// mark its rectangle as dirty.
class LayoutGroup : public Component, public LayoutSource {
public:
    /// Sets the children's places along one axis; the horizontal one comes first.
    virtual void Arrange(int axis) = 0;

    /// What the components of a rectangle wish together; without any wish it keeps its size.
    static LayoutSize WishOf(const Rectangle& rectangle, int axis);

    /// Left, bottom, right, top.
    glm::vec4 padding{0};
    float spacing = 0;
    /// Where the children stand when there is room left, 0,0 lower left to 1,1 upper right.
    glm::vec2 alignment{0, 1};

protected:
    /// The active children, without those that ignore the layout.
    std::vector<Rectangle*> Members() const;
    /// From the left, or from the top.
    static void Put(Rectangle& member, int axis, float fromStart, float length);
    float PaddingAlong(int axis) const { return padding[axis] + padding[axis + 2]; }
    /// Where the content begins, from the left or from the top, when it is so long.
    float StartOf(float content, int axis) const;
};

/// One after another: to the right in a row, down in a column.
class LineLayout : public LayoutGroup {
public:
    LayoutSize Measure(int axis) const override;
    void Arrange(int axis) override;
    bool column = false;
    /// Members get their wished length along the line, and fill it across.
    bool controlLength = true, fillAcross = false;
};

class GridLayout : public LayoutGroup {
public:
    LayoutSize Measure(int axis) const override;
    void Arrange(int axis) override;
    glm::vec2 cell{100};
    glm::vec2 gap{8};
    int columns = 1;
    /// Fills each column from the top before the next one.
    bool columnFirst = false;

private:
    /// Columns and rows in use.
    glm::ivec2 Shape() const;
};

/// Gives its own rectangle the size that its content wishes.
class FitContent : public Component {
public:
    bool width = false, height = false;
};

} // namespace lumora
