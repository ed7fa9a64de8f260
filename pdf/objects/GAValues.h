#pragma once

// The handles of all kinds of PDF values, for those who read whole structures.
#include "pdf/objects/GAArray.h"
#include "pdf/objects/GABool.h"
#include "pdf/objects/GADict.h"
#include "pdf/objects/GAName.h"
#include "pdf/objects/GANull.h"
#include "pdf/objects/GANumber.h"
#include "pdf/objects/GAStream.h"
#include "pdf/objects/GAString.h"
