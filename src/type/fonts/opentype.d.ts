/** The font parser ships no types; these are the parts in use. */
declare module 'opentype.js' {
  export function parse(buffer: ArrayBuffer): import('./parsed-font').ParsedFont;
}
