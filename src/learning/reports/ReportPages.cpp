#include "learning/reports/ReportPages.h"

#include "engine/base/Texts.h"
#include "engine/text/Hyphens.h"

#include <cairo-pdf.h>
#include <fmt/format.h>
#include <pango/pangocairo.h>

namespace lumora {

namespace Paper {
// In points.
constexpr double width = 595, height = 842, margin = 40, inner = width - 2 * margin, bottom = height - margin;
constexpr double line = 18, tallestText = 560;
constexpr double columns[] = {0.05 * inner, 0.45 * inner, 0.2 * inner, 0.15 * inner, 0.15 * inner};
constexpr unsigned ink = 0x10272e, rise = 0x1f3d46, grey = 0x4a6169, band = 0xe6e6e6, rule = 0xd3d3d3, white = 0xffffff;

static void UseColour(cairo_t* cairo, unsigned rgb) {
    cairo_set_source_rgb(cairo, (rgb >> 16) / 255.0, (rgb >> 8 & 255) / 255.0, (rgb & 255) / 255.0);
}

/// Invalid bytes would make the whole document unreadable.
static std::string Sound(const std::string& text) { return FromUtf32(ToUtf32(text)); }
} // namespace Paper

ReportPages::ReportPages(const std::string& title, const std::string& author, std::string footer,
                         std::string pageNumber)
    : footer(std::move(footer)), pageNumber(std::move(pageNumber)), y(Paper::margin) {
    auto write = [](void* all, const unsigned char* part, unsigned size) {
        static_cast<std::string*>(all)->append(reinterpret_cast<const char*>(part), size);
        return CAIRO_STATUS_SUCCESS;
    };
    cairo_surface_t* surface = cairo_pdf_surface_create_for_stream(write, &bytes, Paper::width, Paper::height);
    cairo_pdf_surface_set_metadata(surface, CAIRO_PDF_METADATA_TITLE, Paper::Sound(title).c_str());
    cairo_pdf_surface_set_metadata(surface, CAIRO_PDF_METADATA_AUTHOR, author.c_str());
    cairo = cairo_create(surface);
    cairo_surface_destroy(surface);

    PangoFontMap* fonts = pango_cairo_font_map_new();
    PangoContext* context = pango_font_map_create_context(fonts);
    pango_cairo_update_context(cairo, context);
    pango_context_set_round_glyph_positions(context, FALSE);
    layout = pango_layout_new(context);
    pango_layout_set_wrap(layout, PANGO_WRAP_WORD_CHAR);
    pango_layout_set_ellipsize(layout, PANGO_ELLIPSIZE_END);
    g_object_unref(context);
    g_object_unref(fonts);
}

ReportPages::~ReportPages() {
    g_object_unref(layout);
    cairo_destroy(cairo);
}

double ReportPages::SetText(const std::string& text, const Pen& pen, double width, double mostHeight, Align align) {
    PangoFontDescription* font = pango_font_description_new();
    pango_font_description_set_family_static(font, "Clear Sans,Noto Sans");
    pango_font_description_set_weight(font, pen.bold ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL);
    pango_font_description_set_absolute_size(font, pen.size * PANGO_SCALE);
    pango_layout_set_font_description(layout, font);
    pango_font_description_free(font);
    pango_layout_set_width(layout, pango_units_from_double(width));
    pango_layout_set_height(layout, pango_units_from_double(mostHeight));
    pango_layout_set_alignment(layout, PangoAlignment(align));
    std::string sound = Paper::Sound(text);
    PangoAttrList* attributes = pango_attr_list_new();
    AddOnlyAuthorsHyphens(*attributes, sound);
    pango_layout_set_attributes(layout, attributes);
    pango_attr_list_unref(attributes);
    pango_layout_set_text(layout, sound.c_str(), -1);
    int height = 0;
    pango_layout_get_size(layout, nullptr, &height);
    return pango_units_to_double(height);
}

void ReportPages::ShowText(double x, double top, const Pen& pen) {
    Paper::UseColour(cairo, pen.colour);
    cairo_move_to(cairo, Paper::margin + x, top);
    pango_cairo_show_layout(cairo, layout);
}

void ReportPages::Fill(double top, double height, unsigned colour) {
    Paper::UseColour(cairo, colour);
    cairo_rectangle(cairo, Paper::margin, top, Paper::inner, height);
    cairo_fill(cairo);
}

void ReportPages::DrawTitleBar(const std::string& text) {
    constexpr double height = 30;
    const Pen pen{18, true, Paper::white};
    Fill(y, height, Paper::ink);
    ShowText(5, y + (height - SetText(text, pen, Paper::inner - 10, 0, Align::Centre)) / 2, pen);
    y += height;
}

void ReportPages::DrawSectionHeader(const std::string& text) {
    constexpr double above = 10, height = 20, below = 5;
    const Pen pen{12, true, Paper::ink};
    MakeRoom(above + height + below + 3 * Paper::line);
    y += above;
    Fill(y, height, Paper::band);
    ShowText(5, y + (height - SetText(text, pen, Paper::inner - 10)) / 2, pen);
    y += height + below;
}

void ReportPages::DrawKeyValue(const std::string& key, const std::string& value) {
    constexpr double keyWidth = 0.35 * Paper::inner;
    const Pen ofKey{.colour = Paper::grey}, ofValue{.colour = Paper::ink};
    SetText(key, ofKey, keyWidth - 5);
    ShowText(5, y + 1, ofKey);
    double height = SetText(value, ofValue, Paper::inner - keyWidth, 4 * Paper::line);
    ShowText(keyWidth, y + 1, ofValue);
    y += std::max(Paper::line, height + 3);
}

double ReportPages::RowHeight(const Cells& cells, const Pen& pen) {
    double height = Paper::line;
    for (size_t i = 0; i < cells.size(); i++)
        height = std::max(height, SetText(cells[i], pen, Paper::columns[i] - 6, Paper::tallestText) + 4);
    return height;
}

void ReportPages::ShowRow(const Cells& cells, const Pen& pen) {
    double x = 0;
    for (size_t i = 0; i < cells.size(); x += Paper::columns[i++]) {
        SetText(cells[i], pen, Paper::columns[i] - 6, Paper::tallestText);
        ShowText(x + 3, y + 1.5, pen);
    }
}

void ReportPages::DrawTableHead(Cells cells) {
    Fill(y, Paper::line, Paper::rise);
    ShowRow(cells, {.bold = true, .colour = Paper::white});
    y += Paper::line;
    tableHead = std::move(cells);
}

void ReportPages::DrawTableRow(const Cells& cells) {
    const Pen pen{.colour = Paper::ink};
    double height = RowHeight(cells, pen);
    MakeRoom(height);
    ShowRow(cells, pen);
    y += height;
    Fill(y - 0.5, 0.5, Paper::rule);
}

void ReportPages::MakeRoom(double height) {
    if (y + height <= Paper::bottom) return;
    EndPage();
    if (tableHead) DrawTableHead(*tableHead);
}

void ReportPages::EndPage() {
    constexpr double top = Paper::height - 28, numberWidth = 60;
    const Pen pen{.size = 8, .colour = Paper::grey};
    SetText(footer, pen, Paper::inner - numberWidth);
    ShowText(0, top, pen);
    SetText(Replace(pageNumber, "{0}", std::to_string(page++)), pen, numberWidth, 0, Align::Right);
    ShowText(Paper::inner - numberWidth, top, pen);
    cairo_show_page(cairo);
    y = Paper::margin;
}

std::string ReportPages::Finish() {
    EndPage();
    cairo_surface_t* surface = cairo_get_target(cairo);
    cairo_surface_finish(surface);
    for (cairo_status_t status : {cairo_status(cairo), cairo_surface_status(surface)})
        if (status != CAIRO_STATUS_SUCCESS)
            throw std::runtime_error(fmt::format("The PDF could not be drawn: {}", cairo_status_to_string(status)));
    return std::move(bytes);
}

} // namespace lumora
