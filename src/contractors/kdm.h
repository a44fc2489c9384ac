#pragma once

#include "core/datamodule.h"
#include "core/detailrows.h"

/// What a fixed economic event proposes, and its contractors take over; both tables have these columns.
inline const QStringList eventDefaults{"@IKolumna", "Vat%", "@IKontrakt", "Termin", "Kiedy vat"};

/// Contractors with the versions of their address, their bank accounts and groups; in the installation's folder, when
/// firms share them, else in the firm's.
///
/// A contractor keeps each address that a document was issued with: the document names its version, and the next change
/// begins a new one.
class TKDM : public DataModule {
public:
    TKDM();

    QzTable KontrT{*this, "KontrT", "KONTRAH"};
    QzTable AdresKontrT{*this, "AdresKontrT", "KONTRADR"}; ///< addresses of the contractor on which `KontrT` stands
    QzTable AllAdresKontrT{*this, "AllAdresKontrT", "KONTRADR"}; ///< of all contractors
    QzTable KontaBankoweT{*this, "KontaBankoweT", "KONTAB"}; ///< accounts of that contractor
    QzTable GrKontrT{*this, "GrKontrT", "GRKONTR"};
    QzTable tblKontrakt{*this, "tblKontrakt", "KNTRKTKS"}; ///< contracts, by which revenues and costs are analysed

    /// What happens when a tax number is typed that other contractors have.
    enum class SameNip {
        Warn,
        WarnInImport, ///< as message 577, which can be switched off
        Collect, ///< in `sameNipReport`
        Ignore,
    };
    SameNip onSameNip = SameNip::Warn;
    bool NewFromUnion = false; ///< new ones are of another country of the European Union
    bool lacksCountry() const; ///< the current one is of the Union, and nobody has told of which country
    const QString &sameNipReport() const { return m_sameNipReport; }

    /// How an import finds a contractor; "ImportIdent" of a firm. The numbers are stored.
    enum Identify {
        ByFirmSetting = -2,
        ByNipOrSkrot = 0, ///< by the number when it has a digit
        ByNipAndSkrot = 1,
        BySkrotAndNip = 2,
        BySkrot = 3,
        ByAccount = 4, ///< of full accounting: finds nobody
    };
    /// Puts `table` (contractors) on the one that is meant; false, and no move, when there is none.
    bool FindKontrahent(QzTable &table, const QString &skrot, int identify, const QString &account, const QString &nip);
    /// Whether the contractor on whom `table` stands, found by his short name, can be the one with this tax number and
    /// these data: somebody else may be called so for short. Where one of both has no number, one name has to hold the
    /// other unless they live together; where neither has, name or address have to be the same.
    static bool mayBeSame(const QzTable &table, const QString &nip, const QString &data);
    /// Refuses the row being typed when another contractor has its short name.
    void CheckUniqueSkrot(QzTable &table) const;

    /// "@I" of the address in force, the latest one; 0 without one. A document stores it beside the contractor.
    int CurrentAddressId(int contractor) const;
    /// The version of an earlier document, which leaves his card as it is. Answers its key.
    int addFormerAddress(int contractor, const QString &data);
    /// One more account from which a contractor's documents were paid. It tells who pays, and no transfer goes there:
    /// it can be his wife's or a courier's.
    void addAccount(int contractor, const QString &number);
    /// Puts it on his card: from now on transfers go there. The one before stays among his accounts.
    void replaceAccount(int contractor, const QString &number);
    /// "od 01-02-2023 do 14-05-2024" for the version on which `addresses` stands.
    static QString AddressValidityText(const Dataset &addresses);
    /// The first postal code of the text, DD-DDD; "" without one.
    static QString ExtractPostalCode(const QString &text);

private:
    void takeDefaultsOf(const Field &event);
    void nipChanged();
    void countryChanged();
    void checkNip();
    void dataChanged();
    void reportSameNip();
    void keepAddress();
    int addAddress(int contractor, const QVariant &data);
    int accountAmongHis(int contractor, const QString &number, const ColumnValues &ofNew) const;
    void keepAccount(int contractor);
    void settleAccounts();
    void chooseDefaultAccount(int contractor, int account);
    void showDefaultAccount();

    QString m_sameNipReport;
    QString m_name; ///< with which the address of the row being typed begins
};
