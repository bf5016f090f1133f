/*
 * Turns failures into text and sorts them. Failures come in from system error numbers through
 * OfSystem or from exceptions through FailureOf; ForLog joins the sentence of the kind with the
 * detail, and MayPass picks out the kinds that can be temporary.
 */
#include "engine/base/Failure.h"

#include <cerrno>
#include <system_error>

namespace lumora {

namespace {

std::string Sentence(const Failure& failure) {
    // The common beginning of the five sentences about tours without usable cubes; built once, at
    // the first call.
    static const std::string noCubes = "The krpano XML file doesn't contain supported (WebVR) panorama data.\n";
    using enum Failure::Kind;
    // Has no default, so a compiler that warns about unhandled enumerators can point to a new kind
    // without a sentence. The return after the switch covers values outside the enumeration.
    switch (failure.kind) {
    case None: return {};
    case Unknown: return "it could not be opened";
    case Missing: return "there is no such file";
    case NotAllowed: return "this user may not read it";
    case NoRoom: return "there is no room to keep it";
    case NotSaved: return "it could not be saved";
    case NotDeleted: return "it could not be deleted";
    case TooLarge: return "it is too large";
    case OutsideFolder: return "it lies outside the tour's folder";
    case StillBeingCopied: return "it is still being copied";
    case Damaged: return "it is damaged";
    case UnknownKind: return "it is of an unknown kind";
    case Password: return "it has a password";
    case BadAddress: return "this address can't be fetched";
    case InternetOff: return "this app does not use the internet";
    case OwnNetwork: return "a tour from the internet may not ask the viewer's own network";
    case ServerUnknown: return "there is no server with this name";
    case ServerUnreachable: return "the server can't be reached";
    case ServerSilent: return "the server does not answer";
    case ServerUnproved: return "the server can't prove who it is";
    case ServerUnsafe: return "the server offers no secure connection";
    case Refused:
        // A status of 0 or less means that there is no number to show; 404 gives "the server
        // answers with status 404".
        return failure.status > 0 ? fmt::format("the server answers with status {}", failure.status)
                                  : "the server does not hand it out";
    case Redirected: return "the server only leads to other addresses";
    case BrokenOff: return "the connection broke off";
    case WrongAnswer: return "its answer can't be used";
    case NoTour: return "There is no tour in it";
    case WebPage: return "The address leads to a web page, not to a tour's XML file.";
    case PageWithoutTour: return "this is a web page, and no tour was found on it";
    case TourDamaged: return "The tour's XML file is damaged";
    case NoTourData: return "Error: XML file doesn't contain supported tour/panorama data.";
    case NoPanoramas: return "Error: the Pano2VR XML file doesn't contain supported panorama data.";
    case OtherVersion:
        // This kind needs two facts in this order: the tour's version, then the supported one.
        return fmt::format("This tour was created with Pano2VR version {} which is not supported by this app.\n"
                           "Supported Pano2VR version is {}.",
                           failure.facts.at(0), failure.facts.at(1));
    case NoScenes: return "The krpano XML file has no scenes.";
    case NoCubes:
        // Needs one fact, the lowest version that will do.
        return noCubes + fmt::format("Make sure to output using VR-OPT with krpano {} or later", failure.facts.at(0));
    case OnlyFilms: return noCubes + "It has video spheres, and only cubes are shown.";
    case OnlyFlatScenes: return noCubes + "It has flat scenes, and only cubes are shown.";
    case OnlyCylinders: return noCubes + "It has cylinders, and only cubes are shown.";
    case OnlySpheres: return noCubes + "It has spheres of one picture, and only cubes are shown.";
    case Encrypted:
        return "This tour is encrypted, and this app has no key for it. Ask its author for an open version.";
    case OnlyEncrypted: return "This app opens only encrypted tours.";
    case OtherKey: return "It is encrypted for another app, or it is damaged.";
    }
    return {};
}

} // namespace

// Takes an errno value. Only the kinds named here get a sentence of their own.
Failure Failure::OfSystem(int number, std::string detail) {
    switch (number) {
    case ENOENT:
    // ENOTDIR means that a part of the path is a file, so nothing can exist below it.
    case ENOTDIR: return {Kind::Missing, std::move(detail)};
    case EACCES:
    case EPERM:
    case EROFS: return {Kind::NotAllowed, std::move(detail)};
    case ENOSPC:
    // A used-up quota leaves this user no room even when the disk has some.
    case EDQUOT: return {Kind::NoRoom, std::move(detail)};
    case EFBIG: return {Kind::TooLarge, std::move(detail)};
    // ForLog shows only the detail of an unknown failure, so the system's message has to go into
    // it: "a.xml" with EIO becomes "a.xml: " and the system's text for EIO.
    default: return {Kind::Unknown, detail + (detail.empty() ? "" : ": ") + std::generic_category().message(number)};
    }
}

bool Failure::MayPass() const {
    using enum Kind;
    // ServerUnproved and BadAddress are not among these, so they count as lasting.
    bool connection = kind == ServerUnknown || kind == ServerUnreachable || kind == ServerSilent || kind == BrokenOff ||
                      kind == ServerUnsafe;
    // The status matters only for a refusal: 503, 408 (timeout) and 429 (too many requests) may
    // pass, 404 does not.
    return connection || (kind == Refused && (status >= 500 || status == 408 || status == 429));
}

std::string Failure::ForLog() const {
    if (detail.empty()) return Sentence(*this);
    // Missing with the detail "a.xml" gives "there is no such file (a.xml)". For an unknown kind
    // the general sentence would add nothing to the detail.
    return kind == Kind::Unknown ? detail : fmt::format("{} ({})", Sentence(*this), detail);
}

Failure FailureOf(const std::exception& error) {
    // A cast of the pointer gives null for other exceptions instead of throwing. The failure is
    // copied out, so it outlives the exception; others keep their what() as the detail, which
    // ForLog then shows alone.
    if (auto* known = dynamic_cast<const Failed*>(&error)) return known->failure;
    return {Failure::Kind::Unknown, error.what()};
}

} // namespace lumora
