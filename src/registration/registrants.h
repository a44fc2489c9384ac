#pragma once

#include "print/forms/registration/registrant.h"

/// What a firm's card says of it and its first owner. A natural person's firm without an owner throws.
Registrant registrantOf(int firm);
bool hasOwner(int firm);

/// A firm in which an owner has a share.
struct OwnedFirm {
    int number = 0;
    QString name;
};
/// The businesses that he runs alone, without those that only rent out.
std::vector<OwnedFirm> ownBusinessesOf(int owner);
std::vector<OwnedFirm> partnershipsOf(int owner);

/// An owner as he enters himself into the register of businesses: with the firm of his own, or without one when `firm`
/// is 0. `owner` is his row with its calculated fields.
Registrant ownerAsRegistrant(const Row &owner, int firm);
/// The further place of business that he tells: of his own firm, or of a partnership when `partnership` isn't 0.
std::optional<Row> secondPlaceOf(const Registrant &registrant, int partnership);
