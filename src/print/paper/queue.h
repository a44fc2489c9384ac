#pragma once

#include <QSizeF>
#include <QString>

/// What a print queue of the system is told about a file.
struct PrintJob {
    QString queue;
    QString title;
    QSizeF paper = {210, 297}; ///< millimetres, upright: pages that lie are turned by the printer
    const char *sides = "one-sided"; ///< or "two-sided-long-edge", "two-sided-short-edge"
    bool raw = false; ///< the file holds what the printer itself understands; then paper and sides don't count
};

/// Hands a file to a queue, to be printed as it is: PDF, unless it is raw. Throws with the system's reason when the
/// queue is gone, refuses the job or can't be reached: then nothing was printed, here or elsewhere.
void sendToQueue(const QString &file, const PrintJob &job);
