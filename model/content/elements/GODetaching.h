#pragma once

class GOContentObject;

// Makes an object that stands in a page's content independent of that page, before it or a copy of it goes elsewhere:
// the forms, soft masks, patterns and Type 3 fonts that it holds may take names from the page's resources. The object
// looks the same afterwards, and its content doesn't count as changed.
void GODetachFromPage(GOContentObject& object);
