#include "engine/text/GlyphAtlas.h"

#include "engine/base/Log.h"
#include "engine/graphics/Display.h"
#include "engine/text/DistanceField.h"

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

/// An open font file, and how its letters are drawn.
struct Face {
    FT_Face face = nullptr;
    bool embolden = false;
    /// How far italics that the font lacks lean over.
    float slant = 0;
    /// Where small letters, capitals and tall letters end above the line, for a text size of 1.
    float heights[3] = {}, smallRound = 0;

    void Measure() {
        auto topOf = [this](char letter) {
            unsigned glyph = FT_Get_Char_Index(face, FT_ULong(letter));
            if (glyph == 0 || FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE)) return 0.0f;
            return float(face->glyph->metrics.horiBearingY) / face->units_per_EM;
        };
        for (int i = 0; i < 3; i++) heights[i] = topOf("xHd"[i]);
        smallRound = topOf('o');
    }

    glm::vec4 FitOf(const FT_Glyph_Metrics& metrics) const {
        constexpr float overshoot = 0.025f; // round letters reach a little beyond flat ones
        float em = face->units_per_EM;
        float top = float(metrics.horiBearingY) / em, bottom = top - float(metrics.height) / em;
        glm::vec4 fit(bottom > -overshoot && bottom < 0 ? bottom : 0, top, 0, smallRound);
        for (float height : heights)
            if (height > 0 && std::abs(top - height) < overshoot) fit.z = height;
        return fit;
    }
};

/// Emoji are few and take four bytes a pixel.
int PageSize(int channels) { return channels == 4 ? GlyphAtlas::pageSize / 2 : GlyphAtlas::pageSize; }

struct Sheet {
    int channels = 1, size = 0;
    /// Bottom row first, as far as there are letters.
    std::vector<uint8_t> pixels;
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
                Log::Info("[GlyphAtlas FaceOf] Cannot open the font {}", name);
            else if (FT_IS_SCALABLE(face.face))
                face.Measure();
            faces.push_back(face);
        }
        g_object_set_qdata(G_OBJECT(font), key, gpointer(place->second + 1));
        return place->second;
    }

    Glyph Draw(const Face& face, uint32_t index) {
        if (!face.face) return {};
        if (!FT_IS_SCALABLE(face.face)) return DrawColoured(face.face, index);
        if (FT_Load_Glyph(face.face, index, FT_LOAD_NO_SCALE | FT_LOAD_NO_BITMAP)) return {};
        FT_GlyphSlot slot = face.face->glyph;
        if (slot->format != FT_GLYPH_FORMAT_OUTLINE || slot->outline.n_points == 0) return {};
        float em = face.face->units_per_EM;
        if (face.embolden) FT_Outline_Embolden(&slot->outline, FT_Pos(em / 24));
        if (face.slant != 0) {
            FT_Matrix lean{0x10000, FT_Fixed(face.slant * 0x10000), 0, 0x10000};
            FT_Outline_Transform(&slot->outline, &lean);
        }
        Glyph glyph = Keep(DistanceField(slot->outline, fieldSize / em, int(fieldRange) / 2), 1, fieldSize);
        glyph.fit = face.FitOf(slot->metrics);
        return glyph;
    }

    /// Emoji come in one size, which is larger than any text.
    Glyph DrawColoured(FT_Face face, uint32_t index) {
        if (face->num_fixed_sizes == 0 || FT_Select_Size(face, 0)) return {};
        if (FT_Load_Glyph(face, index, FT_LOAD_COLOR | FT_LOAD_RENDER)) return {};
        const FT_Bitmap& source = face->glyph->bitmap;
        if (source.pixel_mode != FT_PIXEL_MODE_BGRA) return {};
        // Half as large is enough for every text, and takes a quarter of the room.
        GlyphBitmap picture{
            int(source.width) / 2, int(source.rows) / 2, face->glyph->bitmap_left / 2, face->glyph->bitmap_top / 2, {}};
        picture.pixels.reserve(size_t(picture.width) * picture.height * 4);
        for (int y = 0; y < picture.height; y++)
            for (int x = 0; x < picture.width; x++)
                for (int channel : {2, 1, 0, 3}) { // blue comes first
                    const uint8_t* at = source.buffer + 2 * y * source.pitch + 2 * x * 4 + channel;
                    picture.pixels.push_back(
                        uint8_t((at[0] + at[4] + at[source.pitch] + at[source.pitch + 4] + 2) / 4));
                }
        return Keep(picture, 4, face->size->metrics.y_ppem / 2.f);
    }

    /// Finds room on a page of this kind, one pixel away from the neighbours.
    Glyph Keep(const GlyphBitmap& picture, int channels, float emPixels) {
        int width = picture.width + 2, height = picture.height + 2;
        int pageSize = PageSize(channels);
        if (width > pageSize || height > pageSize) return {};
        size_t number = 0;
        while (number < pages.size() && !MakeRoom(pages[number], channels, width, height)) number++;
        if (number == pages.size()) {
            Sheet& added = pages.emplace_back();
            added.channels = channels;
            added.size = pageSize;
            MakeRoom(added, channels, width, height);
        }
        Sheet& page = pages[number];
        glm::ivec2 corner{page.shelfX + 1, page.shelfY + 1};
        page.shelfX += width;
        page.shelfHeight = std::max(page.shelfHeight, height);
        // The smaller copies of an emoji page mix in the empty room around the emoji, so the whole page is there from
        // the start.
        int rows = channels == 4 ? pageSize : page.shelfY + page.shelfHeight;
        page.pixels.resize(std::max(page.pixels.size(), size_t(rows) * pageSize * channels));
        for (int y = 0; y < picture.height; y++)
            std::copy_n(&picture.pixels[size_t(picture.height - 1 - y) * picture.width * channels],
                        size_t(picture.width) * channels,
                        &page.pixels[(size_t(corner.y + y) * pageSize + corner.x) * channels]);
        // The changed rows include the empty ones around the letters.
        if (page.changedTo == page.changedFrom) page.changedFrom = page.changedTo = page.shelfY;
        page.changedFrom = std::min(page.changedFrom, page.shelfY);
        page.changedTo = std::max(page.changedTo, rows);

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
    if (!page.texture || (!page.texture->Handle() && Display::IsOpen())) { // a texture is lost when its display closes
        bool coloured = page.channels == 4;
        page.texture = Texture::Create(size, size, coloured ? Texture::Format::Colour : Texture::Format::OneChannel,
                                       coloured ? Texture::Filter::Mipmapped : Texture::Filter::Bilinear);
        page.changedFrom = 0;
        page.changedTo = int(page.pixels.size() / size_t(size * page.channels));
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
