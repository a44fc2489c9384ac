#include "base/currency.h"
#include "base/polish.h"
#include "engine/alikesets.h"
#include "engine/connection.h"
#include "engine/numberrows.h"
#include "engine/values.h"
#include <QVarLengthArray>
#include <array>
#include <charconv>
#include <cmath>
#include <sqlite3.h>
#include <string_view>
#include <vector>

// What SQL knows of texts and money beyond SQLite's own: the Polish alphabet, letters in any case, exact sums; and long
// answers in one piece.

namespace {

using Values = sqlite3_value **;

std::string_view textOf(sqlite3_value *value)
{
    const auto *text = reinterpret_cast<const char *>(sqlite3_value_text(value));
    return {text ? text : "", size_t(sqlite3_value_bytes(value))};
}

std::string_view textOf(int length, const void *text)
{
    return {static_cast<const char *>(text), size_t(length)};
}

int comparePolishTexts(void *, int lengthA, const void *a, int lengthB, const void *b)
{
    return comparePolish(textOf(lengthA, a), textOf(lengthB, b));
}

/// Texts that differ only in case are one here: for indexes that allow each name once.
int compareNames(void *, int lengthA, const void *a, int lengthB, const void *b)
{
    const auto upper = [](int length, const void *text) {
        return PolishUpperCase(QString::fromUtf8(static_cast<const char *>(text), length));
    };
    return comparePolish(upper(lengthA, a), upper(lengthB, b));
}

/// What `change` makes of each character that UTF-8 writes in one or two bytes: all that have two cases here.
template <QString (*change)(QStringView)> const std::array<char16_t, 0x800> &changedLetters()
{
    static const auto letters = [] {
        std::array<char16_t, 0x800> made{};
        for (char16_t letter = 1; letter < made.size(); ++letter)
            made[letter] = change(QStringView(&letter, 1)).at(0).unicode();
        return made;
    }();
    return letters;
}

template <QString (*change)(QStringView)> void changeCase(sqlite3_context *context, int, Values values)
{
    if (sqlite3_value_type(values[0]) == SQLITE_NULL)
        return;
    const auto &letters = changedLetters<change>();
    const auto text = textOf(values[0]);
    QVarLengthArray<char, 250> changed(qsizetype(text.size()));
    for (size_t i = 0; i < text.size(); ++i) {
        const auto byte = static_cast<unsigned char>(text[i]);
        if (byte < 0x80) {
            changed[qsizetype(i)] = char(letters[byte]);
        } else if (byte >= 0xC2 && byte < 0xE0 && i + 1 < text.size()) {
            const char16_t letter = letters[size_t((byte & 0x1F) << 6 | (text[i + 1] & 0x3F))];
            changed[qsizetype(i)] = char(0xC0 | letter >> 6);
            changed[qsizetype(++i)] = char(0x80 | (letter & 0x3F));
        } else {
            changed[qsizetype(i)] = text[i];
        }
    }
    sqlite3_result_text(context, changed.constData(), int(changed.size()), SQLITE_TRANSIENT);
}

/// The length of the character that begins at `text`.
size_t stepOf(std::string_view text)
{
    size_t step = 1;
    while (step < text.size() && (static_cast<unsigned char>(text[step]) & 0xC0) == 0x80)
        ++step;
    return step;
}

/// "%" any text, "_" any character; everything else as it stands, case included.
bool matches(std::string_view pattern, std::string_view text, char escape)
{
    size_t retryPattern = std::string_view::npos; // behind the last "%"
    size_t retryText = 0;
    size_t p = 0;
    size_t t = 0;
    while (t < text.size()) {
        if (p < pattern.size() && pattern[p] == '%' && escape != '%') {
            retryPattern = ++p;
            retryText = t;
            continue;
        }
        const bool escaped = escape && p + 1 < pattern.size() && pattern[p] == escape;
        if (p < pattern.size() && !escaped && pattern[p] == '_') {
            ++p;
            t += stepOf(text.substr(t));
        } else if (p + escaped < pattern.size() && pattern[p + escaped] == text[t]) {
            p += 1 + escaped;
            ++t;
        } else if (retryPattern != std::string_view::npos) {
            retryText += stepOf(text.substr(retryText));
            p = retryPattern;
            t = retryText;
        } else {
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == '%')
        ++p;
    return p == pattern.size();
}

void like(sqlite3_context *context, int count, Values values)
{
    if (sqlite3_value_type(values[0]) == SQLITE_NULL || sqlite3_value_type(values[1]) == SQLITE_NULL)
        return;
    const auto escape = count > 2 ? textOf(values[2]) : std::string_view();
    sqlite3_result_int(context, matches(textOf(values[0]), textOf(values[1]), escape.empty() ? 0 : escape[0]));
}

/// Adds numbers as ten-thousandths, exactly; what is no multiple of them is added beside.
struct Sum {
    qint64 exact;
    double rest;
    qint64 count;
    qint64 reals;

    void add(sqlite3_value *value, int sign)
    {
        const int type = sqlite3_value_numeric_type(value);
        if (type == SQLITE_NULL)
            return;
        count += sign;
        const double number = sqlite3_value_double(value);
        const double scaled = number * double(Currency::scale);
        if (type != SQLITE_INTEGER)
            reals += sign;
        if (std::fabs(scaled) < 4e15 && std::fabs(exact) < 4e18
            && double(std::llround(scaled)) / double(Currency::scale) == number)
            exact += sign * std::llround(scaled);
        else
            rest += sign * number;
    }
    double total() const { return double(exact) / double(Currency::scale) + rest; }
};

Sum &sumOf(sqlite3_context *context)
{
    return *static_cast<Sum *>(sqlite3_aggregate_context(context, sizeof(Sum)));
}

void sumResult(sqlite3_context *context)
{
    const Sum &sum = sumOf(context);
    if (sum.count == 0)
        return;
    if (sum.reals == 0 && std::fabs(sum.total()) < 9e15)
        sqlite3_result_int64(context, std::llround(sum.total()));
    else
        sqlite3_result_double(context, sum.total());
}

/// Answers what an aggregate gathered as the bytes of its numbers: a row for each would cost as much as finding it.
template <class Number> struct Gathered {
    std::vector<Number> *numbers; ///< null before the first row

    static std::vector<Number> &of(sqlite3_context *context)
    {
        auto &gathered = *static_cast<Gathered *>(sqlite3_aggregate_context(context, sizeof(Gathered)));
        if (!gathered.numbers)
            gathered.numbers = new std::vector<Number>;
        return *gathered.numbers;
    }
    static void answer(sqlite3_context *context)
    {
        std::vector<Number> &numbers = of(context);
        sqlite3_result_blob64(context, numbers.data(), numbers.size() * sizeof(Number), SQLITE_TRANSIENT);
        delete &numbers;
    }
};

/// listed(key)
void listKey(sqlite3_context *context, int, Values values)
{
    Gathered<int>::of(context).push_back(sqlite3_value_int(values[0]));
}

/// marked(marks, key): whether its bit is set
void isMarked(sqlite3_context *context, int, Values values)
{
    const auto *marks = static_cast<const char *>(sqlite3_value_blob(values[0]));
    const qint64 key = sqlite3_value_int64(values[1]);
    const bool isThere = key >= 0 && key / 8 < sqlite3_value_bytes(values[0]);
    sqlite3_result_int(context, isThere && marks[key / 8] >> key % 8 & 1);
}

/// In ten-thousandths; nothing is 0.
qint64 rawAmount(sqlite3_value *value)
{
    return std::llround(sqlite3_value_double(value) * double(Currency::scale));
}

/// trim_scale(amount): without zeros at its end, "1234.5". Servers know it by themselves.
void trimScale(sqlite3_context *context, int, Values values)
{
    if (sqlite3_value_type(values[0]) == SQLITE_NULL)
        return;
    const qint64 raw = rawAmount(values[0]);
    const auto size = quint64(std::abs(raw));
    std::array<char, 30> text{'-'};
    char *end = std::to_chars(text.data() + 1, text.data() + text.size(), size / Currency::scale).ptr;
    if (quint64 fraction = size % Currency::scale) {
        *end++ = '.';
        for (quint64 place = Currency::scale / 10; fraction > 0; fraction %= place, place /= 10)
            *end++ = char('0' + fraction / place);
    }
    const char *begin = text.data() + (raw < 0 ? 0 : 1);
    sqlite3_result_text(context, begin, int(end - begin), SQLITE_TRANSIENT);
}

/// exact_sums(isPreferred, number, …): sums of ten-thousandths, of the preferred rows alone where there are any.
void addExactly(sqlite3_context *context, int count, Values values)
{
    std::vector<qint64> &sums = Gathered<qint64>::of(context); // the first one tells whether a row was preferred
    sums.resize(size_t(count));
    const bool isPreferred = sqlite3_value_int(values[0]) != 0;
    if (sums[0] != isPreferred) {
        if (!isPreferred)
            return;
        sums.assign(size_t(count), 0);
        sums[0] = 1;
    }
    for (int i = 1; i < count; ++i)
        sums[size_t(i)] += rawAmount(values[i]);
}

/// What tells a value from all others.
void appendValue(QVarLengthArray<char, 250> &bytes, sqlite3_value *value)
{
    const int type = sqlite3_value_type(value);
    const auto add = [&](const auto &number) { bytes.append(reinterpret_cast<const char *>(&number), sizeof number); };
    add(type);
    if (type == SQLITE_INTEGER) {
        add(sqlite3_value_int64(value));
    } else if (type == SQLITE_FLOAT) {
        add(sqlite3_value_double(value));
    } else if (type != SQLITE_NULL) {
        const auto text = textOf(value);
        add(text.size());
        bytes.append(text.data(), qsizetype(text.size()));
    }
}

/// As `numbersIn` answers it.
qint64 numberOf(sqlite3_value *value, unsigned char type)
{
    if (sqlite3_value_type(value) == SQLITE_NULL)
        return nullNumber;
    if (type == 'a')
        return rawAmount(value);
    if (type == 'n')
        return sqlite3_value_int64(value);
    const auto text = textOf(value);
    if (type == 't')
        return firstLetters(text);
    const QDate date = isoDate(text.data(), int(text.size()));
    return date.isValid() ? date.toJulianDay() : nullNumber;
}

/// numbers(types, value, …)
void addNumbers(sqlite3_context *context, int count, Values values)
{
    std::vector<qint64> &numbers = Gathered<qint64>::of(context);
    const unsigned char *types = sqlite3_value_text(values[0]);
    for (int i = 1; i < count; ++i)
        numbers.push_back(numberOf(values[i], types[i - 1]));
}

/// alike(types, value, …), as `AlikeSets` tells
void addToSets(sqlite3_context *context, int count, Values values)
{
    auto *&sets = *static_cast<AlikeSets **>(sqlite3_aggregate_context(context, sizeof(AlikeSets *)));
    const unsigned char *types = sqlite3_value_text(values[0]);
    if (!sets)
        sets = new AlikeSets(reinterpret_cast<const char *>(types));
    QVarLengthArray<char, 250> said;
    QVarLengthArray<qint64, 20> numbers;
    for (int i = 1; i < count; ++i) {
        const unsigned char type = types[i - 1];
        if (type == 'v') {
            appendValue(said, values[i]);
        } else if (i <= sets->saidColumns()) {
            const qint64 number = numberOf(values[i], type);
            said.append(reinterpret_cast<const char *>(&number), sizeof number);
        } else {
            if (type == 'c')
                numbers.append(1);
            numbers.append(type == 'a' ? rawAmount(values[i]) : sqlite3_value_int64(values[i]));
        }
    }
    sets->add(QByteArray::fromRawData(said.constData(), said.size()), numbers.constData());
}

void answerSets(sqlite3_context *context)
{
    const auto *sets = static_cast<AlikeSets **>(sqlite3_aggregate_context(context, 0));
    if (!sets || !*sets)
        return;
    const QByteArray bytes = (*sets)->toBytes();
    delete *sets;
    sqlite3_result_blob64(context, bytes.constData(), sqlite3_uint64(bytes.size()), SQLITE_TRANSIENT);
}

} // namespace

void registerFunctions(sqlite3 *handle)
{
    sqlite3_create_collation(handle, "polish", SQLITE_UTF8, nullptr, comparePolishTexts);
    sqlite3_create_collation(handle, "polish_names", SQLITE_UTF8, nullptr, compareNames);

    constexpr int pure = SQLITE_UTF8 | SQLITE_DETERMINISTIC | SQLITE_DIRECTONLY;
    const auto add = [&](const char *name, int arguments, void (*function)(sqlite3_context *, int, Values)) {
        sqlite3_create_function(handle, name, arguments, pure, nullptr, function, nullptr, nullptr);
    };
    add("upper", 1, changeCase<PolishUpperCase>);
    add("lower", 1, changeCase<PolishLowerCase>);
    add("trim_scale", 1, trimScale);
    add("marked", 2, isMarked);
    add("like", 2, like);
    add("like", 3, like);
    sqlite3_create_window_function(
        handle, "sum", 1, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr,
        [](sqlite3_context *context, int, Values values) { sumOf(context).add(values[0], 1); }, sumResult, sumResult,
        [](sqlite3_context *context, int, Values values) { sumOf(context).add(values[0], -1); }, nullptr);
    sqlite3_create_function(handle, "listed", 1, pure, nullptr, nullptr, listKey, Gathered<int>::answer);
    sqlite3_create_function(handle, "exact_sums", -1, pure, nullptr, nullptr, addExactly, Gathered<qint64>::answer);
    sqlite3_create_function(handle, "numbers", -1, pure, nullptr, nullptr, addNumbers, Gathered<qint64>::answer);
    sqlite3_create_function(handle, "alike", -1, pure, nullptr, nullptr, addToSets, answerSets);
}
