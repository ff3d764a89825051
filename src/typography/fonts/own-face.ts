/** Returns a CSS font stack for a family, with the interface font as a fallback. */
export const ownFace = (family: string): string =>
  family ? `"${family.replaceAll(/["\\]/g, '\\$&')}", var(--font)` : '';
