/*
 * Pairs a firm's arriving bank accounts with those it has here, and returns arriving keys with
 * present keys. Four tests run one after another over the same two lists. A pair leaves both lists
 * as soon as it is found, so a later and weaker test can't use either account again.
 */
#include "maintenance/sameaccounts.h"

#include "base/text.h"
#include <algorithm>

namespace {

bool haveSameNumber(const OwnAccount &a, const OwnAccount &b)
{
    const QString number = StripSeparators(a.number);
    // Without the check for emptiness, two accounts that have no number would pass as one.
    return !number.isEmpty() && number == StripSeparators(b.number);
}

bool wereMadeTogether(const OwnAccount &a, const OwnAccount &b)
{
    return a.made.isValid() && a.made == b.made;
}

bool canHoldTheSame(const OwnAccount &a, const OwnAccount &b)
{
    return a.currency == b.currency || a.currency == 0 || b.currency == 0;
}

bool haveSameName(const OwnAccount &a, const OwnAccount &b)
{
    return a.name == b.name && canHoldTheSame(a, b);
}

/// One without a number is only the place for the firm's first account.
bool haveSameRole(const OwnAccount &a, const OwnAccount &b)
{
    return a.isDefault && b.isDefault && (a.number.isEmpty() || b.number.isEmpty()) && canHoldTheSame(a, b);
}

} // namespace

QHash<int, int> sameAccounts(std::vector<OwnAccount> arriving, std::vector<OwnAccount> present)
{
    QHash<int, int> keys;
    for (const auto areSame : {haveSameNumber, wereMadeTogether, haveSameName, haveSameRole})
        for (const bool underSameKey : {true, false}) // of several it is rather that one
            std::erase_if(arriving, [&](const OwnAccount &account) {
                const auto same = std::ranges::find_if(present, [&](const OwnAccount &here) {
                    return (here.key == account.key || !underSameKey) && areSame(account, here);
                });
                if (same == present.end())
                    return false;
                // The key is read before the erasure, which makes `same` invalid.
                keys[account.key] = same->key;
                present.erase(same);
                return true;
            });
    return keys;
}
