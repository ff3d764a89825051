import { getOrMake } from '../../../base/get-or-make';
import type {
  ClassDefinition,
  ContextRule,
  Coverage,
  GsubSubtable,
  GsubTable,
  LookupRecord,
  ParsedFont,
} from './parsed-font';

/** A glyph in a run during substitution. */
export interface RunGlyph {
  /** Glyph id, or 0 if the font has none. */
  g: number;
  /** Index of its first character in the run. */
  ci: number;
  /** Number of characters that it represents. */
  n: number;
  /** Its first character. */
  c: string;
}

/** Maximum nesting of lookups. */
const DEEPEST = 8;

/** Returns the lookups of a feature in the font's order. */
export function featureLookups(font: ParsedFont, tag: string): number[] {
  const byTag = getOrMake(lookupsOfFont, font, () => new Map());
  return getOrMake(byTag, tag, () => findLookups(font.tables.gsub, tag));
}

const lookupsOfFont = new WeakMap<ParsedFont, Map<string, number[]>>();

function findLookups(gsub: GsubTable | undefined, tag: string): number[] {
  if (!gsub) return [];
  const { scripts, features } = gsub;
  const script = scripts.find(s => s.tag === 'latn') ?? scripts.find(s => s.tag === 'DFLT') ?? scripts[0];
  const listed = script?.script.defaultLangSys?.featureIndexes ?? [];
  const own = features.flatMap((feature, index) => (feature.tag === tag ? [index] : []));
  const inScript = own.filter(index => listed.includes(index));
  const chosen = inScript.length ? inScript : own;
  const lookups = new Set(chosen.flatMap(index => features[index].feature.lookupListIndexes));
  return [...lookups].sort((a, b) => a - b);
}

/** Applies a lookup at one position and changes the run. Returns whether anything changed. */
export function applyLookup(gsub: GsubTable, index: number, run: RunGlyph[], at: number, depth = 0): boolean {
  const lookup = gsub.lookups[index];
  if (!lookup || depth > DEEPEST || at >= run.length) return false;
  return lookup.subtables.some(wrapped => {
    const { type, table } = unwrapSubtable(lookup.lookupType, wrapped);
    if (type === 5 || type === 6) {
      const records = matchContextRule(type, table, run, at);
      if (!records) return false;
      for (const { sequenceIndex, lookupListIndex } of records) {
        applyLookup(gsub, lookupListIndex, run, at + sequenceIndex, depth + 1);
      }
      return true;
    }
    const covered = coverageIndex(table.coverage, run[at].g);
    return covered >= 0 && substitute(type, table, covered, run, at);
  });
}

/** Returns the actual subtable if this is an extension. */
export function unwrapSubtable(type: number, table: GsubSubtable): { type: number; table: GsubSubtable } {
  return type === 7 && table.extension
    ? { type: table.lookupType ?? 0, table: table.extension }
    : { type, table };
}

function substitute(
  type: number,
  table: GsubSubtable,
  covered: number,
  run: RunGlyph[],
  at: number,
): boolean {
  const entry = run[at];
  if (type !== 4) {
    const [glyph] = replacementsOf(type, table, entry.g, covered);
    if (glyph === undefined) return false;
    run[at] = { ...entry, g: glyph };
    return true;
  }
  const ligature = table.ligatureSets?.[covered]?.find(({ components }) =>
    components.every((glyph, k) => run[at + 1 + k]?.g === glyph),
  );
  if (!ligature) return false;
  const absorbed = run.splice(at + 1, ligature.components.length);
  const n = absorbed.reduce((sum, part) => sum + part.n, entry.n);
  run[at] = { ...entry, g: ligature.ligGlyph, n };
  return true;
}

/**
 * Returns the glyphs from which one can replace a single glyph. `covered` is the index of that in the coverage
 * table.
 */
export function replacementsOf(
  type: number,
  table: GsubSubtable,
  glyph: number,
  covered: number,
): readonly number[] {
  if (type === 3) return table.alternateSets?.[covered] ?? [];
  if (type !== 1) return [];
  if (table.substFormat === 1) return [(glyph + (table.deltaGlyphId ?? 0) + 65536) % 65536];
  return table.substitute?.slice(covered, covered + 1) ?? [];
}

/** Returns the lookups of the first context rule that matches at a position, or null. */
function matchContextRule(
  type: number,
  table: GsubSubtable,
  run: readonly RunGlyph[],
  at: number,
): LookupRecord[] | null {
  const chained = type === 6;
  const glyph = (offset: number) => run[at + offset]?.g;
  if (table.substFormat === 3) {
    const input = (chained ? table.inputCoverage : table.coverages) ?? [];
    const covers = (list: Coverage[] | undefined, place: (k: number) => number) =>
      (list ?? []).every((coverage, k) => coverageIndex(coverage, glyph(place(k))) >= 0);
    const matches =
      covers(input, k => k) &&
      (!chained ||
        (covers(table.backtrackCoverage, k => -1 - k) &&
          covers(table.lookaheadCoverage, k => input.length + k)));
    return matches ? (table.lookupRecords ?? []) : null;
  }
  const covered = coverageIndex(table.coverage, glyph(0));
  if (covered < 0) return null;
  let rules: ContextRule[] | null | undefined;
  // Rules identify glyphs by id or by class.
  let input = (g: number) => g;
  let backtrack = input;
  let lookahead = input;
  if (table.substFormat === 1) rules = (chained ? table.chainRuleSets : table.ruleSets)?.[covered];
  else {
    const inputClasses = chained ? table.inputClassDef : table.classDef;
    input = g => glyphClass(inputClasses, g);
    backtrack = g => glyphClass(table.backtrackClassDef, g);
    lookahead = g => glyphClass(table.lookaheadClassDef, g);
    rules = (chained ? table.chainClassSet : table.classSets)?.[input(glyph(0))];
  }
  const follows = (wanted: number[], name: (g: number) => number, place: (k: number) => number) =>
    wanted.every((value, k) => {
      const g = glyph(place(k));
      return g !== undefined && name(g) === value;
    });
  const rule = rules?.find(candidate => {
    const rest = candidate.input ?? candidate.classes ?? [];
    if (!follows(rest, input, k => k + 1)) return false;
    if (!chained) return true;
    return (
      follows(candidate.backtrack ?? [], backtrack, k => -1 - k) &&
      follows(candidate.lookahead ?? [], lookahead, k => rest.length + 1 + k)
    );
  });
  return rule?.lookupRecords ?? null;
}

/** Returns the index of a glyph in a coverage table, or -1. */
function coverageIndex(coverage: Coverage | undefined, glyph: number | undefined): number {
  if (!coverage || glyph === undefined) return -1;
  if (coverage.format === 2) {
    const range = coverage.ranges?.find(({ start, end }) => glyph >= start && glyph <= end);
    return range ? range.index + glyph - range.start : -1;
  }
  const glyphs = coverage.glyphs ?? [];
  let low = 0;
  let high = glyphs.length - 1;
  while (low <= high) {
    const middle = (low + high) >> 1;
    if (glyphs[middle] === glyph) return middle;
    if (glyphs[middle] < glyph) low = middle + 1;
    else high = middle - 1;
  }
  return -1;
}

function glyphClass(definition: ClassDefinition | undefined, glyph: number): number {
  if (!definition) return 0;
  if (definition.format === 1) return definition.classes?.[glyph - (definition.startGlyph ?? 0)] ?? 0;
  return definition.ranges?.find(({ start, end }) => glyph >= start && glyph <= end)?.classId ?? 0;
}
