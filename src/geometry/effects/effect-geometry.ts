/** All effect geometry that needs the engine, loaded as one chunk. */
export { addTraps, hardMixItems, softMixItems } from './mix-effects';
export { offsetPathEffect, outlineStrokeEffect } from './path-effects';
export { pathfinderGroupEffect, pathfinderPathEffect } from './pathfinder-effect';
