#include "edit/pdf-manip/object_graph.h"

namespace pdf_manip {
namespace {

// `Value` is Object or const Object.
template <typename Value>
void push_children(Value& value, std::vector<Value*>& pending) {
  if (auto* array = value.template get_if<Array>()) {
    for (auto& element : *array) pending.push_back(&element);
  } else if (auto* dict = value.dict_or_stream_dict()) {
    for (auto& entry : *dict) pending.push_back(&entry.value);
  }
}

template <typename Visit>
void drain(std::vector<const Object*>& pending, Visit visit) {
  while (!pending.empty()) {
    const Object& value = *pending.back();
    pending.pop_back();
    visit(value);
    push_children(value, pending);
  }
}

}  // namespace

void for_each_value(const Object& root, support::FunctionRef<void(const Object&)> visit) {
  std::vector<const Object*> pending = {&root};
  drain(pending, visit);
}

void for_each_dictionary(const Document& document,
                         support::FunctionRef<void(const Dictionary&)> visit) {
  std::vector<const Object*> pending;
  for (const auto& [id, object] : document.objects) {
    pending.push_back(&object);
    drain(pending, [&](const Object& value) {
      if (const auto* dict = value.get_if<Dictionary>()) visit(*dict);
    });
  }
}

std::unordered_set<ObjectId> reachable_objects(const Document& document) {
  std::unordered_set<ObjectId> reached;
  std::vector<const Object*> pending;
  for (const auto& entry : document.trailer) pending.push_back(&entry.value);
  drain(pending, [&](const Object& value) {
    const auto* id = value.get_if<ObjectId>();
    if (!id || reached.contains(*id)) return;
    if (const auto found = document.objects.find(*id); found != document.objects.end()) {
      reached.insert(*id);
      pending.push_back(&found->second);
    }
  });
  return reached;
}

Object ObjectCopier::copy(Object value) {
  std::vector<Object*> pending = {&value};
  while (!pending.empty()) {
    Object& next = *pending.back();
    pending.pop_back();
    if (const auto* id = next.get_if<ObjectId>()) {
      next = copy_of(*id, pending);
      continue;
    }
    if (Dictionary* dict = next.dict_or_stream_dict(); dict && adjust_) adjust_(*dict);
    push_children(next, pending);
  }
  return value;
}

// A new copy still refers to the source, and so joins `pending`.
Object ObjectCopier::copy_of(ObjectId id, std::vector<Object*>& pending) {
  const auto [copy, is_new] = copies_.try_emplace(id);
  const auto original = is_new ? source_.objects.find(id) : source_.objects.end();
  if (original != source_.objects.end()) {
    const ObjectId fresh = target_.add_object(original->second);
    copy->second = fresh;
    pending.push_back(&target_.objects.at(fresh));
  }
  return copy->second;
}

}  // namespace pdf_manip
