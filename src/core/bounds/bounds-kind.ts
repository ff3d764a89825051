/**
 * What bounds hold: `geometric` the bare outline, `reshaped` the one that effects have made of it, `visual` what people
 * measure and align by, strokes and effects included, `whole` the same with letters that reach beyond their lines, for
 * files and sheets that end where the artwork does, and `painted` all that may get colour, rather too much than too
 * little: drawing is only ever cut off by these.
 */
export type BoundsKind = 'geometric' | 'reshaped' | 'visual' | 'whole' | 'painted';
