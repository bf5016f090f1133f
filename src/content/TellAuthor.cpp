#include "content/TellAuthor.h"

#include "content/InternetManager.h"
#include "content/SimpleTcpServer.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/net/LocalAddress.h"
#include "foundation/ports/EventManager.h"
#include "foundation/storage/Addresses.h"
#include "state/tour/TourState.h"

namespace lumora {

/// A file's name as its tour writes it.
static std::string NameInTour(std::string_view address) {
    const std::string& folder = TourState::loadingXmlPath;
    if (!folder.empty() && address.starts_with(folder)) address.remove_prefix(folder.size());
    return WithoutSecrets(SimpleTcpServer::NameOf(address));
}

void TellAuthor(std::string_view kind, std::string_view id, std::string_view address, std::string_view reason) {
    if (!InternetManager::IsOutOfReach(address)) EventManager::onAuthorError(LeftOut(kind, id, address, reason));
}

void TellAuthor(std::string_view kind, std::string_view id, std::string_view address, const Failure& failure) {
    if (failure != Failure::Kind::ServerUnknown) return TellAuthor(kind, id, address, failure.ForLog());
    if (InternetManager::IsOutOfReach(address)) return;
    std::string mistake = LeftOut(kind, id, address, failure.ForLog());
    // Where the first of all names is unknown too, the network is at fault.
    auto first = std::make_shared<Pending<std::string>>(LookUpHost("a.root-servers.net"));
    first->Then([first, mistake](const std::string& found) {
        if (!found.empty()) EventManager::onAuthorError(mistake);
    });
}

std::string LeftOut(std::string_view kind, std::string_view id, std::string_view address, std::string_view reason) {
    std::string name = id.empty() ? std::string() : fmt::format(" \"{}\"", id);
    std::string file = address.empty() ? std::string() : fmt::format(" ({})", NameInTour(address));
    return fmt::format("The {}{}{} is left out: {}", kind, name, file, Trim(reason));
}

} // namespace lumora
