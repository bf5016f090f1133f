#include "foundation/language/ReadableNumber.h"

#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"

namespace lumora {

std::string ReadableNumber(double value, int digits) {
    return Replace(WriteFixed(value, digits), ".", LanguageTools::GetTranslation("Language/DecimalMark"));
}

} // namespace lumora
