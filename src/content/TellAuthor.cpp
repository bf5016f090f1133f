#include "content/TellAuthor.h"

#include "content/InternetManager.h"
#include "content/SimpleTcpServer.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/net/Http.h"
#include "engine/net/LocalAddress.h"
#include "engine/net/LocalFile.h"
#include "foundation/ports/EventManager.h"
#include "foundation/storage/Addresses.h"
#include "foundation/values/Misspelt.h"
#include "state/tour/TourState.h"

#include <set>

namespace lumora {

/// A file's name as its tour writes it.
static std::string NameInTour(std::string_view address) {
    const std::string& folder = TourState::loadingXmlPath;
    if (!folder.empty() && address.starts_with(folder)) address.remove_prefix(folder.size());
    return WithoutSecrets(SimpleTcpServer::NameOf(address));
}

/// Names the file, or the folder, that the open tour writes otherwise than it is called.
static void TellOfSpelling(const Path& written, const Path& found) {
    Path folder = GetLocalUrl(TourState::loadingXmlPath), named = written.lexically_relative(folder),
         real = found.lexically_relative(folder), wrong, right;
    if (named.empty() || *named.begin() == ".." || real.empty() || *real.begin() == "..") return;
    for (auto one = named.begin(), other = real.begin(); wrong == right && one != named.end() && other != real.end();)
        wrong /= *one++, right /= *other++;
    // A folder has many files, and each is asked for again and again.
    static std::set<std::pair<std::chrono::system_clock::time_point, Path>> told;
    if (wrong == right || !told.emplace(TourState::currentTourStart, right).second) return;
    // Names that differ only in how an accent is stored look alike.
    bool inLetters = Lower(wrong.string()) == Lower(right.string());
    std::string how =
        inLetters ? fmt::format("is called \"{}\"", right.string()) : "has its accents stored as letters of their own";
    EventManager::onAuthorError(
        fmt::format("The tour names \"{}\", which {}: most web servers would not find it", wrong.string(), how));
}

[[maybe_unused]] static const bool hearsOfSpellings = [] {
    onOtherSpelling = [](const Path& written, const Path& found) {
        PostToMain([written, found] { TellOfSpelling(written, found); });
    };
    return true;
}();

/// The web address that is meant where a tour names one as if it were a file; empty for others.
static std::string WebAddressMeantBy(std::string_view name) {
    static const Pattern webName(R"(^(?:https?:/*(?!/)|(?=www\.))([^/\s]+\..+))", Pattern::IgnoreCase);
    auto match = webName.Find(name);
    return match && name.find("://") == name.npos ? "https://" + (*match)[1] : std::string();
}

static std::string LeftOut(std::string_view kind, std::string_view id, std::string_view address,
                           std::string_view reason) {
    std::string name = id.empty() ? std::string() : fmt::format(" \"{}\"", id);
    std::string file = address.empty() ? std::string() : NameInTour(address), meant = WebAddressMeantBy(file);
    if (!file.empty()) file = fmt::format(" ({})", file);
    return fmt::format("The {}{}{} is left out: {}{}", kind, name, file, Trim(reason), HintAt(meant));
}

void TellAuthor(std::string_view kind, std::string_view id, std::string_view address, std::string_view reason) {
    if (!InternetManager::IsOutOfReach(address)) EventManager::onAuthorError(LeftOut(kind, id, address, reason));
}

void TellAuthor(std::string_view kind, std::string_view id, std::string_view address, const Failure& failure) {
    TellAuthor(kind, id, address, failure, [](const std::string& mistake) { EventManager::onAuthorError(mistake); });
}

void TellAuthor(std::string_view kind, std::string_view id, std::string_view address, const Failure& failure,
                void (*tell)(const std::string& mistake)) {
    if (InternetManager::IsOutOfReach(address)) return;
    std::string mistake = LeftOut(kind, id, address, failure.ForLog());
    if (failure != Failure::Kind::ServerUnknown) return tell(mistake);
    // Where the first of all names is unknown too, the network is at fault.
    auto first = std::make_shared<Pending<std::string>>(LookUpHost("a.root-servers.net"));
    first->Then([first, mistake, tell](const std::string& found) {
        if (!found.empty()) tell(mistake);
    });
}

} // namespace lumora
