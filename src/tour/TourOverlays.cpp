#include "tour/TourOverlays.h"

#include "foundation/values/ColourText.h"
#include "foundation/values/RecordValues.h"
#include "foundation/values/TextValues.h"

namespace lumora {

namespace {

using Xml = pugi::xml_node;

std::string Text(const Xml& element, const char* name) { return element.attribute(name).value(); }
float Number(const Xml& element, const char* name) { return ParseFloat(Text(element, name), 0, false); }

TourOverlays::ButtonStyle GetButtonStyle(const Xml& element) {
    auto read = [&](const char* name) { return GetColorFromString(Text(element, name)); };
    return {read("color"),  read("colorhover"),  read("coloractive"),  read("colordisabled"),
            read("border"), read("borderhover"), read("borderactive"), read("borderdisabled"),
            read("text"),   read("texthover"),   read("textactive"),   read("textdisabled")};
}

TourOverlays::Element ReadElement(const Xml& element) {
    return {.id = Text(element, "id"),
            .overlayid = Text(element.parent(), "id"),
            .filtertags = Text(element, "filtertags"),
            .enabled = Text(element, "enabled") == "1",
            .anchor = GetAttribInt(element, "anchor"),
            .x = Number(element, "x"),
            .y = Number(element, "y"),
            .width = Number(element, "width"),
            .height = Number(element, "height")};
}

void ReadOverlay(const Xml& group, TourOverlays& overlays) {
    TourOverlays::ButtonStyle style;
    for (Xml child : group.children()) {
        std::string_view name = child.name();
        if (name == "buttonstyle") style = GetButtonStyle(child);
        if (name == "image") overlays.imageOverlays.push_back({ReadElement(child), Text(child, "filename")});
        if (name == "text") overlays.textOverlays.push_back({ReadElement(child), Text(child, "text")});
        if (name == "textbutton")
            overlays.textButtonOverlays.push_back(
                {ReadElement(child), Text(child, "text"), Text(child, "action"), style});
    }
}

TourOverlays::ScreenButtonInfo ReadMenuButton(const Xml& element, std::string_view menuType) {
    TourOverlays::ScreenButtonInfo button{
        {.id = Text(element, "id"), .width = Number(element, "width"), .height = Number(element, "height")},
        Text(element, "label"),
        Text(element, "action")};
    if (menuType == "variations") button.variation = Text(element, "variation");
    if (menuType != "categories") return button;
    button.includetag = Text(element, "includetag");
    button.excludetag = Text(element, "excludetag");
    button.itemtext = Text(element, "itemtext");
    button.itemsort = Text(element, "itemsort");
    button.itemwidth = Number(element, "itemwidth");
    button.itemheight = Number(element, "itemheight");
    return button;
}

TourOverlays::ScreenMenuInfo ReadMenu(const Xml& element) {
    TourOverlays::ScreenMenuInfo menu{.type = Text(element, "type"),
                                      .filtertags = Text(element, "filtertags"),
                                      .x = Number(element, "x"),
                                      .y = Number(element, "y")};
    if (menu.type == "categories")
        menu.samevariationonly = Text(element, "samevariationonly") == "1";
    else
        menu.direction = Text(element, "direction");
    for (Xml fields : element.children("fields")) {
        menu.nodes = Text(fields, "nodes");
        menu.variations = Text(fields, "variations");
    }
    for (Xml buttons : element.children("buttons")) {
        menu.spacing = Number(buttons, "spacing");
        for (Xml button : buttons.children("button")) menu.screenButtons.push_back(ReadMenuButton(button, menu.type));
    }
    return menu;
}

} // namespace

void TourOverlays::ParseTourSettings(const pugi::xml_document& document) {
    for (auto& settings : document.select_nodes("//toursettings")) {
        for (Xml group : settings.node().children("overlay")) ReadOverlay(group, *this);
        for (Xml menu : settings.node().children("menu")) screenMenus.push_back(ReadMenu(menu));
    }
}

} // namespace lumora
