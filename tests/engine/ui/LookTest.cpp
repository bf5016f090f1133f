/*
 * Draws one large page of an interface out of plates, labels, rings and icons and compares it with
 * a named picture. The helpers of Page turn positions counted from the top left into pinned
 * rectangles and put graphics on them; larger pieces such as buttons are made of smaller ones.
 * What is added later lies on top, so backgrounds come first. The page is drawn by a single step
 * at the end. A second, much smaller test checks one vertex on the pixel grid, without a page.
 */
#include "engine/graphics/Renderer.h"
#include "engine/text/Fonts.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Interface.h"
#include "engine/ui/PixelGrid.h"
#include "support/TestDisplay.h"
#include "support/TestWorld.h"

using namespace lumora;

namespace {

// Takes two hexadecimal digits for each colour: 0xffcb47 gives 255, 203 and 71, each divided by
// 255. The top part is not masked, so the number must fit into 24 bits.
Colour Hex(unsigned rgb, float alpha = 1) {
    return {float(rgb >> 16) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255, alpha};
}
const Colour deep = Hex(0x0a1a1f), ink = Hex(0x10272e), rise = Hex(0x1f3d46), edge = Hex(0x557780),
             mist = Hex(0xb9cccf), white = Hex(0xffffff), sun = Hex(0xffcb47), ember = Hex(0xe3a11f),
             leaf = Hex(0x79d9a6), clay = Hex(0xff9a82), none(0), shade = Hex(0, 0.4f);

const TextStyle title{.size = 32, .weight = FontWeight::Bold, .lineHeight = 40};
const TextStyle heading{.size = 24, .weight = FontWeight::Bold, .lineHeight = 32};
const TextStyle name{.size = 18, .weight = FontWeight::Bold, .lineHeight = 26};
const TextStyle text{.size = 18, .lineHeight = 26};
const TextStyle small{.size = 15, .weight = FontWeight::Medium, .lineHeight = 20};

/// Builds an interface from the values of a style sheet: positions in pixels, from the top left.
struct Page {
    Rectangle& canvas = Canvas::CreateOnScreen("Page");
    int count = 0;

    Rectangle& Box(Rectangle& parent, float x, float y, float width, float height) {
        // The canvas counts upwards, so y changes its sign, and the pin at {0, 1} holds the
        // rectangle by its upper left corner. The running number gives each one a name of its own.
        return Rectangle::Create(std::to_string(count++), parent).Pin({0, 1}, {x, -y}, {width, height});
    }
    Rectangle& Box(float x, float y, float width, float height) { return Box(canvas, x, y, width, height); }
    static Plate& Fill(Rectangle& place, float radius, const Colour& colour, float border = 0,
                       const Colour& borderColour = none) {
        Plate& plate = place.GetObject().Add<Plate>().SetRadius(radius).SetBorder(border, borderColour);
        plate.SetTint(colour);
        return plate;
    }
    static Label& Write(Rectangle& place, std::string_view words, const TextStyle& style, const Colour& colour) {
        Label& label = place.GetObject().Add<Label>();
        label.SetStyle(style);
        label.SetText(words);
        label.SetTint(colour);
        return label;
    }
    Label& Text(float x, float y, std::string_view words, const TextStyle& style, const Colour& colour = white) {
        // The box has no size: aligned left and top, the words run right and down from the point,
        // and lines break where the text says so.
        Label& label = Write(Box(x, y, 0, 0), words, style, colour);
        label.SetAlignment(AlignX::Left, AlignY::Top);
        return label;
    }
    /// A letter of the icon font, centred.
    void Icon(Rectangle& parent, const char* letter, float size, const Colour& colour, glm::vec2 offset = {0, 0}) {
        Rectangle& place = Rectangle::Create(std::to_string(count++), parent, glm::vec2(size)).SetPosition(offset);
        Write(place, letter, {.font = "Phosphor", .size = size, .lineHeight = size}, colour);
    }
    void Outline(Rectangle& around, float radius) {
        // The frame is 6 larger on each side and its radius grows by the same 6, which keeps the
        // two curves parallel. Its border of 3 lies inside its edge, so a gap of 3 stays free
        // around the shape.
        Rectangle& ring = Rectangle::Create("Focus", around).Fill(-6, -6, -6, -6);
        Fill(ring, radius + 6, none, 3, white);
    }

    Rectangle& Button(float x, float y, std::string_view word, const Colour& colour, const Colour& letters,
                      const Colour& border = none) {
        // The width of 100 is a placeholder. The real one needs a label with its style and words:
        // the label's own width plus the two margins of 20. Held at the upper left, the button
        // grows to the right.
        Rectangle& place = Box(x, y, 100, 48);
        Fill(place, 12, colour, border.a > 0 ? 2 : 0, border);
        Rectangle& inside = Rectangle::Create("Text", place).Fill(20, 0, 20, 0);
        Label& label = Write(inside, word, name, letters);
        place.SetSizeOffset({label.SizeFor(0).x + 40, 48});
        return place;
    }
    // Parts are centred in the height of 48: the dot at (48 - 24) / 2 = 12 and the line of text at
    // (48 - 26) / 2 = 11. The text begins 10 after the dot, at 12 + 24 + 10 = 46. A border colour
    // whose alpha is not above 0 means no border, as in Button.
    Rectangle& Answer(float x, const Colour& colour, const Colour& letters, const Colour& ring, bool on = false,
                      const Colour& border = none) {
        Rectangle& place = Box(x, 300, 120, 48);
        Fill(place, 12, colour, border.a > 0 ? 2 : 0, border);
        Rectangle& dot = Box(place, 12, 12, 24, 24);
        Fill(dot, 12, none, 2, ring);
        if (on) Fill(Box(dot, 6, 6, 12, 12), 6, ring);
        Write(Box(place, 46, 11, 0, 26), "Neither", text, letters);
        return place;
    }
    Rectangle& Switch(float x, const Colour& colour, const Colour& border, const Colour& knob, bool on = false) {
        Rectangle& place = Box(x, 364, 56, 32);
        Fill(place, 16, colour, 2, border);
        // The knob keeps 6 to the nearer end: at the left it starts at 6, at the right at 56 - 20
        // - 6 = 30.
        Fill(Box(place, on ? 30 : 6, 6, 20, 20), 10, knob);
        return place;
    }

    // Unlike in Box, y is the middle of the mark and x its left edge: a mark of 56 at (136, 524)
    // covers 136 to 192 and 496 to 552. A negative look means no ring of progress, while 0 would
    // draw an empty one.
    Rectangle& Mark(float x, float y, bool go, bool lit, float look = -1, bool seen = false) {
        float size = go ? 56 : 44;
        Rectangle& place = Rectangle::Create(std::to_string(count++), canvas);
        place.SetAnchors({0, 1}, {0, 1}).SetPosition({x + size / 2, -y}).SetSizeOffset(glm::vec2(size));
        // Scales the mark around its middle together with its icon, ring and badge, so 56 becomes
        // 64.4 without a shift.
        place.GetObject().SetLocalScale(lit ? 1.15f : 1);
        Colour light = lit ? sun : white;
        Fill(place, size / 2, go ? light : ink, go ? 3 : 2.5f, go ? ink : light).SetShadow(2, 8, shade);
        Icon(place, go ? "\uF3DF" : "\uE000", go ? 28 : 22, go ? ink : light);
        if (look >= 0) Wait(place, go ? 76 : 64, 14, look, ink);
        if (seen) {
            Rectangle& badge = Rectangle::Create("Seen", place);
            float border = go ? 3 : 2.5f;
            // The distances of 8 and 6 count from the inner edge of the border, as in a style
            // sheet, while Pin counts from the outer edge. With a border of 3 the badge thus
            // stands out 5 to the right and 3 below.
            badge.Pin({1, 0}, {8 - border, -6 + border}, {22, 22});
            Fill(badge, 11, leaf, 2, ink);
            Icon(badge, "\uF465", 12, ink);
        }
        return place;
    }
    /// Line widths are relative to a size of 200.
    void Wait(Rectangle& parent, float size, float line, float part, const Colour& back) {
        // For example, 14 on a ring of 76 gives 14 * 76 / 200 = 5.32.
        float width = line * size / 200;
        Rectangle& ring = Rectangle::Create("Wait", parent, glm::vec2(size * 0.99f));
        ring.GetObject().Add<Ring>().SetThickness(width).SetTint(back);
        // Lies on the full ring with the same size and width, so the back colour shows where the
        // part has not reached yet.
        Rectangle& filled = Rectangle::Create("Part", ring).Fill();
        filled.GetObject().Add<Ring>().SetThickness(width).SetFill(part).SetTint(sun);
    }
};

} // namespace

/// All colours, states, marks, icons and text sizes. Changes of the renderer show up here first.
TEST(Look, Page) {
    TestDisplay display(1280, 720);
    TestWorld world;
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    Fonts::UseOnlyOwn();
    // Creates its canvas while it is being built, so display, world and interface have to exist
    // before it.
    Page page;
    Page::Fill(page.Box(0, 0, 1280, 720), 0, ink);

    // The texts close a bold and a colour mark that are opened where they are written below. The
    // name is bold and white, and the number after it falls back to the style's colour.
    const std::pair<const char*, Colour> colours[] = {
        {"deep</color></b> 0a1a1f", deep}, {"ink</color></b> 10272e", ink},     {"rise</color></b> 1f3d46", rise},
        {"edge</color></b> 557780", edge}, {"mist</color></b> b9cccf", mist},   {"white</color></b> fff", white},
        {"sun</color></b> ffcb47", sun},   {"ember</color></b> e3a11f", ember}, {"leaf</color></b> 79d9a6", leaf},
        {"clay</color></b> ff9a82", clay}};
    for (int i = 0; auto& [words, colour] : colours) {
        // Ten swatches of 109.2 with gaps of 12 fill the width between margins of 40: the last
        // begins at 1130.8 and ends at 1240.
        float x = 40 + 121.2f * float(i++);
        Page::Fill(page.Box(x, 32, 109.2f, 44), 8, colour, 1, edge);
        page.Text(x, 82, std::string("<b><color=white>") + words,
                  {.size = 15, .weight = FontWeight::Medium, .lineHeight = 20, .colour = mist});
    }

    const float columns[] = {136, 276, 416, 556, 696, 836};
    auto headings = [&](float y, std::array<const char*, 6> words) {
        for (int i = 0; auto* word : words) page.Text(columns[i++], y, word, small, mist);
    };
    headings(136, {"at rest", "under the pointer", "pressed", "with the keys", "on, chosen", "cannot be used"});
    headings(440, {"at rest", "under the pointer", "being looked at", "visited", "area, reticle", "waiting"});
    // Each word of 20 in height is centred on its row: 172 + (48 - 20) / 2 = 186 for the buttons,
    // 364 + (32 - 20) / 2 = 370 for the switches.
    for (auto& [y, word] : {std::pair(186, "button"), {250, "main one"}, {314, "answer"}, {370, "switch"}})
        page.Text(40, float(y), word, small, mist);
    page.Text(40, 504, "takes you\nthere", small, mist);
    page.Text(40, 616, "shows you\nmore", small, mist);

    page.Button(136, 172, "Stay", rise, white);
    page.Button(276, 172, "Stay", sun, ink);
    page.Button(416, 172, "Stay", ember, ink);
    page.Outline(page.Button(556, 172, "Stay", rise, white), 12);
    page.Button(696, 172, "Stay", ink, sun, sun);
    page.Button(836, 172, "Stay", none, edge, rise);
    page.Button(136, 236, "Leave", white, ink);
    page.Button(276, 236, "Leave", sun, ink);
    page.Button(416, 236, "Leave", ember, ink);
    page.Outline(page.Button(556, 236, "Leave", white, ink), 12);
    page.Button(836, 236, "Leave", none, edge, rise);
    page.Answer(136, rise, white, mist);
    page.Answer(276, sun, ink, ink);
    page.Answer(416, ember, ink, ink);
    page.Outline(page.Answer(556, rise, white, mist), 12);
    page.Answer(696, rise, white, sun, true);
    page.Answer(836, none, edge, edge, false, rise);
    page.Switch(136, none, mist, mist);
    page.Switch(276, sun, sun, ink);
    page.Switch(416, ember, ember, ink);
    page.Outline(page.Switch(556, none, mist, mist), 16);
    page.Switch(696, none, sun, sun, true);
    // The group fades the whole switch at once, whereas the buttons and the answer in this column
    // are given dull colours instead.
    page.Switch(836, none, mist, mist).GetObject().Add<CanvasGroup>().alpha = 0.4f;

    // A light and a dark ground for the same marks. Their middles are at 472 + 52 = 524 and 584 +
    // 52 = 636, the heights used for the marks.
    Page::Fill(page.Box(124, 472, 812, 104), 12, Hex(0x7fb4c4));
    Page::Fill(page.Box(124, 584, 812, 104), 12, Hex(0x241710));
    page.Mark(136, 524, true, false);
    page.Mark(276, 524, true, true);
    page.Mark(416, 524, true, true, 0.6f);
    page.Mark(556, 524, true, false, -1, true);
    Page::Fill(page.Box(696, 518, 12, 12), 6, white, 2, ink);
    Rectangle& plate = page.Box(722, 506, 80, 36);
    Page::Fill(plate, 12, ink, 1, edge).SetShadow(2, 8, shade);
    Page::Write(page.Box(plate, 15, 5, 0, 26), "Rocks", name, white);
    Rectangle& waiting = page.Box(836, 485, 78, 78);
    Page::Fill(waiting, 39, ink, 1, edge).SetShadow(2, 8, shade);
    page.Wait(waiting, 56, 16, 0.46f, edge);
    page.Mark(136, 636, false, false);
    page.Mark(276, 636, false, true);
    page.Mark(416, 636, false, true, 0.6f);
    page.Mark(556, 636, false, false, -1, true);
    Rectangle& arm = page.Box(718, 614, 193, 44);
    arm.GetObject().Add<Plate>().SetRadii({22, 22, 12, 12}).SetShadow(2, 8, shade).SetTint(ink);
    Page::Write(page.Box(arm, 40, 9, 0, 26), "The bronze vase", name, white);
    // Must come after the arm to lie on top of it. The mark's middle is at 696 + 22 = 718, exactly
    // where the arm begins, so it hides the arm's left end.
    page.Mark(696, 636, false, true);

    const std::pair<const char*, const char*> icons[] = {
        {"\uF3DF", "next place"}, {"\uFA99", "other tour"}, {"\uE000", "text"},     {"\uF947", "picture"},
        {"\uF9E7", "play"},       {"\uFA4D", "sound"},      {"\uF8DA", "document"}, {"\uF58E", "web page"},
        {"?", "question"},        {"\uF88A", "model"},      {"\uF5D6", "menu"},     {"\uF959", "command"},
        {"\uF578", "settings"},   {"\uFA5D", "favourite"},  {"\uF96A", "locked"},   {"\uF64F", "follow me"},
        {"\uF977", "look here"},  {"\uF59A", "pointer"},    {"\uF889", "guide"},    {"\uF8C7", "watched"}};
    for (int i = 0; auto& [letter, word] : icons) {
        // Even numbers go left and odd ones right. The whole-number division gives both the same
        // row, 36 apart, so 20 icons fill ten rows.
        float x = i % 2 ? 1120 : 984, y = 136 + 36 * float(i / 2);
        // The question mark is a bold letter of the text font, not an icon. Looking at the first
        // byte is enough, because the icons are longer UTF-8 sequences that cannot start with it.
        if (*letter == '?')
            Page::Write(page.Box(x, y - 1.4f, 24, 24), letter,
                        {.size = 24, .weight = FontWeight::Bold, .lineHeight = 24, .align = AlignX::Centre}, white);
        else
            page.Icon(page.Box(x, y, 24, 24), letter, 24, white);
        page.Text(x + 34, y + 2, word, small);
        i++;
    }
    page.Text(984, 504, "Title 32", title);
    page.Text(984, 550, "Heading 24", heading);
    page.Text(984, 588, "Button and name 18", name);
    page.Text(984, 620, "Text 18 on lines of 26", text);
    page.Text(984, 652, "Small 15 on 20", small, mist);

    world.Step();
    EXPECT_TRUE(LooksLike(Display::Capture(), "look"));
}

TEST(Look, BordersKeepTheirWidthOnAPanelThatLacksAHairOfItsSize) {
    CanvasVertex vertex{.shape = {12, 12, 12, 12}, .style = {CanvasVertex::Box, 0, 2, -1}};
    // The scale turns a border of 2 into 1.99998. If that were cut down to whole pixels, 1 would
    // be left, which the narrow tolerance below does not let pass.
    PixelGrid::For(glm::mat4(1), glm::scale(glm::mat4(1), glm::vec3(0.99999f)))->Snap(vertex);
    EXPECT_NEAR(vertex.style.z, 2, 0.01f);
}
