#include "skin/reading/ElementTypes.h"

#include "foundation/values/Misspelt.h"
#include "skin/elements/SkinElement.h"
#include "skin/films/SkinElementSeekbar.h"
#include "skin/films/SkinElementVideo.h"
#include "skin/maps/SkinElementMap.h"
#include "skin/maps/SkinElementMarker.h"
#include "skin/reading/SkinCreator.h"
#include "skin/types/SkinElementCloner.h"
#include "skin/types/SkinElementExternal.h"
#include "skin/types/SkinElementHotspot.h"
#include "skin/types/SkinElementInputField.h"
#include "skin/types/SkinElementLottie.h"
#include "skin/types/SkinElementNodeImage.h"
#include "skin/types/SkinElementPdf.h"
#include "skin/types/SkinElementScrollArea.h"
#include "skin/types/SkinElementText.h"
#include "skin/types/SkinElementTimer.h"
#include "skin/types/ThreeStatePicture.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

namespace lumora {

template <class T> static SkinElementSubComponent* AddOfType(Object& object) { return &object.Add<T>(); }

/// Elements that are only boxes, or that only browsers need.
constexpr std::string_view plainTypes[] = {"rectangle", "container", "background", "element", "sound", "code"};

SkinElementSubComponent* AddTypeComponent(SkinElement& element, std::string_view type) {
    static const std::map<std::string_view, SkinElementSubComponent* (*)(Object&)> types = {
        {"cloner", AddOfType<SkinElementCloner>},
        {"hotspot", AddOfType<SkinElementHotspot>},
        {"scrollarea", AddOfType<SkinElementScrollArea>},
        {"timer", AddOfType<SkinElementTimer>},
        {"button", AddOfType<SkinElementButton>},
        {"external", AddOfType<SkinElementExternal>},
        {"image", AddOfType<SkinElementImage>},
        {"inputfield", AddOfType<SkinElementInputField>},
        {"map", AddOfType<SkinElementMap>},
        {"mark", AddOfType<SkinElementMarker>},
        {"lottie", AddOfType<SkinElementLottie>},
        {"nodeimage", AddOfType<SkinElementNodeImage>},
        {"pdf", AddOfType<SkinElementPdf>},
        {"svg", AddOfType<SkinElementSvg>},
        {"seekbar", AddOfType<SkinElementSeekbar>},
        {"video", AddOfType<SkinElementVideo>},
        {"text", AddOfType<SkinElementText>},
    };
    auto found = types.find(type);
    if (found != types.end()) return found->second(element.GetObject());
    if (std::ranges::count(plainTypes, type) == 0) {
        std::vector<std::string_view> names(std::begin(plainTypes), std::end(plainTypes));
        for (auto& [name, add] : types) names.push_back(name);
        std::string_view meant = NameMeantBy(type, names);
        SkinCreator::ReportMistake(fmt::format("The element \"{}\" shows nothing, as there is no type \"{:.60}\"{}",
                                               element.skin_id, type, HintAt(meant)));
    }
    return nullptr;
}

} // namespace lumora
