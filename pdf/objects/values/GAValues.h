#pragma once

// The handles of all kinds of PDF values, for those who read whole structures.
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GABool.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAName.h"
#include "pdf/objects/values/GANull.h"
#include "pdf/objects/values/GANumber.h"
#include "pdf/objects/values/GAStream.h"
#include "pdf/objects/values/GAString.h"
