#pragma once

#include "core/program.h"
#include <QShortcut>
#include <QWidget>

/// F1 shows the help on a topic, wherever in the window it is pressed.
inline void addHelpKey(QWidget &window, const QString &topic)
{
    auto *keys = new QShortcut(&window);
    keys->setKeys({Qt::Key_F1, Qt::CTRL | Qt::Key_F1});
    QObject::connect(keys, &QShortcut::activated, &window, [topic] {
        if (program().showHelp)
            program().showHelp(topic);
    });
}
