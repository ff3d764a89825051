/** The font parser ships no types; these are the parts in use. */
declare module 'opentype.js' {
  export function parse(
    buffer: ArrayBuffer,
    options?: { lowMemory?: boolean },
  ): import('./parsed-font').ParsedFont & {
    numGlyphs: number;
    position: {
      defaultKerningTables?: unknown[];
      getKerningTables(script: string): unknown[] | undefined;
    };
  };
}
