/** The parts of a parsed font that the program uses. `opentype.js` provides them. */
export interface ParsedFont {
  unitsPerEm: number;
  ascender: number;
  /** Negative, since it is below the baseline. */
  descender: number;
  tables: {
    /** The glyph of each code point. */
    cmap: { glyphIndexMap: Record<number, number> };
    os2?: { sCapHeight?: number; sxHeight?: number };
    gsub?: GsubTable;
  };
  glyphs: { length: number; get(index: number): ParsedGlyph | undefined };
  charToGlyphIndex(character: string): number;
  charToGlyph(character: string): ParsedGlyph;
  getKerningValue(left: ParsedGlyph, right: ParsedGlyph): number;
  /** Returns the outlines of a text whose baseline starts at (x, y). The y axis points down. */
  getPath(
    text: string,
    x: number,
    y: number,
    size: number,
    options?: { kerning?: boolean; features?: unknown; hinting?: boolean },
  ): { commands: PathCommand[] };
}

export interface ParsedGlyph {
  index: number;
  name?: string | null;
  advanceWidth?: number;
  getPath(x: number, y: number, size: number): { commands: PathCommand[] };
}

export type PathCommand =
  | { type: 'M'; x: number; y: number }
  | { type: 'L'; x: number; y: number }
  | { type: 'Q'; x1: number; y1: number; x: number; y: number }
  | { type: 'C'; x1: number; y1: number; x2: number; y2: number; x: number; y: number }
  | { type: 'Z' };

/** The glyph substitution table. Field names are those of the OpenType specification. */
export interface GsubTable {
  scripts: { tag: string; script: { defaultLangSys?: { featureIndexes: number[] } } }[];
  features: { tag: string; feature: { lookupListIndexes: number[] } }[];
  lookups: { lookupType: number; subtables: GsubSubtable[] }[];
}

export interface Coverage {
  format: number;
  glyphs?: number[];
  ranges?: { start: number; end: number; index: number }[];
}

export interface ClassDefinition {
  format: number;
  startGlyph?: number;
  classes?: number[];
  ranges?: { start: number; end: number; classId: number }[];
}

export interface LookupRecord {
  sequenceIndex: number;
  lookupListIndex: number;
}

/** `input` and `classes` don't include the first glyph, which the coverage has already matched. */
export interface ContextRule {
  input?: number[];
  classes?: number[];
  backtrack?: number[];
  lookahead?: number[];
  lookupRecords: LookupRecord[];
}

export interface GsubSubtable {
  substFormat?: number;
  coverage?: Coverage;
  deltaGlyphId?: number;
  substitute?: number[];
  alternateSets?: number[][];
  ligatureSets?: { components: number[]; ligGlyph: number }[][];
  ruleSets?: (ContextRule[] | null)[];
  chainRuleSets?: (ContextRule[] | null)[];
  classDef?: ClassDefinition;
  inputClassDef?: ClassDefinition;
  backtrackClassDef?: ClassDefinition;
  lookaheadClassDef?: ClassDefinition;
  classSets?: (ContextRule[] | null)[];
  chainClassSet?: (ContextRule[] | null)[];
  coverages?: Coverage[];
  inputCoverage?: Coverage[];
  backtrackCoverage?: Coverage[];
  lookaheadCoverage?: Coverage[];
  lookupRecords?: LookupRecord[];
  /** Extension subtables contain another one. */
  lookupType?: number;
  extension?: GsubSubtable;
}
