#pragma once

#include "media/models/ModelController.h"

#include <map>

namespace lumora {

/// Puts the models of each node into the scene, and takes them away with it. Hotspots that name one address share one
/// import.
class ModelLoader : public Component, public Singleton<ModelLoader> {
public:
    /// With the floor and the light of models.
    static ModelLoader& Build();
    void Awake() override;

    /// Those of the node and of its other eye; none where the edition allows no models.
    static std::vector<Record> ModelsOf(const std::string& nodeId);
    /// One in each frame.
    void LoadModels(const std::string& nodeId);
    ModelController& LoadModel(const std::string& url, const Record& hotspotData);
    /// Also calls off what is on its way.
    void ResetModels();

    /// Of the node that is shown: those that stand, are on their way or have failed.
    static std::vector<ModelController*> Controllers();
    /// Whether one of them has yet to come.
    static bool IsLoading();

private:
    struct Import {
        std::shared_ptr<const Model> model;
        bool over = false;
    };
    Routine LoadModelsOneAtATime(std::vector<Record> records);
    Routine RunImport(std::string url, std::string name);
    Routine SetUpWhenImported(Ref<ModelController> controller, std::string url);
    ModelOptions ParseData(const std::string& hotspotId, const std::string& description) const;

    /// By address.
    std::map<std::string, Import> loadedModels;
    RoutineHandle placing;
    int importing = 0;
    /// Controllers without their model yet. One of them gets it in a frame.
    int waiting = 0;
    long lastSetUpFrame = -1;
};

} // namespace lumora
