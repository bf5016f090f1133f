#include "engine/base/Xml.h"

#include "engine/base/Texts.h"
#include "engine/base/XmlCheck.h"

#include <sstream>

namespace lumora {

XmlResult ParseXml(std::string_view text, size_t deepest) {
    text = WithoutBom(text);
    // Texts in another encoding are repaired, so that one bad title doesn't cost the whole tour.
    std::string repaired;
    if (!IsUtf8(text)) text = repaired = FromUtf32(ToUtf32(text));

    XmlResult result;
    result.error = XmlCheck::FindFault(text, deepest);
    if (!result.error.empty()) return result;

    auto document = std::make_unique<pugi::xml_document>();
    auto read = document->load_buffer(text.data(), text.size(), pugi::parse_default | pugi::parse_comments,
                                      pugi::encoding_utf8);
    if (read)
        result.document = std::move(document);
    else
        result.error = read.description();
    return result;
}

std::string InnerText(const pugi::xml_node& node) {
    struct Collector : pugi::xml_tree_walker {
        std::string text;
        bool for_each(pugi::xml_node& part) override {
            if (part.type() == pugi::node_pcdata || part.type() == pugi::node_cdata) text += part.value();
            return true;
        }
    };
    Collector collector;
    pugi::xml_node(node).traverse(collector);
    return collector.text;
}

std::string WriteXml(const pugi::xml_node& node, bool indented) {
    std::ostringstream text;
    node.print(text, "  ", indented ? pugi::format_indent : pugi::format_raw, pugi::encoding_utf8);
    return text.str();
}

} // namespace lumora
