#pragma once

#include "Sample.h"

#include <App/UserInterface.h>
#include <Foundation/Process.h>
#include <StandIn/MediaServer.h>

/// The gallery's window, with a stand-in server of its own.
class GalleryWindow {
    Tavu::Process process_{Tavu::ProcessRole::Window, TavuNet::LogIdentifier::Tavu};

public:
    GalleryWindow();

    StandIn::MediaServer server;
    const std::shared_ptr<Sample> sample = Async::Make<Sample>();

private:
    Tavu::UserInterface userInterface_{{}, {}, QUrl("qrc:/qt/qml/Gallery/Gallery.qml")};

public:
    QQuickWindow& window = userInterface_.Window();
    /// Ends when the server's items are loaded.
    const Async::Task<> opening;
};
