#include <Support/Places.h>
#include <Support/RunTests.h>
#include <Support/SceneRules.h>

namespace {

QtMessageHandler previousHandler;

/// What QML complains of is a fault in a view, though the window goes on without it.
void FailWhenQmlComplains(QtMsgType type, const QMessageLogContext& context, const QString& message) {
    if (message.startsWith("qrc:/")) ADD_FAILURE() << message.toStdString();
    previousHandler(type, context, message);
}

}  // namespace

int main(int argc, char** argv) {
    // Its usual screen has no room for the window.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + Fixture("screen.json").toUtf8());
    previousHandler = qInstallMessageHandler(FailWhenQmlComplains);
    return RunTests<SceneRules::Application>(argc, argv);
}
