/*
 * Loads a picture once and shows it to all who subscribe. Load gets the file, has a worker decode
 * it, and goes on with Upload for a still picture or DecodeAll for an animation, which keeps every
 * frame as a texture or turns to Stream when they need too much memory. These routines leave their
 * results in frames, timeline, streamedFrame and error. Publish reads them once a frame and calls
 * the holders whose frame has changed; it also sets seen, which Stream waits for before each
 * further frame.
 */
#include "images/AnimImagePlayer.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/graphics/PicturesInView.h"
#include "engine/net/Http.h"
#include "engine/scene/Pace.h"
#include "foundation/storage/Addresses.h"
#include "images/DecodingRoom.h"
#include "images/SvgPicture.h"

namespace lumora {

namespace {

// Frames of 1000 by 1000 take 4 million bytes each, so 33 of them stay within this limit and 34
// don't.
constexpr double kStreamAboveBytes = 128 << 20;
constexpr size_t kByteCacheMaxFileBytes = 10 << 20;
/// No screen or headset shows more pixels of a single picture.
constexpr int largestPictureSide = 3072;

/// The memory for the frames of all animations together: as much as two of the largest need. Further animations are
/// decoded again and again while they play.
struct KeptFrames {
    static inline double all = 0;
    static bool HaveRoom(double bytes) { return bytes <= kStreamAboveBytes && all + bytes <= 2 * kStreamAboveBytes; }
    explicit KeptFrames(double bytes) : bytes(bytes) { all += bytes; }
    ~KeptFrames() { all -= bytes; }
    double bytes;
};

/// Runs the upload if this frame still has time for it. The first upload of a frame always runs.
template <class F> bool TryUpload(F upload) {
    constexpr double kUploadBudget = 0.001;
    static long frame = -1;
    static double spent = 0;
    if (std::exchange(frame, Time::Frame()) != Time::Frame()) spent = 0;
    // Checked before the upload, so the last one may run over: after two of 0.6 ms the third is
    // refused, and its caller tries again in the next frame.
    if (spent >= kUploadBudget) return false;
    auto start = std::chrono::steady_clock::now();
    upload();
    spent += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    return true;
}

/// Animations decode one after another, and leave the other workers to the tiles.
std::shared_ptr<Workers::Lane> AnimationLane() {
    static auto lane = Workers::NewLane();
    return lane;
}

struct AnimBurst {
    std::vector<FrameReader::Frame> frames;
    bool done = false;
};

/// Decodes a few frames at a time, or a single one that takes long: other animations wait for the same lane.
AnimBurst DecodeBurst(FrameReader& reader, std::stop_token stop) {
    constexpr size_t mostFrames = 4;
    auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(8);
    AnimBurst burst;
    do {
        auto frame = reader.Next();
        // Ten quick frames come as 4, 4 and 2, the last burst with done set. After exactly eight,
        // a third burst is empty but done.
        if (!frame) return {std::move(burst.frames), true};
        burst.frames.push_back(std::move(*frame));
    } while (burst.frames.size() < mostFrames && std::chrono::steady_clock::now() < end && !stop.stop_requested());
    return burst;
}

/// Whether the picture needs a light ground. One with light parts, such as a dark logo with white letters, would lose
/// those on it.
bool IsDarkWithoutGround(const Image& image) {
    constexpr float darkest = 0.35f, lightest = 0.75f, fewLight = 0.1f, fullGround = 0.9f;
    float seen = 0, light = 0, brightness = 0;
    for (size_t i = 0; i < image.pixels.size(); i += 4) {
        const uint8_t* pixel = &image.pixels[i];
        float own = 0.3f * pixel[0] + 0.59f * pixel[1] + 0.11f * pixel[2], opacity = pixel[3];
        seen += opacity;
        brightness += own;
        // Colours are taken as multiplied by the opacity already: an opaque white pixel has 255
        // against 191 and counts as light, while a fully transparent one adds nothing.
        if (own > lightest * opacity) light += opacity;
    }
    // All three have to hold: part of the picture is see-through, its average is dark, and little
    // of it is light. A wholly transparent picture fails the second, since 0 < 0 is false.
    return seen < fullGround * 255 * float(image.pixels.size() / 4) && brightness < darkest * seen &&
           light < fewLight * seen;
}

} // namespace

struct AnimImagePlayer::Decoded {
    glm::vec2 size{0};
    /// A still picture with its smaller copies, or an animation.
    std::vector<Image> levels;
    std::shared_ptr<Animation> animation;
    std::shared_ptr<SvgPicture> svg;
    bool needsLightGround = false;
};

// This first request settles the file and whether it may move; Subscribe takes only the callback,
// visibility and retain from a request.
AnimImagePlayer::AnimImagePlayer(AnimImageService& service, const ImageRequest& request) {
    loading = service.StartRoutine(Load(service, {request.address, request.preloaded, request.animate}));
}

int AnimImagePlayer::Subscribe(const ImageRequest& request, std::function<void(const ImageResult&)> onFrame) {
    retain |= request.retain;
    holders[++lastId] = std::make_shared<Holder>(Holder{std::move(onFrame), request.isVisible});
    return lastId;
}

bool AnimImagePlayer::Unsubscribe(int id) {
    holders.erase(id);
    return holders.empty();
}

std::optional<size_t> AnimImagePlayer::BytesToRetain() const {
    if (!retain || !timeline.complete || streamedFrame || frames.empty()) return {};
    // Four bytes a pixel, and a third more for the smaller copies of a still picture: 300 by 300
    // takes 360000 bytes as a frame and 480000 as a still.
    return frames.size() * size_t(frames[0]->Width()) * size_t(frames[0]->Height()) * (animated ? 12 : 16) / 3;
}

// Loading.

Routine AnimImagePlayer::Load(AnimImageService& service, ImageRequest request) {
    auto file = request.preloaded ? request.preloaded : service.files.Take(request.address.Key()).value_or(nullptr);
    if (!file) {
        HttpResponse response = co_await Http::Get(request.address);
        if (!response.Ok()) error = request.address ? response.error : Failure{Failure::Kind::OutsideFolder};
        file = std::make_shared<const std::string>(std::move(response.body));
    }
    if (!Failed()) {
        if (!request.preloaded && request.address.OnWeb() && file->size() <= kByteCacheMaxFileBytes)
            service.files.Admit(request.address.Key(), file, file->size());
        // A still picture keeps its room until the upload is done, since its pixels stay in memory
        // that long. An animation gives it back before its frames are read, because streaming can
        // go on without end.
        std::optional<DecodingRoom> room(*file);
        co_await Until([&room] { return room->TryEnter(); });
        auto decoded = co_await Workers::Run([=](std::stop_token stop) { return Decode(file, request.animate, stop); });
        file.reset();
        error = decoded.error;
        if (decoded) {
            size = decoded->size;
            svg = decoded->svg;
            needsLightGround = decoded->needsLightGround;
            animated = decoded->animation != nullptr;
            if (animated) room.reset();
            co_await (animated ? DecodeAll(std::move(decoded->animation)) : Upload(std::move(decoded->levels)));
        }
    }
    // An animation whose reader yields no frame brings no error of its own. Without this one its
    // holders would wait forever.
    if (frames.empty() && !Failed()) error = {Failure::Kind::Damaged, "a picture"};
    if (Failed()) Log::Info("[AnimImageService] {}: {}", request.address.ForLog().substr(0, 300), error);
    timeline.complete = true;
}

AnimImagePlayer::Decoded AnimImagePlayer::Decode(std::shared_ptr<const std::string> file, bool animate,
                                                 const std::stop_token& stop) {
    Decoded decoded;
    Image picture;
    if (SvgPicture::IsSvg(*file)) {
        decoded.svg = std::make_shared<SvgPicture>(*file, stop);
        decoded.size = decoded.svg->Size();
        picture = decoded.svg->DrawFirst(stop);
    } else if (auto reader = animate ? FrameReader::Open(*file) : nullptr) {
        decoded.size = reader->size;
        decoded.animation = std::make_shared<Animation>(Animation{file, std::move(reader)});
        return decoded;
    } else {
        picture = DecodeImage(*file, largestPictureSide);
        decoded.size = ReadImageSize(*file);
    }
    decoded.levels = LevelsOf(std::move(picture));
    constexpr int fineEnough = 64;
    // A small copy is enough to judge by: of 512, 256, 128 and 64 it takes 64. LevelsOf has to
    // supply a copy of at most 64, as the result is used directly.
    decoded.needsLightGround = IsDarkWithoutGround(*std::ranges::find_if(
        decoded.levels, [](const Image& level) { return std::max(level.width, level.height) <= fineEnough; }));
    return decoded;
}

Routine AnimImagePlayer::Upload(std::vector<Image> levels) {
    // A picture 1024 wide goes up in strips of 128 rows, with a wait for the next frame whenever
    // the time is used up.
    constexpr int pixelsAtOnce = 1 << 17;
    TexturePtr texture =
        Texture::Create(levels[0].width, levels[0].height, Texture::Format::Colour, Texture::Filter::Mipmapped);
    for (size_t level = 0; level < levels.size(); level++) {
        const Image& image = levels[level];
        for (int y = 0, rows = std::max(1, pixelsAtOnce / image.width); y < image.height; y += rows)
            while (!TryUpload([&] { texture->UpdateRows(int(level), y, std::min(rows, image.height - y), image); }))
                co_await NextFrame();
    }
    // Added only when all levels are filled, so Publish doesn't show a half-filled texture.
    frames.push_back(std::move(texture));
    timeline.Append(0);
    // On a worker, since freeing so much memory takes time too.
    if (levels[0].pixels.size() > 4 << 20)
        co_await Workers::Run([levels = std::move(levels)](std::stop_token) mutable { return levels = {}, true; });
}

Routine AnimImagePlayer::DecodeAll(std::shared_ptr<Animation> animation) {
    double bytes = 4.0 * size.x * size.y * animation->reader->frameCount;
    timeline.loopCount = animation->reader->loopCount;
    // Not even three frames would fit: 4000 by 3000 needs 144 million bytes for them, above the
    // limit of about 134 million. The file is then decoded again as a still picture, and animated
    // is cleared so that Publish treats it as one.
    if (4.0 * size.x * size.y * 3 > kStreamAboveBytes) {
        auto first =
            co_await Workers::Run([animation](std::stop_token stop) { return Decode(animation->file, false, stop); });
        animated = false;
        if (first) co_await Upload(std::move(first->levels));
        co_return;
    }
    if (!KeptFrames::HaveRoom(bytes)) co_return co_await Stream(std::move(animation));

    // The whole need is claimed before the first frame is decoded, so that animations starting
    // meanwhile count it.
    auto kept = std::make_shared<KeptFrames>(bytes);
    for (bool more = true; more;) {
        auto burst = co_await Workers::Run(
            [animation](std::stop_token stop) { return DecodeBurst(*animation->reader, stop); }, AnimationLane());
        if (!burst) break;
        more = !burst->done;
        for (auto& frame : burst->frames) {
            TexturePtr texture;
            while (!TryUpload([&] { texture = Texture::Create(frame.image); })) co_await NextFrame();
            // The memory counts as used until the last of these frames is freed.
            frames.emplace_back(texture.get(), [texture, kept](Texture*) {});
            // The timeline grows together with frames, as its frame numbers index them. Publish
            // can play what is there while the rest is decoded.
            timeline.Append(frame.milliseconds);
        }
    }
}

Routine AnimImagePlayer::Stream(std::shared_ptr<Animation> animation) {
    auto read = [animation](bool restart) {
        return Workers::Run(
            [animation, restart](std::stop_token) {
                if (restart) animation->reader->Restart();
                return animation->reader->Next();
            },
            AnimationLane());
    };
    TexturePtr texture = Texture::Create(int(size.x), int(size.y));
    double due = 0;
    for (int loop = 0; timeline.loopCount == 0 || loop < timeline.loopCount; loop++)
        for (int index = 0;; index++) {
            auto next = co_await read(loop > 0 && index == 0);
            // No result means that reading failed; a missing frame at index 0 means an empty pass,
            // which an endless animation would otherwise repeat forever.
            if (!next || (!*next && index == 0)) co_return;
            if (!*next) break;
            const FrameReader::Frame& frame = **next;
            co_await Until([&] { return frames.empty() || (seen && Time::UnscaledNow() >= due); });
            while (!TryUpload([&] { texture->UpdateRows(0, 0, frame.image.height, frame.image); }))
                co_await NextFrame();
            frames = {texture};
            streamedFrame = index;
            double seconds = frame.milliseconds / 1000.0;
            // Lateness of up to half a frame is made up: 100 ms due at 1.0 but shown at 1.02 ends
            // at 1.1. Shown at 5.0 after a long pause, it ends at 5.05, and the missed time is
            // dropped.
            due = std::max(due, Time::UnscaledNow() - seconds / 2) + seconds;
        }
}

// Showing.

bool AnimImagePlayer::IsWatched(const Holder& holder) const {
    if (holder.isVisible && !holder.isVisible()) return false;
    // A holder that hasn't been shown anything counts as watched. The order of the tests also
    // keeps frames from being indexed without a frame number.
    return Failed() || !holder.shown || !PicturesInView::Misses(*frames[streamedFrame ? 0 : size_t(*holder.shown)]);
}

int AnimImagePlayer::FrameFor(Holder& holder, int shared, double nowMs) const {
    if (streamedFrame || !animated || timeline.loopCount == 0) return shared;
    bool visible = !holder.isVisible || holder.isVisible(), watched = IsWatched(holder);
    // A holder that becomes visible again gets a fresh cursor, so its animation starts over.
    if (!std::exchange(holder.wasVisible, visible) && visible) holder.cursor = {};
    int frame = holder.cursor.Advance(timeline, nowMs, watched);
    if (watched) Pace::Expect(holder.cursor.Stays(timeline) / 1000);
    return frame;
}

bool AnimImagePlayer::Publish() {
    // True while holders wait for the load, so that the calls go on. IsWatched below relies on a
    // frame or an error being there.
    if (frames.empty() && !Failed()) return !holders.empty();
    double nowMs = Time::UnscaledNow() * 1000;
    seen = animated && std::ranges::any_of(holders, [this](auto& entry) { return IsWatched(*entry.second); });
    int shared = streamedFrame ? *streamedFrame : animated ? sharedCursor.Advance(timeline, nowMs, seen) : 0;
    if (animated && seen) Pace::Expect(sharedCursor.Stays(timeline) / 1000);
    // A callback may subscribe or unsubscribe: the copy keeps the loop and its holders valid, and
    // the check skips those who left meanwhile.
    for (auto& [id, holder] : std::map(holders)) {
        if (!holders.contains(id)) continue;
        int frame = FrameFor(*holder, shared, nowMs);
        // A new holder has no frame number yet, so even a still picture or an error reaches it
        // once.
        if (std::exchange(holder->shown, frame) == frame) continue;
        ImageResult result{nullptr, svg, size, needsLightGround, animated, frame, error};
        if (!Failed()) result.texture = frames[streamedFrame ? 0 : size_t(frame)];
        Guarded("AnimImagePlayer.Publish", [&, &told = *holder] { told.onFrame(result); });
    }
    // Holders of a still picture or an error have been told all there is, so only animations need
    // further calls.
    return animated && !Failed() && !holders.empty();
}

} // namespace lumora
