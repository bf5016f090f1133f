#include "engine/text/Hyphens.h"

#include <algorithm>

namespace lumora {

void AddOnlyAuthorsHyphens(PangoAttrList& attributes, std::string_view text) {
    constexpr std::string_view softHyphen = "\u00AD";
    for (size_t start = 0, end; start < text.size(); start = end + softHyphen.size()) {
        end = std::min(text.find(softHyphen, start), text.size());
        PangoAttribute* none = pango_attr_insert_hyphens_new(false);
        none->start_index = guint(start);
        none->end_index = guint(end);
        pango_attr_list_insert(&attributes, none);
    }
}

} // namespace lumora
