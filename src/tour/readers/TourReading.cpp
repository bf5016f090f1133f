#include "tour/readers/TourReading.h"

#include "engine/base/Texts.h"
#include "foundation/values/TextValues.h"

#include <cmath>

namespace lumora {

bool TourReading::BeginNode(const std::string& id) {
    bool isNew = !tour.panoDict.contains(id);
    if (isNew)
        nodeOrder.push_back(id);
    else
        mistakes.push_back(fmt::format("Node \"{}\": a later one with the same id takes its place", id));
    return isNew;
}

void NodeReading::Mistake(std::string_view what) const {
    reading.mistakes.push_back(fmt::format("Node \"{}\": {}", id, what));
}

void NodeReading::StoreNumber(Record& record, std::string_view key, const pugi::xml_node& element,
                              const char* name) const {
    std::string_view text = Trim(element.attribute(name).value());
    if (std::string mistake = WhyNoNumber(element, name); !mistake.empty())
        Mistake(mistake);
    else if (!text.empty())
        record.Set(key, std::string(text));
}

std::string WhyNoNumber(const pugi::xml_node& element, const char* name) {
    std::string_view text = Trim(element.attribute(name).value());
    if (text.empty() || !std::isnan(ParseFloat(text, NAN))) return {};
    auto id = element.attribute("id") ? element.attribute("id") : element.attribute("name");
    return fmt::format("the {} of <{} {}=\"{}\"> is no number: \"{}\"", name, element.name(), id ? id.name() : "id",
                       id.value(), text);
}

void StoreAttribute(Record& record, std::string_view key, const pugi::xml_node& element, const char* name) {
    if (auto attribute = element.attribute(name)) record.Set(key, attribute.value());
}

void StoreAttributes(Record& record, const pugi::xml_node& element, std::initializer_list<const char*> names,
                     std::string_view prefix) {
    std::string key(prefix);
    for (const char* name : names) {
        key.replace(prefix.size(), std::string::npos, name);
        StoreAttribute(record, key, element, name);
    }
}

void StoreMediaAddress(Record& record, const pugi::xml_node& media, SourceChoice source, bool own) {
    auto address = own ? media.attribute("url") : pugi::xml_attribute();
    if (!address)
        for (auto child : media.children("source")) {
            if (auto found = child.attribute("url")) address = found;
            if (source == SourceChoice::First) break;
        }
    if (!address) return;
    record.Set("url", address.value());
    record.Set("x_url", address.value());
}

std::string VideoServiceAddress(std::string_view skinId, std::string_view video) {
    std::string_view host = ContainsIgnoringCase(skinId, "youtube") ? "youtu.be"
                            : ContainsIgnoringCase(skinId, "vimeo") ? "vimeo.com"
                                                                    : std::string_view();
    return host.empty() ? std::string() : fmt::format("https://{}/{}", host, video);
}

std::string TourPage(std::string_view url) {
    std::string_view path = url.substr(0, url.find('?')), query = url.substr(path.size());
    if (path.find('.', path.rfind('/') + 1) != std::string_view::npos) return std::string(url);
    while (path.ends_with('/')) path.remove_suffix(1);
    return fmt::format("{}{}index.html{}", path, path.empty() ? "" : "/", query);
}

std::string TrimEnd(std::string_view text) { return std::string(text.substr(0, text.find_last_not_of(" \t\r\n") + 1)); }

} // namespace lumora
