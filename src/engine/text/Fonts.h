#pragma once

#include <string>

typedef struct _PangoContext PangoContext;

namespace lumora {

/// The typefaces that texts may name. What a family lacks comes from Noto Sans, script by script.
class Fonts {
public:
    /// Makes a font file known beside those of the system: the icon font, an edition's own. False when it is none.
    static bool Add(const std::string& file);
    /// Whether there is a family with this name, or with that of a kind, such as "serif".
    static bool Has(const std::string& family);
    /// Leaves out the system's own choice of fonts, so that pictures are the same on every machine.
    static void UseOnlyOwn();

    /// The context for setting text with Pango.
    static PangoContext* Context();

private:
    struct Library;
    static Library& Get();
};

} // namespace lumora
