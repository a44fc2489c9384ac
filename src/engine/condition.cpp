#include "engine/condition.h"

#include "base/errors.h"
#include "base/polish.h"
#include "engine/statement.h"
#include "engine/values.h"
#include <QRegularExpression>

Condition &Condition::operator+=(const Condition &other)
{
    if (other.isEmpty())
        return *this;
    sql = isEmpty() ? other.sql : u'(' + sql + QStringLiteral(") AND (") + other.sql + u')';
    values += other.values;
    return *this;
}

std::vector<Condition> partsOf(const Condition &condition)
{
    QString sql = condition.sql.trimmed();
    std::vector<std::pair<qsizetype, qsizetype>> joints; ///< each AND, with the number of values before it
    const auto look = [&] { // answers whether one pair of brackets holds all
        joints.clear();
        int depth = 0;
        qsizetype values = 0;
        bool isEnclosed = sql.startsWith(u'('), isOnlyAnd = true;
        QChar quote;
        for (qsizetype i = 0; i < sql.size(); ++i) {
            const QChar c = sql[i];
            if (!quote.isNull()) {
                quote = c == quote ? QChar() : quote;
            } else if (c == u'"' || c == u'\'') {
                quote = c;
            } else {
                depth += (c == u'(') - (c == u')');
                values += c == u'?';
                isEnclosed = isEnclosed && (depth > 0 || i == sql.size() - 1);
                const QStringView rest = QStringView(sql).mid(i);
                if (depth == 0 && rest.startsWith(QLatin1String(" AND ")))
                    joints.emplace_back(i, values);
                else if (depth == 0
                         && (rest.startsWith(QLatin1String(" OR ")) || rest.startsWith(QLatin1String(" BETWEEN "))))
                    isOnlyAnd = false;
            }
        }
        if (!isOnlyAnd)
            joints.clear();
        return isEnclosed;
    };
    while (look())
        sql = sql.mid(1, sql.size() - 2).trimmed();
    if (joints.empty())
        return condition.isEmpty() ? std::vector<Condition>() : std::vector{Condition{sql, condition.values}};
    std::vector<Condition> parts;
    joints.emplace_back(sql.size(), condition.values.size());
    qsizetype from = 0, value = 0;
    for (const auto &[end, valuesBefore] : joints) {
        for (Condition &part : partsOf({sql.mid(from, end - from), condition.values.mid(value, valuesBefore - value)}))
            parts.push_back(std::move(part));
        from = end + 5;
        value = valuesBefore;
    }
    return parts;
}

Condition textCondition(const QString &column, const QString &text, bool beginsWith, bool anyCase)
{
    if (!beginsWith && !anyCase)
        return {column + QStringLiteral("=?"), {text}};
    // In the Polish order all writings of a text stand together: its capitals first, its small letters last.
    const QString last = beginsWith ? text + QString::fromUcs4(U"\U0010FFFF", 1) : PolishLowerCase(text);
    Condition range{column + QStringLiteral(">=? AND ") + column + QStringLiteral("<=?"),
                    {PolishUpperCase(text), last}};
    const QString part = beginsWith ? QStringLiteral("substr(%1,1,%2)").arg(column).arg(text.toUcs4().size()) : column;
    range += anyCase ? Condition{QStringLiteral("upper(%1)=?").arg(part), {PolishUpperCase(text)}}
                     : Condition{part + QStringLiteral("=? COLLATE BINARY"), {text}};
    return range;
}

namespace {

struct Token {
    enum Kind { End, Name, Text, Number, Date, Sign, Word } kind = End;
    QString text;
};

/// One side of a comparison.
struct Operand {
    const ColumnDef *column = nullptr;
    bool isNull = false;
    bool beginsWith = false;
    QVariant value;
};

class FilterReader {
public:
    FilterReader(const QString &text, const ColumnFinder &find) : m_text(text), m_find(find) { advance(); }

    Condition read()
    {
        const Condition all = alternatives();
        if (m_token.kind != Token::End)
            refuse();
        return all;
    }

private:
    [[noreturn]] void refuse(const QString &reason = {}) const
    {
        throw Error(ErrorKind::InvalidFilter,
                    QStringLiteral("Nieprawidłowy warunek: ") + m_text + (reason.isEmpty() ? reason : u'\n' + reason));
    }

    void advance()
    {
        static const QRegularExpression token(QStringLiteral(R"re(\s*(?:\[([^\]]+)\])re" // a name in brackets
                                                             R"re(|'((?:[^']|'')*)'|"((?:[^"]|"")*)")re" // a text
                                                             R"re(|(\d{1,4}[-./]\d{1,2}[-./]\d{1,4})(?!\d))re" // a date
                                                             R"re(|(-?\d+(?:[.,]\d+)?))re"
                                                             R"re(|(<=|>=|<>|[=<>()]))re"
                                                             R"re(|([\w@][\w@%.]*)))re"),
                                              QRegularExpression::UseUnicodePropertiesOption);
        const auto match =
            token.match(m_text, m_at, QRegularExpression::NormalMatch, QRegularExpression::AnchorAtOffsetMatchOption);
        if (!match.hasMatch()) {
            if (!QStringView(m_text).mid(m_at).trimmed().isEmpty())
                refuse();
            m_token = {};
            return;
        }
        m_at = match.capturedEnd();
        static constexpr Token::Kind kinds[] = {Token::End,  Token::Name,   Token::Text, Token::Text,
                                                Token::Date, Token::Number, Token::Sign, Token::Word};
        const int group = match.lastCapturedIndex();
        m_token = {kinds[group], match.captured(group)};
        if (group == 2)
            m_token.text.replace(QLatin1String("''"), QLatin1String("'"));
        if (group == 3)
            m_token.text.replace(QLatin1String("\"\""), QLatin1String("\""));
    }

    bool take(const char *what) ///< a word in any case, or a sign
    {
        if ((m_token.kind != Token::Word && m_token.kind != Token::Sign)
            || m_token.text.compare(QLatin1String(what), Qt::CaseInsensitive) != 0)
            return false;
        advance();
        return true;
    }

    Condition alternatives()
    {
        Condition any = conjunction();
        while (take("OR")) {
            const Condition other = conjunction();
            any.sql = u'(' + any.sql + QStringLiteral(") OR (") + other.sql + u')';
            any.values += other.values;
        }
        return any;
    }

    Condition conjunction()
    {
        Condition all = single();
        while (take("AND"))
            all += single();
        return all;
    }

    Condition single()
    {
        if (++m_depth > 200)
            refuse();
        Condition one;
        if (take("NOT")) {
            one = single();
            one.sql = u'(' + one.sql + QStringLiteral(") IS NOT TRUE");
        } else if (take("(")) {
            one = alternatives();
            if (!take(")"))
                refuse();
            one.sql = u'(' + one.sql + u')';
        } else {
            one = comparison();
        }
        --m_depth;
        return one;
    }

    Operand operand()
    {
        Operand result;
        const Token token = m_token;
        advance();
        switch (token.kind) {
        case Token::Name:
        case Token::Word:
            result.column = m_find(token.text);
            if (result.column)
                return result;
            if (token.kind == Token::Word) {
                const QString word = token.text.toUpper();
                result.isNull = word == QLatin1String("NULL");
                if (word == QLatin1String("TRUE") || word == QLatin1String("FALSE"))
                    result.value = word == QLatin1String("TRUE");
                if (result.isNull || result.value.isValid())
                    return result;
            }
            refuse(QStringLiteral("Nie ma pola ") + token.text);
        case Token::Text:
            result.beginsWith = token.text.endsWith(u'*');
            result.value = result.beginsWith ? token.text.chopped(1) : token.text;
            result.isNull = token.text.isEmpty();
            return result;
        case Token::Number:
        case Token::Date:
            result.value = token.text;
            return result;
        default:
            refuse();
        }
    }

    Condition comparison()
    {
        Operand left = operand();
        if (take("IS")) {
            const bool negated = take("NOT");
            if (!left.column || !take("NULL"))
                refuse();
            return {quotedName(left.column->name)
                        + (negated ? QStringLiteral(" IS NOT NULL") : QStringLiteral(" IS NULL")),
                    {}};
        }
        static const QStringList signs{"=", "<>", "<", ">", "<=", ">="};
        if (m_token.kind != Token::Sign || !signs.contains(m_token.text))
            refuse();
        QString sign = m_token.text;
        advance();
        Operand right = operand();
        if (!left.column) { // 5<[Nr] reads as [Nr]>5
            std::swap(left, right);
            sign = sign == u'<'               ? QStringLiteral(">")
                : sign == u'>'                ? QStringLiteral("<")
                : sign == QLatin1String("<=") ? QStringLiteral(">=")
                : sign == QLatin1String(">=") ? QStringLiteral("<=")
                                              : sign;
        }
        if (!left.column)
            refuse();
        return compared(*left.column, sign, right);
    }

    Condition compared(const ColumnDef &column, const QString &sign, const Operand &right)
    {
        const QString name = quotedName(column.name);
        const bool equal = sign == u'=';
        const bool different = sign == QLatin1String("<>");
        if (right.isNull) {
            if (!equal && !different)
                refuse();
            return {name + (equal ? QStringLiteral(" IS NULL") : QStringLiteral(" IS NOT NULL")), {}};
        }
        if (right.column) {
            const QString other = quotedName(right.column->name);
            return {name
                        + (equal           ? QStringLiteral(" IS ")
                               : different ? QStringLiteral(" IS NOT ")
                                           : sign)
                        + other,
                    {}};
        }
        QVariant value;
        try {
            value = convertedValue(right.value, column.type, 0, column.name);
        } catch (const Error &error) {
            refuse(error.message);
        }
        if (isTextual(column.type) && right.beginsWith && (equal || different)) {
            if (value.isNull()) // '*' alone: any text
                return {name + (equal ? QStringLiteral(" IS NOT NULL") : QStringLiteral(" IS NULL")), {}};
            Condition begins = textCondition(name, value.toString(), true, false);
            if (different)
                begins.sql = u'(' + begins.sql + QStringLiteral(") IS NOT TRUE");
            return begins;
        }
        if (column.type == FieldType::Boolean && (equal || different)) // no value is false
            return {(value.toBool() == equal ? QStringLiteral("%1=1") : QStringLiteral("ifnull(%1,0)=0")).arg(name),
                    {}};
        return {name + (different ? QStringLiteral(" IS NOT ") : sign) + u'?', {value}};
    }

    const QString &m_text;
    const ColumnFinder &m_find;
    qsizetype m_at = 0;
    int m_depth = 0;
    Token m_token;
};

} // namespace

Condition conditionFromFilter(const QString &text, const ColumnFinder &find)
{
    const QString bare = text.trimmed();
    if (bare.isEmpty() || bare == u'*' || bare == QLatin1String("(*)"))
        return {};
    return FilterReader(bare, find).read();
}

Condition keyCondition(const QString &column, const QList<int> &keys)
{
    if (keys.size() == 1)
        return {column + QStringLiteral("=?"), {keys.first()}};
    return {column + QStringLiteral(" IN (SELECT value FROM json_each(?))"), {jsonOf(keys)}};
}
