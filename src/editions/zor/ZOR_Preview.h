#pragma once

#include "editions/zor/Tables.h"
#include "library/CardFace.h"
#include "library/TourCardReader.h"

#include <string>

namespace lumora {

/// The card of a tour. A click plays it: its copy on this device where there is one, else from the web.
class ZOR_Preview : public Component {
public:
    /// Hidden until a page shows it. With `header`, the tour's own title picture stands in place of its name.
    static ZOR_Preview& Create(const DB::Tours& tour, bool header, Rectangle& parent);
    void OnEnable() override;

    void Play();
    /// Whether there is a copy, and so whether it can be played, may have changed.
    void LookForCopy();

    DB::Tours tourData;
    std::string onlineUrl, packageUrl;
    /// Where the copy lies or would lie, with its last "/", and its tour file. Empty without a package.
    std::string storagePath, storageUrl;
    bool isStored = false;
    CardFace face;

private:
    void Init(const DB::Tours& tour, bool header);
    std::string PictureAddress(std::string_view file) const;
    Routine ReadTitle();
    Routine LoadPictures();
    void ShowHeader();

    bool useHeader = false;
    TourFacts facts;
    Ref<Picture> headerImage;
};

} // namespace lumora
