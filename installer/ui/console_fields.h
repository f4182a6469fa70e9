#pragma once

#include "installer/engine/installer.h"
#include "installer/ui/input_provider.h"

// Asks for a field's value and stores it, unless the run is cancelled. False for a field that wasn't asked:
// its condition doesn't hold, or a console has no form of it.
bool askField(const DialogFieldRecord& field, InputProvider& input, Installer& installer);

// Whether a window would take what its variable holds. The field's ValidationVariable follows.
bool validateField(const DialogFieldRecord& field, VariableManager& variables);
