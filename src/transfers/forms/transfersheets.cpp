#include "transfers/forms/transfersheets.h"

#include "base/files.h"
#include "base/polish.h"
#include "transfers/accountforms.h"
#include "transfers/transferrules.h"
#include <QBuffer>
#include <QPageLayout>
#include <QPainter>
#include <QPdfWriter>

namespace {

constexpr double unit = 100; ///< the painter counts in hundredths of a millimetre: fonts have whole sizes
const QColor red(232, 72, 76), pink(252, 210, 210);

/// One section of the form with its transfer.
class SectionPainter {
public:
    SectionPainter(QPainter &painter, const Row &transfer, const TPrintPrzelCfg &config)
        : m_painter(painter), m_transfer(transfer), m_config(config),
          m_form(transferForm(transfer["Rodzaj"].asInteger())), m_isDeposit(transfer["WP"].asString() == "W")
    {
    }

    void drawForm(const char *name)
    {
        box({0, 0, 148.5, 105}, Qt::transparent, 0.1); // where it is cut
        box({7, 2.5, 135, 83.5}, pink, 0.25);
        for (const QPointF corner : {QPointF(5, 2), {144, 2}, {5, 78.5}, {144, 78.5}})
            drawCorner(corner, corner.x() > 10 ? -8.5 : 8.5, corner.y() > 10 ? -8.5 : 8.5);
        box({7, 18.5, 130, 8}, Qt::transparent, 0.5);
        box({82, 27, 60, 8}, Qt::transparent, 0.5);
        for (const FormField &field : m_form.fields)
            drawField(field);
        for (int line = 0; line < m_form.printed.size(); ++line) {
            const QRectF place(7, 4 + 8.5 * line, 135, 5);
            box(place, Qt::white, 0);
            label({place.x() + 1.2, place.y() + 3.7}, 3.6, m_form.printed[line]);
        }
        drawLetter(47, "W", !m_isDeposit);
        drawLetter(52, "P", m_isDeposit);
        box({132, 78, 10, 6}, Qt::white, 0.25);
        box({7, 79.5, 68.5, 23.5}, Qt::white, 0.25);
        label({9, 102}, 2.1, "pieczęć, data i podpis(y) zleceniodawcy");
        cells({77, 92.5}, 4, "Opłata:");
        box({98.5, 79.5, 23.5, 23.5}, Qt::white, 0.25);
        m_painter.setPen(QPen(red, 0.25 * unit, Qt::DashLine));
        m_painter.drawEllipse(scaled({100, 81, 20.5, 20.5}));
        upright({5.2, 41}, "Polecenie przelewu / wpłata gotówkowa");
        upright({146.3, 41}, name);
    }

    void drawTexts()
    {
        const QHash<QString, QString> texts = formTexts(m_transfer, m_config);
        for (const FormField &field : m_form.fields)
            drawText(field, texts.value(field.name), shiftOf(field));
        if (!m_config.plainPaper) // on plain paper the form has done it
            strike(m_isDeposit ? 52 : 47, shift("form"));
    }

    void drawFrames()
    {
        for (const FormField &field : m_form.fields) {
            const QPointF corner = field.corner() + shiftOf(field);
            m_painter.setPen(QPen(Qt::black, 0.3 * unit));
            m_painter.drawRect(scaled({corner, QSizeF(field.width(), 5)}));
        }
    }

private:
    static QRectF scaled(const QRectF &place)
    {
        return {place.x() * unit, place.y() * unit, place.width() * unit, place.height() * unit};
    }
    QPointF shift(const QString &field) const
    {
        return m_config.plainPaper ? QPointF() : QPointF(m_config.fit().fields.value(field)) / 10;
    }
    QPointF shiftOf(const FormField &field) const { return shift(field.name); }

    void box(const QRectF &place, const QColor &fill, double line)
    {
        m_painter.setPen(line > 0 ? QPen(red, line * unit) : QPen(Qt::NoPen));
        m_painter.setBrush(fill);
        m_painter.drawRect(scaled(place));
        m_painter.setBrush(Qt::NoBrush);
    }
    void line(QPointF from, QPointF to, double width, const QColor &colour)
    {
        m_painter.setPen(QPen(colour, width * unit, Qt::SolidLine, Qt::FlatCap));
        m_painter.drawLine(from * unit, to * unit);
    }
    void drawCorner(QPointF corner, double right, double down)
    {
        line(corner, corner + QPointF(right, 0), 0.6, Qt::black);
        line(corner, corner + QPointF(0, down), 0.6, Qt::black);
    }
    void font(const char *family, double height)
    {
        QFont font(family);
        font.setPixelSize(int(height * unit));
        font.setHintingPreference(QFont::PreferNoHinting);
        m_painter.setFont(font);
    }
    void label(QPointF base, double height, const QString &text)
    {
        font("Liberation Sans", height);
        m_painter.setPen(red);
        m_painter.drawText(base * unit, text);
    }
    void upright(QPointF middle, const QString &text)
    {
        font("Liberation Sans", 2.9);
        m_painter.save();
        m_painter.translate(middle * unit);
        m_painter.rotate(-90);
        m_painter.setPen(red);
        m_painter.drawText(QPointF(-m_painter.fontMetrics().horizontalAdvance(text) / 2.0, 0), text);
        m_painter.restore();
    }
    void cells(QPointF corner, int count, const QString &title)
    {
        if (!title.isEmpty()) {
            font("Liberation Sans", 2.1);
            const double width = m_painter.fontMetrics().horizontalAdvance(title) / unit + 0.8;
            box({corner.x() + 0.8, corner.y() - 2.4, width, 2.4}, Qt::white, 0);
            label({corner.x() + 1.2, corner.y() - 0.5}, 2.1, title);
        }
        box({corner, QSizeF(5.0 * count, 5)}, Qt::white, 0.15);
        for (int cell = 1; cell < count; ++cell)
            line(corner + QPointF(5 * cell, 0), corner + QPointF(5 * cell, 5), 0.1, red);
    }
    void drawField(const FormField &field)
    {
        cells(field.corner(), field.cells, field.label);
        for (int cell = 2; field.isAccount && cell < field.cells - 2; cell += 4)
            line(field.corner() + QPointF(5 * cell, 3.3), field.corner() + QPointF(5 * cell, 5), 0.6, red);
    }
    void drawLetter(double x, const char *letter, bool struck)
    {
        box({x, 29.5, 5, 5}, Qt::white, 0.25);
        label({x + 1.2, 33.4}, 4, letter);
        if (struck)
            strike(x, {});
    }
    void strike(double x, QPointF by)
    {
        const QPointF corner = QPointF(x, 29.5) + by;
        line(corner + QPointF(0.5, 0.5), corner + QPointF(4.5, 4.5), 0.4, Qt::black);
        line(corner + QPointF(4.5, 0.5), corner + QPointF(0.5, 4.5), 0.4, Qt::black);
    }

    /// One capital to each cell; what is longer runs on, two signs to a cell, and narrower where it must.
    void drawText(const FormField &field, const QString &text, QPointF by)
    {
        const QPointF base = field.corner() + QPointF(0, 3.9) + by;
        m_painter.setPen(Qt::black);
        if (text.size() <= field.cells) {
            font("Liberation Mono", 4);
            const QString capitals = PolishUpperCase(text);
            const double sign = m_painter.fontMetrics().horizontalAdvance(u'0');
            for (int i = 0; i < capitals.size(); ++i)
                m_painter.drawText((base + QPointF(5 * i + 2.5, 0)) * unit - QPointF(sign / 2, 0), capitals.mid(i, 1));
            return;
        }
        font("Liberation Mono", 3.5);
        const double natural = m_painter.fontMetrics().horizontalAdvance(text);
        const double wanted = std::min(2.5 * double(text.size()), field.width() - 1) * unit;
        m_painter.save();
        m_painter.translate((base + QPointF(0.7, 0)) * unit);
        m_painter.scale(wanted / natural, 1);
        m_painter.drawText(QPointF(), text);
        m_painter.restore();
    }

    QPainter &m_painter;
    const Row &m_transfer;
    const TPrintPrzelCfg &m_config;
    const TransferForm &m_form;
    bool m_isDeposit;
};

} // namespace

void TransferSheets::paint(QPainter &painter, int number, double millimetre) const
{
    const Sheet &sheet = sheets[number];
    const SheetLayout &layout = *sheetLayout(sheet.config);
    for (const auto &[corner, name] : layout.sections) {
        painter.save();
        painter.scale(millimetre / unit, millimetre / unit);
        if (!sheet.config.plainPaper) {
            painter.translate(QPointF(sheet.config.fit().shift) / 10 * unit);
            painter.scale(sheet.config.fit().size / 1000.0, sheet.config.fit().size / 1000.0);
        }
        painter.translate(corner * unit);
        painter.scale(layout.size, layout.size);
        SectionPainter section(painter, sheet.transfer, sheet.config);
        if (sheet.config.plainPaper)
            section.drawForm(name);
        if (frames)
            section.drawFrames();
        else
            section.drawTexts();
        painter.restore();
    }
}

void TransferSheets::writePdf(const QString &file, const QString &title) const
{
    QBuffer pdf;
    pdf.open(QIODevice::WriteOnly);
    {
        QPdfWriter writer(&pdf);
        writer.setResolution(1200);
        writer.setTitle(title);
        writer.setCreator("Lidvar");
        writer.setPageLayout(
            {QPageSize(paper, QPageSize::Millimeter, {}, QPageSize::ExactMatch), QPageLayout::Portrait, QMarginsF()});
        QPainter painter(&writer);
        for (int sheet = 0; sheet < sheets.size(); ++sheet) {
            if (sheet > 0)
                writer.newPage();
            paint(painter, sheet, 1200 / 25.4);
        }
    }
    replaceFile(file, pdf.data());
}

TransferSheets sheetsOf(const QList<TransferSheets::Sheet> &transfers)
{
    TransferSheets result;
    for (const auto &[row, config] : transfers) {
        const TransferSheets::Sheet sheet{asBanksTakeIt(row), config};
        const SheetLayout *layout = sheetLayout(config);
        const auto leaveOut = [&](const char *reason) { result.leftOut << describedTransfer(row) + " - " + reason; };
        if (!layout) {
            leaveOut("wybrany układ formularza nie istnieje");
            continue;
        }
        if (isToOwnZusAccount(row) && row["Nr rachunku odbiorcy"].isNull()) {
            leaveOut("nie wpisano numeru rachunku składkowego ZUS");
            continue;
        }
        if (!result.sheets.isEmpty()) {
            const TransferSheets::Sheet &first = result.sheets.first();
            if (config.plainPaper != first.config.plainPaper || config.layout != first.config.layout) {
                leaveOut("drukowany na innym papierze");
                continue;
            }
            if (!config.plainPaper && sheet.transfer["Rodzaj"].asInteger() != first.transfer["Rodzaj"].asInteger()) {
                leaveOut("drukowany na innym formularzu");
                continue;
            }
        }
        result.paper = layout->paper;
        result.sheets << sheet;
    }
    return result;
}

TransferSheets testSheet(const TPrintPrzelCfg &config)
{
    TransferSheets test;
    test.frames = !config.plainPaper;
    if (const SheetLayout *layout = sheetLayout(config)) {
        test.paper = layout->paper;
        test.sheets << TransferSheets::Sheet{Row{{"Rodzaj", int(config.kind)}, {"WP", "P"}}, config};
    }
    return test;
}
