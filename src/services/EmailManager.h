#pragma once

#include "services/Outbox.h"

#include <map>

namespace lumora {

/// Sends e-mail through a mail service's web interface. One that finds no connection goes out later; how it ends is
/// only logged.
class EmailManager : public Outbox, public Singleton<EmailManager> {
public:
    struct Email {
        std::string subject, textBody, htmlBody;
        std::vector<std::string> toEmail;
        std::string fromEmail, replyEmail;
        /// Without a name or a file nothing is attached; without a type, the file's ending tells it.
        std::string attachFileName;
        Path attachFile;
        std::string mimeType;
        /// Empty: the edition's.
        std::string key, url;
    };

    void Awake() override;
    void SendEmail(const Email& email);

private:
    std::optional<HttpRequest> RequestFor(const Json& content) override;
    Outcome Judge(const Json& content, const HttpResponse& answer) override;

    /// By the service's address. A key is never written beside the mail that waits.
    std::map<std::string, std::string> keys;
};

} // namespace lumora
