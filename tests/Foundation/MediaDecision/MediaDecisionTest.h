#pragma once

#include <Foundation/Events/EventManager.h>
#include <Foundation/MediaDecision/MediaDecisionEngine.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>

#include <Support/Await.h>
#include <Support/Containers.h>
#include <Support/FakeNetwork.h>

/// A device with one server, "attic", which can convert all media.
struct MediaDecisionTest : testing::Test {
    using Capability = TavuNet::ConnectionCapability;

    MediaDecisionTest() {
        TavuNet::TavuDefaultHttpHeaders::SetCurrent({.clientIdentifier = "desk-1",
                                                     .clientCapabilities = "videoDecoders=h264",
                                                     .deviceName = "Desk & Lamp",
                                                     .device = "x64",
                                                     .platform = "Windows",
                                                     .platformVersion = "12.5.0.0",
                                                     .product = "Tavu for Windows",
                                                     .version = "4.0.0.0",
                                                     .clientPlatform = "Windows",
                                                     .clientProfileName = "Windows 10 Desktop"});
        attic = AddServer("attic", "http://10.0.0.5:32400", "0.9.16.0",
                          Capability::VideoTranscoder | Capability::AudioTranscoder | Capability::SubtitlesTranscoder);
    }

    std::shared_ptr<TavuNet::TavuServer> AddServer(const char* id, const QString& address, const char* version,
                                                   TavuNet::ConnectionCapabilities capabilities) {
        const auto server = std::make_shared<TavuNet::TavuServer>(id);
        server->name = id;
        server->product = "Tavu Media Server";
        server->version = QVersionNumber::fromString(version);
        server->capabilities = capabilities;
        server->isOnOurNetwork = true;
        const auto connection = std::make_shared<TavuNet::TavuConnection>(QUrl(address));
        connection->ownership = TavuNet::ConnectionOwnership::Owned;
        connection->SetConnectionState(TavuNet::ConnectionState::Available);
        connection->SetIdentified(true);
        server->AddOrReplaceConnection(connection);
        manager.AddServer(server);
        return server;
    }

    /// An item as this server sent it: "<Video type='movie'>…</Video>".
    static std::shared_ptr<TavuNet::TavuItem> Item(const QByteArray& element, const char* server = "attic",
                                                   const QByteArray& container = library) {
        return ReadItem(element, container, TavuNet::TavuClient::FromServer(server));
    }
    static std::shared_ptr<TavuNet::TavuItem> Film(const QByteArray& media) {
        return Item("<Video type='movie' title='Low Tide' key='/library/metadata/7'>" + media + "</Video>");
    }

    static Tavu::MediaChoice Choose(const std::shared_ptr<Tavu::MediaDecisionEngine>& engine,
                                    std::optional<Tavu::ServerMediaDecision> serverDecision = {}) {
        return Await(engine->ChooseMediaAsync(serverDecision, {}));
    }
    static Tavu::MediaChoice Choose(const std::shared_ptr<TavuNet::TavuItem>& item) {
        return Choose(Async::Make<Tavu::MediaDecisionEngine>(item));
    }

    static constexpr auto library = "identifier='com.tavuapp.plugins.library'";

    FakeNetwork network;
    Tavu::EventManager events;
    std::shared_ptr<Tavu::Preferences> preferences =
        Async::Make<Tavu::Preferences>(TavuNet::MediaResolution{1920, 1080});
    std::shared_ptr<Tavu::SyncStorage> storage = Async::Make<Tavu::SyncStorage>(*preferences);
    TavuNet::TavuServerManager manager;
    std::shared_ptr<TavuNet::TavuServer> attic;
};
