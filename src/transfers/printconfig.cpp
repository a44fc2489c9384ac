#include "transfers/printconfig.h"

#include "core/session.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "core/typedrows.h"
#include "transfers/accountforms.h"

namespace {

const QString common = "Przelew";
constexpr const char *endings[]{"", "_PIT", "_ZUS"}; ///< of sections, by the kind of transfer
constexpr const char *symbolKeys[]{"_P5", "_P5L", "_P28"}; ///< by `IncomeTax`

/// Looks for a value in one place after the other.
class Values {
public:
    Values(TransferKind kind, const QString &section, bool perUser)
    {
        const QString ending = endings[int(kind)];
        for (const QString &place : {section + ending, common + ending, common}) {
            if (perUser)
                m_places.append({&userIni(1), place});
            m_places.append({&programIni(), place});
        }
    }
    QString text(const QString &key, const QString &byDefault) const
    {
        for (const auto &[ini, section] : m_places)
            if (const auto value = ini->read().value(section, key))
                return *value;
        return byDefault;
    }
    int number(const QString &key, int byDefault) const
    {
        bool ok = false;
        const int value = text(key, {}).toInt(&ok);
        return ok ? value : byDefault;
    }

private:
    QList<std::pair<IniStore *, QString>> m_places;
};

QString fitKey(char what, int layout)
{
    return QString("_%1%2").arg(what).arg(layout);
}

/// Names of the fields whose shifts are kept, "_X0.payee", wherever they stand.
QStringList shiftedFields(int layout, const QString &section)
{
    QStringList names;
    const QString begin = fitKey('X', layout) + '.';
    for (const IniStore *ini : {&userIni(1), &programIni()})
        for (const QString &place : {section, common})
            for (const char *ending : endings)
                for (const QString &key : ini->read().keys(place + ending))
                    if (key.startsWith(begin, Qt::CaseInsensitive) && !names.contains(key.mid(begin.size())))
                        names << key.mid(begin.size());
    return names;
}

} // namespace

bool usersChangeTransferPrint()
{
    return ProgIniReadBool(common, u"UserCanChange");
}

void TPrintPrzelCfg::Load(TransferKind kindOfTransfer, const QString &section, bool perUser)
{
    *this = {};
    kind = kindOfTransfer;
    const Values values(kind, section, perUser && section == common && usersChangeTransferPrint());
    plainPaper = values.number("_9", 1) != 0;
    layout = values.number("_7", 0);
    amountInWords = values.number("_72", 1) != 0;
    amountPattern = values.text("_Kwota", "N");
    for (int i = 0; i < printedLayouts; ++i) {
        const auto shift = [&](const QString &field) {
            return QPoint(values.number(fitKey('X', i) + field, 0), values.number(fitKey('Y', i) + field, 0));
        };
        fits[i].shift = shift({});
        fits[i].size = qBound(900, values.number(fitKey('S', i), 1000), 1100);
        for (const QString &field : shiftedFields(i, section))
            if (const QPoint own = shift('.' + field); !own.isNull())
                fits[i].fields.insert(field, own);
    }
    for (int i = 0; i < 3; ++i)
        if (const QString symbol = incomeTaxSymbol(IncomeTax(i)); !symbol.isEmpty())
            incomeTaxSymbols[i] = symbol;
}

void TPrintPrzelCfg::Save(const QString &section, bool perUser) const
{
    const QString own = section + endings[int(kind)];
    const bool forUser = perUser && section == common && usersChangeTransferPrint();
    const auto write = [&](IniFile &ini) {
        ini.write(own, u"_9", plainPaper);
        ini.write(own, u"_7", layout);
        ini.write(own, u"_72", amountInWords);
        ini.write(own, u"_Kwota", amountPattern);
        for (int i = 0; i < printedLayouts; ++i) {
            ini.write(own, fitKey('X', i), fits[i].shift.x());
            ini.write(own, fitKey('Y', i), fits[i].shift.y());
            ini.write(own, fitKey('S', i), fits[i].size);
            for (const QString &field : shiftedFields(i, section) + fits[i].fields.keys()) {
                const QPoint shift = fits[i].fields.value(field);
                ini.write(own, fitKey('X', i) + '.' + field, shift.x());
                ini.write(own, fitKey('Y', i) + '.' + field, shift.y());
            }
        }
    };
    (forUser ? userIni(1) : programIni()).update(write);
    if (kind == TransferKind::Tax) // declarations look for them there
        programIni().update([&](IniFile &ini) {
            for (int i = 0; i < 3; ++i)
                ini.write(common + endings[int(kind)], QString(symbolKeys[i]), incomeTaxSymbols[i]);
        });
}

void TPrintPrzelCfg::RestoreDefaults(const QString &section)
{
    programIni().update([&](IniFile &ini) {
        for (const char *ending : endings)
            ini.eraseSection(section + ending);
        if (section == common)
            for (int i = 0; i < 3; ++i) // without them the next tax transfer would warn
                ini.write(common + "_PIT", QString(symbolKeys[i]), TPrintPrzelCfg().incomeTaxSymbols[i]);
    });
}

QString printSectionOf(const Row &transfer)
{
    const int id = transfer["@IBankAccZlec"].asInteger();
    const auto account =
        rowOf<QString, bool>(R"(SELECT "@Wydruk","@CommonPrintOps" FROM bin."BANKACC" WHERE "@I"=?1)", {id});
    const auto [way, isCommon] = account.value_or(std::tuple("1", true));
    const bool own = way != "1" && (way != "0" || !isCommon);
    return own ? "Przelewy do rachunku " + QString::number(id) : common;
}

TPrintPrzelCfg printConfigOf(const Row &transfer)
{
    TPrintPrzelCfg config;
    const int kind = asBanksTakeIt(transfer)["Rodzaj"].asInteger(); // whose form it is printed on
    config.Load(TransferKind(qBound(0, kind, 2)), printSectionOf(transfer), true);
    return config;
}

void forgetUsersTransferPrint()
{
    for (const auto &[user] : rowsOf<int>(R"(SELECT "@I" FROM bin."USERS")")) {
        const bool isCurrent = user == session().user().number;
        IniStore other = sharedIni("user" + QString::number(user) + ".ini");
        IniStore &ini = isCurrent ? userIni(1) : other;
        if (!ini.isOpen())
            continue;
        ini.update([](IniFile &settings) {
            for (const char *ending : endings)
                for (const QString &key : settings.keys(common + ending))
                    if (key.startsWith(u'_'))
                        settings.deleteKey(common + ending, key);
        });
    }
}

QString incomeTaxSymbol(IncomeTax tax)
{
    return ProgIniReadString(common + "_PIT", QString(symbolKeys[int(tax)]));
}
