#pragma once

#include <Net/Devices/TavuServer.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Support/Places.h>

#include <QFile>

/// A server's answer as `TavuContainer`.
inline std::shared_ptr<TavuNet::TavuContainer> ReadContainer(QByteArray xml,
                                                             QString address = "/library/sections/1/all",
                                                             std::shared_ptr<const TavuNet::TavuClient> client = {}) {
    return TavuNet::TavuContainer::FromXml(std::move(client), std::move(address), std::move(xml));
}

/// A container from tests/Fixtures/containers/.
inline std::shared_ptr<TavuNet::TavuContainer> ReadContainerFile(
    const QString& name, std::shared_ptr<const TavuNet::TavuClient> client = {}) {
    QFile file(Fixture("containers/" + name));
    if (!file.open(QIODevice::ReadOnly)) qFatal("No fixture %s", qPrintable(name));
    return ReadContainer(file.readAll(), "/library/sections/1/all", std::move(client));
}

/// The only item of a container with these attributes and children: `ReadItem("<Track title='Low Tide'/>")`.
inline std::shared_ptr<TavuNet::TavuItem> ReadItem(const QByteArray& element,
                                                   const QByteArray& containerAttributes = {},
                                                   std::shared_ptr<const TavuNet::TavuClient> client = {}) {
    return ReadContainer("<MediaContainer " + containerAttributes + ">" + element + "</MediaContainer>",
                         "/library/metadata/12", std::move(client))
        ->Children()
        .at(0);
}

/// A server with one connection, and the properties that a test wants them to have.
struct Attic {
    TavuNet::TavuConnectionType type = TavuNet::TavuConnectionType::Remote;
    TavuNet::ConnectionOwnership ownership = TavuNet::ConnectionOwnership::Shared;
    TavuNet::ConnectionCapabilities capabilities = {};
    QString address = "http://attic.example:32400";
    const char* version = "";

    std::shared_ptr<const TavuNet::TavuClient> Client() const {
        const auto server = std::make_shared<TavuNet::TavuServer>("attic");
        server->name = "Attic";
        server->capabilities = capabilities;
        server->product = "Tavu Media Server";
        server->version = QVersionNumber::fromString(version);
        const auto connection = std::make_shared<TavuNet::TavuConnection>(QUrl(address));
        connection->type = type;
        connection->ownership = ownership;
        server->AddOrReplaceConnection(connection);
        return std::make_shared<TavuNet::TavuClient>(connection);
    }
};
