#pragma once

#include "base/row.h"
#include "core/datamodule.h"

/// When an owner's card asks for other contributions, transfers to ZUS that were prepared before are offered the new
/// amounts, and so is the register of contributions, where months were reckoned by the former card.
class ZusTransfers : public DataModule {
public:
    ZusTransfers();

private:
    void follow() const;

    std::optional<Row> m_before; ///< the card that is being stored, as it was
};
