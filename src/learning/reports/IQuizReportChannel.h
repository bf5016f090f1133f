#pragma once

#include "foundation/edition/AppQuestionSettings.h"
#include "learning/quiz/QuizSettings.h"
#include "learning/reports/QuizReportData.h"
#include "learning/reports/ReportReceipt.h"

#include <functional>
#include <memory>

namespace lumora {

/// A form in which a quiz's result leaves the player.
class IQuizReportChannel {
public:
    using Data = std::shared_ptr<const QuizReportData>;
    /// Makes the file's text, and a free name for it, on any thread. `ownEarlier` is the file that the same quiz wrote
    /// before.
    using Writing = std::function<ReportText(const Path& ownEarlier)>;

    virtual ~IQuizReportChannel() = default;
    virtual std::string ChannelName() const = 0;
    virtual std::string FileExtension() const { return "." + ChannelName(); }
    /// Whether the quiz wants this report, and the edition allows it.
    virtual bool IsEnabled(const QuizSettings& settings) const = 0;
    virtual bool IsAllowed(const AppQuestionSettings& edition) const = 0;
    /// Whether an e-mail may have this report attached.
    virtual bool IsMailed() const { return false; }
    /// Reads the necessary data from the scene, and returns a function for the slow part: null for a channel without a
    /// file. Generate and that function throw the reason of a failure.
    virtual Writing Generate(Data data, const QuizSettings& settings) = 0;
};

} // namespace lumora
