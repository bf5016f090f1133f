#include "editions/workshop/Placeables.h"

#include "editions/workshop/ApiTestRunner.h"
#include "editions/workshop/QuizOutcomeTest.h"
#include "editions/workshop/ReportTests.h"
#include "foundation/edition/Placement.h"

namespace lumora {

void AddWorkshopPlaceables() {
    Placement::Add<ApiTestRunner>("tests what speaks with the edition's server, without one");
    Placement::Add<QuizOutcomeTest>("tests what follows an answer to a question");
    Placement::Add<HtmlReportChannelTest>("writes a quiz's report as a web page, and reads it");
    Placement::Add<PdfReportChannelTest>("the same as a PDF, with and without a signature");
    Placement::Add<PdfSpikeTest>("a page with all the blocks of a printed report");
}

} // namespace lumora
