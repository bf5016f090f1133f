#pragma once

#include <array>
#include <optional>
#include <string>

typedef struct _cairo cairo_t;
typedef struct _PangoLayout PangoLayout;

namespace lumora {

/// Places the blocks of a report below each other on A4 pages, and begins a new page when a block does not fit. An
/// object has fonts of its own, so any thread may use one.
class ReportPages {
public:
    using Cells = std::array<std::string, 5>;

    /// `footer` is printed on every page, beside its number, which replaces "{0}" in `pageNumber`.
    ReportPages(const std::string& title, const std::string& author, std::string footer,
                std::string pageNumber = "Page {0}");
    ReportPages(const ReportPages&) = delete;
    ~ReportPages();

    void DrawTitleBar(const std::string& text);
    void DrawSectionHeader(const std::string& text);
    void DrawKeyValue(const std::string& key, const std::string& value);
    /// The head is repeated on further pages.
    void DrawTableHead(Cells cells);
    void DrawTableRow(const Cells& cells);
    /// Returns the PDF; throws when it could not be made.
    std::string Finish();

private:
    struct Pen {
        double size = 10;
        bool bold = false;
        unsigned colour = 0;
    };
    enum class Align { Left, Centre, Right };

    /// Returns the text's height, which is at most `mostHeight` or one line: a longer text ends in dots.
    double SetText(const std::string& text, const Pen& pen, double width, double mostHeight = 0,
                   Align align = Align::Left);
    void ShowText(double x, double top, const Pen& pen);
    void Fill(double top, double height, unsigned colour);
    double RowHeight(const Cells& cells, const Pen& pen);
    void ShowRow(const Cells& cells, const Pen& pen);
    void MakeRoom(double height);
    void EndPage();

    std::string bytes, footer, pageNumber;
    cairo_t* cairo = nullptr;
    PangoLayout* layout = nullptr;
    std::optional<Cells> tableHead;
    double y = 0;
    int page = 1;
};

} // namespace lumora
