/**
 * What bounds include:
 *
 * - `geometric`: the outline without strokes and effects.
 * - `reshaped`: the outline after path effects.
 * - `visual`: strokes and effects, too. Used for measuring and aligning.
 * - `whole`: like `visual`, with letters that reach beyond their lines. For files and pages that end where
 *   the artwork ends.
 * - `painted`: everything that may be painted, rather too large than too small. Only used to skip drawing.
 */
export type BoundsKind = 'geometric' | 'reshaped' | 'visual' | 'whole' | 'painted';
