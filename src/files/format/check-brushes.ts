/*
 * Checks brush definitions and the brush attributes of strokes. Small predicates judge single
 * values, and soundBrush combines them with the defaults of the brush type, so a bad setting falls
 * back to its default, while a brush without a known type or an id is dropped. References from
 * strokes use the same SETTINGS table but are judged as a whole: one bad override makes the
 * reference invalid.
 */
import { isFiniteNumber } from '../../base/numbers';
import { BRUSH_TYPES, brushTypeDefaults } from '../../engines/brushes/brush-types';
import { isColor, isPaint } from './check-paints';
import { soundAnchors } from './check-path';
import { type Field, isFlag, isNumberList, isRecord, isText, mended, type Raw } from './check-values';

type Check = (value: unknown) => boolean;

/** A number, or a variation with its range. */
const isSetting: Check = value =>
  isFiniteNumber(value) ||
  (isRecord(value) &&
    Object.entries(value).every(([key, each]) => (key === 'mode' ? isText : isFiniteNumber)(each)));

const isColorize: Check = value => isRecord(value) && isText(value.method) && isColor(value.key);
/**
 * Both ends are required, since a missing one puts undefined into the list and fails the number
 * check.
 */
const isGuides: Check = value => isRecord(value) && isNumberList([value.start, value.end]);

/** Positions along a stroke with a measured value each. */
export const isSamples: Check = value =>
  Array.isArray(value) && value.every(sample => isNumberList(sample) && sample.length === 2);

export const isWidthProfile: Check = value =>
  Array.isArray(value) && value.every(point => isRecord(point) && isNumberList([point.t, point.l, point.r]));

/** Brush options that a stroke can override. */
const SETTINGS: Readonly<Record<string, Check>> = {
  ...Object.fromEntries(
    ['angle', 'roundness', 'size', 'spacing', 'scatter', 'rotation', 'width', 'scale'].map(key => [
      key,
      isSetting,
    ]),
  ),
  ...Object.fromEntries(
    ['length', 'density', 'thickness', 'opacity', 'stiffness', 'seed'].map(key => [key, isFiniteNumber]),
  ),
  ...Object.fromEntries(
    ['rotateRelative', 'direction', 'scaling', 'overlap', 'fit', 'shape', 'id'].map(key => [key, isText]),
  ),
  flipAlong: isFlag,
  flipAcross: isFlag,
  colorize: isColorize,
  guides: isGuides,
  velocity: isSamples,
};

/** Whether this is a valid reference from a stroke to a brush. */
export const isBrushRef: Check = value =>
  isRecord(value) &&
  isText(value.id) &&
  Object.entries(value).every(([key, each]) => each === undefined || !SETTINGS[key] || SETTINGS[key](each));

/** Checks for the brush attributes of strokes. */
export const BRUSHED_STROKE_FIELDS: readonly Field[] = [
  ['brush', isBrushRef, undefined],
  ['brushPressure', isSamples, undefined],
  ['widthProfile', isWidthProfile, undefined],
];

/**
 * Anchors are not repaired here: soundAnchors returns the same array only if no anchor needed
 * mending, so one bad anchor fails the whole item. The values after ?? serve the check alone; an
 * item without strokeWidth passes and is not given the 1.
 */
const isItem: Check = item =>
  isRecord(item) &&
  Array.isArray(item.subpaths) &&
  item.subpaths.every(
    subpath =>
      isRecord(subpath) && isFlag(subpath.closed) && soundAnchors(subpath.anchors) === subpath.anchors,
  ) &&
  isPaint(item.fill ?? null) &&
  isPaint(item.stroke ?? null) &&
  isNumberList([item.strokeWidth ?? 1, item.miterLimit ?? 10, item.opacity ?? 1]);

const isArt: Check = value =>
  isRecord(value) &&
  Array.isArray(value.items) &&
  value.items.every(isItem) &&
  isRecord(value.bounds) &&
  isNumberList([value.bounds.x, value.bounds.y, value.bounds.w, value.bounds.h]);

const isTile: Check = value => value === null || value === 'auto' || isArt(value);

/** Returns a valid brush with all fields, or null. */
function soundBrush(value: unknown): Raw | null {
  const type = BRUSH_TYPES.find(({ id }) => isRecord(value) && id === value.type)?.id;
  if (!type || !isRecord(value) || !isText(value.id)) return null;
  const defaults: Raw = { ...brushTypeDefaults(type) };
  // The default decides the check. A numeric default demands a finite number, even for keys such
  // as size, where a stroke's override may also be a record with a range. Keys without an entry in
  // SETTINGS, such as tiles, pass here.
  const fields = Object.entries(defaults).map(([key, standard]): Field => {
    if (key === 'art') return [key, art => art === null || isArt(art), null];
    if (isFiniteNumber(standard)) return [key, isFiniteNumber, standard];
    return [key, SETTINGS[key] ?? (() => true), standard];
  });
  const brush: Raw = { ...defaults, name: '', ...mended(value, [...fields, ['name', isText, '']]) };
  if (type !== 'pattern') return brush;
  const given = isRecord(brush.tiles) ? brush.tiles : {};
  // Walks the keys of the default tiles, so unknown keys are dropped and missing or invalid tiles
  // keep the default. Null is a valid tile, hence the comparison with undefined.
  const tiles = Object.entries(defaults.tiles as Raw).map(([key, none]) => {
    const tile = given[key];
    return [key, tile !== undefined && isTile(tile) ? tile : none];
  });
  return { ...brush, tiles: Object.fromEntries(tiles) };
}

/** Returns the valid brushes of an untrusted list. */
export function soundBrushes(value: unknown): Raw[] {
  return Array.isArray(value) ? value.map(soundBrush).filter(isRecord) : [];
}
