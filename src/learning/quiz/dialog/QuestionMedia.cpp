/*
 * Fills a frame beside the question with its document, film or picture, whichever the media type
 * asks for. Documents and films become media overlays, built from a record of options. A picture
 * gets a loader instead, which hears of language changes and loads again when they lead to another
 * address. For other media types the frame stays empty.
 */
#include "learning/quiz/dialog/QuestionMedia.h"

#include "content/TellAuthor.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/Dialogs.h"
#include "images/ImageLoaders.h"
#include "media/overlays/OverlayDocument.h"
#include "media/overlays/OverlayFilm.h"
#include "scripts/VRScript.h"

namespace lumora {

namespace {

/// The options of a medium, with its address for each of the tour's languages.
Record OptionsFor(const QuestionDefinition& question) {
    Record options;
    options.Set("authored_id", question.questionid);
    options.Set("url", question.mediaUrl);
    options.Set("x_url", question.mediaPath);
    return options;
}

MediaOverlay& FrameMedium(Rectangle& frame, Record options, const char* id, const char* type) {
    options.Set("id", id);
    MediaOverlay& overlay = MediaOverlay::CreateWithin(id, std::move(options), frame);
    VRScript::SetElementId(overlay.GetObject(), id, type, LowerAscii(type));
    return overlay;
}

void LoadPdfNow(Rectangle& frame, const QuestionDefinition& question) {
    MediaOverlay& overlay = FrameMedium(frame, OptionsFor(question), "QuestionPDF", "Pdf");
    OverlayDocument::AddTo(overlay);
    // Needs an object named "Close" below the overlay. The document can't be closed on its own, as
    // it ends with the question.
    overlay.GetObject().FindBelow("Close")->SetActive(false);
}

void LoadVideoNow(Rectangle& frame, const QuestionDefinition& question) {
    Record options = OptionsFor(question);
    options.Set("loop", std::to_string(question.videoloop));
    options.Set("clickmode", std::to_string(question.videoclickmode));
    options.Set("showcontrols", "1");
    OverlayFilm::AddTo(FrameMedium(frame, std::move(options), "QuestionVideo", "Video"));
}

void LoadPictureNow(Rectangle& frame, const QuestionDefinition& question) {
    auto& loader = frame.GetObject().Add<LoadImage>();
    // Holds its own copy of the options, because the handlers below are called long after
    // `question` may be gone.
    auto address = [options = OptionsFor(question)] { return MediaOverlay::AddressIn(options).Text(); };
    loader.onLoaded.Add(loader, [id = question.questionid, address](const ImageResult& image) {
        if (image) return;
        std::string reason = ReasonForUser(image.error);
        Dialogs::Get().ShowError(LanguageTools::GetTranslation("Hotspot/PictureFailed", {}, {reason}), {});
        TellAuthor("picture of the question", id, address(), image.error);
    });
    // `std::exchange` stores the present address and hands back the former one, so a change of
    // language that leaves the address as it was loads nothing.
    auto load = [&loader, address, shown = std::string()]() mutable {
        if (std::exchange(shown, address()) != shown) loader.LoadImageNow(shown);
    };
    // Runs before the handler is added, which thereby starts with the address already shown. The
    // other way round, the first change of language would load the same picture again.
    load();
    ProjectTranslation::onLanguageChanged.Add(loader, load);
    if (auto* picture = frame.GetObject().GetBelow<ImageView>()) picture->SetOnPanel();
}

} // namespace

void QuestionMedia::Show(Rectangle& frame, const QuestionDefinition& question) {
    if (question.mediaType == MediaType::Pdf) LoadPdfNow(frame, question);
    if (question.mediaType == MediaType::Video) LoadVideoNow(frame, question);
    if (question.mediaType == MediaType::Image) LoadPictureNow(frame, question);
}

} // namespace lumora
