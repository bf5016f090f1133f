#pragma once

#include "engine/base/Digests.h"
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Pattern.h"

#include <fmt/format.h>
#include <nlohmann/json.hpp>
#include <poppler-document.h>
#include <poppler-page.h>

namespace lumora {

/// The raw value of a variable in a report's page.
inline std::string PageVariable(const Path& file, std::string_view name) {
    auto match = Pattern(fmt::format("var {} = \"([^\"]*)\";", name)).Find(ReadFile(file).value_or(""));
    return match ? (*match)[1] : "(missing)";
}
inline Json PageData(const Path& file, std::string_view name) {
    return ParseJson(FromBase64(PageVariable(file, name)).value_or("")).value_or(Json());
}

/// Rows of cells, as Python's CSV reader reads them.
inline Json ReadTable(const Path& file) {
    std::string command = fmt::format(R"(python3 -c 'import csv, json, sys
print(json.dumps(list(csv.reader(open(sys.argv[1], newline="", encoding="utf-8-sig"), strict=True))))' '{}')",
                                      file.string());
    std::unique_ptr<FILE, int (*)(FILE*)> python(popen(command.c_str(), "r"), pclose);
    return Json::parse(python.get(), nullptr, false);
}

/// Reads a PDF with poppler.
class ReadPdf {
public:
    explicit ReadPdf(const Path& file) : document(poppler::document::load_from_file(file.string())) {
        if (!document) throw std::runtime_error(file.string() + " is no PDF");
    }
    int Pages() const { return document->pages(); }
    std::string Info(const std::string& key) const { return Utf8(document->info_key(key)); }
    /// The text of a page, line by line, with one blank between words.
    std::string Text(int index) const {
        std::unique_ptr<poppler::page> page(document->create_page(index));
        return Pattern(" +").ReplaceAll(Utf8(page->text()), [](auto&) { return " "; });
    }

private:
    static std::string Utf8(const poppler::ustring& text) {
        auto bytes = text.to_utf8();
        return {bytes.begin(), bytes.end()};
    }
    std::unique_ptr<poppler::document> document;
};

} // namespace lumora
