#include "incoming/importtext.h"

#include "base/clock.h"
#include "base/codepages.h"
#include "base/text.h"
#include "currencies/currencylist.h"
#include "entries/books.h"
#include "incoming/filetext.h"

using Document = ImportDocument;

// --- Codes

std::optional<int> columnOf(const QString &code)
{
    static const std::map<QString, int> columns{{"S", salesRegisterColumn},
                                                {"1", 2},
                                                {"2", 1},
                                                {"3", 0},
                                                {"4", 15},
                                                {"7", 6},
                                                {"8", 7},
                                                {"10", 9},
                                                {"11", 10},
                                                {"13", 13},
                                                {"14", 13}};
    const auto column = columns.find(code);
    return column == columns.end() ? std::nullopt : std::optional(column->second);
}

bool isCodeOfSale(const QString &code)
{
    static const QStringList codes{"S", "1", "2", "3", "4", "7", "8"};
    return codes.contains(code);
}

/// By its name, also as other programs write it; None for an unknown one.
static EntryKind kindOfName(const QString &name)
{
    using enum EntryKind;
    if (name == u"S - Sprzedaż krajowa")
        return Sale;
    if (name == u"P - Polecenie księgowania")
        return InternalDocument;
    for (int kind = int(Sale); kind <= int(ResultTransfer); ++kind)
        if (name == entryKindName(EntryKind(kind)))
            return EntryKind(kind);
    return None;
}

// --- Lines

namespace {

const QString badForm = QStringLiteral("Zły format");

struct TextLine {
    QString text;
    QString tag; ///< all before the first tab
};

/// The lines of the file, without what a last line break leaves behind it.
std::vector<TextLine> linesOf(const QByteArray &file)
{
    QStringList texts = textOfFile(file, CodePage::Cp852).split(u'\n');
    if (texts.last().isEmpty())
        texts.removeLast();
    std::vector<TextLine> lines;
    lines.reserve(std::size_t(texts.size()));
    for (QString &text : texts) {
        if (text.endsWith(u'\r'))
            text.chop(1);
        lines.push_back({text, text.section(u'\t', 0, 0)});
    }
    return lines;
}

/// One document, line by line. Throws `ImportFault`.
class DocumentReader {
public:
    DocumentReader(const std::vector<TextLine> &lines, TextDocument &found)
        : m_lines(lines), m_at(found.firstLine - 1), m_found(found), m_document(found.document)
    {
    }

    void read()
    {
        take("A");
        readHead();
        readContractor();
        m_document.event = take("O", 100);
        if (!atEnd() && (tag().isEmpty() || tag() == u" "))
            m_document.eventSecondLine = namelessLine();
        while (is("X"))
            readRow();
        if (is("C"))
            next();
        while (is("PLA"))
            readPayment();
        take("Y");
    }

private:
    [[noreturn]] void fail(const QString &text) const { throw ImportFault{std::min(m_at + 1, m_found.lastLine), text}; }
    bool atEnd() const { return m_at >= m_found.lastLine; }
    const TextLine &line() const
    {
        if (atEnd())
            fail(badForm);
        return m_lines[std::size_t(m_at)];
    }
    const QString &tag() const { return line().tag; }
    bool is(const char *wanted) const { return !atEnd() && tag() == QLatin1String(wanted); }
    void next() { ++m_at; }

    QString field(int n) const { return line().text.section(u'\t', n, n); }
    QString value(int length) const { return line().text.mid(tag().size() + 1, length); }

    /// The value of a line that has to be there; the next line is the current one then.
    QString take(const char *wanted, int length = 100)
    {
        if (!is(wanted))
            fail(badForm);
        m_found.lines.emplace(wanted, m_at + 1);
        const QString text = TrimRightChar(value(length), u' ');
        next();
        return text;
    }
    std::optional<QString> takeIf(const char *wanted, int length = 100)
    {
        return is(wanted) ? std::optional(take(wanted, length)) : std::nullopt;
    }
    QString namelessLine()
    {
        const QString text = DecodeLineBreaks(value(100));
        next();
        return text;
    }

    // Values of the current line

    /// "10-05-24" or "10-05-2024". Two digits of a year are one of the hundred that began fifty years ago.
    QDate date(const QString &text) const
    {
        if (text.isEmpty())
            return {};
        const auto digits = [&](int at) {
            return IsDigitChar(text[at]) && IsDigitChar(text[at + 1]) ? text.mid(at, 2).toInt() : -1;
        };
        QDate day;
        const bool isWhole = text.size() == 10;
        if ((isWhole || text.size() == 8) && text[2] == u'-' && text[5] == u'-' && digits(6) >= 0
            && (!isWhole || digits(8) >= 0)) {
            const int first = Clock::today().year() - 50;
            const int year = first - first % 100 + digits(6);
            day = QDate(isWhole ? digits(6) * 100 + digits(8) : year < first ? year + 100 : year, digits(3), digits(0));
        }
        if (!day.isValid())
            fail("Nieprawidłowa data: " + text);
        return day;
    }
    Currency amount(const QString &text) const
    {
        if (text.isEmpty())
            return 0;
        const bool plain = std::ranges::all_of(text, [](QChar c) { return IsDigitChar(c) || c == u'.' || c == u'-'; });
        const auto amount = plain ? Currency::fromText(text) : std::nullopt;
        if (!amount || amount->abs() > maxAmount)
            fail("Nieprawidłowa kwota: " + text);
        return *amount;
    }
    int number(const QString &text) const
    {
        bool isNumber = false;
        const int number = text.toInt(&isNumber);
        if (!isNumber)
            fail("Nieprawidłowa liczba: " + text);
        return number;
    }
    QString currency(const QString &text) const
    {
        if (currencyPlace(text) < 0 || currencyPlace(text) == noCurrency)
            fail("Nieznana waluta: " + text);
        return text;
    }
    /// Checks what follows on the line that was read last.
    template <class Check> auto ofLastLine(const Check &check)
    {
        --m_at;
        auto value = check();
        ++m_at;
        return value;
    }
    QDate takeDate(const char *wanted)
    {
        const QString text = take(wanted, 10);
        const bool isWhole = text.size() == 10 && IsDigitChar(text[8]);
        return ofLastLine([&] { return date(isWhole ? text : text.left(8).trimmed()); });
    }
    int takeNumber(const char *wanted)
    {
        const QString text = take(wanted, 20);
        return ofLastLine([&] { return number(text.trimmed()); });
    }

    // Parts of the document

    void readHead()
    {
        Document &d = m_document;
        if (const auto kind = takeIf("RW"))
            d.kind = kindOfName(kind->trimmed());
        if (const auto code = takeIf("Waluta", 3)) {
            d.currency = ofLastLine([&] { return currency(code->trimmed()); });
            readRate("Kurs", d.rate);
            readRate("KursV", d.vatRate);
            if (const auto inPln = takeIf("VPLN", 1))
                d.vatInPln = *inPln == u"1";
        }
        d.buyerIsTaxpayer = takeIf("VNPD", 1) == u"1";
        d.fiscalReceipt = takeIf("PF", 1) == u"1";
        if (is("wD"))
            d.entered = takeDate("wD");
        d.date = takeDate("D");
        if (is("V"))
            d.vatDate = takeDate("V");
        d.other = takeDate("T");
        if (is("T2"))
            d.supplied = takeDate("T2");
        d.due = takeDate("E");
        d.number = take("N");
        d.contract = takeIf("KK", 20).value_or("");
        if (const auto form = takeIf("FORMAPLAT", 20))
            d.cash = form->contains(u'G');
        if (is("IFakt")) {
            d.origin.emplace();
            d.origin->invoice = takeNumber("IFakt");
            d.origin->corrected = takeNumber("IFKor");
            d.origin->receipt = takeNumber("IPz");
            d.origin->correctedReceipt = takeNumber("IPKor");
        }
        if (is("SRV")) {
            d.vatMode = field(1);
            take("SRV");
        }
    }

    void readRate(const char *wanted, Document::Rate &rate)
    {
        if (!is(wanted))
            return;
        rate = {amount(field(1)), date(field(2)), field(3).left(30)};
        if (rate.rate < 0)
            fail("Nieprawidłowy kurs: " + field(1));
        take(wanted);
    }

    /// Skips lines that mean nothing here, but not the end of the document.
    void skipTo(const char *wanted)
    {
        while (!is(wanted)) {
            if (is("Y"))
                fail(badForm);
            line();
            next();
        }
    }

    void readContractor()
    {
        Document::Contractor &c = m_document.contractor;
        skipTo("B");
        c.account = field(1);
        next();
        if (is("TZ")) {
            const QString type = field(1);
            m_document.type = type == u"Zaliczkowa" ? Document::Type::Advance
                : type == u"Końcowa"                ? Document::Type::Final
                                                    : Document::Type::Ordinary;
        }
        skipTo("K");
        c.shortName = take("K").trimmed();
        line();
        next(); // a number that only the other program knows
        c.name = readName("d");
        if (is("dv")) { // another one for the VAT register isn't kept
            readName("dv");
            take("Kv");
            take("pv");
            takeIf("Bv");
        }
        if (const auto first = takeIf("u")) {
            const QString second = remark();
            c.remarks = {*first, second, remark()};
        }
        c.nip = take("p").trimmed();
        if (is("kr"))
            if (const int country = takeNumber("kr"); country >= 0 && country <= 27)
                c.country = country;
        line();
        next(); // a sum that nobody reads
    }

    QString remark()
    {
        line();
        return namelessLine();
    }

    QStringList readName(const char *wanted)
    {
        QStringList name{DecodeLineBreaks(take(wanted, 1000))};
        line();
        name << namelessLine();
        if (!atEnd() && tag().isEmpty())
            name << namelessLine();
        else if (is(" "))
            next();
        return name;
    }

    void readRow()
    {
        m_found.lines.emplace("X", m_at + 1);
        Document::Row row{.column = field(1),
                          .net = amount(field(2)),
                          .rate = field(3),
                          .vat = amount(field(4)),
                          .gross = amount(field(5))};
        if (const QString purpose = field(6); purpose == u"BO" || purpose == u"SO")
            row.purpose = purpose == u"BO" ? Purpose::Bo : Purpose::So;
        next();
        if (is("WX")) {
            row.netForeign = amount(field(2));
            row.grossForeign = amount(field(5));
            next();
        }
        m_document.rows.push_back(row);
    }

    void readPayment()
    {
        const auto key = [](const QString &text) { return std::max(text.toInt(), 0); };
        m_found.lines.emplace("PLA", m_at + 1);
        Document::Payment payment{.due = date(field(2)),
                                  .form = field(3),
                                  .paidOn = date(field(5)),
                                  .cashDocument = field(6),
                                  .currency = field(8).trimmed(),
                                  .origin = key(field(9)),
                                  .setOffWith = key(field(10)),
                                  .formOfPartner = field(11)};
        if (!payment.currency.isEmpty())
            currency(payment.currency);
        const auto readAmounts = [&] {
            payment.toPay = amount(field(1));
            payment.paid = amount(field(4)).abs();
            payment.rate = amount(field(7)).abs();
        };
        readAmounts();
        next();
        if (is("WPLA")) {
            readAmounts();
            next();
        }
        m_document.payments.push_back(payment);
    }

    static constexpr Currency maxAmount{1'000'000'000}; // so that sums can't leave the range

    const std::vector<TextLine> &m_lines;
    int m_at; ///< the current line, from 0
    TextDocument &m_found;
    Document &m_document;
};

} // namespace

int TextDocument::lineOf(const QString &tag) const
{
    const auto line = lines.find(tag);
    return line == lines.end() ? lastLine : line->second;
}

// --- The file

std::vector<TextDocument> readImportText(const QByteArray &file)
{
    const std::vector<TextLine> lines = linesOf(file);
    std::vector<TextDocument> documents;
    const int count = int(lines.size());
    for (int first = 0, end = 0; first < count; first = end) {
        const bool begins = lines[std::size_t(first)].tag == u"A";
        end = first;
        bool ended = false;
        bool empty = true;
        do {
            const TextLine &line = lines[std::size_t(end++)];
            ended = begins && line.tag == u"Y";
            empty &= line.text.trimmed().isEmpty();
        } while (end < count && !ended && lines[std::size_t(end)].tag != u"A");
        if (!begins && (empty || (end == count && end - first == 1 && !documents.empty())))
            continue;
        TextDocument found{.firstLine = first + 1, .lastLine = end};
        try {
            DocumentReader(lines, found).read();
        } catch (const ImportFault &fault) {
            found.fault = fault;
        }
        documents.push_back(found);
    }
    return documents;
}

QByteArray withoutLines(const QByteArray &file, const std::vector<std::pair<int, int>> &taken)
{
    QByteArray rest;
    qsizetype from = 0;
    int line = 1;
    const auto placeOf = [&](int wanted) { // where that line begins
        for (; line < wanted && from < file.size(); ++line) {
            const qsizetype end = file.indexOf('\n', from);
            from = end < 0 ? file.size() : end + 1;
        }
        return from;
    };
    qsizetype kept = 0;
    for (const auto &[first, last] : taken) {
        const qsizetype begin = placeOf(first);
        rest += file.sliced(kept, begin - kept);
        kept = placeOf(last + 1);
    }
    rest += file.sliced(kept);
    const bool lostMark = !rest.isEmpty() && file.startsWith(utf8Mark) && !rest.startsWith(utf8Mark);
    return lostMark ? utf8Mark.toByteArray() + rest : rest;
}
