/** The maximum nesting depth of patterns, which also limits patterns that contain themselves. */
export const MOST_NESTED_PATTERNS = 3;

let patternNestingDepth = 0;

/** Calls `draw` for a pattern's artwork, or returns null if patterns are nested too deeply. */
export function enterPattern<T>(draw: () => T): T | null {
  if (patternNestingDepth > MOST_NESTED_PATTERNS) return null;
  patternNestingDepth++;
  try {
    return draw();
  } finally {
    patternNestingDepth--;
  }
}
