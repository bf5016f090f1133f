/*
 * Keeps at most one picture waiting and one decoding on a worker, so an arrival during a decode
 * replaces the waiting text.
 */
#include "engine/web/PagePictures.h"

#include "engine/base/Clock.h"
#include "engine/base/Digests.h"

namespace lumora {

void PagePictures::Add(std::string encoded) {
    waiting = std::move(encoded);
    lastArrival = Time::UnscaledNow();
    run++;
}

void PagePictures::Step() {
    if (decoding && decoding->Ready())
        if (auto picture = std::exchange(decoding, {})->Take()) onDecoded(*picture);
    if (decoding || waiting.empty()) return;
    decoding = Workers::Run(
        [encoded = std::exchange(waiting, {})](std::stop_token) { return DecodeImage(FromBase64(encoded).value()); });
}

bool PagePictures::HasSettled() {
    constexpr double pause = 0.25;
    // A lone picture clears the count but returns false, so the extra one the caller asks for
    // starts no endless round.
    return run > 0 && Time::UnscaledNow() - lastArrival > pause && std::exchange(run, 0) > 1;
}

} // namespace lumora
