#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// A tour may show who its viewer is, but may not tell anybody unless the viewer has consented: neither in a web
/// address nor through a page or its scripts.
class PersonalData {
public:
    /// Registers a value that is handed to a tour: the device's id, a name or an e-mail address. Every such value must
    /// pass through here.
    static std::string Lend(std::string value);
    /// Whether the text contains a value that was lent. Any thread.
    static bool IsIn(std::string_view text);
    /// False, with a line in the log, when the address contains a value that was lent. Any thread.
    static bool MayLeave(std::string_view address);
    /// Forgets the lent values. Call it when the user consents, but not between tours: a tour can hand what it knows to
    /// the next.
    static void Forget();
};

} // namespace lumora
