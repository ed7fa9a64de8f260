#pragma once

// Registers the names of the standard printing conditions of the ICC's registry, for condition i from 0 to 70: 500000 +
// i and 500200 + i its identifier, 500100 + i the registry, 500300 + i a description, 500400 + i the colour model.
void GCRegisterPrintingConditions();
