#pragma once

#include "skin/SkinWorld.h"

namespace lumora {

/// A skin whose elements write down their events.
struct HeardSkin : SkinWorld {
    /// Actions that write down "id:source" for each of these sources.
    static std::string Notes(std::string_view id, std::initializer_list<const char*> sources) {
        std::string xml;
        for (const char* source : sources)
            xml += fmt::format("<action><source>{0}</source><type>setvariablevalue</type><actiontarget>heard"
                               "</actiontarget><actionvalue>set</actionvalue><actionvalue2>{1}:{0}</actionvalue2>"
                               "</action>",
                               source, id);
        return xml;
    }
    /// A rectangle that reacts to pointers.
    static std::string Box(std::string_view id, int x, int y, std::string_view inner = {}) {
        return Xml(id, "rectangle",
                   fmt::format("<x>{}</x><y>{}</y><backgroundenabled>1</backgroundenabled>{}", x, y, inner));
    }
    void Wear(std::string_view elements) {
        SkinVariables::OnWritten("heard", [this](std::string_view what) { heard += fmt::format("{} ", what); });
        SkinWorld::Wear(elements, "<variable><name>heard</name><type>text</type></variable>");
    }
    ~HeardSkin() override { SkinVariables::OnWritten("heard", {}); }

    /// The events since the last call.
    std::string Heard() { return std::exchange(heard, {}); }
    /// Converts a point that is counted from the top left, as in skins.
    static glm::vec2 Pixel(float x, float y) { return {x, 720 - y}; }
    void MoveTo(glm::vec2 pixel) {
        world.input.MoveMouse(pixel);
        world.Step();
    }
    void Drag(glm::vec2 from, glm::vec2 to) {
        MoveTo(from);
        world.input.Press();
        world.Step();
        for (float part : {0.25f, 0.5f, 0.75f, 1.0f}) MoveTo(glm::mix(from, to, part));
    }
    void LetGo() {
        world.input.Release();
        world.Step();
    }

private:
    std::string heard;
};

} // namespace lumora
