#include "engine/text/Fonts.h"

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Svg.h"

#include <fontconfig/fontconfig.h>
#include <pango/pangofc-fontmap.h>
#include <pango/pangoft2.h>

#include <set>
#include <vector>

namespace lumora {

namespace {

/// Newer packages put their version into the font's name.
Path FindIconFont() {
    std::error_code problem;
    for (auto& file : std::filesystem::directory_iterator("/usr/share/python-qtawesome/fonts", problem))
        if (file.path().filename().string().starts_with("phosphor") && file.path().extension() == ".ttf") return file;
    return {};
}

/// The packages that the program brings along, and nothing of what this machine prefers.
constexpr const char* ownFonts = R"(<?xml version="1.0"?><fontconfig>
    <dir>/usr/share/fonts/truetype/clear-sans</dir>
    <dir>/usr/share/fonts/truetype/noto</dir>
    <dir>/usr/share/fonts/opentype/noto</dir>
    <cachedir prefix="xdg">fontconfig</cachedir>
    <include ignore_missing="yes">/usr/share/fontconfig/conf.avail/90-synthetic.conf</include>
    <alias binding="same"><family>emoji</family><prefer><family>Noto Color Emoji</family></prefer></alias>
</fontconfig>)";

std::string Text(const FcChar8* bytes) { return reinterpret_cast<const char*>(bytes); }
const FcChar8* Bytes(const char* text) { return reinterpret_cast<const FcChar8*>(text); }

} // namespace

struct Fonts::Library {
    FcConfig* config = nullptr;
    PangoFontMap* map = nullptr;
    PangoContext* context = nullptr;
    std::vector<std::string> added;
    std::vector<std::string> fallbacks;

    Library() { Load(FcInitLoadConfigAndFonts()); }
    ~Library() { Unload(); }

    void Load(FcConfig* newConfig) {
        config = newConfig;
        if (Path icons = FindIconFont(); !icons.empty()) FcConfigAppFontAddFile(config, Bytes(icons.c_str()));
        FcConfigAppFontAddDir(config, Bytes(OwnFolder().c_str()));
        TellPictures();
        for (auto& file : added) FcConfigAppFontAddFile(config, Bytes(file.c_str()));
        // Otherwise Pango starts a thread that loads all fonts once more, for nothing.
        FcConfigSetCurrent(config);

        map = pango_ft2_font_map_new();
        pango_ft2_font_map_set_resolution(PANGO_FT2_FONT_MAP(map), 72, 72);
        pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(map), config);
        pango_fc_font_map_set_default_substitute(PANGO_FC_FONT_MAP(map), ChooseFamilies, this, nullptr);
        context = pango_font_map_create_context(map);
        pango_context_set_round_glyph_positions(context, FALSE);
        FindFallbacks();
    }
    static std::string OwnFolder() { return (Folders::Assets() / "fonts" / "").string(); }
    /// Tells the program that draws SVG pictures which fonts to use.
    void TellPictures() const {
        std::vector<std::string> places = added;
        places.push_back(OwnFolder());
        Svg::UseFonts(std::move(places));
    }
    void Unload() {
        g_object_unref(context);
        // The font map never lets go of its configuration unless it is taken away.
        pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(map), nullptr);
        g_object_unref(map);
        FcConfigSetCurrent(nullptr);
        FcConfigDestroy(config);
    }

    /// Noto Sans has a family for each script. Chinese, Japanese and Korean are left out: the system chooses among them
    /// by language. So are those scripts that bring an ideographic full stop of their own, which is narrower.
    void FindFallbacks() {
        std::set<std::string> names;
        const FcFontSet* fonts = FcConfigGetFonts(config, FcSetSystem);
        for (int i = 0; fonts && i < fonts->nfont; i++) {
            constexpr FcChar32 fullStop = 0x3002;
            FcChar8* family = nullptr;
            FcCharSet* letters = nullptr;
            if (FcPatternGetString(fonts->fonts[i], FC_FAMILY, 0, &family) != FcResultMatch) continue;
            if (FcPatternGetCharSet(fonts->fonts[i], FC_CHARSET, 0, &letters) != FcResultMatch) continue;
            std::string name = Text(family);
            if (name.starts_with("Noto Sans ") && name.find("Mono") == name.npos &&
                !FcCharSetHasChar(letters, fullStop))
                names.insert(std::move(name));
        }
        fallbacks.assign(names.begin(), names.end());
        fallbacks.insert(fallbacks.begin(), "Noto Sans");
    }

    /// Puts the fallbacks behind the families that were asked for and before those that the system proposes.
    static void ChooseFamilies(FcPattern* pattern, gpointer self) {
        std::vector<std::string> asked, proposed;
        FcValue value;
        FcValueBinding binding;
        for (int i = 0; FcPatternGetWithBinding(pattern, FC_FAMILY, i, &value, &binding) == FcResultMatch; i++)
            (binding == FcValueBindingWeak ? proposed : asked).push_back(Text(value.u.s));
        if (asked.empty()) return;

        // Some typefaces keep a weight under a name of its own.
        int weight = FC_WEIGHT_REGULAR;
        FcPatternGetInteger(pattern, FC_WEIGHT, 0, &weight);
        if (weight == FC_WEIGHT_LIGHT) asked.insert(asked.begin(), asked[0] + " Light");
        if (weight == FC_WEIGHT_MEDIUM) asked.insert(asked.begin(), asked[0] + " Medium");

        FcPatternDel(pattern, FC_FAMILY);
        for (auto* names : {&asked, &static_cast<Library*>(self)->fallbacks})
            for (auto& name : *names) FcPatternAddString(pattern, FC_FAMILY, Bytes(name.c_str()));
        for (auto& name : proposed) {
            value.type = FcTypeString;
            value.u.s = Bytes(name.c_str());
            FcPatternAddWeak(pattern, FC_FAMILY, value, FcTrue);
        }
    }
};

Fonts::Library& Fonts::Get() {
    static Library library;
    return library;
}

bool Fonts::Add(const std::string& file) {
    Library& library = Get();
    if (!FcConfigAppFontAddFile(library.config, Bytes(file.c_str()))) return false;
    library.added.push_back(file);
    library.TellPictures();
    pango_fc_font_map_config_changed(PANGO_FC_FONT_MAP(library.map));
    return true;
}

bool Fonts::Has(const std::string& family) {
    for (auto* kind : {"sans", "sans-serif", "serif", "monospace"})
        if (EqualsIgnoringCase(family, kind)) return true;
    FcPattern* wanted = FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, family.c_str(), nullptr);
    FcObjectSet* nothingMore = FcObjectSetBuild(FC_FAMILY, nullptr);
    FcFontSet* found = FcFontList(Get().config, wanted, nothingMore);
    bool has = found->nfont > 0;
    FcFontSetDestroy(found);
    FcObjectSetDestroy(nothingMore);
    FcPatternDestroy(wanted);
    return has;
}

void Fonts::UseOnlyOwn() {
    Library& library = Get();
    library.Unload();
    FcConfig* config = FcConfigCreate();
    FcConfigParseAndLoadFromMemory(config, Bytes(ownFonts), FcTrue);
    FcConfigBuildFonts(config);
    library.Load(config);
}

PangoContext* Fonts::Context() { return Get().context; }

} // namespace lumora
