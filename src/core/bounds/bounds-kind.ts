/**
 * What bounds hold: `geometric` the bare outline, `reshaped` the one that effects have made of it, `visual` what people
 * measure and align by, strokes and effects included, and `painted` all that may get colour, rather too much than too
 * little: drawing is only ever cut off by these.
 */
export type BoundsKind = 'geometric' | 'reshaped' | 'visual' | 'painted';
