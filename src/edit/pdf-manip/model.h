// The names of the editable model, which this component uses throughout.
#pragma once

#include "model/morsane/content.h"
#include "model/morsane/document.h"

namespace pdf_manip {

using support::Bytes;
using support::ByteVector;
using tavorine_morsane::Array;
using tavorine_morsane::Dictionary;
using tavorine_morsane::Document;
using tavorine_morsane::Lookup;
using tavorine_morsane::Name;
using tavorine_morsane::Null;
using tavorine_morsane::Object;
using tavorine_morsane::ObjectId;
using tavorine_morsane::Operation;
using tavorine_morsane::Stream;
using tavorine_morsane::String;

}  // namespace pdf_manip
