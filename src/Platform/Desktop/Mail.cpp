#include "Mail.h"

#include "Portal.h"

#include <QDBusMetaType>
#include <QDBusUnixFileDescriptor>
#include <QFile>

#include <stdexcept>

namespace Platform {

namespace {

PortalQuestion ToPortalQuestion(const Mail& mail) {
    qDBusRegisterMetaType<QList<QDBusUnixFileDescriptor>>();
    QVariantMap options{{"subject", mail.subject}, {"body", mail.body}};
    if (!mail.recipient.isEmpty()) options["address"] = mail.recipient;
    QFile file(mail.attachment);
    if (file.open(QFile::ReadOnly))
        options["attachment_fds"] = QVariant::fromValue(QList{QDBusUnixFileDescriptor(file.handle())});
    return {.interface = "Email", .method = "ComposeEmail", .arguments = {}, .options = options};
}

QStringList ToArguments(const Mail& mail) {
    QStringList arguments{"--utf8"};
    if (!mail.subject.isEmpty()) arguments << "--subject" << mail.subject;
    if (!mail.body.isEmpty()) arguments << "--body" << mail.body;
    if (!mail.attachment.isEmpty()) arguments << "--attach" << mail.attachment;
    if (!mail.recipient.isEmpty() && !mail.recipient.startsWith('-')) arguments << mail.recipient;  // not an option
    return arguments;
}

}  // namespace

Async::Task<> ComposeMailAsync(Mail mail, std::stop_token token) {
    if (co_await AskPortalAsync(ToPortalQuestion(mail), token)) co_return;
    if (co_await RunDesktopCommandAsync("xdg-email", ToArguments(mail), token)) co_return;
    throw std::runtime_error("No mail program has taken the message");
}

}  // namespace Platform
