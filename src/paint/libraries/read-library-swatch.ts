/*
 * Turns parsed but unchecked data into library swatches and paints. Each reader builds a new
 * object from the fields it has checked, so unknown fields never pass through. A missing or
 * malformed required value makes a reader return null, while a bad optional value is left out or
 * replaced by a default, and numbers out of range are clamped. Swatches lead to paints, and paints
 * to colors, stops and points, which all share readColor.
 */
import { clamp, isFiniteNumber } from '../../base/numbers';
import type { Needs } from '../../core/document/definitions';
import type {
  Cmyk,
  ColorFields,
  FreeformPaint,
  FreeformPoint,
  GradientPaint,
  GradientStop,
  Paint,
} from '../../core/document/paint-types';
import type { Matrix } from '../../core/geometry/types';
import { isHexColor, normalizeHex } from '../../engines/paint/color';
import { isColorMode } from '../../engines/paint/color-modes';
import { isGradientPaint } from '../../engines/paint/gradient';
import { isMatrix, isNumberList, isRecord, isText, type Raw } from '../../files/format/check-values';
import { readNeeds, withoutForeignLinks } from '../../files/libraries/library-needs';
import type { LibrarySwatch } from './library-swatch';

/** Reads swatches from untrusted entries and keeps only known, valid fields. */
export function readLibrarySwatches(entries: readonly unknown[]): LibrarySwatch[] {
  // Read once from all entries together, because a swatch may depend on records that came with
  // another entry.
  const needs = readNeeds(entries);
  // Unreadable entries disappear without failing the rest: of three entries, one with a paint of
  // unknown type, two swatches remain.
  const swatches = entries.flatMap(entry => readLibrarySwatch(entry, needs) ?? []);
  return withoutForeignLinks(swatches, needs);
}

function readLibrarySwatch(entry: unknown, common: Needs): LibrarySwatch | null {
  const paint = isRecord(entry) && readPaint(entry.paint);
  if (!isRecord(entry) || !paint) return null;
  const { name, global, spot, mode, spotCmyk, group, pattern, patterns = [], assets } = entry;
  // Earlier versions stored the pattern with each swatch.
  const needs = pattern ? readNeeds([{ needs: { patterns: [pattern, patterns].flat(), assets } }]) : common;
  // Only solid swatches can be global or spot, and spot implies global: an entry with just spot
  // set gets both flags. On other paints both are dropped.
  const isSolid = paint.type === 'solid';
  // Only these paints carry needs, and swatches without their own pattern field share the same
  // common object.
  const isPainted = paint.type === 'pattern' || isGradientPaint(paint);
  return {
    name: isText(name) && name ? name : 'Swatch',
    paint,
    ...(isSolid && !!(global || spot) && { global: true }),
    ...(isSolid && !!spot && { spot: true }),
    ...(isColorMode(mode) && { mode }),
    ...(isRecord(spotCmyk) && { spotCmyk: readInk(spotCmyk) }),
    ...(isText(group) && group && { group }),
    ...(isPainted && Object.keys(needs).length && { needs }),
  };
}

/** Validates an untrusted paint and corrects its values. Returns null if that isn't possible. */
export function readPaint(value: unknown): Paint | null {
  if (!isRecord(value)) return null;
  switch (value.type) {
    case 'solid': {
      const color = readColor(value);
      return color && { type: 'solid', ...color };
    }
    case 'linear':
    case 'radial':
      return readGradient(value, value.type);
    case 'freeform':
      return readFreeform(value);
    case 'pattern':
      if (!isText(value.id) || !value.id) return null;
      return {
        type: 'pattern',
        id: value.id,
        ...(isMatrix(value.transform) && { transform: value.transform as Matrix }),
      };
    default:
      return null;
  }
}

/**
 * Only the color is required; without a valid one the whole paint, stop or point is rejected. A
 * tint is kept only along with a swatchId, and cmyk only along with its mode.
 */
function readColor({ color, opacity, mode, cmyk, swatchId, tint }: Raw): ColorFields | null {
  if (!isText(color) || !isHexColor(color)) return null;
  return {
    color: normalizeHex(color),
    ...(isFiniteNumber(opacity) && { opacity: clamp(opacity, 0, 1) }),
    ...(mode === 'cmyk' && isRecord(cmyk) && { mode, cmyk: readInk(cmyk) }),
    ...(isText(swatchId) && { swatchId, ...(isFiniteNumber(tint) && { tint: clamp(tint, 0, 1) }) }),
  };
}

function readGradient(value: Raw, type: GradientPaint['type']): GradientPaint | null {
  // Invalid stops are dropped one by one, and the gradient fails only if fewer than two are left.
  // The stops keep the order of the file.
  const stops = (Array.isArray(value.stops) ? value.stops : []).flatMap(stop => readStop(stop) ?? []);
  if (stops.length < 2) return null;
  const { angle, aspect, focal, focalRadius, strokeApply, x1, y1, x2, y2 } = value;
  const vector = [x1, y1, x2, y2];
  // Angles beyond a full turn are wrapped and keep their sign: 450 becomes 90 and -450 becomes
  // -90, while 360 stays. The vector is taken as a whole or not at all.
  const common = {
    stops,
    angle: isFiniteNumber(angle) ? (Math.abs(angle) > 360 ? angle % 360 : angle) : 0,
    ...(isNumberList(vector) && { x1: vector[0], y1: vector[1], x2: vector[2], y2: vector[3] }),
    ...((strokeApply === 'along' || strokeApply === 'across') && { strokeApply }),
  } as Omit<GradientPaint, 'type'>;
  if (type === 'linear') return { type, ...common };
  // An aspect of zero or less is left out instead of clamped, while a tiny positive one such as
  // 0.001 is raised to 0.01.
  return {
    type,
    ...common,
    ...(isFiniteNumber(aspect) && aspect > 0 && { aspect: clamp(aspect, 0.01, 327.67) }),
    ...(isNumberList(focal) && focal.length === 2 && { focal: [focal[0], focal[1]] }),
    ...(isFiniteNumber(focalRadius) && { focalRadius: clamp(focalRadius, 0, 1) }),
  };
}

function readStop(value: unknown): GradientStop | null {
  const color = isRecord(value) && readColor(value);
  if (!isRecord(value) || !color || !isFiniteNumber(value.offset)) return null;
  return {
    offset: clamp(value.offset, 0, 1),
    ...color,
    ...(isFiniteNumber(value.midpoint) && { midpoint: clamp(value.midpoint, 0, 1) }),
  };
}

function readFreeform({ points: given, mode, lines }: Raw): FreeformPaint | null {
  // Invalid points stay in the list as null, so that the check below can reject the whole paint.
  const points = (Array.isArray(given) ? given : []).map((value): FreeformPoint | null => {
    const color = isRecord(value) && readColor(value);
    if (!isRecord(value) || !color || !isFiniteNumber(value.x) || !isFiniteNumber(value.y)) return null;
    return {
      x: clamp(value.x, 0, 1),
      y: clamp(value.y, 0, 1),
      ...color,
      ...(isFiniteNumber(value.spread) && { spread: clamp(value.spread, 0, 1) }),
    };
  });
  // Lines refer to points by index, so no point can be dropped.
  if (!points.length || !points.every(point => !!point)) return null;
  // A single bad index discards the whole line: with three points, [0, 2] is kept and [0, 3] is
  // not.
  const isLine = (line: unknown): line is number[] =>
    Array.isArray(line) && line.every(at => Number.isInteger(at) && at >= 0 && at < points.length);
  return {
    type: 'freeform',
    mode: mode === 'lines' ? 'lines' : 'points',
    points,
    ...(Array.isArray(lines) && { lines: lines.filter(isLine) }),
  };
}

/**
 * Always returns all four channels: a missing or non-numeric one becomes 0, and 130 becomes 100.
 */
function readInk(value: Raw): Cmyk {
  const ink = (percent: unknown) => (isFiniteNumber(percent) ? clamp(percent, 0, 100) : 0);
  return { c: ink(value.c), m: ink(value.m), y: ink(value.y), k: ink(value.k) };
}
