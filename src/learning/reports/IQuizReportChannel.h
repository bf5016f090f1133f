#pragma once

#include "foundation/edition/AppQuestionSettings.h"
#include "learning/quiz/QuizSettings.h"
#include "learning/reports/QuizReportData.h"
#include "learning/reports/ReportReceipt.h"

#include <functional>
#include <memory>

namespace lumora {

/// One way in which a quiz's result leaves the player.
class IQuizReportChannel {
public:
    using Data = std::shared_ptr<const QuizReportData>;
    /// Makes the file's text and room for it, on any thread. It is told which file the same quiz wrote before.
    using Writing = std::function<ReportText(const Path& ownEarlier)>;

    virtual ~IQuizReportChannel() = default;
    virtual std::string ChannelName() const = 0;
    virtual std::string FileExtension() const { return "." + ChannelName(); }
    /// The quiz asks for it; the edition permits it.
    virtual bool IsEnabled(const QuizSettings& settings) const = 0;
    virtual bool IsAllowed(const AppQuestionSettings& edition) const = 0;
    /// Takes what it needs from the scene, and leaves the slow rest to its answer: null for a channel without a file.
    /// Both throw the reason of a failure.
    virtual Writing Generate(Data data, const QuizSettings& settings) = 0;
};

} // namespace lumora
