/** The geometry of all effects that need the engine. */
export { addTraps, hardMixItems, softMixItems } from './mix-effects';
export { offsetPathEffect, outlineStrokeEffect } from './path-effects';
export { pathfinderGroupEffect, pathfinderPathEffect } from './pathfinder-effect';
