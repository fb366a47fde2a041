#include "ScreenReader.h"

#include <QDBusArgument>
#include <QDBusMessage>
#include <QDBusPendingCall>

namespace Evening {

namespace {

const QString root = QStringLiteral("/org/a11y/atspi/accessible/root");
const QString accessible = QStringLiteral("org.a11y.atspi.Accessible");

struct Node {
    AccessibleObject object;
    std::vector<Node> parts = {};
};

QDBusPendingCall Ask(const QDBusConnection& bus, const AccessibleObject& object, const QString& interface,
                     const QString& method, const QVariantList& arguments = {}) {
    auto question = QDBusMessage::createMethodCall(object.program, object.path.path(), interface, method);
    question.setArguments(arguments);
    return bus.asyncCall(question);
}

/// Invalid when the object has been deleted in the meantime.
QVariant Answer(QDBusPendingCall question) {
    question.waitForFinished();
    return question.isError() ? QVariant() : question.reply().arguments().value(0);
}

std::vector<Node> ReadParts(const QVariant& answer) {
    std::vector<Node> parts;
    if (!answer.isValid()) return parts;
    const auto list = answer.value<QDBusArgument>();
    list.beginArray();
    while (!list.atEnd()) {
        AccessibleObject& object = parts.emplace_back().object;
        list.beginStructure();
        list >> object.program >> object.path;
        list.endStructure();
    }
    list.endArray();
    return parts;
}

/// Asks about all objects of a level before it reads the first answer, since each answer may take a frame.
void ReadBelow(const QDBusConnection& bus, std::vector<Node*> level) {
    struct Questions {
        QDBusPendingCall name, role, states, parts;
    };
    while (!level.empty()) {
        std::vector<Questions> questions;
        for (const Node* node : level)
            for (const auto& [object, parts] : node->parts)
                questions.push_back({Ask(bus, object, "org.freedesktop.DBus.Properties", "Get", {accessible, "Name"}),
                                     Ask(bus, object, accessible, "GetRole"), Ask(bus, object, accessible, "GetState"),
                                     Ask(bus, object, accessible, "GetChildren")});
        auto question = questions.begin();
        std::vector<Node*> next;
        for (Node* node : level) {
            for (auto& [object, parts] : node->parts) {
                object.name = Answer(question->name).value<QDBusVariant>().variant().toString();
                object.role = Answer(question->role).toUInt();
                const auto states = qdbus_cast<QList<uint>>(Answer(question->states));
                object.states = states.value(0) | quint64(states.value(1)) << 32;
                parts = ReadParts(Answer(question->parts));
                ++question;
            }
            std::erase_if(node->parts, [](const Node& part) { return !part.object.Is(AccessibleObject::Showing); });
            for (Node& part : node->parts) next.push_back(&part);
        }
        level = std::move(next);
    }
}

void Collect(const std::vector<Node>& nodes, std::vector<AccessibleObject>& objects) {
    for (const auto& [object, parts] : nodes) {
        objects.push_back(object);
        Collect(parts, objects);
    }
}

}  // namespace

ScreenReader::ScreenReader(const QString& bus)
    : address_(bus), bus_(QDBusConnection::connectToBus(bus, "screen reader")) {
    const bool isThere = bus_.registerVirtualObject("/org/a11y", this, QDBusConnection::SubPath) &&
                         bus_.registerService("org.a11y.atspi.Registry") && bus_.registerService("org.a11y.Bus");
    if (!isThere) qFatal("No screen reader: %s", qPrintable(bus_.lastError().message()));
}

bool ScreenReader::handleMessage(const QDBusMessage& message, const QDBusConnection& bus) {
    const auto answer = [&](const QVariant& value) { return bus.send(message.createReply(value)); };
    if (message.member() == "Get") return answer(QVariant::fromValue(QDBusVariant(true)));  // a screen reader runs
    if (message.member() == "GetAddress") return answer(address_);
    if (message.member() != "Embed") return false;
    programs_ << message.service();
    QDBusArgument registry;
    registry.beginStructure();
    registry << bus_.baseService() << QDBusObjectPath(root);
    registry.endStructure();
    return answer(QVariant::fromValue(registry));
}

std::vector<AccessibleObject> ScreenReader::Read() const {
    std::vector<Node> programs;
    for (const QString& program : programs_) {
        Node& node = programs.emplace_back(Node{.object = {.program = program, .path = QDBusObjectPath(root)}});
        node.parts = ReadParts(Answer(Ask(bus_, node.object, accessible, "GetChildren")));
    }
    std::vector<Node*> level;
    for (Node& program : programs) level.push_back(&program);
    ReadBelow(bus_, level);
    std::vector<AccessibleObject> objects;
    for (const Node& program : programs) Collect(program.parts, objects);
    return objects;
}

QRect ScreenReader::PlaceOf(const AccessibleObject& object) const {
    constexpr uint onScreen = 0;
    const QVariant answer = Answer(Ask(bus_, object, "org.a11y.atspi.Component", "GetExtents", {onScreen}));
    return answer.isValid() ? qdbus_cast<QRect>(answer) : QRect();
}

}  // namespace Evening
