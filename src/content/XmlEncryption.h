#pragma once

#include "engine/base/Failure.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Opens tours and skins that are enciphered with the edition's key. Any thread.
class XmlEncryption {
public:
    enum class Kind { Tour, Skin };

    /// The plain XML. Plain text is returned as it is, and so is an enciphered one where the edition has no encryption.
    /// Empty, with an error in the log and the `reason`, when it can't be opened, and for a plain tour where
    /// the edition allows none.
    static std::string ProcessXmlString(std::string text, std::string_view fileName, Kind kind = Kind::Tour,
                                        Failure* reason = nullptr);
    /// The title outside the cipher, which needs no key; none for plain text.
    static std::optional<std::string> TitleOf(std::string_view text);
    /// Quick, and false for nearly all plain text.
    static bool MayBeWrapper(std::string_view text) { return text.find("CipherText") != text.npos; }
};

} // namespace lumora
