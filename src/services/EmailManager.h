#pragma once

#include "services/Outbox.h"

#include <map>

namespace lumora {

/// Sends e-mail through a mail service's web interface. Without a connection, mail is sent later. The result is only
/// logged.
class EmailManager : public Outbox, public Singleton<EmailManager> {
public:
    struct Email {
        std::string subject, textBody, htmlBody;
        std::vector<std::string> toEmail;
        std::string fromEmail, replyEmail;
        /// Without a name or a file nothing is attached. Without a type, the file's ending decides about it.
        std::string attachFileName;
        Path attachFile;
        /// Sent in place of the file's own bytes, unless empty.
        std::string attachContent;
        std::string mimeType;
        /// Empty: the edition's values are used.
        std::string key, url;
    };

    void Awake() override;
    void SendEmail(const Email& email);

private:
    std::optional<HttpRequest> RequestFor(const Json& content) override;
    Outcome Judge(const Json& content, const HttpResponse& answer) override;
    /// The address of the service that takes a letter.
    std::string ServiceFor(const Json& content) const;

    /// The keys by the service's address. A key is never written into the file of a waiting mail.
    std::map<std::string, std::string> keys;
};

} // namespace lumora
