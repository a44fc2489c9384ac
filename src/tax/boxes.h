#pragma once

#include <QHash>
#include <QString>

/// The numbered boxes of one variant of an official form. A box is called as the column that fills it, and its number
/// is its place on the printed form, which is also its position ("P_45") in the e-declaration. Letter case does not
/// matter.
///
/// One list serves all variants of a form. It names the boxes in print order, separated by blanks; a mark says which
/// variants have a box:
///   Vz_razem      all of them
///   S_ImpTow:10   the 10th and later ones
///   Czyn1:11-11   only the 11th
///   status:13-15  the 13th to the 15th
///   country:-13   up to the 13th
///   nadzp:D       only the form's sister of that letter
/// A box that stands elsewhere in other variants is named at each of its places. What many forms have is written short:
///   interest*12   twelve boxes, interest1 to interest12; I_*3-5 are I_3 to I_5
///   address:-13   the ten boxes of an address; seat.address begins their names with "seat."
///   b*2.nip+name  b1nip, b1name, b2nip and b2name
///   =20           the form goes on with number 20: there are none up to it
/// A slip in the list throws.
class FormBoxes {
public:
    FormBoxes(const QString &list, int variant, char sister = 0);

    /// The box's number, 0 when this variant lacks it. A name that no variant knows is a fault of the caller and
    /// throws.
    int number(const QString &box) const;
    bool has(const QString &box) const { return number(box) != 0; }

    const QStringList &names() const { return m_names; } ///< in print order, those of this variant
    int last() const { return m_last; }

private:
    void add(const QString &name, bool here);

    QHash<QString, int> m_numbers;
    QStringList m_names;
    int m_last = 0;
};

/// "D_p*6 D_razem" as D_p1 to D_p6 and D_razem, "address" as its ten boxes.
QStringList boxNames(const QString &list);
