#pragma once

#include <fmt/format.h>

#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Why something could not be opened, fetched or kept. It is made where the reason is known, and passed on as it is up
/// to the message. What code must decide it asks of this value, and never of a sentence.
struct Failure {
    /// One for each sentence that users can read.
    enum class Kind {
        None,
        /// It could not be opened, and nobody knows why.
        Unknown,
        // Files.
        Missing,
        NotAllowed,
        NoRoom,
        NotSaved,
        NotDeleted,
        TooLarge,
        OutsideFolder,
        StillBeingCopied,
        /// Only for a decoder that has read the file to that place.
        Damaged,
        UnknownKind,
        Password,
        // Servers.
        BadAddress,
        InternetOff,
        OwnNetwork,
        ServerUnknown,
        ServerUnreachable,
        ServerSilent,
        ServerUnproved,
        ServerUnsafe,
        /// `status` tells how.
        Refused,
        Redirected,
        BrokenOff,
        WrongAnswer,
        // Tours.
        NoTour,
        WebPage,
        PageWithoutTour,
        TourDamaged,
        NoTourData,
        NoPanoramas,
        /// `facts`: the tour's version, and the one that is supported.
        OtherVersion,
        NoScenes,
        NoCubes,
        OnlyFilms,
        OnlyFlatScenes,
        OnlyCylinders,
        OnlySpheres,
        Encrypted,
        OnlyEncrypted,
        OtherKey,
    };

    Kind kind = Kind::None;
    /// For the log: which file it was, or a library's own words.
    std::string detail;
    /// A server's answer; 0: there was none.
    int status = 0;
    /// What stands in the sentence.
    std::vector<std::string> facts;

    /// The reason behind one of the system's error numbers.
    static Failure OfSystem(int number, std::string detail = {});

    explicit operator bool() const { return kind != Kind::None; }
    bool operator==(Kind other) const { return kind == other; }
    /// Whether there is surely nothing at the place, rather than nothing that can be reached now.
    bool IsMissing() const {
        return kind == Kind::Missing || (kind == Kind::Refused && (status == 404 || status == 410));
    }
    /// Whether the same may succeed later, since the network or the server was at fault.
    bool MayPass() const;
    /// For the log, without the address: a line may name that beside it.
    std::string ForLog() const;
};

/// Thrown by work that fails for a reason which users can be told.
class Failed : public std::runtime_error {
public:
    explicit Failed(Failure failure) : std::runtime_error(failure.ForLog()), failure(std::move(failure)) {}
    Failed(Failure::Kind kind, std::string detail = {}) : Failed(Failure{kind, std::move(detail)}) {}

    Failure failure;
};

/// The failure behind an exception; one without a kind is Unknown, with its words as the detail.
Failure FailureOf(const std::exception& error);

} // namespace lumora

template <> struct fmt::formatter<lumora::Failure> : fmt::formatter<std::string_view> {
    auto format(const lumora::Failure& failure, format_context& context) const {
        return fmt::formatter<std::string_view>::format(failure.ForLog(), context);
    }
};
