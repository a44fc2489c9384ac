#include "app/commandline.h"

CommandLine parseCommandLine(const QStringList &arguments)
{
    CommandLine line;
    for (const QString &argument : arguments) {
        const auto value = [&](const char *name, QString &target) {
            if (argument.startsWith(name))
                target = argument.mid(int(qstrlen(name)));
        };
        value("/U:", line.userName);
        value("/H:", line.password);
        value("/DB:", line.databaseFolder);
        line.diagnostics |= argument == "/D" || argument == "/SERVICE_MODE";
        line.serviceMode |= argument == "/SERVICE_MODE";
    }
    return line;
}
