#include "model/content/parsing/GOOperandStack.h"

#include <algorithm>

#include "model/document/errors/GOException.h"

void GOOperandStack::ThrowTooFew() {
    throw GOSimpleException(kGOWrongOperandCount);
}

std::vector<double> GOOperandStack::PopAllNumbers() {
    std::vector<double> numbers;
    const size_t left = kinds_.size() > left_ ? left_ : 0;
    while (kinds_.size() > left && GetTopKind() == Kind::Number && !numbers_.empty()) numbers.push_back(PopNumber());
    std::reverse(numbers.begin(), numbers.end());
    return numbers;
}

void GOOperandStack::PopArray(GOOperandArray& array) {
    array.elements.clear();
    if (GetTopKind() != Kind::ArrayEnd) ThrowTooFew();
    PopKind();
    for (;;) {
        switch (GetTopKind()) {
            case Kind::Number:
                array.elements.push_back({false, PopNumber(), {}});
                break;
            case Kind::String:
                array.elements.push_back({true, 0, PopString()});
                break;
            case Kind::ArrayStart:
                PopKind();
                return;
            default:
                ThrowTooFew();
        }
    }
}
