/*
 * Loads and shows the models of the node a user has entered. Each record gets an object with a
 * controller at once, while each address is imported only once, into `loadedModels`. One routine
 * per controller waits for that entry and then sets the model up, at most one in a frame.
 * Resetting the panorama stops the routines and removes everything. Failures go to the author, and
 * mostly to the user too.
 */
#include "media/models/ModelLoader.h"

#include "content/TellAuthor.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "media/models/FloorManager.h"
#include "media/models/ModelImport.h"
#include "media/models/SkyboxLightingManager.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

/// The address as the tour wrote it; `x_url` is empty when that was refused.
const std::string& WrittenAddressOf(const Record& record) {
    return record.Has("file") ? record["file"] : record["url"];
}

} // namespace

ModelLoader& ModelLoader::Build() {
    Object::Create("Floors").Add<FloorManager>();
    Object::Create("SkyboxLightingManager").Add<SkyboxLightingManager>();
    return Object::Create("ModelLoader").Add<ModelLoader>();
}

void ModelLoader::Awake() {
    // A second loader must not listen, or each model would be loaded twice.
    if (!Claim(*this)) return;
    EventManager::onResetPanorama.Add(*this, [this] { ResetModels(); });
    EventManager::onTourNodeChanged.Add(*this, [this](const std::string& nodeId, auto&) { LoadModels(nodeId); });
}

std::vector<Record> ModelLoader::ModelsOf(const std::string& nodeId) {
    std::vector<Record> models;
    int set = TourState::NodeSetIndex(nodeId);
    // A negative index means that the node belongs to no set.
    if (set < 0 || !Customization::Get().appSettings.allowModels) return models;
    for (auto& eye : TourState::open.eyeNodePairs[size_t(set)]) {
        // Both eyes see all models, so a model that both nodes name is made only once.
        size_t ofFirstEye = models.size();
        for (const Record& record : TourState::RecordsOf(TourState::open.modelDict, eye)) {
            const std::string& address = WrittenAddressOf(record);
            // Compared only with the first eye's models: one that a single node names twice,
            // perhaps at two places, is made twice.
            bool known = std::ranges::count(std::span(models).first(ofFirstEye), address, WrittenAddressOf) > 0;
            if (!address.empty() && !known) models.push_back(record);
        }
    }
    return models;
}

void ModelLoader::LoadModels(const std::string& nodeId) {
    // Kept so that IsLoading can tell whether objects are still being added.
    placing = StartRoutine(LoadModelsOneAtATime(ModelsOf(nodeId)));
}

// Takes the records by value, since they must last over the frames it waits.
Routine ModelLoader::LoadModelsOneAtATime(std::vector<Record> records) {
    for (const Record& record : records) {
        LoadModel(record["x_url"], record);
        co_await NextFrame();
    }
}

ModelController& ModelLoader::LoadModel(const std::string& url, const Record& hotspotData) {
    std::string name = FileNameForUser(url.empty() ? WrittenAddressOf(hotspotData) : url);
    size_t number = GetObject().Children().size();
    // If "car" is there already as the only child, the next one is named "car_1".
    Object& object = Object::Create(GetObject().Child(name) ? fmt::format("{}_{}", name, number) : name, GetObject());
    object.tag = "Model";
    auto& controller =
        object.Add<ModelController>(hotspotData, ParseData(hotspotData["id"], hotspotData["description"]));
    // Only the first model with an address starts an import. Three hotspots with the same file
    // make one import and three controllers, which all wait for the same entry.
    if (loadedModels.try_emplace(url).second) StartRoutine(RunImport(url, name, hotspotData["id"]));
    StartRoutine(SetUpWhenImported(controller, url));
    return controller;
}

Routine ModelLoader::RunImport(std::string url, std::string name, std::string id) {
    // An import holds its files and a reader until it is over: a place full of models must not hold them all at once.
    constexpr int mostAtOnce = 4;
    while (importing == mostAtOnce) co_await NextFrame();
    // No wait lies between the check and this line, so no other routine can take the place in
    // between.
    importing++;
    double start = Time::Real();
    ModelImport import;
    Failure failure;
    try {
        co_await import.Run(TourState::Named(url));
        Log::Info("[ModelLoader] {} is there after {:.3f} s", WithoutSecrets(url), Time::Real() - start);
    } catch (const std::exception& error) {
        Log::Error("[ModelLoader] {}: {}", WithoutSecrets(url), error.what());
        failure = FailureOf(error);
        import.flaws.clear();
    }
    // Reached after a failure too, as the catch does not throw again. A stopped routine does not
    // come here, which is why ResetModels sets the count to zero.
    importing--;
    // Marked as over even without a model, or the controllers would wait for it without end.
    loadedModels[url] = {import.model, true};
    for (auto& flaw : import.flaws) EventManager::onAuthorError(fmt::format("The model \"{}\": {}", name, flaw));
    if (!failure) co_return;
    TellAuthor("model", id, url.empty() ? name : url, failure);
    // When the whole place can't be loaded, the user is told that already.
    co_await Until([] { return NodeState::texturesLoaded; });
    if (NodeState::totalImages == 0 || NodeState::TilesShown() > 0)
        Dialogs::Get().ShowError(
            LanguageTools::GetTranslation("Model/NotLoadedText", {}, {name, ReasonForUser(failure)}),
            LanguageTools::GetTranslation("Model/NotLoaded"));
}

Routine ModelLoader::SetUpWhenImported(Ref<ModelController> controller, std::string url) {
    // Counts from the start of the wait until the model is set up or given up, which is what
    // IsLoading reports.
    waiting++;
    // The place's own pictures come first: they would wait for the frame that first draws a model.
    auto picturesStand = [] { return NodeState::texturesLoaded || NodeState::totalImages == 0; };
    // A failed import need not wait for the pictures. The frame check spreads the set-ups: five
    // models that are ready together take five frames.
    co_await Until([=, this] {
        const auto& loaded = loadedModels[url];
        return loaded.over && (!loaded.model || picturesStand()) && lastSetUpFrame != Time::Frame();
    });
    waiting--;
    // The controller may have gone during the wait.
    if (!controller || !loadedModels[url].model) co_return;
    // Noted before the work, so that others who wake in this frame go on waiting.
    lastSetUpFrame = Time::Frame();
    controller->ModelLoaded(*loadedModels[url].model);
}

// Bad options do not cost the model: the user and the author are told, and it is shown with the
// default ones.
ModelOptions ModelLoader::ParseData(const std::string& hotspotId, const std::string& description) const try {
    ModelOptions options = ModelOptions::Parse(description);
    // Unknown options are only reported, and the others still apply.
    if (!options.unknown.empty())
        EventManager::onAuthorError(
            fmt::format("The model \"{}\" has options that mean nothing: {}", hotspotId, options.unknown));
    return options;
} catch (const std::exception& error) {
    std::string text =
        LanguageTools::GetTranslation("Model/OptionsText", {}, {GetObject().Name(), hotspotId, error.what()});
    Dialogs::Get().ShowError(text, LanguageTools::GetTranslation("Model/OptionsTitle"));
    EventManager::onAuthorError(
        fmt::format("The options of the model \"{}\" are left out: {}", hotspotId, error.what()));
    return {};
}

void ModelLoader::ResetModels() {
    // Comes first: a routine still running would write to the entries and use the controllers that
    // go next.
    StopRoutines();
    GetObject().DestroyChildren();
    loadedModels.clear();
    // The stopped routines no longer count themselves down. Left as they were, the numbers would
    // block new imports and keep IsLoading true.
    waiting = importing = 0;
    if (auto* floors = FloorManager::Instance()) floors->Reset();
}

std::vector<ModelController*> ModelLoader::Controllers() {
    // Without a loader there are no models, and the list is empty.
    return Instance() ? The().GetObject().GetAllBelow<ModelController>() : std::vector<ModelController*>();
}

bool ModelLoader::IsLoading() {
    auto* loader = Instance();
    // `placing` covers the frames in which records still wait for their object and are not yet
    // counted.
    return loader && (loader->placing.Running() || loader->waiting > 0);
}

} // namespace lumora
