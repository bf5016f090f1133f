/*
 * Registers the self-tests and the developers' probes as types that an edition can place, each
 * with a short description. It creates none of them here. Some are tests with a result, others are
 * components that watch or measure while they are in the scene. The includes are needed because
 * each type is a template argument.
 */
#include "editions/workshop/Placeables.h"

#include "editions/workshop/AddTourSmokeTest.h"
#include "editions/workshop/ContentTests.h"
#include "editions/workshop/QuizOutcomeTest.h"
#include "editions/workshop/ReportTests.h"
#include "editions/workshop/SelfTestPanel.h"
#include "editions/workshop/StorageTests.h"
#include "editions/workshop/SvgDisplaySmokeTest.h"
#include "editions/workshop/VideoTests.h"
#include "editions/workshop/WebTests.h"
#include "editions/workshop/ZipTest.h"
#include "editions/workshop/probes/DebugLogs.h"
#include "editions/workshop/probes/DebugWatchers.h"
#include "editions/workshop/probes/ProbeMenu.h"
#include "editions/workshop/server/ApiTestRunner.h"
#include "foundation/edition/Placement.h"

namespace lumora {

void AddWorkshopPlaceables() {
    Placement::Add<SelfTestPanel>("shows and prints what the self-tests find");
    // Its tests run only if the edition's `serverUrlV2` is set; otherwise it logs a warning and
    // ends.
    Placement::Add<ApiTestRunner>("tests what speaks with the edition's server, without one");
    Placement::Add<QuizOutcomeTest>("tests what follows an answer to a question");
    Placement::Add<HtmlReportChannelTest>("writes a quiz's report as a web page, and reads it");
    // "The same" refers to the description in the line above, so these two belong together in this
    // order.
    Placement::Add<PdfReportChannelTest>("the same as a PDF, with and without a signature");
    Placement::Add<PdfSpikeTest>("a page with all the blocks of a printed report");
    Placement::Add<AddTourSmokeTest>("works the panel that adds a tour");
    Placement::Add<SvgDisplaySmokeTest>("puts SVG pictures up in every way in which they are shown");
    // It lists only the direct children of its own object, so probes have to be placed below it to
    // appear.
    Placement::Add<ProbeMenu>("a list of the objects below it, to switch them and to start what they offer");
    Placement::Add<WebTests>("times how a file is fetched in two ways");
    Placement::Add<ZipTest>("packs a folder and unpacks an archive");
    // It also offers a developer command, so below a ProbeMenu it gets a button that loads the
    // file.
    Placement::Add<CacheTests>("loads a file through the cache");
    // If the server's header gives no usable name, the file is stored as DownloadedFile.zip.
    Placement::Add<FileDownloaderTest>("downloads a file under the name that its server gives it");
    Placement::Add<CubeCellsTracerTester>("times how a panorama finds the tiles in view");
    Placement::Add<StorageTests>("tells the log which places for files there are");
    Placement::Add<VideoTest>("plays a film on a board");
    Placement::Add<MediaPlayerVideoTest>("plays a film all around, in two ways");
    Placement::Add<DebugLogger>("a board with the last lines of the log");
    Placement::Add<DebugLogBroadcaster>("sends the log to the whole network, where it may leave the device");
    Placement::Add<DebugMedia>("tells the log about the film player on its object");
    Placement::Add<DebugPosition>("tells the log where its object moves");
    Placement::Add<DebugRotations>("shows how camera and pointer are turned");
}

} // namespace lumora
