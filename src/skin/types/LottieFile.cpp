#include "skin/types/LottieFile.h"

#include "engine/base/Failure.h"
#include "engine/base/Json.h"
#include "engine/base/Texts.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

/// Null for what is missing, and in what is no object.
const Json& LottieMember(const Json& object, const char* name) {
    static const Json none;
    auto found = object.find(name);
    return found == object.end() ? none : *found;
}

/// A limit, since every dash of a stroke takes memory.
void CheckLottieDashes(const Json& pattern) {
    constexpr double shortestPattern = 0.1;
    double length = 0;
    for (auto& part : pattern) {
        const Json& value = LottieMember(LottieMember(part, "v"), "k");
        if (LottieMember(part, "n") != "o") length += value.is_number() ? std::abs(value.get<double>()) : 1;
    }
    if (length > 0 && length < shortestPattern)
        throw Failed(Failure::Kind::TooLarge, "it has dashes that are too short to draw");
}

/// Values stand under "k". Those of a repeater's copies and of a star's points are counts.
void CheckLottieNumbers(const Json& value, double limit) {
    constexpr double largestValue = 1e5, largestCount = 1000;
    if (value.is_number() && std::abs(value.get<double>()) > limit)
        throw Failed(Failure::Kind::TooLarge, "it has numbers that are too large to draw");
    if (value.is_array())
        for (auto& each : value) CheckLottieNumbers(each, limit);
    if (!value.is_object()) return;
    const Json& type = LottieMember(value, "ty");
    if (type == "st" || type == "gs") CheckLottieDashes(LottieMember(value, "d"));
    for (auto& member : value.items()) {
        const std::string& key = member.key();
        bool isCount = (type == "rp" && key == "c") || (type == "sr" && key == "pt");
        CheckLottieNumbers(member.value(), isCount      ? largestCount
                                           : key == "k" ? std::min(limit, largestValue)
                                           : key == "t" ? INFINITY // the time of a key frame
                                                        : limit);
    }
}

/// A composition without a size gets that of the first layer that shows it.
void PatchPrecompAssetSizes(Json& root) {
    std::map<Json, std::pair<int, int>> sizes;
    auto scan = [&sizes](const Json& composition) {
        for (auto& layer : LottieMember(composition, "layers")) {
            const Json &width = LottieMember(layer, "w"), &height = LottieMember(layer, "h");
            if (LottieMember(layer, "ty") == 0 && width.is_number() && height.is_number())
                sizes.try_emplace(LottieMember(layer, "refId"), std::clamp(width.get<double>(), 0., 1e6),
                                  std::clamp(height.get<double>(), 0., 1e6));
        }
    };
    scan(root);
    for (auto& asset : root["assets"]) scan(asset);
    for (auto& asset : root["assets"]) {
        auto size = sizes.find(LottieMember(asset, "id"));
        if (size == sizes.end() || !asset.contains("layers") || (asset.contains("w") && asset.contains("h"))) continue;
        asset["w"] = size->second.first;
        asset["h"] = size->second.second;
    }
}

/// The renderer would open any file of the machine that a picture names.
void KeepEmbeddedPictures(Json& assets) {
    for (auto& asset : assets) {
        const Json& picture = LottieMember(asset, "p");
        if (picture.is_null()) continue;
        asset.erase("u");
        if (picture.is_string() && picture.get_ref<const std::string&>().starts_with("data:"))
            asset["e"] = 1;
        else
            asset.erase("p");
    }
}

} // namespace

std::string PrepareLottie(std::string_view json) {
    std::string error;
    auto root = ParseJson(WithoutBom(json), &error);
    if (!root || !root->is_object()) throw std::runtime_error(root ? "it is no animation" : error);
    CheckLottieNumbers(*root, INFINITY);
    if (LottieMember(*root, "assets").is_array()) {
        PatchPrecompAssetSizes(*root);
        KeepEmbeddedPictures((*root)["assets"]);
    }
    return WriteJson(*root);
}

} // namespace lumora
