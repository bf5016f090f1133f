#include "foundation/storage/FileKinds.h"

#include "engine/base/Texts.h"

namespace lumora {

std::string FileKinds::GetMimeType(std::string_view ending) {
    std::string lower = LowerAscii(ending);
    if (lower == ".html") return "text/html";
    if (lower == ".pdf") return "application/pdf";
    if (lower == ".csv") return "text/csv";
    return "application/octet-stream";
}

} // namespace lumora
