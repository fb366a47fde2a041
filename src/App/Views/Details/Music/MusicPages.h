#pragma once

class QKeyEvent;

/// What the pages of artists and albums have in common.
namespace Tavu {

bool IsPlayAllKey(const QKeyEvent& event);

}  // namespace Tavu
