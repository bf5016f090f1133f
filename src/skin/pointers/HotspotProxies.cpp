/*
 * Keeps a list of proxy elements with the patterns of hotspot ids that they stand in for. Each
 * element joins once its properties are read: a hotspot's root looks up its proxies, the elements
 * below it take over that list, and a proxy is then registered for later hotspots.
 */
#include "skin/pointers/HotspotProxies.h"

#include "engine/base/Pattern.h"
#include "skin/elements/SkinElement.h"
#include "skin/reading/SkinCreator.h"

#include <fmt/format.h>

namespace lumora {

namespace {

struct HotspotProxy {
    Ref<SkinElement> element;
    /// Empty: the proxy replaces every hotspot.
    std::optional<Pattern> pattern;
};

std::vector<std::unique_ptr<HotspotProxy>> hotspotProxies;

void AddProxy(SkinElement& element) {
    // "#spot.*" becomes the pattern "spot.*", and "*" alone leaves the pattern empty.
    std::string_view text = element.advanced.hotspotproxy;
    while (text.starts_with('#')) text.remove_prefix(1);
    auto proxy = std::make_unique<HotspotProxy>(HotspotProxy{.element = element});
    try {
        if (text != "*") proxy->pattern.emplace(text);
    } catch (const std::exception&) {
        // A mistaken pattern is reported, and the proxy is not registered.
        return SkinCreator::ReportMistake(
            fmt::format("The hotspot proxy of \"{}\" is no regular expression: {}", element.skin_id, text));
    }
    // Entries whose element is gone are cleared out whenever a new one is added.
    std::erase_if(hotspotProxies, [](auto& other) { return !other->element; });
    hotspotProxies.push_back(std::move(proxy));
}

/// The proxies for the hotspot's own id, or for that of its template.
std::vector<Ref<SkinElement>> GetProxyList(const SkinElement& hotspot) {
    std::vector<Ref<SkinElement>> found;
    for (auto& proxy : hotspotProxies) {
        auto fits = [&](const std::string& id) { return !proxy->pattern || proxy->pattern->Matches(id); };
        if (proxy->element && (fits(hotspot.skin_id) || (hotspot.hotspot && fits(hotspot.hotspot->id))))
            found.push_back(proxy->element);
    }
    return found;
}

} // namespace

void JoinHotspotProxies(SkinElement& element) {
    element.isProxy = !element.advanced.hotspotproxy.empty();
    // Parents must join before their children, which copy this mark and the list from them.
    element.isProxyChild = element.isProxy || (element.parentElement && element.parentElement->isProxyChild);
    if (element.parentHotspot == &element)
        element.proxyList = GetProxyList(element);
    else if (element.parentHotspot && element.parentElement)
        element.proxyList = element.parentElement->proxyList;
    // This comes after the lookup, so an element never finds itself as its proxy.
    if (element.isProxy) AddProxy(element);
}

} // namespace lumora
