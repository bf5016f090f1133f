#include "learning/quiz/SavedQuizzes.h"

#include "engine/base/Digests.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "foundation/storage/StorageManager.h"
#include "learning/quiz/QuizSnapshot.h"
#include "services/FileLane.h"

#include <nlohmann/json.hpp>

#include <algorithm>

namespace lumora {

namespace {

constexpr const char* movedTours = "MovedTours";

Path Folder() { return Path(StorageManager::configPath) / "QuizState"; }

std::string NameFor(const std::string& user, const std::string& tour) {
    return Sha256(tour + "|" + user).substr(0, 16) + ".json";
}

/// Reads a file that holds this text: to look for it is quicker than to read the JSON of all.
std::optional<QuizSnapshot> ReadWith(std::string_view text, const Path& file) {
    auto json = ReadFile(file);
    return json && json->find(text) != json->npos ? QuizSnapshot::FromJson(*json) : std::nullopt;
}

std::optional<QuizSnapshot> ReadOf(const std::string& user, const Path& file) {
    auto snapshot = ReadWith(WriteJson(user), file);
    return snapshot && snapshot->username == user ? std::move(snapshot) : std::nullopt;
}

/// Moves a quiz to the place for the user and the tour that it has now, unless something is saved there.
void Move(const Path& saved, const QuizSnapshot& quiz) {
    Path place = saved.parent_path() / NameFor(quiz.username, Address::OfTour(quiz.tourId).Text());
    std::error_code problem;
    if (std::filesystem::exists(place, problem)) return;
    if (WriteFile(place, quiz.ToJson())) std::filesystem::remove(saved, problem);
}

/// The names that older players had for a tour: its folder, or the file by a detour.
bool IsOpenTour(const std::string& olderText) {
    std::string text = WithoutCredentials(Address::OfTour(olderText).Text());
    return text == WithoutCredentials(TourState::tour.Text()) ||
           text == WithoutCredentials(TourState::tour.Folder().Text());
}

} // namespace

Path SavedQuizzes::PathFor(const std::string& user, const std::string& tour) { return Folder() / NameFor(user, tour); }

bool SavedQuizzes::HasAnyOf(const std::string& user) {
    return std::ranges::any_of(FilesIn(Folder(), ".json"), [&](const Path& saved) {
        auto quiz = ReadOf(user, saved);
        return quiz && !quiz->results.Empty();
    });
}

void SavedQuizzes::FollowUser(FileLane& disk, const std::string& from, const std::string& to) {
    disk.Do([folder = Folder(), from, to] {
        for (const Path& saved : FilesIn(folder, ".json")) {
            auto quiz = ReadOf(from, saved);
            if (!quiz) continue;
            quiz->username = to;
            Move(saved, *quiz);
        }
    });
}

void SavedQuizzes::FollowTour(const std::string& from, const std::string& to) {
    std::string before = Address::OfTour(from).Text(), now = Address::OfTour(to).Text();
    if (before == now) return;
    KeyValueStore& store = KeyValueStore::Get();
    store.SetText(movedTours, store.GetText(movedTours).value_or("") + before + "\n" + now + "\n");
}

void SavedQuizzes::MoveToNewPlaces() {
    std::vector<std::string> moved = Split(KeyValueStore::Get().GetText(movedTours).value_or(""), "\n");
    if (moved.size() < 2) return;
    for (const Path& saved : FilesIn(Folder(), ".json")) {
        auto quiz = ReadWith({}, saved);
        if (!quiz) continue;
        std::string before = Address::OfTour(quiz->tourId).Text(), now = before;
        for (size_t i = 0; i + 1 < moved.size(); i += 2)
            if (now == moved[i] || (moved[i].ends_with('/') && now.starts_with(moved[i])))
                now = moved[i + 1] + now.substr(moved[i].size());
        if (now == before) continue;
        quiz->tourId = now;
        Move(saved, *quiz);
    }
    KeyValueStore::Get().Remove(movedTours);
}

void SavedQuizzes::AdoptOlderFile(const Path& file, const std::string& user) {
    std::error_code problem;
    if (std::filesystem::exists(file, problem)) return;
    std::string folder = TourState::tour.Folder().Text();
    folder = folder.substr(folder.rfind('/', folder.size() - 2) + 1);
    for (const Path& other : FilesIn(file.parent_path(), ".json")) {
        auto quiz = ReadWith(folder, other);
        if (quiz && quiz->username == user && IsOpenTour(quiz->tourId))
            return std::filesystem::rename(other, file, problem);
    }
}

} // namespace lumora
