#pragma once

#include "core/program.h"
#include <QShortcut>

/// F1 shows the help on printing.
inline void addHelpKey(QWidget &window)
{
    QObject::connect(new QShortcut(Qt::Key_F1, &window), &QShortcut::activated, &window, [] {
        if (program().showHelp)
            program().showHelp("313");
    });
}
