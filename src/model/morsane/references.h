// Walks over the values and references of a document. None of them recurses.
#pragma once

#include <unordered_set>

#include "base/support/functional.h"
#include "model/morsane/document.h"

namespace tavorine_morsane {

// Visits `root` and every value directly inside it, containers before their contents.
void for_each_value(const Object& root, support::FunctionRef<void(const Object&)> visit);

// Visits every reference in the trailer and in all objects, reachable or not.
void for_each_reference(const Document& document, support::FunctionRef<void(ObjectId)> visit);

// The objects that the trailer leads to.
std::unordered_set<ObjectId> reachable_objects(const Document& document);

// The objects that nothing leads to any more since edits cut them loose. Those that were
// unreachable all along are not among them.
std::unordered_set<ObjectId> loose_objects(const Document& document);

}  // namespace tavorine_morsane
