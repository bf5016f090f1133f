/*
 * Works out what groups of interface objects wish for and places their members, one axis at a
 * time. Measure gathers the members' wishes through WishOf, which in turn measures members that
 * are groups themselves. Arrange then divides the room that the group really has, and Put writes
 * the result into each member's rectangle. The horizontal axis has to be done first, since a
 * wished height can depend on the width just given.
 */
#include "engine/ui/Layout.h"

namespace lumora {

LayoutSize LayoutElement::Measure(int axis) const { return {smallest[axis], preferred[axis], flexible[axis]}; }

// Takes the largest wish for each value, apart for LayoutElements and for all other sources. A
// LayoutElement's value wins wherever it is not negative, even when it is smaller.
LayoutSize LayoutGroup::WishOf(const Rectangle& rectangle, int axis) {
    const Object& object = rectangle.GetObject();
    LayoutSize fixed{-1, -1, -1}, others{-1, -1, -1};
    for (auto& component : object.Components()) {
        auto* source = dynamic_cast<const LayoutSource*>(component.get());
        if (!source || !component->Enabled() || component->IsDestroyed()) continue;
        LayoutSize wish = source->Measure(axis);
        LayoutSize& sum = dynamic_cast<const LayoutElement*>(component.get()) ? fixed : others;
        sum = {std::max(sum.smallest, wish.smallest), std::max(sum.preferred, wish.preferred),
               std::max(sum.flexible, wish.flexible)};
    }
    auto first = [](float a, float b, float otherwise) { return a >= 0 ? a : b >= 0 ? b : otherwise; };
    LayoutSize wish;
    wish.preferred = first(fixed.preferred, others.preferred, rectangle.Size()[axis]);
    // The smallest size is never above the preferred one, so a line can shrink its members from
    // one to the other.
    wish.smallest = std::min(wish.preferred, first(fixed.smallest, others.smallest, wish.preferred));
    // A fixed smallest size also lifts the preferred one: with 50 fixed and a label that prefers
    // 30, both become 50.
    if (fixed.smallest > wish.preferred) wish.smallest = wish.preferred = fixed.smallest;
    wish.flexible = first(fixed.flexible, others.flexible, 0);
    return wish;
}

// The order of the children is the order in the line or grid.
std::vector<Rectangle*> LayoutGroup::Members() const {
    std::vector<Rectangle*> members;
    for (Object* child : GetObject().Children()) {
        Rectangle* rectangle = child->Get<Rectangle>();
        auto* element = child->Get<LayoutElement>();
        if (rectangle && child->Active() && !(element && element->ignore)) members.push_back(rectangle);
    }
    return members;
}

void LayoutGroup::Put(Rectangle& member, int axis, float fromStart, float length) {
    glm::vec2 min = member.AnchorMin(), max = member.AnchorMax(), position = member.Position(),
              size = member.SizeOffset();
    float pivot = member.Pivot()[axis];
    // Both anchors lie on the left or top edge, so the size offset is the whole length, whatever
    // the parent's size.
    min[axis] = max[axis] = axis == 0 ? 0 : 1;
    // Heights count upwards, so places from the top are negative: 10 from the top with length 40
    // and pivot 0.5 gives -30.
    position[axis] = axis == 0 ? fromStart + pivot * length : -fromStart - (1 - pivot) * length;
    size[axis] = length;
    // Every setter applies the rectangle anew, so only what differs is set.
    if (min != member.AnchorMin() || max != member.AnchorMax()) member.SetAnchors(min, max);
    if (size != member.SizeOffset()) member.SetSizeOffset(size);
    if (position != member.Position()) member.SetPosition(position);
}

// With size 100, padding of 10 on both sides and content of 40, 40 is left over; an alignment of
// 0.5 starts the content at 30. Content that is too long makes the room negative, and the
// alignment then decides at which end it stands out.
float LayoutGroup::StartOf(float content, int axis) const {
    float room = GetObject().Get<Rectangle>()->Size()[axis] - PaddingAlong(axis) - content;
    return axis == 0 ? padding.x + room * alignment.x : padding.w + room * (1 - alignment.y);
}

LayoutSize LineLayout::Measure(int axis) const {
    LayoutSize sum;
    // A column runs along axis 1 and a row along axis 0, which are just the values of the flag.
    bool along = axis == int(column);
    auto members = Members();
    for (const Rectangle* member : members) {
        LayoutSize wish = WishOf(*member, axis);
        if (along && !controlLength) wish.smallest = wish.preferred = member->Size()[axis];
        sum.smallest = along ? sum.smallest + wish.smallest : std::max(sum.smallest, wish.smallest);
        sum.preferred = along ? sum.preferred + wish.preferred : std::max(sum.preferred, wish.preferred);
        // Flexible shares are not added up: the line is as flexible as its most flexible member.
        sum.flexible = std::max(sum.flexible, wish.flexible);
    }
    // Three members have two gaps. Without members, the size minus one would wrap around to a huge
    // number.
    float fixed = PaddingAlong(axis) + (along && !members.empty() ? spacing * float(members.size() - 1) : 0);
    return {sum.smallest + fixed, sum.preferred + fixed, sum.flexible};
}

void LineLayout::Arrange(int axis) {
    auto members = Members();
    if (members.empty()) return;
    if (axis != int(column)) {
        float room = GetObject().Get<Rectangle>()->Size()[axis] - PaddingAlong(axis);
        for (Rectangle* member : members) {
            LayoutSize wish = WishOf(*member, axis);
            // A member that doesn't fill the line keeps its preferred length, cut to the room
            // there is.
            float length = fillAcross || wish.flexible > 0 ? room : std::min(wish.preferred, std::max(room, 0.0f));
            Put(*member, axis, StartOf(length, axis), length);
        }
        return;
    }
    std::vector<LayoutSize> wishes;
    LayoutSize sum;
    for (const Rectangle* member : members) {
        LayoutSize wish = WishOf(*member, axis);
        // With equal smallest and preferred lengths and no flexibility, the steps below move the
        // member but keep its length.
        if (!controlLength) wish = {member->Size()[axis], member->Size()[axis], 0};
        sum = {sum.smallest + wish.smallest, sum.preferred + wish.preferred, sum.flexible + wish.flexible};
        wishes.push_back(wish);
    }
    float gaps = spacing * float(members.size() - 1);
    float room = GetObject().Get<Rectangle>()->Size()[axis] - PaddingAlong(axis) - gaps;
    // With too little room, all members give way between their wished and their smallest size. With too much, the
    // flexible ones share it.
    float given = sum.preferred > sum.smallest
                      ? std::clamp((room - sum.smallest) / (sum.preferred - sum.smallest), 0.0f, 1.0f)
                      : 1;
    float share = sum.flexible > 0 ? std::max(room - sum.preferred, 0.0f) / sum.flexible : 0;
    float content = glm::mix(sum.smallest, sum.preferred, given) + share * sum.flexible;
    float at = StartOf(content + gaps, axis);
    for (size_t i = 0; i < members.size(); i++) {
        // Members wishing 50 to 100 and 30 to 60 in a room of 120 are half given, and get 75 and
        // 45. In a room of 200, a first member with flexibility 1 takes the spare 40 and gets 140,
        // while the inflexible second stays at 60.
        float length = glm::mix(wishes[i].smallest, wishes[i].preferred, given) + share * wishes[i].flexible;
        Put(*members[i], axis, at, length);
        at += length + spacing;
    }
}

// Rows are rounded up: 7 members in 3 columns need 3 rows. Fewer members than columns use only as
// many columns as there are members.
glm::ivec2 GridLayout::Shape() const {
    int count = int(Members().size()), across = std::max(1, columns);
    return {std::min(across, count), (count + across - 1) / across};
}

LayoutSize GridLayout::Measure(int axis) const {
    int cells = Shape()[axis];
    float length = PaddingAlong(axis) + float(cells) * cell[axis] + float(std::max(0, cells - 1)) * gap[axis];
    // The smallest size equals the preferred one, since cells never shrink.
    return {length, length, 0};
}

void GridLayout::Arrange(int axis) {
    glm::ivec2 shape = Shape();
    // StartOf takes off the padding itself, so it must not be in the content too.
    float start = StartOf(Measure(axis).preferred - PaddingAlong(axis), axis);
    int i = 0;
    for (Rectangle* member : Members()) {
        // In a grid of 3 by 3, member 3 stands at the top of the second column when columns fill
        // first, else at the left of the second row. Without members the shape is 0, but then
        // nothing is divided by it.
        glm::ivec2 place = columnFirst ? glm::ivec2(i / shape.y, i % shape.y) : glm::ivec2(i % shape.x, i / shape.x);
        Put(*member, axis, start + float(place[axis]) * (cell[axis] + gap[axis]), cell[axis]);
        i++;
    }
}

} // namespace lumora
