#pragma once

#include "engine/field.h"
#include "ui/controls/lookupcombo.h"
#include "ui/windows/registry.h"
#include "ui/windows/tlprform.h"

/// Asks whether the text shall be a new row of this table; answers its "@I", 0 when it shan't.
int addToDictionary(QzTable &dictionary, const QString &field, const QString &text);

/// The column for what was typed into a list that shows `shown`: where that is made of others ("Symbol/Nazwa"), the one
/// that every row needs.
QString columnTypedInto(const QzTable &dictionary, const QString &shown);

/// Offers the rows of that window in a lookup combo: F2 picks one there, and what was typed and isn't in the list
/// becomes a new one. Where the window has entry pages, they show, so that the rest can be typed.
template <class Window> void offerRows(QWidget &combo)
{
    auto &list = static_cast<QzDBLookupComboBox &>(combo);
    list.OnKartotekaClick = pickIn<Window>;
    list.OnUnknown = [&list](const QString &text) {
        auto &dictionary = static_cast<Window &>(*kept<Window>());
        const QString field = columnTypedInto(*dictionary.Table, list.field()->lookup.result);
        if constexpr (std::is_base_of_v<TLPRForm, Window>)
            return dictionary.chooseNew(field, text);
        else
            return addToDictionary(*dictionary.Table, field, text);
    };
}
