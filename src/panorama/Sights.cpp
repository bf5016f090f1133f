#include "panorama/Sights.h"

#include "engine/base/Texts.h"
#include "engine/graphics/Image.h"
#include "engine/net/Http.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "panorama/QuadHandler.h"

#include <ranges>

namespace lumora {

namespace {

/// The address of one of the node's pictures, as the tour writes it; empty when it has none.
std::string PictureOf(const TourData& tour, const std::string& node) {
    auto levels = tour.tileLevels.find(node);
    if (levels != tour.tileLevels.end() && !levels->second.widths.empty())
        return levels->second.Address(levels->second.chosen, {});
    auto values = tour.panoDict.find(node);
    return values == tour.panoDict.end() ? std::string() : values->second["input_tile0url"];
}

/// Why there is no picture behind the answer. Many servers answer with a page to all that they don't have, or don't
/// show to everybody.
Failure FaultOf(const HttpResponse& answer) {
    if (answer.status == 200 && StartsWithIgnoringCase(answer.Header("Content-Type"), "text/html"))
        return {Failure::Kind::UnknownKind};
    // A server that sends no parts begins with the whole file, or with many words on why it refuses it.
    if (answer.error == Failure::Kind::TooLarge)
        return answer.status < 400 ? Failure() : Failure{Failure::Kind::Refused, {}, answer.status};
    if (!answer.Ok()) return answer.error;
    try {
        ReadImageSize(answer.body);
    } catch (const std::exception& error) {
        if (Failure fault = FailureOf(error); fault == Failure::Kind::UnknownKind) return fault;
    }
    return {};
}

} // namespace

Routine FindSights(const TourData& tour, Address file, std::vector<std::string> nodes, std::string& found,
                   Failure& why) {
    constexpr size_t mostAsked = 5, firstBytes = 1 << 10;
    for (auto& node : nodes | std::views::take(mostAsked)) {
        std::string written = PictureOf(tour, node);
        Address picture = file.Named(written);
        Failure fault;
        if (!written.empty() && !picture) {
            fault = {Failure::Kind::OutsideFolder, written};
        } else if (picture) {
            HttpRequest request = QuadHandler::RequestFor(picture);
            if (picture.OnWeb()) {
                request.headers = {{"Range", fmt::format("bytes=0-{}", firstBytes - 1)}};
                request.largestBody = firstBytes;
            }
            fault = FaultOf(co_await Http::Send(std::move(request)));
            // The author reads which file it was.
            if (fault) fault.detail = picture.ForLog();
        }
        if (!fault) {
            found = node;
            co_return;
        }
        if (!why) why = fault;
        if (fault.MayPass()) co_return;
    }
}

std::string WhyDark(const Failure& why) {
    if (why.IsMissing() || why == Failure::Kind::OutsideFolder)
        return LanguageTools::GetTranslation("Place/PicturesMissing");
    if (why == Failure::Kind::UnknownKind) return LanguageTools::GetTranslation("Place/KindUnknownText");
    return ReasonForUser(why);
}

} // namespace lumora
