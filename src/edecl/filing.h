#pragma once

#include "core/qztable.h"

class SignatureCard;

/// What an e-declaration is about, as the history numbers it.
enum class EdekTyp { Vat7, VatUE, VatUEK, Vat12, Pit36L, Pit28, Cit8, VatR, VatZ };
QString EdekTypName(int type);

/// How far it has come. `Signed` is also a document with authorization data whose sending began: whether it arrived may
/// be unknown, and then the same document must be sent again.
enum class EdekStatus { None, Signed, Sent, Confirmed };

// An e-declaration lies in the row of the declaration that it was written from: in the columns DOK_IMAGE, SIGNED_BY,
// REF_ID, DOK_STATUS, UPO_IMAGE and STATUS, and for VAT-UE and VAT-UEK in those of VAT7 that end with _UE and _UEK. The
// row tells its period and owner. The e-declaration windows and tools store each step there before the next begins.

/// Whether the current row's e-declaration is signed or on its way: then it stays as it is, and no other is written.
/// One that the tax office has confirmed gives way to a correction.
bool isSealed(const QzTable &declarations, EdekTyp type, bool correction = false);

/// Whether it is signed, but the tax office hasn't confirmed it yet. Until then it can't even be corrected.
inline bool isUnderway(const QzTable &declarations, EdekTyp type)
{
    return isSealed(declarations, type, true);
}

/// Whether the tax office has one of the current row's period already: the next one corrects it.
bool wasFiled(const Table &declarations, EdekTyp type);

/// How far the current row's e-declaration has come, for its user. "Potwierdzona" belongs to the amounts that were
/// sent: while the row is open or has others, it is "Do korekty".
QString filingText(const Table &declarations);
/// To be called before a closed row opens again: the amounts that it has then are those of its e-declaration.
void noteFiledAmounts(Table &declarations);

/// The month that a document is for, 1 to 12; none for a quarter or a year. The row of a quarter may have sent VAT-UE
/// for each of its months.
std::optional<int> monthInDocument(const QByteArray &document);
/// Whether a document says that it corrects one before it.
inline bool isCorrection(const QByteArray &document)
{
    return document.contains(">2</CelZlozenia>");
}
/// Each box of a document's form with its text, whether the document is signed or not.
QStringList figuresIn(const QByteArray &document);
/// All texts in a document, a line for each: "NIP: 1234563218".
QString contentsOf(const QByteArray &document);

/// What a row keeps of its e-declaration.
struct StoredDeclaration {
    QByteArray document;
    QString signedBy;
    QString refId; ///< the gateway's number of it
    int gateStatus = 0; ///< what the gateway said last; 0: nothing yet
    QByteArray receipt;
    EdekStatus status = EdekStatus::None;
    int year = 0;
    std::optional<int> month; ///< 0 is January; annual declarations have none
    std::optional<int> owner; ///< who declares his own income

    /// It is sent unsigned, with an income of the taxpayer in place of a signature.
    bool hasAuthorizationData() const { return document.contains(":DaneAutoryzujace"); }
};

/// The e-declaration of one row on its way to the tax office. Each step is in the row and in the history when its call
/// returns, and a step that fails leaves both as they were. Nobody else can work on the row meanwhile.
class Filing {
public:
    /// Throws when another user has the row.
    Filing(const QString &folder, const QString &table, int row, EdekTyp type);
    ~Filing();
    Filing(const Filing &) = delete;
    Filing &operator=(const Filing &) = delete;

    const StoredDeclaration &stored() const { return m_stored; }

    // What can be done next
    bool maySign() const;
    bool maySend() const;
    bool mayAsk() const; ///< for the receipt, also again for one that was damaged
    bool isRefused() const; ///< by the gateway, for good
    /// The declaration was opened after it was signed, and has other amounts now: the tax office would get the former
    /// ones. Whoever sends it tells so first.
    bool isOutdated() const;

    /// Takes a new document in place of one that was never signed or sent. A correction also takes the place of one
    /// that the tax office has confirmed; the history keeps that one. Only such a document can be signed, or sent with
    /// authorization data, and only by this object: what waits in the row since another day may be somebody else's.
    void replace(const QByteArray &document, bool correction = false);
    /// Signs with the certificate that the card is logged in to.
    void SignDocument(SignatureCard &card);
    /// Sends it. When no answer comes, it may be there or not: it stays as it is, and the same document is sent again.
    void SendSignedDocument();
    /// Asks for the receipt; its window does so again and again. Answers whether it is there; else `gateAnswer` tells
    /// why not.
    bool RequestUpo();
    /// The document is gone, so that another can be written. One that the tax office has stays.
    void discard();

    const QString &gateAnswer() const { return m_gateAnswer; } ///< for the user, since this object was made

private:
    void store(const StoredDeclaration &next);

    Table m_row; ///< in edit: holds the row's lock
    const EdekTyp m_type;
    StoredDeclaration m_stored;
    bool m_isNew = false; ///< it is what `replace` was given
    QString m_gateAnswer;
};
