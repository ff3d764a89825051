import { deepEqual } from '../../base/equal';
import { isFiniteNumber } from '../../base/numbers';
import type { Artboard, RootRecord } from '../../core/document/node';
import { DEFAULT_SWATCHES } from '../../core/document/node-defaults';
import { TYPE_OPTIONS_DEFAULTS } from '../../engines/type/layout/type-options';
import { normalizeBleed } from './bleed';
import { soundBrushes } from './check-brushes';
import { isSoundSubtree } from './check-nodes';
import { isPaint } from './check-paints';
import { soundSlices } from './check-slices';
import { isNamedLook, soundLook } from './check-styles';
import { soundTextStyle } from './check-text';
import { isNumberList, isRecord, isText, type Raw, soundLike, soundList } from './check-values';
import { type RootCheck, rootChecks } from './node-checks';
import { readPattern } from './read-pattern';

/** Maximum distance of artboards from the origin, in points. The view doesn't reach further. */
const MAX_DISTANCE = 1e9;
/**
 * Maximum side of an artboard, in points. Larger ones in files are removed, since rulers, grids and print
 * pages loop over them.
 */
export const MAX_SIDE = 1e6;

/** Settings that every document has. Missing or invalid ones get a default. */
const SETTINGS: Readonly<Record<string, RootCheck>> = {
  id: () => 'root',
  type: () => 'root',
  children: value => (Array.isArray(value) ? value : []),
  artboards: soundArtboards,
  guides: value => soundList(value, isGuide) ?? [],
  swatches: value => withNames(soundList(value, isSwatch) ?? DEFAULT_SWATCHES.map(swatch => ({ ...swatch }))),
  paraStyles: soundTextStyles,
  units: value => (isText(value) ? value : 'pt'),
  grid: value => (isGrid(value) ? value : { spacing: 72, subdivisions: 8 }),
  name: value => (isText(value) ? value : 'Untitled'),
  colorMode: value => (value === 'CMYK' ? 'CMYK' : 'RGB'),
  bleed: normalizeBleed,
  rasterResolution: value => (isFiniteNumber(value) && value > 0 ? value : 72),
};

/** Optional fields of the root that no feature checks. */
const LISTS: Readonly<Record<string, RootCheck>> = {
  charStyles: soundTextStyles,
  swatchGroups: value => withNames(soundList(value, isNamed) ?? []),
  patterns: value => (soundList(value, isNamed) ?? []).flatMap(each => readPattern(each) ?? []),
  graphicStyles: soundGraphicStyles,
  brushes: soundBrushes,
  exportAssets: value => withNames(soundList(value, isNodeList) ?? []),
  savedSelections: value => withNames(soundList(value, isNodeList) ?? []),
  slices: soundSlices,
  assetExportSettings: soundExportScales,
  typeOptions: value => soundLike(value, TYPE_OPTIONS_DEFAULTS),
};

/**
 * Checks the root. Returns the same record if it is valid, else a copy with missing settings added and
 * invalid fields removed.
 */
export function checkRoot(root: Raw): RootRecord {
  const sound = { ...root };
  for (const [key, check] of Object.entries(SETTINGS)) sound[key] = check(root[key]);
  for (const [key, value] of Object.entries(root)) {
    if (SETTINGS[key] || value === undefined) continue;
    const check = rootChecks.get(key) ?? LISTS[key] ?? withoutBadArtwork;
    sound[key] = check(value);
    if (sound[key] === undefined) delete sound[key];
  }
  return (deepEqual(sound, root) ? root : sound) as unknown as RootRecord;
}

const DEFINITION_LISTS = [
  'swatches',
  'patterns',
  'brushes',
  'graphicStyles',
  'charStyles',
  'paraStyles',
] as const;

/** Returns the checked definition lists of an untrusted record. */
export function soundDefinitions(raw: Raw): Pick<RootRecord, (typeof DEFINITION_LISTS)[number]> {
  const given = DEFINITION_LISTS.filter(key => raw[key] !== undefined);
  const sound = given.map(key => [key, (SETTINGS[key] ?? LISTS[key])(raw[key])]);
  return Object.fromEntries(sound);
}

function soundArtboards(value: unknown): Artboard[] {
  const artboards = soundList(value, isArtboard);
  if (artboards?.length) return withNames(artboards);
  return [{ id: 'a-recovered', name: 'Artboard 1', x: 0, y: 0, w: 612, h: 792 }];
}

function isArtboard(value: unknown): value is Artboard {
  if (!isRecord(value) || !isNumberList([value.x, value.y, value.w, value.h])) return false;
  const { x, y, w, h } = value as unknown as Artboard;
  return (
    Math.max(Math.abs(x), Math.abs(y)) <= MAX_DISTANCE && Math.min(w, h) > 0 && Math.max(w, h) <= MAX_SIDE
  );
}

const isNamed = (value: unknown): value is Raw => isRecord(value) && isText(value.id);

function soundGraphicStyles(value: unknown): Raw[] {
  const named = withNames(soundList(value, isNamed) ?? []).filter(isNamedLook);
  return named.map(each => ({ ...each, style: soundLook(each.style) }));
}

/** Whether this is an exported asset or a saved selection. */
const isNodeList = (value: unknown): value is Raw =>
  isNamed(value) && Array.isArray(value.ids) && value.ids.every(isText);

/** Returns the valid export scales, or undefined for the default ones. */
function soundExportScales(value: unknown): Raw[] | undefined {
  const isScale = (entry: unknown): entry is Raw =>
    isRecord(entry) &&
    Number(entry.scale) > 0 &&
    isFiniteNumber(entry.scale) &&
    isText(entry.suffix) &&
    isText(entry.format);
  const scales = soundList(value, isScale);
  return scales?.length ? scales : undefined;
}

const isSwatch = (value: unknown): value is Raw => isNamed(value) && !!value.paint && isPaint(value.paint);

/** Replaces invalid names with an empty text. */
const withNames = <T extends object>(entries: readonly T[]): T[] =>
  entries.map(entry => (isText((entry as Raw).name) ? entry : { ...entry, name: '' }));

const isGuide = (value: unknown): value is Raw =>
  isRecord(value) && (value.axis === 'x' || value.axis === 'y') && isFiniteNumber(value.pos);

const isGrid = (value: unknown) =>
  isRecord(value) &&
  isNumberList([value.spacing, value.subdivisions]) &&
  +value.spacing! >= 1e-3 &&
  +value.subdivisions! >= 1 &&
  +value.subdivisions! <= 1e6;

function soundTextStyles(value: unknown): Raw[] {
  return withNames(soundList(value, isNamed) ?? []).map(soundTextStyle);
}

/**
 * Removes entries with invalid artwork from a feature's list. Circular artwork, for example, would hang the
 * renderer.
 */
function withoutBadArtwork(value: unknown): unknown {
  return Array.isArray(value) ? value.filter(entry => hasSoundArtwork(entry, 0)) : value;
}

function hasSoundArtwork(value: unknown, depth: number): boolean {
  if (typeof value !== 'object' || value === null) return true;
  if (depth > 100) return false;
  if (isRecord(value) && isText(value.root) && Array.isArray(value.nodes)) return isSoundSubtree(value);
  return Object.values(value).every(member => hasSoundArtwork(member, depth + 1));
}
