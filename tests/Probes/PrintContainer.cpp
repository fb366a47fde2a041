// tavu-print-container FILE         prints a server's answer as a tree
// tavu-print-container --xml FILE   writes it back, as our own listener would send it
#include "ContainerTree.h"

#include <QFile>

#include <cstdio>
#include <cstring>

using namespace TavuNet;

int main(int argc, char** argv) {
    const bool writesXml = argc == 3 && std::strcmp(argv[1], "--xml") == 0;
    if (argc != 2 && !writesXml) return std::fprintf(stderr, "tavu-print-container [--xml] FILE\n"), 2;
    try {
        QFile file(QFile::decodeName(argv[argc - 1]));
        if (!file.open(QIODevice::ReadOnly)) throw std::runtime_error(file.errorString().toStdString());
        const auto container = TavuContainer::FromXml({}, {}, file.readAll());
        if (!writesXml) return std::fputs(PrintTree(*container).c_str(), stdout), 0;
        XmlWriter writer;
        container->ToXml(writer, FailedItems::EndTheWrite);
        std::puts(writer.Text().constData());
    } catch (const std::exception& exception) {
        return std::fprintf(stderr, "%s: %s\n", argv[argc - 1], exception.what()), 1;
    }
}
