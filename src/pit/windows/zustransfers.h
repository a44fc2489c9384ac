#pragma once

#include "base/row.h"
#include "core/datamodule.h"
#include "pit/contributions.h"
#include <map>

/// When an owner's card or the calculation parameters ask for other contributions, transfers to ZUS that were prepared
/// before are offered the new amounts, and so is the register of contributions, where months were reckoned by the
/// former ones.
class ZusTransfers : public DataModule {
public:
    ZusTransfers();

private:
    void remember(const QList<Row> &owners);
    void follow(const QString &changed);

    std::map<int, std::map<QDate, Contributions>> m_before; ///< what each owner had to pay for months, by "@I"
};
