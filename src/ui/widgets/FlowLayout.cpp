#include "ui/widgets/FlowLayout.h"

namespace lumora {

Rectangle& FlowLayout::Create(std::string name, Rectangle& parent, glm::vec2 gap) {
    Rectangle& place = Rectangle::Create(std::move(name), parent);
    place.GetObject().Add<FlowLayout>().gap = gap;
    return place;
}

std::vector<Rect> FlowLayout::Places() const {
    float width = Get<Rectangle>()->Size().x, bottom = 0;
    glm::vec2 at{0};
    std::vector<Rect> places;
    auto members = Members();
    float length = -gap.x, others = float(members.size()) - 1;
    for (const Rectangle* member : members) length += WishOf(*member, 0).preferred + gap.x;
    bool shares = firstAlone && others > 0 && length > width;
    float share = std::floor((width - gap.x * (others - 1)) / others);
    for (const Rectangle* member : members) {
        glm::vec2 size{std::min(WishOf(*member, 0).preferred, width), WishOf(*member, 1).preferred};
        if (shares) size.x = member == members.front() ? width : share;
        if (at.x > 0 && at.x + size.x > width) at = {0, bottom + gap.y};
        places.push_back({at, size});
        bottom = std::max(bottom, at.y + size.y);
        at.x += size.x + gap.x;
    }
    return places;
}

LayoutSize FlowLayout::Measure(int axis) const {
    if (axis == 0) return {.flexible = 1};
    float height = 0;
    for (const Rect& place : Places()) height = std::max(height, place.Max().y);
    return {height, height, 0};
}

void FlowLayout::Arrange(int axis) {
    auto members = Members();
    auto places = Places();
    for (size_t i = 0; i < members.size(); i++) Put(*members[i], axis, places[i].min[axis], places[i].size[axis]);
}

} // namespace lumora
