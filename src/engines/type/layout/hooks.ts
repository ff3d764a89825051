import type { TextEngineCallbacks } from './layout-types';

/** The active callbacks. Features set them at startup. */
export const TextEngineHooks: TextEngineCallbacks = {
  ensureFont: null,
  shape: null,
  glyphPath: null,
  verticalGlyph: null,
  letterHeights: null,
  story: null,
  wraps: null,
  opticalKern: null,
  typeMetrics: null,
};

/**
 * Clears all cached measurements and layouts. Call it when a font, hyphenation patterns, or exceptions become
 * available. Then reset the bounds of nodes and redraw.
 */
export function resetTextCaches(): void {
  for (const reset of resets) reset();
}

/** Registers a function that clears a module's caches. */
export function onTextCachesReset(reset: () => void): void {
  resets.push(reset);
}

const resets: (() => void)[] = [];
