/** Returns the RGB profile of a picture if it isn't sRGB; otherwise undefined. */
export function otherRgbProfile(profile: Uint8Array): Uint8Array | undefined {
  if (profile.length < 128) return undefined;
  const start = new TextDecoder('latin1').decode(profile.subarray(0, 4096));
  const isRgb = start.slice(16, 20) === 'RGB ' && start.slice(36, 40) === 'acsp';
  // The name may have two bytes for each letter.
  return isRgb && !/s\0?R\0?G\0?B/.test(start) ? profile.slice() : undefined;
}
