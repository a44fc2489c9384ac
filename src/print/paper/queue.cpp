/*
 * Translates a print job into CUPS options and hands the file to the queue, turning a refusal into
 * an error with the reason that CUPS gives.
 */
#include "print/paper/queue.h"
#include "base/errors.h"
#include <QFile>
#include <QPageSize>
#include <cups/cups.h>

/// "A4", or a paper of its own.
static QString mediaName(QSizeF millimetres)
{
    // The fuzzy match forgives small differences in size: 210 x 297 gives "A4", while 200 x 200
    // gives "Custom.200x200mm".
    const QPageSize size(millimetres, QPageSize::Millimeter, {}, QPageSize::FuzzyMatch);
    return size.id() == QPageSize::Custom ? QString("Custom.%1x%2mm").arg(millimetres.width()).arg(millimetres.height())
                                          : size.key();
}

void sendToQueue(const QString &file, const PrintJob &job)
{
    // Frees the list on every way out, also when the refusal below throws.
    struct Options {
        ~Options() { cupsFreeOptions(count, list); }
        void add(const char *name, const QByteArray &value)
        {
            // Adding can move the list, so both the count and the pointer are taken anew.
            count = cupsAddOption(name, value.constData(), count, &list);
        }
        int count = 0;
        cups_option_t *list = nullptr;
    } options;
    if (job.raw) {
        options.add("raw", "true");
    } else {
        options.add("media", mediaName(job.paper).toUtf8());
        options.add("sides", job.sides);
        options.add("print-scaling", "none"); // the margins are in the pages
    }
    const int number = cupsPrintFile(job.queue.toUtf8().constData(), QFile::encodeName(file).constData(),
                                     job.title.toUtf8().constData(), options.count, options.list);
    // CUPS answers the number of the job, and 0 when there is none.
    if (number == 0)
        throw Error("Nic nie zostało wydrukowane. Drukarka " + job.queue
                    + " nie przyjęła wydruku: " + QString::fromUtf8(cupsLastErrorString()));
}
