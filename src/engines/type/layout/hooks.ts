import type { TextEngineCallbacks } from './layout-types';

/** The callbacks in force; installers assign them one by one at start-up. */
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
 * Forgets everything measured and composed. Whoever makes a font, hyphenation patterns or exception words
 * available calls it, resets the bounds of nodes with it, and redraws.
 */
export function resetTextCaches(): void {
  for (const reset of resets) reset();
}

/** Registers what a module of the engine does to forget its measurements. */
export function onTextCachesReset(reset: () => void): void {
  resets.push(reset);
}

const resets: (() => void)[] = [];
