/*
 * Turns what the program or a tour writes into an address that carries its own limits, and
 * resolves further names relative to it. The static functions choose the starting limits; Named
 * sorts a name by its form and leaves web and disk names to NamedOnWeb and NamedOnDisk, which tidy
 * the text and pass home and reach on through With. What may not be named comes back as an empty
 * address, so a caller has to test for that. Links on the disk are judged later, in File, when the
 * real file is looked up.
 */
#include "engine/net/Address.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/net/LocalFile.h"

#include <algorithm>

namespace lumora {

namespace {

constexpr std::string_view filePrefix = "file://";

bool IsWeb(std::string_view text) {
    return StartsWithIgnoringCase(text, "http://") || StartsWithIgnoringCase(text, "https://");
}

bool IsFile(std::string_view text) { return StartsWithIgnoringCase(text, filePrefix); }

std::string WithSlashes(std::string_view text) {
    std::string plain(text);
    std::ranges::replace(plain, '\\', '/');
    return plain;
}

/// Whether there is a ".." in the path, or before something that may be its query.
bool StepsUp(std::string_view path) {
    // The added slashes let ".." match at both ends and guarantee a letter at up + 3. "a/..?x"
    // counts, as a "?" follows the dots; "a/..b" is an ordinary name.
    std::string whole = fmt::format("/{}/", path);
    for (size_t up = 0; (up = whole.find("/..", up)) != whole.npos; up++)
        if (std::string_view("/?#").find(whole[up + 3]) != std::string_view::npos) return true;
    return false;
}

/// The path without "." and "..", as a browser asks for it.
std::string WithoutDots(std::string_view path) {
    std::vector<std::string> names;
    auto parts = Split(path, "/");
    for (size_t i = 0; i < parts.size(); i++) {
        bool isLast = i + 1 == parts.size(), up = parts[i] == "..", dot = up || parts[i] == ".";
        // The first entry is the empty one before the leading "/", so it has to stay: "/../a"
        // gives "/a".
        if (up && names.size() > 1) names.pop_back();
        if (!dot) names.push_back(parts[i]);
        // A dot name at the end means a folder. The empty entry keeps its "/": "/a/b/.." becomes
        // "/a/".
        if (dot && isLast) names.emplace_back();
    }
    return Join(names, "/");
}

/// The same for a path on the disk. What may be a query stays as it is.
std::string TidyPath(std::string_view path) {
    // Without "?" or "#" the search gives npos, and substr(rest) would throw; the minimum makes it
    // the end of the text.
    size_t rest = std::min(path.find_first_of("?#"), path.size());
    return Path(path.substr(0, rest)).lexically_normal().string().append(path.substr(rest));
}

/// Where the parts of a web address begin. In "user:pa/ss@server" nobody can tell: the whole text is the server's then.
struct WebParts {
    size_t server = 0, path = 0, rest = 0;
    bool isClear = true;

    // The address must contain "://", because the position is used without a test.
    explicit WebParts(std::string_view address) : server(address.find("://") + 3) {
        path = std::min(address.find_first_of("/\\?#", server), address.size());
        std::string_view host = address.substr(server, path - server);
        host.remove_prefix(host.rfind('@') + 1);
        size_t colon = host.rfind(':');
        // Behind the last colon there must be a number or nothing; the colons inside "[::1]" begin
        // no port. "user:pa/ss@server" is cut at its "/" to "user:pa", and as "pa" is no number,
        // path and rest move to the end of the text.
        isClear = colon == host.npos || host.ends_with(']') || colon + 1 == host.size() ||
                  ReadInteger(host.substr(colon + 1)).has_value();
        if (!isClear) path = address.size();
        rest = std::min(address.find_first_of("?#", path), address.size());
    }
};

/// One text for one place: scheme and server in small letters, without the usual port, and the path without detours.
std::string TidyWebAddress(std::string_view written) {
    WebParts parts(written);
    if (!parts.isClear) return std::string(written);
    std::string scheme = LowerAscii(written.substr(0, parts.server));
    std::string_view server = written.substr(parts.server, parts.path - parts.server);
    size_t login = server.rfind('@') + 1;
    std::string host = LowerAscii(server.substr(login));
    std::string_view usualPort = scheme == "http://" ? ":80" : ":443";
    if (host.ends_with(usualPort)) host.resize(host.size() - usualPort.size());
    std::string path = WithoutDots(WithSlashes(written.substr(parts.path, parts.rest - parts.path)));
    if (path.empty()) path = "/";
    return scheme.append(server.substr(0, login)) + host + path + std::string(written.substr(parts.rest));
}

// The port stays in the result, so two ports of one machine count as two hosts.
std::string HostOf(std::string_view address) {
    WebParts parts(address);
    std::string_view server = address.substr(parts.server, parts.path - parts.server);
    return LowerAscii(server.substr(server.rfind('@') + 1));
}

Address Refuse(std::string_view written) {
    Log::Error("[Address] Refused, as it leaves its folder: {}", WithoutSecrets(written));
    return {};
}

// Compares whole names instead of letters, so "/a/bc" does not lie in "/a/b". A folder lies in
// itself.
bool LiesIn(const Path& path, const Path& folder) {
    return std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first == folder.end();
}

/// Whether a link in this folder leads out of it. A file that has just been moved away leads nowhere.
bool LeadsOut(const Path& file, const Path& folder) {
    std::error_code problem, gone;
    // Both "/a/b" and "/a/b/" end up as "/a/b" here. A slash left at the end would count as one
    // more, empty name, and LiesIn would then fail for every file.
    Path plain = (folder / ".").lexically_normal().parent_path(), real = std::filesystem::canonical(folder, problem),
         target = std::filesystem::canonical(file, gone);
    // A file whose written path is outside the folder, such as one from rules.openFolders, is not
    // judged here.
    return !problem && !gone && LiesIn(file.lexically_normal(), plain) && !LiesIn(target, real);
}

} // namespace

Address::Address(std::string text, std::string home, TourReach reach)
    : text(std::move(text)), home(std::move(home)), reach(std::move(reach)) {}

Address Address::OfProgram(std::string_view written) {
    if (written.starts_with('/')) return {std::string(filePrefix).append(written), {}, TourReach::OfProgram()};
    Address address{std::string(written), {}, TourReach::OfProgram()};
    return written.find("://") == written.npos || IsWeb(written) || IsFile(written) ? address : address.Named(written);
}

Address Address::OfTour(std::string_view written, std::string_view home) {
    Address address = OfProgram(written);
    // Must overwrite the reach that OfProgram has set. On a web address this value also means that
    // no server has answered yet, which NamedOnWeb relies on.
    address.reach = TourReach::OfDisk();
    if (address.OnWeb()) address.text = TidyWebAddress(address.text);
    if (address.OnDisk()) address.home = home.empty() ? address.Folder().text.substr(filePrefix.size()) : home;
    return address;
}

Address Address::OfOtherDevice(std::string_view written) {
    Address address = OfTour(written);
    if (address.OnWeb()) address.reach = TourReach::OfOtherDevice();
    return address;
}

// The home is not restored, so MayRead goes by the address's own folder and the open folders.
Address Address::Kept(std::string_view text, std::string_view reach) {
    return {std::string(text), {}, TourReach::FromText(reach)};
}

Address Address::Named(std::string_view written) const {
    if (written.empty()) return {};
    // Seen from a web address, even a relative name ends in a request to a server, so mayLeave is
    // asked about it too.
    bool leaves = IsWeb(written) || written.starts_with("//") || OnWeb();
    if (leaves && rules.mayLeave && !rules.mayLeave(written)) return {};
    if (IsWeb(written)) return NamedOnWeb(written);
    if (written.starts_with("//")) return NamedOnWeb("https:" + std::string(written));
    for (std::string_view ofOtherPrograms : {"mailto:", "tel:", "javascript:"})
        if (StartsWithIgnoringCase(written, ofOtherPrograms)) return With(std::string(written));
    if (IsFile(written)) {
        if (OnWeb()) return Refuse(written); // a tour from the web can't reach the user's files
        return NamedOnDisk(std::string(written.substr(filePrefix.size())));
    }
    size_t scheme = written.find("://");
    if (scheme != written.npos &&
        std::ranges::all_of(written.substr(0, scheme), [](unsigned char c) { return std::isalnum(c); })) {
        // The rest is resolved as a name from the scheme's folder and so passes the same checks as
        // any other name. Without such a folder the text stays as written.
        std::string folder = rules.folderBehind ? rules.folderBehind(written.substr(0, scheme)) : std::string();
        return folder.empty() ? With(std::string(written)) : With(folder).Named(written.substr(scheme + 3));
    }
    std::string folder = Folder().text;
    if (OnWeb()) return NamedOnWeb(folder.append(written.substr(written.starts_with('/'))));
    if (!OnDisk()) return With(std::string(written));
    return NamedOnDisk(folder.substr(filePrefix.size()) + WithSlashes(written));
}

Address Address::NamedOnWeb(std::string_view written) const {
    Address named = With(TidyWebAddress(written));
    // Before the tour's own server has answered, nobody knows what else the tour may ask.
    bool isElsewhere = OnWeb() && HostOf(text) != HostOf(named.text);
    // Only the two reaches that a web tour can start with are withdrawn, and only for another
    // host; other reaches are inherited.
    if (isElsewhere && (reach == TourReach::OfDisk() || reach == TourReach::OfOtherDevice())) named.reach = {};
    return named;
}

Address Address::NamedOnDisk(const std::string& path) const {
    // The checks look at the decoded text, so "%2e%2e/" counts as a step up, while the address
    // keeps the escapes.
    std::string plain = TidyPath(path), decoded = UnescapeUrl(plain);
    // The system ends a path at a zero byte, so the file opened would not be the one that was
    // checked.
    if (decoded.find('\0') != decoded.npos) return Refuse(path);
    if (OnDisk() && (StepsUp(decoded) || !MayRead(plain))) {
        // A folder may have "#" or "?" in its name.
        plain = Path(path).lexically_normal().string();
        // With home "/t/", the path "/t/a#1/../b.jpg" fails at first, since everything from "#" on
        // was left alone as a fragment. Normalised as a whole it is "/t/b.jpg" and passes.
        if (StepsUp(UnescapeUrl(plain)) || !MayRead(plain)) return Refuse(path);
    }
    return With(std::string(filePrefix) + plain);
}

// Call it only on a disk address: cutting the prefix off a shorter text would throw.
bool Address::MayRead(std::string_view path) const {
    auto isBelow = [path](const std::string& folder) {
        // An empty folder would be the beginning of every path. The "/" at a folder's end keeps
        // "/a/b/" from matching "/a/bc".
        return !folder.empty() &&
               (path.starts_with(folder) || path.starts_with(Path(folder).lexically_normal().string()));
    };
    return isBelow(home) || isBelow(Folder().text.substr(filePrefix.size())) ||
           (rules.openFolders && std::ranges::any_of(rules.openFolders(), isBelow));
}

Address Address::AnsweredBy(const std::string& machine) const {
    Address answered = *this;
    answered.reach = OnDisk() ? TourReach::OfDisk() : machine.empty() ? TourReach() : TourReach::From(machine);
    // A neighbour of the tour that has led here has files of its own.
    std::string own = OnDisk() ? Folder().text.substr(filePrefix.size()) : std::string();
    // Home "/tours/" stays for a tour in "/tours/a/", but gives way to the own folder elsewhere.
    // On the web it becomes empty.
    if (home.empty() || !own.starts_with(home)) answered.home = own;
    return answered;
}

std::string Address::ForLog() const { return WithoutSecrets(text); }
bool Address::OnWeb() const { return IsWeb(text); }
bool Address::OnDisk() const { return IsFile(text); }

// Cuts by length, so Name must return exactly the end of the text, with its query.
Address Address::Folder() const { return With(text.substr(0, text.size() - Name().size())); }

std::string Address::Name() const {
    size_t start = OnDisk() ? filePrefix.size() : 0, end = text.size();
    if (OnWeb()) {
        WebParts parts(text);
        start = parts.path;
        end = parts.rest;
    }
    size_t slash = end > start ? text.rfind('/', end - 1) : text.npos;
    return slash == text.npos || slash < start ? text.substr(OnWeb() ? end : start) : text.substr(slash + 1);
}

std::string Address::Ending() const {
    std::string name = Name();
    std::error_code problem;
    // If a file exists under the full name, "#" and "?" are part of it. Otherwise "a.jpg?v=1.2" is
    // cut first, and the ending is "jpg" instead of "2".
    bool isWhole = OnDisk() && std::filesystem::exists(text.substr(filePrefix.size()), problem);
    if (!isWhole) name.resize(std::min(name.find_first_of("?#"), name.size()));
    size_t dot = name.rfind('.');
    return dot == name.npos ? std::string() : LowerAscii(std::string_view(name).substr(dot + 1));
}

Path Address::File() const {
    if (!OnDisk()) return {};
    Path found = FindLocalFile(std::string_view(text).substr(filePrefix.size()));
    std::error_code problem;
    // A missing file's path is returned all the same, so that whoever reads it can report the
    // absence.
    if (home.empty() || !std::filesystem::exists(found, problem) || !LeadsOut(found, FindLocalFile(home))) return found;
    Log::Error("[Address] Refused, as this link leaves its folder: {}", found.string());
    return {};
}

} // namespace lumora
