// Whether the person who was typed can be the person of the data, going by the genders that the
// settings Title and ForenameGender give to words. "Jane Specimen" is not Mr John Specimen.
#pragma once

#include "engine/matching/core/types/instance.h"

matching::GenderCheck SLGNameGenderCheck(const SLGInstance& instance, const SLGNameResult& name);
