#include "CommandLine.h"

#include <Foundation/Process.h>

#include <QCoreApplication>

#include <cstdio>
#include <cstdlib>

namespace Tavu::CommandLine {

namespace {

void Print(std::FILE* where, const QString& text) { std::fputs(qPrintable(text + '\n'), where); }

QString Help() {
    return QObject::tr(
        "Usage: tavu [link | --tile]\n"
        "Plays films, shows, music and photos from the media server in your home.\n"
        "\n"
        "  link           a web page to watch later, or a tavu: link to play now\n"
        "  --tile         a small window that shows what is new\n"
        "  -h, --help     this text\n"
        "  -v, --version  the version of Tavu");
}

}  // namespace

std::optional<int> Answer(const QString& argument) {
    if (argument == "--help" || argument == "-h") Print(stdout, Help());
    else if (argument == "--version" || argument == "-v") Print(stdout, "Tavu " + Process::Version());
    else return std::nullopt;
    return EXIT_SUCCESS;
}

std::optional<int> Refuse(const QString& argument) {
    if (!argument.startsWith('-')) return std::nullopt;
    Print(stderr, QObject::tr("tavu: unknown option %1 (see tavu --help)").arg(argument));
    return EXIT_FAILURE;
}

namespace {

const char* firstArgument = nullptr;
QtMessageHandler usualHandler = nullptr;

void ExplainFailure(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    if (type != QtFatalMsg) return usualHandler(type, context, text);
    const auto status = Refuse(firstArgument);
    if (!status) Print(stderr, QObject::tr("tavu: there is no display on which it could open its window"));
    std::_Exit(status.value_or(EXIT_FAILURE));
}

}  // namespace

DisplaySearch::DisplaySearch(const char* argument) {
    firstArgument = argument;
    usualHandler = qInstallMessageHandler(&ExplainFailure);
}

DisplaySearch::~DisplaySearch() { qInstallMessageHandler(usualHandler); }

}  // namespace Tavu::CommandLine
