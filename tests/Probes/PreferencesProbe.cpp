// tavu-preferences                      prints the preferences as XML
// tavu-preferences SubtitleSize=120 …   changes some preferences in one go, and prints all
// tavu-preferences --user 7 …           the same for the restricted user 7
// tavu-preferences --watch              prints what other processes change, until its input ends
// tavu-preferences --count              increases two preferences together, again and again; prints each saved number
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/TavuException.h>

#include <QSocketNotifier>
#include <QXmlStreamWriter>

#include <unistd.h>
#include <cstdio>

using namespace Tavu;

namespace {

void Print(const QString& line) {
    std::puts(line.toUtf8());
    std::fflush(stdout);
}

void PrintXml(Preferences& preferences) {
    QString xml;
    QXmlStreamWriter writer(&xml);
    writer.setAutoFormatting(true);
    preferences.ToXml(writer, Sensitive::No);
    Print(xml.trimmed());
}

/// False when the preference is of another type.
template <class T, class Value = T>
bool TryChange(PreferenceRow* row, const QString& value) {
    auto* preference = dynamic_cast<Preference<T>*>(row);
    if (preference) preference->Set(QVariant(value).value<Value>());
    return preference != nullptr;
}

void Change(Preferences& preferences, const QStringList& changes) {
    const auto together = preferences.Together();
    for (const QString& change : changes) {
        const QString key = change.section('=', 0, 0), value = change.section('=', 1);
        for (PreferenceRow* row : preferences.Rows())
            if (row->key == key && !TryChange<bool>(row, value) && !TryChange<int>(row, value) &&
                !TryChange<std::optional<int>, int>(row, value) && !TryChange<QString>(row, value))
                Print("Cannot change " + key);
    }
}

void Watch(Preferences& preferences) {
    const auto* input = new QSocketNotifier(STDIN_FILENO, QSocketNotifier::Read, &preferences);
    QObject::connect(input, &QSocketNotifier::activated, qApp, &QCoreApplication::quit);
    for (const PreferenceRow* row : preferences.Rows())
        row->Follow(&preferences, [row] { Print(row->key + '=' + row->ToString()); });
    Print("Watching");
    QCoreApplication::exec();
}

Async::Task<> CountAsync(Preferences* preferences) {
    for (int number = 1;; ++number) {
        Change(*preferences,
               {QStringLiteral("ThemeMusicVolume=%1").arg(number), QStringLiteral("VideoPlayerVolume=%1").arg(number)});
        co_await preferences->SavedAsync();
        Print(QString::number(number));
    }
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    Async::Home::Declare();
    QStringList arguments = QCoreApplication::arguments().mid(1);
    {
        const EventManager events;
        const auto preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
        if (arguments.value(0) == "--count") {
            static_cast<void>(CountAsync(preferences.get()));
            QCoreApplication::exec();
        }
        if (arguments.value(0) == "--watch") {
            Watch(*preferences);
            return 0;
        }
        if (arguments.value(0) == "--user") {
            preferences->SetAccount(
                {.accessToken = "token", .id = arguments.value(1).toLongLong(), .isRestricted = true});
            arguments = arguments.mid(2);
        }
        try {
            Change(*preferences, arguments);
        } catch (const TavuNet::TavuException& refusal) {
            Print(refusal.what());
            return 1;
        }
        PrintXml(*preferences);
    }
    Async::Home::Leave(std::chrono::seconds(5));
}
