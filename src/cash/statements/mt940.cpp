// Statements in the tagged lines of MT940. Banks write what they know of a payment (":86:") in three ways: in parts
// marked with "<" or ">", or in plain lines.

#include "base/text.h"
#include "cash/statements/filelines.h"
#include "cash/statements/statement.h"
#include <QMap>
#include <QRegularExpression>
#include <optional>

namespace {

const QString badFormat = QStringLiteral("Błędny format pliku.\r");

/// How the file marks the parts of ":86:".
enum class Layout { Plain, Greater, Less };

bool isTag(const QString &line)
{
    static const QRegularExpression tag(QStringLiteral("^:\\d\\d[A-Z]?:"));
    return tag.match(line).hasMatch();
}

Layout layoutOf(const std::vector<FileLine> &lines)
{
    static const QRegularExpression less(QStringLiteral("^:61:\\d{10}R?[CD][A-Z]|^(:86:.*)?<20"));
    Layout layout = Layout::Plain;
    for (const FileLine &line : lines) {
        if (less.match(line.text).hasMatch())
            return Layout::Less;
        if (line.text.startsWith(":86:") && line.text.contains(">20"))
            layout = Layout::Greater;
    }
    return layout;
}

/// ":61:1301150115CN1230,00NTRF…": a day, perhaps the day of its entry, the side, perhaps a letter, the amount. "RC"
/// takes a receipt back, "RD" a payment.
struct Movement {
    QString day;
    Currency amount;
};
Movement movementOf(const FileLine &line)
{
    static const QRegularExpression side(QStringLiteral("^:61:(\\d{6})(?:\\d{4})?(R?)([CD])"));
    static const QRegularExpression amount(QStringLiteral("^[A-Z]?(\\d+,\\d{0,2})"));
    if (!line.text.contains(u','))
        refuseLine(line.number, badFormat + "Nie można ustalić kwoty operacji. Niepoprawna linia: " + line.text);
    const auto found = side.match(line.text);
    if (!found.hasMatch())
        refuseLine(line.number, badFormat + "Nie można ustalić rodzaju operacji. Niepoprawna linia: " + line.text);
    const auto sum = amount.match(line.text.sliced(found.capturedLength()));
    if (!sum.hasMatch())
        refuseLine(line.number, badFormat + "Nie można ustalić kwoty operacji. Niepoprawna linia: " + line.text);
    const Currency value = amountIn(line, sum.captured(1));
    const bool received = (found.captured(3) == u"C") == found.captured(2).isEmpty();
    return {found.captured(1), received ? value : -value};
}

class Mt940Reader {
public:
    explicit Mt940Reader(const QByteArray &bytes)
        : m_lines(linesOf(bytes, mt940Letters(bytes))), m_layout(layoutOf(m_lines))
    {
    }

    BankStatement read()
    {
        for (m_at = 0; m_at < m_lines.size();) {
            const FileLine &line = m_lines[m_at++];
            if (line.text.startsWith(":20:")) {
                refuseIfOpen();
                m_number = "Brak";
            } else if (line.text.startsWith(":25:")) {
                readAccount(line);
            } else if (line.text.startsWith(":28C:")) {
                m_number = line.text.sliced(5).trimmed();
            } else if (line.text.startsWith(":60")) {
                openBalance(line);
            } else if (line.text.startsWith(":61:")) {
                readMovement(line);
            } else if (line.text.startsWith(":62")) {
                closeBalance(line);
                m_openSince = 0;
                continue;
            }
            // Behind its end a bank may add balances (":64:") and words of its own (":86:").
            if (m_openSince == 0 && isTag(line.text) && !line.text.startsWith(":6") && !line.text.startsWith(":86:"))
                m_openSince = line.number;
        }
        refuseIfOpen();
        m_statement.lines = int(m_statement.entries.size());
        return std::move(m_statement);
    }

private:
    /// A statement ends with ":62": one that doesn't was cut.
    void refuseIfOpen() const
    {
        if (m_openSince != 0)
            refuseCutFile(m_lines[std::min(m_at, m_lines.size()) - 1].number);
    }

    void readAccount(const FileLine &line)
    {
        const QString account = line.text.sliced(4).trimmed();
        if (DigitsOnly(account).size() < 12)
            refuseLine(line.number, "Podany plik zawiera nieprawidłowe konto bankowe - linia " + line.text);
        m_statement.accounts.push_back({account, {}});
    }

    struct Balance {
        QString currency;
        std::optional<Currency> amount;
        QDate day = {};
    };
    /// ":60F:C130115PLN10000,00"
    static Balance balanceOf(const FileLine &line)
    {
        static const QRegularExpression balance(
            QStringLiteral("^:6[02][FM]?:([CD])(\\d{6})([A-Z]{3})(\\d+,\\d{0,2})?"));
        const auto found = balance.match(line.text);
        if (found.captured(4).isEmpty())
            return {found.captured(3), {}};
        const Currency amount = amountIn(line, found.captured(4));
        return {found.captured(3), found.captured(1) == u"C" ? amount : -amount,
                QDate::fromString("20" + found.captured(2), "yyyyMMdd")};
    }
    void openBalance(const FileLine &line)
    {
        const Balance opening = balanceOf(line);
        if (!m_statement.accounts.empty())
            m_statement.accounts.back().currency = opening.currency;
        m_balance = opening.amount;
    }
    /// Both balances prove that no movement between them was lost.
    void closeBalance(const FileLine &line)
    {
        const Balance closing = balanceOf(line);
        if (m_balance && closing.amount && *m_balance != *closing.amount)
            refuseLine(line.number,
                       badFormat + "Saldo końcowe " + closing.amount->toString() + " nie wynika z operacji ("
                           + m_balance->toString() + "). Plik jest niekompletny.");
        m_balance.reset();
        if (closing.amount && closing.day.isValid()
            && (!m_statement.closing || closing.day >= m_statement.closing->day))
            m_statement.closing = {closing.day, *closing.amount};
    }

    void readMovement(const FileLine &line)
    {
        const Movement movement = movementOf(line);
        if (m_balance)
            *m_balance += movement.amount;
        StatementEntry entry{.line = line.number, .amount = movement.amount, .number = m_number};
        entry.date = dateIn(line, "20" + movement.day, "yyyyMMdd");

        // What follows ":61:" belongs to it: the bank's own words, which only plain lines need.
        QString words;
        while (m_at < m_lines.size() && !isTag(m_lines[m_at].text))
            words += m_lines[m_at++].text;
        if (m_at == m_lines.size())
            refuseLine(line.number, badFormat + "Niepoprawna linia: " + line.text);
        const FileLine &information = m_lines[m_at];
        if (!information.text.startsWith(":86:"))
            refuseLine(information.number, badFormat + "Oczekiwana linia :86:, niepoprawna linia: " + information.text);
        ++m_at;
        if (m_layout == Layout::Plain)
            readPlain(entry, words, information.text.sliced(4).trimmed(), rest());
        else
            readParts(entry, information, information.text.sliced(4) + rest());
        m_statement.entries.push_back(entry);
    }

    /// The lines up to the next tag, joined.
    QString rest()
    {
        QString text;
        while (m_at < m_lines.size() && !isTag(m_lines[m_at].text) && m_lines[m_at].text != u"-")
            text += m_lines[m_at++].text;
        return text;
    }

    static void writeTexts(StatementEntry &entry, const QString &operation, const std::optional<QString> &account,
                           const QString &other)
    {
        QStringList texts;
        if (!operation.isEmpty())
            texts << "Operacja: " + operation;
        if (account)
            texts << "Konto: " + *account;
        if (!other.isEmpty())
            texts << other;
        entry.texts = texts.join("\r\n");
    }

    static void takeOtherSide(StatementEntry &entry, const QString &account, const QString &text)
    {
        entry.account = account;
        if (account.isEmpty())
            entry.payer = text.simplified();
    }

    static void readPlain(StatementEntry &entry, const QString &operation, const QString &account, const QString &other)
    {
        takeOtherSide(entry, accountIn(account), account);
        writeTexts(entry, operation.trimmed(), entry.account.isEmpty() ? account : entry.account,
                   other.isEmpty() ? QString() : "Kontrahent: " + other.trimmed());
    }

    /// "<20" to "<29" or ">20" … are parts with a number: of the title, the other side and its account. Empty ones may
    /// be left out.
    void readParts(StatementEntry &entry, const FileLine &line, const QString &information)
    {
        const bool less = m_layout == Layout::Less;
        const QString mark = less ? "<" : ">";
        const QRegularExpression part(mark + "(\\d\\d)((?:(?!" + mark + "\\d\\d).)*)");
        QMap<int, QString> parts;
        for (auto found = part.globalMatch(information); found.hasNext();) {
            const auto one = found.next();
            parts.insert(one.captured(1).toInt(), parts.value(one.captured(1).toInt(), one.captured(2)));
        }
        if (!parts.contains(20))
            refuseLine(line.number, badFormat + "W bloku :86: brak sekcji " + mark + "20 " + line.text);

        QStringList operation;
        for (int number = 20; number <= (less ? 26 : 29); ++number)
            if (const QString text = parts.value(number).trimmed(); !text.isEmpty())
                operation << text;
        if (less) {
            const QString account = parts.value(38).trimmed();
            takeOtherSide(entry, accountOf(account), account);
            writeTexts(entry, operation.join(u' '), account,
                       (parts.value(27) + parts.value(28) + parts.value(29)).trimmed());
            return;
        }
        const bool hasAccount = parts.contains(30) || parts.contains(31);
        const QString account = parts.value(parts.value(31).trimmed().isEmpty() ? 30 : 31).trimmed();
        const QString other = (parts.value(32) + parts.value(33)).trimmed();
        takeOtherSide(entry, accountOf(account), account);
        writeTexts(entry, operation.join(u' '), hasAccount ? std::optional(account) : std::nullopt,
                   other.isEmpty() ? other : "Kontrahent: " + other);
        m_statement.cashMachines |= !hasAccount && information.contains("bankoma", Qt::CaseInsensitive);
    }

    std::vector<FileLine> m_lines;
    Layout m_layout;
    size_t m_at = 0; ///< the next line
    int m_openSince = 0; ///< the line in which a statement without its end began
    QString m_number = QStringLiteral("Brak");
    std::optional<Currency> m_balance; ///< after the movements read so far
    BankStatement m_statement;
};

} // namespace

CodePage mt940Letters(const QByteArray &bytes)
{
    return layoutOf(linesOf(bytes)) == Layout::Less ? CodePage::Cp852 : CodePage::Latin2;
}

BankStatement readMt940(const QByteArray &bytes, const StatementTarget &)
{
    return Mt940Reader(bytes).read();
}
