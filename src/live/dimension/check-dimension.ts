/*
 * Checks an imported dimension and corrects what can be corrected. Missing or broken measured
 * points reject the whole node, while other broken fields are collected as corrections in `sound`
 * and merged over the node at the end. The style is handled in the same manner by `soundStyle`,
 * with its corrections in `mended`. A node that needs no corrections is returned as the same
 * object.
 */
import { isFiniteNumber } from '../../base/numbers';
import { isColor, isPaint } from '../../files/format/check-paints';
import { isRecord, isText, type Raw, soundLike } from '../../files/format/check-values';
import { DIMENSION_STYLE, HELD_POINTS } from './dimension-record';

const isPoint = (value: unknown): boolean =>
  isRecord(value) && isFiniteNumber(value.x) && isFiniteNumber(value.y);

/**
 * Validates an imported dimension. Returns null without valid points, and resets other invalid fields to
 * their defaults.
 */
export function checkDimension(node: Raw): Raw | null {
  const { kind, p1, p2, vertex, at, angle, labelShift, attach, dim } = node;
  // Only an angle can't do without `vertex`; for the other kinds a broken one is merely cleared
  // below.
  if (!isPoint(p1) || !isPoint(p2) || (kind === 'angular' && !isPoint(vertex))) return null;
  if (kind !== 'linear' && kind !== 'angular' && kind !== 'radial') return null;
  const sound: Raw = {};
  if (vertex !== undefined && !isPoint(vertex)) sound.vertex = undefined;
  if (at !== undefined && !isPoint(at)) sound.at = undefined;
  if (angle !== undefined && !isFiniteNumber(angle)) sound.angle = 0;
  if (labelShift !== undefined && !isFiniteNumber(labelShift)) sound.labelShift = 0;
  if (attach != null && !isAttachment(attach)) sound.attach = undefined;
  const style = soundStyle(dim);
  // A missing `dim` differs from the object that `soundStyle` builds, so such a node gets a style
  // record.
  if (style !== dim) sound.dim = style;
  return Object.keys(sound).length ? { ...node, ...sound } : node;
}

function isAttachment(value: unknown): boolean {
  return (
    isRecord(value) &&
    isText(value.of) &&
    HELD_POINTS.every(part => value[part] === undefined || isRef(value[part]))
  );
}

function isRef(ref: unknown): boolean {
  if (!isRecord(ref) || !isText(ref.id)) return false;
  const { anchor, box } = ref;
  // An anchor takes precedence: if one is given, `box` isn't looked at.
  if (anchor !== undefined) return Number.isInteger(anchor);
  return Array.isArray(box) && box.length === 2 && box.every(isFiniteNumber);
}

function soundStyle(value: unknown): unknown {
  const style = soundLike((value ?? {}) as object, DIMENSION_STYLE) as Raw;
  const mended: Raw = {};
  if (style.scale !== undefined) {
    const scale = soundLike(style.scale as object, DIMENSION_STYLE.scale);
    if (scale !== style.scale) mended.scale = scale;
  }
  for (const key of ['lineColor', 'textColor'] as const) {
    if (style[key] !== undefined && !isColor(style[key])) mended[key] = DIMENSION_STYLE[key];
    const fields = style[`${key}Fields`];
    // The fields are checked as a solid paint, whatever `type` they carry, since the spread sets
    // it last.
    if (fields !== undefined && !(isRecord(fields) && isPaint({ ...fields, type: 'solid' })))
      mended[`${key}Fields`] = undefined;
  }
  return Object.keys(mended).length ? { ...style, ...mended } : style;
}
