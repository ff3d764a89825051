/** How deep patterns may lie in the artwork of patterns, one that contains itself included. */
export const MOST_NESTED_PATTERNS = 3;

let depth = 0;

/** Draws or writes the artwork of a pattern, unless it is nested too deep: then there is nothing. */
export function enterPattern<T>(draw: () => T): T | null {
  if (depth > MOST_NESTED_PATTERNS) return null;
  depth++;
  try {
    return draw();
  } finally {
    depth--;
  }
}
