#include "HttpResourcesRequestHandler.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Model/XmlWriter.h>
#include <Net/Tools/EnumNames.h>

namespace Tavu {

using namespace TavuNet;

namespace {

void WriteDevice(XmlWriter& writer, const Preferences& preferences, const TavuDefaultHttpHeaders& device) {
    const auto attribute = [&](const char* name, const QString& value) {
        if (!value.isEmpty()) writer.Attribute(name, value.toStdString());
    };
    attribute("title", preferences.DeviceName());
    attribute("machineIdentifier", preferences.DeviceUuid());
    attribute("product", device.product);
    attribute("version", device.version);
    attribute("platform", device.platform);
    attribute("platformVersion", device.platformVersion);
}

}  // namespace

bool HttpResourcesRequestHandler::CanHandleRequest(const PathParser& path) const {
    return path.Segments().value(0) == "resources";
}

Async::Task<TavuHttpAnswer> HttpResourcesRequestHandler::HandleRequestAsync(TavuHttpRequest request, std::stop_token) {
    if (request.method != HttpVerb::Get) co_return TavuHttpAnswer(400);
    if (PathParser(request.url.path()).Segments().size() != 1) co_return TavuHttpAnswer(404);

    const auto device = TavuDefaultHttpHeaders::Current();
    XmlWriter writer;
    writer.Start("MediaContainer");
    if (preferences_.ListenForRemoteControlCommands()) {
        writer.Start("Player");
        WriteDevice(writer, preferences_, device);
        writer.Attribute("protocolVersion", "1");
        writer.Attribute("protocolCapabilities", "timeline,playback,mirror,playqueues");
        writer.Attribute("deviceClass",
                         QByteArray::fromStdString(std::string(EnumName(device.deviceClass))).toLower().toStdString());
        writer.End();
    }
    if (preferences_.ActAsSecondaryServer()) {
        writer.Start("Server");
        WriteDevice(writer, preferences_, device);
        writer.End();
    }
    writer.End();
    TavuHttpAnswer answer(200, writer.Text());
    answer.headers.Add("Cache-Control", "no-cache");
    co_return answer;
}

}  // namespace Tavu
