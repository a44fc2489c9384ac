/*
 * Makes the bytes that a printer in text mode receives. `pinPrintout` reads the page files, has
 * `pinSheets` lay them out and passes the gathered sheets to `pinBytes`, where one `Writer` sets
 * each between header and footer. The writer remembers the marks in force from sheet to sheet, so
 * sheets must come to it in their order. A page that can't be laid out is left out, and
 * `onProblem` hears of it after the rest is written.
 */
#include "print/pin/pinprint.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/progress.h"
#include "core/session.h"
#include "html/markup.h"
#include <algorithm>

namespace {

// These are the same for all printers that take text.
const QByteArray lineEnd = "\r\n", pageEnd = "\f";
// The length is given because the code ends in a zero byte, at which a plain conversion from a
// literal would stop.
const QByteArray smallOn = QByteArray::fromRawData("\x1BS0\0", 4), smallOff = "\x1BT";
constexpr int afterHeader = 20, afterFooterLine = 11, thinLine = 10; // in 1/216 inch

bool isControl(char c)
{
    // Without the cast, letters above 127 would be negative where `char` is signed, and would
    // count as controls.
    return uchar(c) < ' ' || c == '\x7F';
}

QByteArray spacing(int height)
{
    // Two literals, since in one the digit 3 would be read as part of the hexadecimal number. The
    // height must fit into one byte.
    return QByteArray("\x1B"
                      "3")
        + char(height);
}

/// Everything for one printer.
class Writer {
public:
    // Frame, settings and codes are kept as references and must outlive the writer.
    Writer(const PinFrame &frame, const PinSettings &settings, const PinPrintCodes &codes)
        : m_frame(frame), m_settings(settings), m_codes(codes), m_margin(settings.leftMargin, ' '),
          m_usual(spacing(codes.lineHeight)), m_rule(settings.width, '-')
    {
    }

    QByteArray sheet(const PinSheet &sheet, int number, qsizetype total, PinJobs jobs)
    {
        if (sheet.first)
            m_inForce.clear();
        // A sheet that is a job of its own can't build on what earlier ones sent. It gets the
        // start codes again and then the marks still in force: what sheet 1 switched on and left
        // on is sent anew for sheet 2.
        const bool begins = sheet.first || jobs == PinJobs::OfEachSheet;
        QByteArray bytes =
            (begins ? m_codes.start + m_usual + encoded(m_inForce) : QByteArray()) + header(number, total);
        int used = 0;
        for (const PinLine &line : sheet.lines) {
            keepInForce(line.text);
            QString text = line.text;
            while (text.endsWith(u' '))
                text.chop(1);
            // A thin line is a short feed without text. The usual spacing comes back at once, and
            // the line isn't counted in `used`.
            bytes += line.thin ? spacing(thinLine) + lineEnd + m_usual
                               : (text.isEmpty() ? QByteArray() : m_margin + encoded(text)) + lineEnd;
            used += !line.thin;
        }
        // Brings the footer to the same place on each filled sheet: with a height of 60 and 45
        // lines used, 16 line ends follow; after a full sheet, one. The last sheet goes without
        // this unless `fillPage` is set.
        bytes += lineEnd.repeated(sheet.last && !m_settings.fillPage ? 1 : std::max(0, m_settings.height - used + 1));
        return bytes + footer() + lineEnd.repeated(sheet.last ? m_settings.linesAtEnd : 0) + pageEnd;
    }

private:
    /// The last mark of each pair counts until the next one. Bold ends with its line.
    void keepInForce(const QString &text)
    {
        // Both marks of a pair must stand side by side, counted from `Pica`: distances 0 and 1
        // give pair 0, 2 and 3 give pair 1.
        const auto pairOf = [](QChar mark) { return (mark.unicode() - Pica) / 2; };
        for (const QChar c : text)
            if (isPinMark(c) && c != BoldOn && c != BoldOff) {
                // The older mark of the pair goes and the new one is put at the end: `Pica`,
                // `CondenseOn`, `Elite` leaves `CondenseOn`, `Elite`.
                m_inForce.removeIf([&](QChar other) { return pairOf(other) == pairOf(c); });
                m_inForce += c;
            }
    }

    QByteArray encoded(const QString &text) const
    {
        QByteArray bytes;
        // Goes from mark to mark. For "ab", a mark and "c", the first round writes "ab" and the
        // code, the second "c"; there `end` is the size of the text, and no code follows.
        for (qsizetype at = 0; at < text.size();) {
            const qsizetype end = std::find_if(text.begin() + at, text.end(), isPinMark) - text.begin();
            QByteArray characters =
                encode(QString(text.mid(at, end - at)).replace(u'\u00A0', u' '), m_settings.codePage);
            std::ranges::replace_if(characters, isControl, ' '); // names can't give the printer orders
            bytes += characters;
            // Added after control characters have been replaced, or the printer's own codes would
            // be lost as well.
            if (end < text.size())
                bytes += m_codes.marks[text[end].unicode() - Pica];
            at = end + 1;
        }
        return bytes;
    }

    QByteArray header(int number, qsizetype total) const
    {
        const QString numbers = QString("%1/%2").arg(number).arg(total);
        // The numbers are kept whole and the label gives way. At a width of 80, a label of 10
        // characters and "3/12" take 14, which leaves a room of 66; the header text is cut to 65,
        // so that a blank parts them.
        const QString right = m_frame.label.left(m_settings.width - numbers.size()) + numbers;
        const int room = m_settings.width - int(right.size());
        return m_margin + encoded(aligned(m_frame.header.left(std::max(0, room - 1)), room, Qt::AlignLeft) + right)
            + spacing(afterHeader) + lineEnd + m_margin + m_rule + lineEnd + m_usual;
    }

    QByteArray footer() const
    {
        // Small type and narrow spacing are taken back at the end, because the next sheet may come
        // without start codes.
        return m_margin + smallOn + m_rule + spacing(afterFooterLine) + lineEnd + m_margin
            + encoded(aligned(m_frame.footer, m_settings.width, Qt::AlignLeft)) + smallOff + m_usual;
    }

    const PinFrame &m_frame;
    const PinSettings &m_settings;
    const PinPrintCodes &m_codes;
    QByteArray m_margin, m_usual, m_rule;
    QString m_inForce; ///< marks, in their order
};

} // namespace

// "27,80,15" gives three bytes. Blanks around a number do no harm, and an empty text gives no
// bytes.
QByteArray bytesOf(const QString &codes)
{
    QByteArray bytes;
    for (const QString &part : codes.split(u',', Qt::SkipEmptyParts)) {
        bool isByte = false;
        const int value = part.trimmed().toInt(&isByte);
        if (isByte && value >= 0 && value <= 255)
            bytes += char(value);
        else
            bytes.clear();
    }
    return bytes;
}

QByteArrayList pinBytes(std::span<const PinSheet> sheets, const PinFrame &frame, const PinSettings &settings,
                        const PinPrintCodes &codes, PinJobs jobs)
{
    Writer writer(frame, settings, codes);
    QByteArrayList bytes;
    // Numbers run from 1 within the given sheets, and their count is the total, so a caller passes
    // together what is numbered together.
    for (const PinSheet &sheet : sheets)
        bytes += writer.sheet(sheet, int(bytes.size()) + 1, qsizetype(sheets.size()), jobs);
    return bytes;
}

/// "2, 3, 4 i 96 innych"
static QString someOf(const QStringList &names)
{
    constexpr int most = 10;
    return QStringList(names.mid(0, most)).join(", ")
        + (names.size() > most ? " i " + QString::number(names.size() - most) + " innych" : QString());
}

QByteArrayList pinPrintout(const Printout &printout, int document, const QString &footer, const PinSettings &settings,
                           const PinPrintCodes &codes, PinJobs jobs,
                           const std::function<void(const QString &why)> &onProblem)
{
    std::span<const PrintoutDocument> documents(printout.documents());
    // A negative number stands for all documents of the printout.
    if (document >= 0)
        documents = documents.subspan(size_t(document), 1);
    PinFrame frame;
    frame.header = printout.frame.headerText.isEmpty() ? session().firm().name : printout.frame.headerText;
    frame.footer = footer;
    if (!printout.frame.pageLabel.isEmpty())
        frame.label = printout.frame.pageLabel;

    Progress progress(20, int(documents.size()), "Drukowanie", "Drukowanie");
    QByteArrayList bytes;
    std::vector<PinSheet> sheets;
    QList<std::pair<QString, QStringList>> problems; // with the pages that have them
    // Counts pages that fail too, and runs on through the documents, so that the numbers in a
    // message fit.
    int pages = 0;
    const auto write = [&] {
        bytes += pinBytes(sheets, frame, settings, codes, jobs);
        sheets.clear();
    };
    for (const PrintoutDocument &printed : documents) {
        if (!progress.step())
            throw AbortError();
        for (const PrintoutPage &page : printed.pages) {
            ++pages;
            try {
                // `pinSheets` throws before anything is moved, so a failing page leaves no part of
                // itself among the sheets.
                std::ranges::move(pinSheets(decodePage(readFile(page.written())), settings),
                                  std::back_inserter(sheets));
            } catch (const Error &error) {
                auto known = std::ranges::find(problems, error.message, &std::pair<QString, QStringList>::first);
                if (known == problems.end())
                    known = problems.insert(known, {error.message, {}});
                known->second += QString::number(pages);
            }
        }
        if (printout.frame.numberDocuments && !printed.pages.empty()) {
            // The label has to be set before `write`, which uses the frame. Two documents of 3 and
            // 2 sheets are numbered up to 3/3 and 2/2 this way; otherwise the sheets wait for the
            // last `write` and run up to 5/5.
            frame.label = printed.pages.front().title + " strona ";
            write();
        }
    }
    write();
    for (const auto &[why, leftOut] : problems) // a register has a hundred pages of one width
        onProblem(bytes.isEmpty() ? why : why + "\r\rNie wydrukowano stron podglądu: " + someOf(leftOut) + '.');
    // An empty result stays an empty list, so that no job without content arises.
    return jobs == PinJobs::One && !bytes.isEmpty() ? QByteArrayList{bytes.join()} : bytes;
}
