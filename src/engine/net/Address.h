#pragma once

#include "engine/base/Files.h"
#include "engine/net/TourReach.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Where something is, and on whose behalf it is asked for. An address is read once, where it comes in, and passed on
/// as it is: everything that a tour names keeps that tour's limits, wherever and whenever it is asked for.
class Address {
public:
    /// Names nothing.
    Address() = default;
    /// What the program itself, its edition or its user asks for: an address, or an absolute path. Only here is nothing
    /// limited.
    static Address OfProgram(std::string_view written);
    /// A tour that is opened: any machine may be asked for it, and its limits begin with the answer. `home` is the
    /// folder whose files it may name, with its last "/"; empty: its own.
    static Address OfTour(std::string_view written, std::string_view home = {});
    /// The same for a tour that another device has named: it doesn't lie on this machine's own servers.
    static Address OfOtherDevice(std::string_view written);

    /// An address that was kept on the disk, with the text of its limits beside it.
    static Address Kept(std::string_view text, std::string_view reach);

    /// What a file names that has come from here: relative to it, with "\", "../", "storage://", escapes, a query or a
    /// fragment. The limits are inherited. Empty, with a line in the log, for what it may not name.
    Address Named(std::string_view written) const;
    /// The same address once this machine has answered for it: a tour from the internet gets its own limits then.
    Address AnsweredBy(const std::string& machine) const;

    /// What this program's own server or page has at another address, on the same behalf.
    Address ServedAt(std::string_view newText) const { return With(std::string(newText)); }

    bool Empty() const { return text.empty(); }
    explicit operator bool() const { return !text.empty(); }
    /// One text for one place, as it is kept and compared.
    const std::string& Text() const { return text; }
    /// For logs, reports and messages.
    std::string ForLog() const;
    bool OnWeb() const;
    bool OnDisk() const;
    /// The folder in which it lies, with its last "/". A folder is its own.
    Address Folder() const;
    /// What comes behind the folder.
    std::string Name() const;
    /// The ending in lower case, without the dot. "#" and "?" belong to a file's name where a file is really called so.
    std::string Ending() const;
    /// The local file that is meant, in whatever spelling it lies there. Empty for a web address, and for a link that
    /// leads out of the folders that may be read.
    Path File() const;
    /// The folder on this machine that may be read for it, with its last "/"; empty on the web.
    const std::string& Home() const { return home; }
    const TourReach& Reach() const { return reach; }

    /// For what several may share while it is fetched: askers with other limits have another key.
    std::string Key() const { return reach.Text() + " " + text; }
    bool operator==(const Address&) const = default;

    /// What the floors above know of addresses.
    struct Rules {
        /// The folder for a scheme of the program's own such as "storage", as an address; empty: there is none.
        std::function<std::string(std::string_view scheme)> folderBehind;
        /// The folders on this machine that every tour may read, with their last "/".
        std::function<std::vector<std::string>()> openFolders;
        /// Whether a tour may send this web address into the world.
        std::function<bool(std::string_view)> mayLeave;
    };
    static inline Rules rules;

private:
    Address(std::string text, std::string home, TourReach reach);
    Address With(std::string newText) const { return {std::move(newText), home, reach}; }
    Address NamedOnWeb(std::string_view written) const;
    Address NamedOnDisk(const std::string& path) const;
    bool MayRead(std::string_view path) const;

    std::string text, home;
    TourReach reach;
};

} // namespace lumora
