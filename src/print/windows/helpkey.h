/*
 * Makes F1 and Ctrl+F1 in a window call the program's showHelp, if one is set when they are
 * pressed.
 */
#pragma once

#include "core/program.h"
#include <QShortcut>
#include <QWidget>

/// F1 shows the help on printing.
inline void addHelpKey(QWidget &window)
{
    auto *keys = new QShortcut(&window);
    keys->setKeys({Qt::Key_F1, Qt::CTRL | Qt::Key_F1});
    QObject::connect(keys, &QShortcut::activated, &window, [] {
        if (program().showHelp)
            program().showHelp("313");
    });
}
