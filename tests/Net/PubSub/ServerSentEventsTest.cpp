#include <Async/Clock.h>
#include <Net/Model/Document.h>
#include <Net/PubSub/EventSource.h>
#include <Net/PubSub/ServerSentEvents.h>
#include <Net/PubSub/TavuPubSubMessage.h>

#include <Support/Await.h>
#include <Support/FakeNetwork.h>
#include <Support/HttpServer.h>

#include <gtest/gtest.h>

using namespace TavuNet;
using namespace std::chrono_literals;

TEST(ServerSentEvents, AreReadHoweverTheyArrive) {
    const QByteArray stream =
        "\xEF\xBB\xBF"
        "data: a\r\n:comment\r\ndata: b\r\n\r\n"  // both are lines of one event
        "event: ping\n\n"                         // no event: it has no data
        "data:\n\n"
        "data\r\r"
        "id: 7\nretry: 5000\nretry: soon\nretry: -1\nevent: news\ndata:  x\n\n"
        "data: cut off";
    for (const qsizetype size : {qsizetype(1), qsizetype(2), qsizetype(5), stream.size()}) {
        ServerSentEventReader reader;
        std::vector<ServerSentEvent> events;
        for (qsizetype place = 0; place < stream.size(); place += size)
            for (const auto& event : reader.Read(stream.mid(place, size))) events.push_back(event);
        ASSERT_EQ(events.size(), 4u) << size;
        EXPECT_EQ(events[0].data, "a\nb");
        EXPECT_EQ(events[1].data, "");
        EXPECT_EQ(events[2].data, "");
        EXPECT_EQ(events[3].ToString(), "EventType: news\r\nData:  x\r\nLastEventId: 7\r\nRetry: 5000\r\n");
    }
    ServerSentEventReader reader;
    const QByteArray line = "data: " + QByteArray(1000, 'x') + '\n';
    EXPECT_THROW(for (int i = 0; i < 2000; ++i) reader.Read(line), std::length_error);
}

TEST(TavuPubSubMessage, HasTheCommandsOfControllers) {
    const auto message = TavuPubSubMessage::FromXml(
        "<?xml version='1.0'?><Message command='PROCESSRemoteControlCommand' x='1'><Later><Command/></Later>"
        "<Command commandID='5' path='/player/playback/playMedia' clientIdentifier='remote' deviceName='Phone'"
        " replyEndpoint='https://reply.example' queryOffset='1000' queryMediaIndex='2' query='x'/></Message>");
    EXPECT_EQ(message.command, TavuPubSubCommandId::ProcessRemoteControlCommand);
    EXPECT_EQ(message.attributes, (QMap<QString, QString>{{"x", "1"}}));
    ASSERT_EQ(message.children.size(), 1u);
    const auto& command = message.children.front();
    EXPECT_EQ(command.commandId, "5");
    EXPECT_EQ(command.path, "/player/playback/playMedia");
    EXPECT_EQ(command.replyEndpoint, "https://reply.example");
    EXPECT_EQ(command.query.ToString(), "?offset=1000&mediaIndex=2");
    EXPECT_EQ(TavuPubSubMessage::FromXml("<Message command='dance'/>").command, TavuPubSubCommandId::Unknown);
    for (const char* wrong : {"hello", "<Command/>", "<Message><Command><Command/></Command></Message>"})
        EXPECT_THROW(TavuPubSubMessage::FromXml(wrong), XmlException) << wrong;
}

TEST(ServerSentEvents, AreAskedForAgainAfterAPauseWhateverTheServiceWants) {
    Async::ManualClock clock;
    HttpServer service;
    service.On("/events", {.headers = {{"Content-Type", "text/event-stream"}}, .body = "retry: 0\ndata: x\n\n"});
    const auto source = Async::Make<EventSource>(service.Url("/events"), clock);
    std::vector<EventSourceState> states;
    QObject::connect(source.get(), &EventSource::stateChanged,
                     [&](EventSourceState state) { states.push_back(state); });
    source->Start();
    ASSERT_TRUE(Eventually([&] { return !states.empty() && states.back() == EventSourceState::Closed; }));
    clock.Advance(50ms);
    EXPECT_EQ(states.back(), EventSourceState::Closed);
    clock.Advance(50ms);
    EXPECT_EQ(states.back(), EventSourceState::Connecting);
    source->Stop();
}

TEST(ServerSentEvents, AreAskedForAgainOverAnotherNetwork) {
    Async::ManualClock clock;
    FakeNetwork network;
    HttpServer service;
    service.On("/events", {.headers = {{"Content-Type", "text/event-stream"}}, .body = "data: x\n\n ", .haltAfter = 9});
    const auto source = Async::Make<EventSource>(service.Url("/events"), clock);
    int events = 0;
    QObject::connect(source.get(), &EventSource::eventReceived, [&] { ++events; });
    source->Start();
    ASSERT_TRUE(Eventually([&] { return events == 1; }));
    emit network.networkStatusChanged();
    ++network.lostAddresses;
    emit network.networkStatusChanged();
    clock.Advance(0s);
    Async::Home::Settle();
    clock.Advance(3s);
    EXPECT_TRUE(Eventually([&] { return events == 2; })) << "the old connection stays silent for ever";
    source->Stop();
}
