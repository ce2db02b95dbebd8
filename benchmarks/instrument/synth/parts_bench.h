/*
 * Declares the one call that measures the parts and prints the figures.
 */
#pragma once

void MeasureParts();
