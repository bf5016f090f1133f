#include "foundation/language/Reasons.h"

#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "foundation/language/LanguageTools.h"

namespace lumora {

static const char* TermOfRefusal(const Failure& failure) {
    if (failure.IsMissing()) return "NotThere";
    if (failure.status == 401) return "Login";
    return failure.status == 0 ? "RefusedAtAll" : failure.MayPass() ? "ServerBusy" : "Refused";
}

static const char* TermOf(const Failure& failure) {
    using enum Failure::Kind;
    switch (failure.kind) {
    case None:
    case Unknown: return "Unknown";
    case Missing: return "Missing";
    case NotAllowed: return "NotAllowed";
    case NoRoom: return "NoRoom";
    case NotSaved: return "NotSaved";
    case NotDeleted: return "NotDeleted";
    case TooLarge: return "TooLarge";
    case OutsideFolder: return "OutsideFolder";
    case StillBeingCopied: return "StillBeingCopied";
    case Damaged: return "Damaged";
    case UnknownKind: return "UnknownKind";
    case Password: return "Password";
    case BadAddress: return "BadAddress";
    case InternetOff: return "InternetOff";
    case OwnNetwork: return "OwnNetwork";
    case ServerUnknown: return "ServerUnknown";
    case ServerUnreachable: return "ServerUnreachable";
    case ServerSilent: return "ServerSilent";
    case ServerUnproved: return "ServerUnproved";
    case ServerUnsafe: return "ServerUnsafe";
    case Refused: return TermOfRefusal(failure);
    case Redirected: return "Redirected";
    case BrokenOff: return "BrokenOff";
    case WrongAnswer: return "WrongAnswer";
    case NoTour: return "NoTour";
    case WebPage: return "WebPage";
    case PageWithoutTour: return "PageWithoutTour";
    case TourDamaged: return "TourDamaged";
    case NoTourData: return "NoTourData";
    case NoPanoramas: return "NoPanoramas";
    case OtherVersion: return "OtherVersion";
    case NoScenes: return "NoScenes";
    case NoCubes: return "NoCubes";
    case OnlyFilms: return "OnlyFilms";
    case OnlyFlatScenes: return "OnlyFlatScenes";
    case OnlyCylinders: return "OnlyCylinders";
    case OnlySpheres: return "OnlySpheres";
    case Encrypted: return "Encrypted";
    case OnlyEncrypted: return "OnlyEncrypted";
    case OtherKey: return "OtherKey";
    }
    return "Unknown";
}

std::string ReasonForUser(const Failure& failure) {
    std::vector<std::string> facts = failure.facts;
    if (failure.status > 0) facts.push_back(std::to_string(failure.status));
    return LanguageTools::GetTranslation(std::string("Reason/") + TermOf(failure), {}, facts);
}

std::string FileNameForUser(std::string_view address) {
    std::string plain = WithoutCredentials(address);
    plain.resize(std::min(plain.find('?'), plain.size()));
    return UnescapeUrl(plain.substr(plain.rfind('/') + 1));
}

} // namespace lumora
