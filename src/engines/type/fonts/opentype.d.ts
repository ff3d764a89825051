/** Types for the parts of the font parser that are used. It comes without any. */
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
