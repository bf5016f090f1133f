#include "engine/text/GlyphAtlas.h"

#include "engine/base/Log.h"
#include "engine/graphics/Display.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include <pango/pangofc-font.h>

#include <cmath>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace lumora {

namespace {

/// A picture of a letter, top row first, and where its upper left corner lies from the letter's origin.
struct Bitmap {
    int width = 0, height = 0, left = 0, top = 0;
    std::vector<uint8_t> pixels;
};

/// Squared distances to the nearest zero along one line (Felzenszwalb and Huttenlocher).
class DistanceLine {
public:
    explicit DistanceLine(int longest) : values(longest), borders(longest + 1), roots(longest) {}

    void Run(float* field, int count, int stride) {
        for (int i = 0; i < count; i++) values[i] = field[i * stride];
        int last = 0;
        roots[0] = 0;
        borders[0] = -far;
        borders[1] = far;
        for (int i = 1; i < count; i++) {
            float border;
            do {
                int root = roots[last];
                border = (values[i] - values[root] + float(i * i - root * root)) / float(i - root) / 2;
            } while (border <= borders[last] && --last >= 0);
            last++;
            roots[last] = i;
            borders[last] = border;
            borders[last + 1] = far;
        }
        for (int i = 0, part = 0; i < count; i++) {
            while (borders[part + 1] < float(i)) part++;
            int root = roots[part];
            field[i * stride] = values[root] + float((i - root) * (i - root));
        }
    }

private:
    static constexpr float far = 1e20f;
    std::vector<float> values, borders;
    std::vector<int> roots;
};

/// The distance field of a plain picture with 256 greys: exact to a part of a pixel at soft edges.
Bitmap DistanceField(const FT_GlyphSlot slot, int spread) {
    const FT_Bitmap& source = slot->bitmap;
    int width = int(source.width) + 2 * spread, height = int(source.rows) + 2 * spread;
    constexpr float far = 1e10f;
    std::vector<float> outside(size_t(width) * height, far), inside(size_t(width) * height, 0);
    for (int y = 0; y < int(source.rows); y++)
        for (int x = 0; x < int(source.width); x++) {
            float cover = source.buffer[y * source.pitch + x] / 255.f;
            if (cover == 0) continue;
            size_t i = size_t(y + spread) * width + x + spread;
            float edge = 0.5f - cover;
            outside[i] = cover == 1 || edge < 0 ? 0 : edge * edge;
            inside[i] = cover == 1 ? far : edge < 0 ? edge * edge : 0;
        }
    DistanceLine line(std::max(width, height));
    for (auto* field : {&outside, &inside}) {
        for (int x = 0; x < width; x++) line.Run(field->data() + x, height, width);
        for (int y = 0; y < height; y++) line.Run(field->data() + size_t(y) * width, width, 1);
    }
    Bitmap field{width, height, slot->bitmap_left - spread, slot->bitmap_top + spread, {}};
    field.pixels.resize(outside.size());
    for (size_t i = 0; i < outside.size(); i++) {
        float distance = std::sqrt(inside[i]) - std::sqrt(outside[i]);
        field.pixels[i] = uint8_t(std::clamp(128 + distance * 127 / float(spread), 0.f, 255.f));
    }
    return field;
}

/// Half as wide and high; the origin stays between the same pixels.
Bitmap Halved(const Bitmap& source, int channels) {
    int padLeft = source.left & 1, padTop = source.top & 1;
    Bitmap half{(source.width + padLeft + 1) / 2,
                (source.height + padTop + 1) / 2,
                (source.left - padLeft) / 2,
                (source.top + padTop) / 2,
                {}};
    half.pixels.resize(size_t(half.width) * half.height * channels);
    auto at = [&](int x, int y, int channel) -> int {
        x -= padLeft;
        y -= padTop;
        if (x < 0 || y < 0 || x >= source.width || y >= source.height) return 0;
        return source.pixels[(size_t(y) * source.width + x) * channels + channel];
    };
    for (int y = 0; y < half.height; y++)
        for (int x = 0; x < half.width; x++)
            for (int c = 0; c < channels; c++)
                half.pixels[(size_t(y) * half.width + x) * channels + c] =
                    uint8_t((at(2 * x, 2 * y, c) + at(2 * x + 1, 2 * y, c) + at(2 * x, 2 * y + 1, c) +
                             at(2 * x + 1, 2 * y + 1, c) + 2) /
                            4);
    return half;
}

/// A font file, opened once, with what is done to its letters.
struct Face {
    FT_Face face = nullptr;
    bool embolden = false;
    /// How far italics that the font lacks lean over.
    float slant = 0;
};

/// Emoji are few and take four bytes a pixel.
int PageSize(int channels) { return channels == 4 ? GlyphAtlas::pageSize / 2 : GlyphAtlas::pageSize; }

struct Sheet {
    int channels = 1, size = 0;
    std::vector<uint8_t> pixels; ///< bottom row first
    TexturePtr texture;
    int shelfX = 0, shelfY = 0, shelfHeight = 0;
    /// Rows that the card does not have yet.
    int changedFrom = 0, changedTo = 0;
};

uint64_t GlyphKey(size_t face, uint32_t glyph) { return uint64_t(face) << 32 | glyph; }

} // namespace

struct GlyphAtlas::State {
    FT_Library library = nullptr;
    std::vector<Face> faces;
    std::unordered_map<std::string, size_t> facesByFile;
    std::unordered_map<uint64_t, Glyph> glyphs;
    std::vector<Sheet> pages;

    State() { FT_Init_FreeType(&library); }
    ~State() { FT_Done_FreeType(library); }

    size_t FaceOf(PangoFont* font) {
        // Pango's fonts differ by size too; each remembers its face.
        static const GQuark key = g_quark_from_static_string("lumora-face");
        if (gpointer known = g_object_get_qdata(G_OBJECT(font), key)) return size_t(known) - 1;
        FcPattern* pattern = pango_fc_font_get_pattern(PANGO_FC_FONT(font));
        FcChar8* file = nullptr;
        int index = 0;
        FcBool embolden = FcFalse;
        FcMatrix* matrix = nullptr;
        FcPatternGetString(pattern, FC_FILE, 0, &file);
        FcPatternGetInteger(pattern, FC_INDEX, 0, &index);
        FcPatternGetBool(pattern, FC_EMBOLDEN, 0, &embolden);
        FcPatternGetMatrix(pattern, FC_MATRIX, 0, &matrix);
        float slant = matrix ? float(matrix->xy) : 0;

        std::string name = file ? reinterpret_cast<const char*>(file) : "";
        auto [place, isNew] =
            facesByFile.emplace(fmt::format("{}|{}|{}|{}", name, index, bool(embolden), slant), faces.size());
        if (isNew) {
            Face face{nullptr, bool(embolden), slant};
            if (FT_New_Face(library, name.c_str(), index, &face.face))
                Log::Warning("[GlyphAtlas FaceOf] Cannot open the font {}", name);
            faces.push_back(face);
        }
        g_object_set_qdata(G_OBJECT(font), key, gpointer(place->second + 1));
        return place->second;
    }

    Glyph Draw(const Face& face, uint32_t index) {
        if (!face.face) return {};
        if (!FT_IS_SCALABLE(face.face)) return DrawColoured(face.face, index);
        FT_Set_Pixel_Sizes(face.face, 0, fieldSize * 2);
        if (FT_Load_Glyph(face.face, index, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP)) return {};
        FT_GlyphSlot slot = face.face->glyph;
        if (slot->format != FT_GLYPH_FORMAT_OUTLINE) return {};
        if (face.embolden) FT_Outline_Embolden(&slot->outline, fieldSize * 2 * 64 / 24);
        if (face.slant != 0) {
            FT_Matrix lean{0x10000, FT_Fixed(face.slant * 0x10000), 0, 0x10000};
            FT_Outline_Transform(&slot->outline, &lean);
        }
        if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL) || slot->bitmap.rows == 0) return {};
        return Keep(Halved(DistanceField(slot, int(fieldRange)), 1), 1, fieldSize);
    }

    /// Emoji come in one size, larger than any text.
    Glyph DrawColoured(FT_Face face, uint32_t index) {
        if (face->num_fixed_sizes == 0 || FT_Select_Size(face, 0)) return {};
        if (FT_Load_Glyph(face, index, FT_LOAD_COLOR | FT_LOAD_RENDER)) return {};
        const FT_Bitmap& source = face->glyph->bitmap;
        if (source.pixel_mode != FT_PIXEL_MODE_BGRA) return {};
        Bitmap picture{int(source.width), int(source.rows), face->glyph->bitmap_left, face->glyph->bitmap_top, {}};
        picture.pixels.resize(size_t(picture.width) * picture.height * 4);
        for (int y = 0; y < picture.height; y++)
            for (int x = 0; x < picture.width; x++) {
                const uint8_t* from = source.buffer + y * source.pitch + x * 4;
                uint8_t* to = &picture.pixels[(size_t(y) * picture.width + x) * 4];
                to[0] = from[2];
                to[1] = from[1];
                to[2] = from[0];
                to[3] = from[3];
            }
        return Keep(Halved(picture, 4), 4, face->size->metrics.y_ppem / 2.f);
    }

    /// Finds room on a page of this kind, one pixel away from the neighbours.
    Glyph Keep(const Bitmap& picture, int channels, float emPixels) {
        int width = picture.width + 2, height = picture.height + 2;
        int pageSize = PageSize(channels);
        if (width > pageSize || height > pageSize) return {};
        size_t number = 0;
        while (number < pages.size() && !MakeRoom(pages[number], channels, width, height)) number++;
        if (number == pages.size()) {
            Sheet& added = pages.emplace_back();
            added.channels = channels;
            added.size = pageSize;
            added.pixels.resize(size_t(pageSize) * pageSize * channels);
            MakeRoom(added, channels, width, height);
        }
        Sheet& page = pages[number];
        glm::ivec2 corner{page.shelfX + 1, page.shelfY + 1};
        page.shelfX += width;
        page.shelfHeight = std::max(page.shelfHeight, height);
        for (int y = 0; y < picture.height; y++)
            std::copy_n(&picture.pixels[size_t(picture.height - 1 - y) * picture.width * channels],
                        size_t(picture.width) * channels,
                        &page.pixels[(size_t(corner.y + y) * pageSize + corner.x) * channels]);
        if (page.changedTo == page.changedFrom) page.changedFrom = page.changedTo = corner.y;
        page.changedFrom = std::min(page.changedFrom, corner.y);
        page.changedTo = std::max(page.changedTo, corner.y + picture.height);

        glm::vec2 size(picture.width, picture.height);
        return {{glm::vec2(picture.left, picture.top - picture.height) / emPixels, size / emPixels},
                {glm::vec2(corner) / float(pageSize), size / float(pageSize)},
                int(number),
                channels == 4};
    }

    static bool MakeRoom(Sheet& page, int channels, int width, int height) {
        if (page.channels != channels) return false;
        if (page.shelfX + width > page.size) {
            page.shelfY += page.shelfHeight;
            page.shelfX = page.shelfHeight = 0;
        }
        return page.shelfY + height <= page.size;
    }
};

GlyphAtlas::State& GlyphAtlas::Get() {
    static State state;
    return state;
}

const GlyphAtlas::Glyph& GlyphAtlas::Find(PangoFont* font, uint32_t glyph) {
    State& state = Get();
    size_t face = state.FaceOf(font);
    auto [place, isNew] = state.glyphs.try_emplace(GlyphKey(face, glyph));
    if (isNew) place->second = state.Draw(state.faces[face], glyph);
    return place->second;
}

const TexturePtr& GlyphAtlas::Page(int number) {
    auto& page = Get().pages[number];
    int size = page.size;
    if (!page.texture || (!page.texture->Handle() && Display::IsOpen())) { // it ends with its display
        bool coloured = page.channels == 4;
        page.texture = Texture::Create(size, size, coloured ? Texture::Format::Colour : Texture::Format::OneChannel,
                                       coloured ? Texture::Filter::Mipmapped : Texture::Filter::Bilinear);
        page.changedFrom = 0;
        page.changedTo = size;
    }
    if (page.changedTo > page.changedFrom) {
        page.texture->Update(0, page.changedFrom, size, page.changedTo - page.changedFrom,
                             &page.pixels[size_t(page.changedFrom) * size * page.channels]);
        page.changedFrom = page.changedTo = 0;
    }
    return page.texture;
}

int GlyphAtlas::PageCount() { return int(Get().pages.size()); }

} // namespace lumora
