#include "services/Outbox.h"

#include "content/InternetManager.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/storage/Addresses.h"

#include <nlohmann/json.hpp>

namespace lumora {

static void SetLetterAside(const Path& file) {
    Path refused = file.parent_path() / "Refused";
    std::filesystem::create_directories(refused);
    std::filesystem::rename(file, refused / file.filename());
}

void Outbox::Open(Path place, std::function<void()> readWithThem) {
    folder = std::move(place);
    InternetManager::onInternetAvailable.Add(*this, [this] { TryNow(); });
    auto left = std::make_shared<std::list<Letter>>();
    auto read = [left, folder = folder, inUse = inUse, readWithThem = std::move(readWithThem)] {
        if (!inUse->Share(folder)) return;
        if (readWithThem) Guarded("Outbox.Open", readWithThem);
        for (const Path& file : FilesIn(folder, ".json")) {
            auto content = ParseJson(ReadFile(file).value_or(""));
            if (content && content->is_object()) {
                left->push_back({file, std::make_shared<Json>(std::move(*content)), true});
            } else {
                Log::Error("[Outbox Open] {} can't be read and is set aside", file.string());
                SetLetterAside(file);
            }
        }
    };
    disk.Do(read, [this, left](auto&) {
        // The numbers must go on rising even when the clock was set back.
        if (!left->empty()) lastNumber = std::max<int64_t>(lastNumber, std::atoll(left->back().file.stem().c_str()));
        letters.splice(letters.begin(), *left);
        Opened();
        open = true;
        SendNext();
    });
}

void Outbox::Add(Json content) {
    lastNumber = std::max<int64_t>(lastNumber + 1, Time::Wall().time_since_epoch() / std::chrono::milliseconds(1));
    Letter letter{folder / fmt::format("{:015}-{}.json", lastNumber, NewUuid().substr(0, 8)),
                  std::make_shared<Json>(std::move(content))};
    letters.push_back(letter);
    // When the disk is full, the letter is sent from memory.
    disk.Do(
        [letter, inUse = inUse] {
            WriteFileOrThrow(letter.file, WriteJson(*letter.content), FileAccess::OwnerOnly);
            if (!inUse->Held()) inUse->Share(letter.file.parent_path());
        },
        [this, file = letter.file](auto&) {
            if (auto found = std::ranges::find(letters, file, &Letter::file); found != letters.end())
                found->written = true;
            SendNext();
        });
}

void Outbox::Withdraw(const Path& file) {
    disk.Do([file] { std::filesystem::remove(file); });
    letters.remove_if([file](const Letter& letter) { return letter.file == file; });
}

void Outbox::SendNext() {
    if (!open || sending) return;
    for (const Letter& letter : letters) {
        if (!letter.written) return;
        std::optional<HttpRequest> request;
        Guarded("Outbox.RequestFor", [&] { request = RequestFor(*letter.content); });
        if (!request) continue;
        std::string server = GetBasePath(request->address.Text());
        if (resting.contains(server)) continue;
        request->timeout = 60;
        sending = Http::Send(std::move(*request));
        return sending->Then([this, letter, server](auto& answer) { Answered(letter, server, answer); });
    }
}

bool Outbox::IsOwn(const Json& content) {
    if (content.contains("edition")) return content["edition"] == Customization::Get().Name();
    return content.value("app_name", AppInfo::appName) == AppInfo::appName;
}

Outbox::Outcome Outbox::UsualOutcome(const HttpResponse& answer) {
    if (answer.Ok()) return Outcome::Delivered;
    using enum Failure::Kind;
    bool wasAnswered = answer.error == Refused || answer.error == Redirected;
    if (answer.error == BadAddress || answer.error == InternetOff || answer.error == OwnNetwork)
        return Outcome::Refused;
    bool passes = !wasAnswered || answer.status == 408 || answer.status == 429 || answer.status >= 500;
    return passes ? Outcome::Later : Outcome::Refused;
}

Outbox::Outcome Outbox::OutcomeAtEditions(const HttpResponse& answer) {
    // With 302 and 303, servers also confirm what they have taken: that must not come again at each start.
    bool isMoved = answer.status == 301 || answer.status == 307 || answer.status == 308;
    bool isWrongKey = answer.status == 401;
    bool isWrongAddress = isMoved || answer.status == 404 || answer.error == Failure::Kind::BadAddress;
    return isWrongKey || isWrongAddress ? Outcome::NextStart : UsualOutcome(answer);
}

void Outbox::Answered(const Letter& letter, const std::string& server, const HttpResponse& answer) {
    Outcome outcome = Judge(*letter.content, answer);
    if (outcome == Outcome::Later) {
        resting.insert(server);
        if (!rest.Running()) rest = StartRoutine(Rest());
    } else {
        if (outcome == Outcome::Refused) disk.Do([file = letter.file] { SetLetterAside(file); });
        if (outcome == Outcome::NextStart)
            std::erase_if(letters, [&letter](const Letter& each) { return each.file == letter.file; });
        else
            Withdraw(letter.file);
        if (resting.empty()) pause = firstPause;
    }
    sending.reset();
    SendNext();
}

Routine Outbox::Rest() {
    co_await RealSeconds(std::exchange(pause, std::min(2 * pause, longestPause)));
    TryNow();
}

void Outbox::TryNow() {
    std::exchange(rest, {}).Stop();
    resting.clear();
    SendNext();
}

void Outbox::Flush() {
    if (letters.empty()) return;
    auto end = std::chrono::steady_clock::now() + std::chrono::seconds(2);
    while ((sending || disk.Busy()) && std::chrono::steady_clock::now() < end) {
        WaitForPosted(0.05);
        RunPosted();
    }
}

} // namespace lumora
