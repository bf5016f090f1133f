#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// How the devices of a project show each other that they know its code. The codes of the editions that come with the
/// program are known to everybody, and are sent as they are. Any other code never leaves the device: whoever wants to
/// see it sends a random number, and gets a hash that only the code and this number give.
class ProjectCode {
public:
    /// Whether this edition's code is one that everybody knows.
    static bool IsPublic();
    /// What this device tells everybody: the code, or nothing when it is not public.
    static std::string Told();

    /// A number that nobody can foresee, for a question. Its text always has the same length.
    static std::string NewNumber();
    static constexpr size_t numberLength = 32;
    /// What the hash is for, so that none of them serves for anything else: a player searches and a station is found;
    /// then the station and the visitor meet.
    enum class Purpose { Search, Found, Station, Visitor };
    /// `about`: the other side's number, and whatever else must not be changed on the way.
    static std::string Prove(Purpose purpose, std::string_view about);
    /// Whether the sender knows the code. A device of an older version sends the code itself.
    static bool IsKnownTo(std::string_view shown, Purpose purpose, std::string_view about);
};

} // namespace lumora
