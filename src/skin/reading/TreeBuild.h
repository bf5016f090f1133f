#pragma once

#include "engine/scene/Object.h"

#include <pugixml.hpp>

#include <functional>
#include <vector>

namespace lumora {

class SkinElement;
class SkinElementCloner;

/// The work on a tree of elements, in steps of one element, so that it can pause anywhere.
class TreeBuild {
public:
    /// Real skins have less than ten levels; whatever walks a tree goes as deep as this.
    static constexpr int deepestElement = 64;

    /// Makes this element now, and those in it with the steps. Null for one that is passed over.
    SkinElement* Make(const pugi::xml_node& node, Object& parent, SkinElement* parentElement);
    /// The steps set it up, then its children, and then lay it out.
    void SetUp(SkinElement& element);

    /// The steps make the clones that it has listed, with their elements.
    void MakeClones(SkinElementCloner& cloner);
    /// Adds a step before all others.
    void First(SkinElement& element, std::function<void(SkinElement&)> action);

    /// False when there was nothing left to do. When a step fails, only its element is lost.
    bool Step();
    void Finish();
    /// Steps for as long as a frame allows whose building began then, in real time. False when all is done.
    bool StepWithinSlice(double sliceBegan);

private:
    struct Work {
        Ref<SkinElement> element;
        std::function<void(SkinElement&)> action;
    };
    /// Makes this child, and the ones after it.
    void MakeChild(SkinElement& parent, const pugi::xml_node& node, Object& place);

    /// The steps in reverse order: the next one is the last.
    std::vector<Work> steps;
};

} // namespace lumora
