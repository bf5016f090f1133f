#pragma once

#include "media/models/ModelController.h"

#include <map>

namespace lumora {

/// Puts the models of a node into the scene, and removes them with it. Hotspots with the same address share one import.
class ModelLoader : public Component, public Singleton<ModelLoader> {
public:
    /// Also makes the floors and the light for models.
    static ModelLoader& Build();
    void Awake() override;

    /// The models of the node and of the other eye's node; none when the edition allows no models.
    static std::vector<Record> ModelsOf(const std::string& nodeId);
    /// Shows one model in each frame.
    void LoadModels(const std::string& nodeId);
    ModelController& LoadModel(const std::string& url, const Record& hotspotData);
    /// Also calls off running imports.
    void ResetModels();

    /// The controllers of the present node: of models that are shown, are loading or have failed.
    static std::vector<ModelController*> Controllers();
    /// Whether a model of the present node is still loading.
    static bool IsLoading();

private:
    struct Import {
        std::shared_ptr<const Model> model;
        bool over = false;
    };
    Routine LoadModelsOneAtATime(std::vector<Record> records);
    /// `id`: the hotspot that names the model first.
    Routine RunImport(std::string url, std::string name, std::string id);
    Routine SetUpWhenImported(Ref<ModelController> controller, std::string url);
    ModelOptions ParseData(const std::string& hotspotId, const std::string& description) const;

    /// The imports by address.
    std::map<std::string, Import> loadedModels;
    RoutineHandle placing;
    int importing = 0;
    /// The number of controllers that still wait for their model. In each frame, one of them gets it.
    int waiting = 0;
    long lastSetUpFrame = -1;
};

} // namespace lumora
