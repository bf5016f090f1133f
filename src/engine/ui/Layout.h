#pragma once

#include "engine/ui/Rectangle.h"

namespace lumora {

/// The size that an object asks for in a layout. Values below 0 are not given.
struct LayoutSize {
    float smallest = 0, preferred = 0, flexible = 0;
};

/// A component that has a say in its object's size: labels, pictures, groups.
class LayoutSource {
public:
    virtual LayoutSize Measure(int axis) const = 0;

protected:
    ~LayoutSource() = default;
};

/// A fixed size for its object, which comes before the wishes of other components. Negative: no wish.
class LayoutElement : public Component, public LayoutSource {
public:
    LayoutSize Measure(int axis) const override;
    glm::vec2 smallest{-1}, preferred{-1}, flexible{-1};
    bool ignore = false;
};

/// Measures and places its children. To make a new kind of group, override Measure and Arrange. After a change of its
/// fields, mark its rectangle as dirty.
class LayoutGroup : public Component, public LayoutSource {
public:
    /// Sets the children's places along one axis; the horizontal one comes first.
    virtual void Arrange(int axis) = 0;

    /// What all components of a rectangle wish together. Without any wish the rectangle keeps its size.
    static LayoutSize WishOf(const Rectangle& rectangle, int axis);

    /// On the left, bottom, right and top.
    glm::vec4 padding{0};
    float spacing = 0;
    /// Where the children stand when there is room left: from 0,0 at the lower left to 1,1 at the upper right.
    glm::vec2 alignment{0, 1};

protected:
    /// The active children, without those that ignore the layout.
    std::vector<Rectangle*> Members() const;
    /// Places a member along an axis, counted from the left or from the top.
    static void Put(Rectangle& member, int axis, float fromStart, float length);
    float PaddingAlong(int axis) const { return padding[axis] + padding[axis + 2]; }
    /// Where a content of this length begins, from the left or from the top.
    float StartOf(float content, int axis) const;
};

/// Places its members side by side in a row, or below each other in a column.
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
    /// On: a column is filled from the top before the next one begins.
    bool columnFirst = false;

private:
    /// The number of columns and rows in use.
    glm::ivec2 Shape() const;
};

/// Gives its own rectangle the size that its content wishes.
class FitContent : public Component {
public:
    bool width = false, height = false;
};

} // namespace lumora
