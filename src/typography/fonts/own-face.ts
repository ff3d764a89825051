/** A family's own letters, or those of the interface. */
export const ownFace = (family: string): string =>
  family ? `"${family.replaceAll(/["\\]/g, '\\$&')}", var(--font)` : '';
