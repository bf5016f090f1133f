#include "skin/elements/ElementLookup.h"

#include "engine/base/Texts.h"
#include "foundation/storage/LogOnce.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinElement.h"
#include "skin/types/SkinElementCloner.h"

#include <fmt/format.h>

namespace lumora {

/// Compares from left to right, and goes back only to the last star, so that no pattern takes long.
static bool IdMatches(std::string_view id, std::string_view pattern) {
    auto behindLetter = [id](size_t letter) {
        do letter++;
        while (letter < id.size() && (id[letter] & 0xC0) == 0x80);
        return letter;
    };
    size_t at = 0, next = 0, afterStar = pattern.npos, retry = 0;
    while (at < id.size()) {
        if (next < pattern.size() && pattern[next] == '*')
            afterStar = ++next, at = retry = behindLetter(at);
        else if (next < pattern.size() && pattern[next] == '?')
            next++, at = behindLetter(at);
        else if (next < pattern.size() && pattern[next] == id[at])
            next++, at++;
        else if (afterStar != pattern.npos)
            next = afterStar, at = retry = behindLetter(retry);
        else
            return false;
    }
    return next == pattern.size();
}

/// Some values exist for some hotspots only, so a missing one is no mistake.
static void LogMissing(std::string_view id) {
    if (!id.empty()) LogOnce(fmt::format("[GetSkinElementsById] There is no element \"{:.60}\"", id));
}

std::vector<Ref<SkinElement>> GetSkinElementsById(SkinElement* source, std::string_view id) {
    if (EqualsIgnoringCase(id, "_self") || EqualsIgnoringCase(id, "$self"))
        return std::vector<Ref<SkinElement>>(source ? 1 : 0, source);
    SkinElementCloner::FinishRebuilds([id](std::string_view made) { return IdMatches(made, id); });
    if (id.find_first_of("*?") != id.npos) {
        auto all = SkinGlobals::SkinElements();
        std::erase_if(all, [&](auto& element) { return !IdMatches(element->skin_id, id); });
        if (all.empty()) LogMissing(id);
        return all;
    }
    auto named = SkinGlobals::ElementsWithId(id);
    if (named.empty()) LogMissing(id);
    if (source) KeepNearest(*source, named);
    return named;
}

SkinElement* GetSkinElementById(SkinElement& source, std::string_view id) {
    auto named = GetSkinElementsById(&source, id);
    auto other = std::ranges::find_if(named, [&](auto& element) { return element != &source; });
    return named.empty() ? nullptr : (other == named.end() ? named.front() : *other).Get();
}

int Kinship(const SkinElement& source, const Object& other) {
    if (!source.rootCanvasHolder) return 0;
    const Object& canvas = source.rootCanvasHolder->GetObject();
    auto depth = [&canvas](const Object* object) {
        int steps = 0;
        for (; object && object != &canvas; object = object->Parent()) steps++;
        return object ? steps : -1;
    };
    const Object *one = &source.GetObject(), *two = &other;
    int above = depth(one), aboveOther = depth(two);
    if (above < 0 || aboveOther < 0) return 0;
    for (; aboveOther > above; aboveOther--) two = two->Parent();
    for (; above > aboveOther; above--) one = one->Parent();
    for (; one != two; above--) one = one->Parent(), two = two->Parent();
    return above + 1;
}

} // namespace lumora
