#pragma once

#include <Net/Model/TavuContainer.h>

/// A container as readable text: a line for each item with its kind, title and duration, and below it a line for each
/// of its media with the size of the picture and the streams that would play.
std::string PrintTree(const TavuNet::TavuContainer& container);
