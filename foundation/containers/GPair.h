#pragma once

#include <utility>

template <class A, class B>
using GPair = std::pair<A, B>;
