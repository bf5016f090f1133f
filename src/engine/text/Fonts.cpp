#include "engine/text/Fonts.h"

#include "engine/base/Files.h"
#include "engine/base/Log.h"

#include <fontconfig/fontconfig.h>
#include <pango/pangofc-fontmap.h>
#include <pango/pangoft2.h>

#include <set>
#include <unordered_map>
#include <vector>

namespace lumora {

namespace {

constexpr const char* iconFont = "/usr/share/python-qtawesome/fonts/phosphor.ttf";

/// The packages that the program brings along, and nothing of what this machine prefers.
constexpr const char* ownFonts = R"(<?xml version="1.0"?><fontconfig>
    <dir>/usr/share/fonts/truetype/clear-sans</dir>
    <dir>/usr/share/fonts/truetype/noto</dir>
    <dir>/usr/share/fonts/opentype/noto</dir>
    <cachedir prefix="xdg">fontconfig</cachedir>
    <include ignore_missing="yes">/usr/share/fontconfig/conf.avail/90-synthetic.conf</include>
    <alias binding="same"><family>emoji</family><prefer><family>Noto Color Emoji</family></prefer></alias>
</fontconfig>)";

const FcChar8* Bytes(const char* text) { return reinterpret_cast<const FcChar8*>(text); }

} // namespace

struct Fonts::Library {
    FcConfig* config = nullptr;
    PangoFontMap* map = nullptr;
    PangoContext* context = nullptr;
    std::vector<std::string> added;
    std::string fallbacks;
    std::unordered_map<std::string, std::string> families;

    Library() { Load(FcInitLoadConfigAndFonts()); }
    ~Library() {
        Unload();
        FcFini();
    }

    void Load(FcConfig* newConfig) {
        config = newConfig;
        if (std::filesystem::exists(iconFont)) FcConfigAppFontAddFile(config, Bytes(iconFont));
        FcConfigAppFontAddDir(config, Bytes((Folders::Assets() / "fonts").c_str()));
        for (auto& file : added) FcConfigAppFontAddFile(config, Bytes(file.c_str()));

        map = pango_ft2_font_map_new();
        pango_ft2_font_map_set_resolution(PANGO_FT2_FONT_MAP(map), 72, 72);
        pango_fc_font_map_set_config(PANGO_FC_FONT_MAP(map), config);
        context = pango_font_map_create_context(map);
        pango_context_set_round_glyph_positions(context, FALSE);
        FindFallbacks();
    }
    void Unload() {
        g_object_unref(context);
        g_object_unref(map);
        FcConfigDestroy(config);
    }

    /// Noto Sans has a family for each script. Chinese, Japanese and Korean are left out: the system chooses among them
    /// by language.
    void FindFallbacks() {
        std::set<std::string> names;
        const FcFontSet* fonts = FcConfigGetFonts(config, FcSetSystem);
        for (int i = 0; fonts && i < fonts->nfont; i++) {
            FcChar8* family = nullptr;
            if (FcPatternGetString(fonts->fonts[i], FC_FAMILY, 0, &family) != FcResultMatch) continue;
            std::string name = reinterpret_cast<const char*>(family);
            if (name.starts_with("Noto Sans ") && name.find("CJK") == name.npos && name.find("Mono") == name.npos)
                names.insert(std::move(name));
        }
        fallbacks = ",Noto Sans";
        for (auto& name : names) fallbacks += "," + name;
        families.clear();
    }
};

Fonts::Library& Fonts::Get() {
    static Library library;
    return library;
}

bool Fonts::Add(const std::string& file) {
    Library& library = Get();
    if (!FcConfigAppFontAddFile(library.config, Bytes(file.c_str()))) {
        Log::Warning("[Fonts Add] Not a font: {}", file);
        return false;
    }
    library.added.push_back(file);
    pango_fc_font_map_config_changed(PANGO_FC_FONT_MAP(library.map));
    return true;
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

const std::string& Fonts::WithFallbacks(const std::string& family) {
    Library& library = Get();
    std::string& whole = library.families[family];
    if (whole.empty()) whole = family + library.fallbacks;
    return whole;
}

} // namespace lumora
