#pragma once

#include <compare>
#include <string>
#include <string_view>

struct sockaddr;

namespace lumora {

/// The machines that may be asked on somebody's behalf. Unless something else is said, only those on the internet:
/// neither the viewer's own machine nor a device near it.
class TourReach {
public:
    TourReach() = default;
    /// For what the program itself, its edition or its user asks: nothing is limited.
    static TourReach OfProgram() { return TourReach(Asker::Program); }
    /// For a tour on this machine's disk: any machine may be asked, but a server on the internet does not lead from
    /// there into the viewer's own network.
    static TourReach OfDisk() { return TourReach(Asker::Disk); }
    /// For a tour that another device has named: any machine may be asked for it but this one.
    static TourReach OfOtherDevice() { return TourReach(Asker::OtherDevice); }
    /// For a tour that has come from this server: a machine's numeric address, or the name by which the network's proxy
    /// was asked. It may ask that machine too, which may be a school's own. Without one the tour is a file on this
    /// machine.
    static TourReach From(std::string_view server);

    /// As it is kept on the disk beside an address that waits for a network.
    std::string Text() const;
    static TourReach FromText(std::string_view text);

    /// What holds for all that follows, such as a redirect, once this server has answered.
    TourReach AnsweredBy(std::string_view server) const;
    /// Whether the tour has come from a machine in this one's own network.
    bool HasPrivateOrigin() const { return !origin.empty(); }
    /// Whether there is a machine that may not be asked.
    bool Limited() const { return asker == Asker::Internet || asker == Asker::OtherDevice; }
    /// Whether this machine may be asked.
    bool Allows(const sockaddr* machine) const;
    /// The same for a numeric address, or for a server that the network's proxy is asked for. The proxy alone knows the
    /// machine behind the name, so only names that are plainly private are refused: "localhost", or a private address
    /// in any notation.
    bool Allows(std::string_view server) const;
    /// Whether a server is on the internet, as far as its name tells or the network knows. This may take long, so it is
    /// not for the main thread.
    static bool IsOnInternet(std::string_view server);

    auto operator<=>(const TourReach&) const = default;

private:
    enum class Asker { Internet, Disk, Program, OtherDevice };
    explicit TourReach(Asker asker) : asker(asker) {}

    Asker asker = Asker::Internet;
    /// The machine that an internet tour has come from, if it is a private one.
    std::string origin;
};

} // namespace lumora
