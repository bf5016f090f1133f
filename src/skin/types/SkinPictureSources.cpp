#include "skin/types/SkinPictureSources.h"

#include "LUMO-Tools/SkinParser.h"
#include "engine/base/Digests.h"
#include "engine/base/Texts.h"
#include "skin/SkinGlobals.h"

#include <fmt/format.h>

namespace lumora {

/// The name is made from the content, so that equal pictures are decoded once.
static ImageRequest PictureInMemory(std::shared_ptr<const std::string> file) {
    std::string name = fmt::format("embedded:{}-{:x}", file->size(), std::hash<std::string>()(*file));
    return {Address().ServedAt(name), std::move(file)};
}

static std::string WithPictureEnding(std::string_view name, std::string_view ending) {
    size_t last = name.find_last_of("./\\");
    return fmt::format("{}.{}", last != name.npos && name[last] == '.' ? name.substr(0, last) : name, ending);
}

std::optional<std::string> PictureInPlaceOfName(std::string_view name) {
    constexpr size_t smallestPicture = 48;
    if (name.starts_with("data:")) return FromBase64(name.substr(name.find(',') + 1));
    return name.size() < smallestPicture ? std::nullopt : FromBase64(name);
}

SkinPictureSources SkinPictureSources::Named(std::string_view name, std::string_view format) {
    SkinPictureSources sources;
    if (name.empty()) return sources;
    if (auto file = PictureInPlaceOfName(name))
        return {{PictureInMemory(std::make_shared<const std::string>(std::move(*file)))}};

    const SkinParserData& script = SkinGlobals::skinJsData;
    std::string key = SkinParser::EmbeddedKeyForSkinUrl("/", fmt::format("/{}", name));
    std::array tables{&script.EmbeddedSvg, &script.EmbeddedRaster};
    if (format != "svg" && (!format.empty() || !EndsWithIgnoringCase(name, ".svg"))) std::ranges::reverse(tables);
    for (auto* table : tables)
        if (auto found = table->find(key); found != table->end())
            sources.requests.push_back(PictureInMemory(found->second.data));
    sources.Add(Files(name, format));
    return sources;
}

SkinPictureSources SkinPictureSources::Files(std::string_view name, std::string_view format) {
    SkinPictureSources sources;
    std::vector<std::string> names{std::string(name)};
    if (!format.empty()) names.insert(names.begin(), WithPictureEnding(name, format));
    for (auto& each : names) sources.Add(At(SkinGlobals::ResolveSkinUrl(each)));
    if (name.find_first_of(":/\\") == name.npos)
        for (auto& each : names) sources.Add(At(SkinGlobals::ResolveTourUrl("images/" + each)));
    return sources;
}

void SkinPictureSources::Add(const SkinPictureSources& more) {
    for (auto& request : more.requests)
        if (std::ranges::find(requests, request.address, &ImageRequest::address) == requests.end())
            requests.push_back(request);
}

std::string FileNameOfId(std::string_view id) { return Replace(Replace(LowerAscii(id), " ", "_"), "-", ""); }

} // namespace lumora
