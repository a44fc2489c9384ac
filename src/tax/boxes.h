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
///   country:-13   up to the 13th
///   nadzp:D       only the form's sister of that letter
///   interest*12   twelve boxes, interest1 to interest12
class FormBoxes {
public:
    FormBoxes(const QString &list, int variant, char sister = 0);

    /// The box's number, 0 when this variant lacks it. A name that no variant knows is a fault of the caller and
    /// throws.
    int number(const QString &box) const;
    bool has(const QString &box) const { return number(box) != 0; }

    const QStringList &names() const { return m_names; } ///< in print order, from box 1, those of this variant
    int last() const { return int(m_names.size()); }

private:
    void add(const QString &name, bool here);

    QHash<QString, int> m_numbers;
    QStringList m_names;
};

/// VAT-7(8) to VAT-7(14). VAT-7K(2) to VAT-7K(8) have the same boxes: their variant is 6 lower.
const FormBoxes &vat7Boxes(int variant);
/// VAT-7D(1) to VAT-7D(5).
const FormBoxes &vat7dBoxes(int variant);
/// VAT-12(1) and VAT-12(2).
const FormBoxes &vat12Boxes(int variant);
/// PIT-36L(9) and PIT-36L(10).
const FormBoxes &pit36lBoxes(int variant);
/// PIT/B(11) to PIT/B(13), which have the same boxes. Two businesses begin with "b1" and "b2", three partnerships with
/// "c1" to "c3": "b1revenue", "c2ownRevenue".
const FormBoxes &pitbBoxes();
