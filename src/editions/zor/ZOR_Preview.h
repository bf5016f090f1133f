#pragma once

#include "editions/zor/Tables.h"
#include "library/CardFace.h"
#include "library/TourCardReader.h"

#include <string>

namespace lumora {

/// The card of a tour. A click plays the copy on this device if there is one, otherwise the tour on the web.
class ZOR_Preview : public Component {
public:
    /// The new card is hidden until a page shows it. With `header`, the tour's own title picture replaces its name.
    static ZOR_Preview& Create(const DB::Tours& tour, bool header, Rectangle& parent);
    void OnEnable() override;

    void Play();
    /// Checks whether there is a copy on this device. The tour may be playable or not depending on it.
    void LookForCopy();
    /// Shows the tour's title and picture, unless they are there already.
    void ReadTour();

    DB::Tours tourData;
    std::string onlineUrl, packageUrl;
    /// The folder of the copy (even if there is none yet), with a "/" at the end, and the tour's file in it. Empty
    /// without a package.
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
