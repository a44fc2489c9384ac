#pragma once

#include "core/qztable.h"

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
bool IsSealed(const QzTable &declarations, EdekTyp type);

/// Takes a new e-declaration from its file into the current row, in place of one that was never signed or sent. Throws
/// when that one is sealed.
void StoreDocument(QzTable &declarations, EdekTyp type, const QString &xmlFile);
