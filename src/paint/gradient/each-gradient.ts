import { clamp } from '../../base/numbers';
import type { FreeformPaint, GradientPaint, Paint, SolidPaint } from '../../core/document/paint-types';
import { eachEdits } from '../../editing/operations/change-each';
import { isFreeformPaint } from '../../engines/paint/freeform';
import { isGradientPaint } from '../../engines/paint/gradient';
import {
  convertGradientType,
  dropGradientVector,
  gradientAngle,
  moveStop,
  removeStop,
  reverseGradient,
  setGradientAngle,
  updateStop,
} from '../../engines/paint/gradient-edits';
import { type StrokeGradientMode, setStrokeGradientMode } from '../../engines/paint/stroke-gradient';
import { withoutSwatch, withStopColor } from '../../engines/paint/swatch-link';

/**
 * Edits of the Gradient panel. They apply to one gradient, to each of several, and again when an action is
 * played.
 */

export type AnyGradient = GradientPaint | FreeformPaint;

/** A numeric property of a gradient or of one of its stops, in the units of the panel. */
interface GradientNumber {
  min: number;
  max: number;
  /** Returns undefined if the gradient doesn't have this property. */
  read(paint: GradientPaint, stop: number): number | undefined;
  write(paint: GradientPaint, value: number, stop: number): GradientPaint;
}

export const GRADIENT_NUMBERS = {
  angle: { min: -360, max: 360, read: gradientAngle, write: setGradientAngle },
  aspect: {
    min: 0.5,
    max: 32767,
    read: paint => (paint.type === 'radial' ? (paint.aspect ?? 1) * 100 : undefined),
    write: (paint, value) => ({ ...paint, aspect: value / 100 }) as GradientPaint,
  },
  opacity: {
    min: 0,
    max: 100,
    read: ({ stops }, stop) => (stops[stop]?.opacity ?? 1) * 100,
    write: (paint, value, stop) => updateStop(paint, stop, { opacity: value / 100 }),
  },
  location: {
    min: 0,
    max: 100,
    read: ({ stops }, stop) => (stops[stop]?.offset ?? 0) * 100,
    write: (paint, value, stop) => moveStop(paint, stop, value / 100).paint,
  },
} satisfies Record<string, GradientNumber>;

export type GradientNumberName = keyof typeof GRADIENT_NUMBERS;

/** `stop` is the index of the selected stop. In a gradient with fewer stops it means the last one. */
export type GradientEdit =
  | { edit: 'reverse' | 'fit' }
  | { edit: 'strokeMode'; mode: StrokeGradientMode }
  | { edit: 'removeStop'; stop: number }
  | { edit: 'stopColor'; stop: number; paint: SolidPaint }
  | ({ edit: GradientNumberName } & NumberEdit)
  /** `paint` is used where the object has no gradient yet. */
  | { edit: 'type'; type: AnyGradient['type']; paint: Paint };

declare module '../../editing/operations/change-each' {
  interface EachEdits {
    gradient: GradientEdit & { of: 'fill' | 'stroke' };
  }
}

eachEdits.gradient = how => ({
  [how.of]: (value?: Paint | null) => {
    const paint = isAnyGradient(value) ? value : how.edit === 'type' ? how.paint : null;
    return isAnyGradient(paint) ? editedGradient(paint, how) : value;
  },
});

export function isAnyGradient(paint: unknown): paint is AnyGradient {
  return isGradientPaint(paint as Paint) || isFreeformPaint(paint as Paint);
}

/**
 * Returns a numeric property of a gradient or of one of its stops. Undefined if the gradient doesn't have it.
 */
export function gradientNumber(
  paint: GradientPaint,
  name: GradientNumberName,
  stop: number,
): number | undefined {
  const { read }: GradientNumber = GRADIENT_NUMBERS[name];
  return read(paint, Math.min(stop, paint.stops.length - 1));
}

/** Applies an edit to a gradient and removes its link to a swatch. */
export function editedGradient(paint: AnyGradient, how: GradientEdit): AnyGradient {
  if (how.edit === 'type') return withoutSwatch(convertGradientType(paint, how.type));
  return isGradientPaint(paint) ? withoutSwatch(editedPlain(paint, how)) : paint;
}

type NumberEdit = { stop: number } & ({ to: number } | { by: number });

/** Returns the new index of a stop after its location was changed. */
export function placeAfter(paint: GradientPaint, how: NumberEdit): number {
  return moveStop(paint, how.stop, numberAfter(paint, 'location', how) / 100).index;
}

function numberAfter(paint: GradientPaint, name: GradientNumberName, how: NumberEdit): number {
  if ('to' in how) return how.to;
  const { min, max } = GRADIENT_NUMBERS[name];
  return clamp((gradientNumber(paint, name, how.stop) ?? Number.NaN) + how.by, min, max);
}

function editedPlain(paint: GradientPaint, how: Exclude<GradientEdit, { edit: 'type' }>): GradientPaint {
  const last = paint.stops.length - 1;
  switch (how.edit) {
    case 'reverse':
      return reverseGradient(paint);
    case 'fit':
      return dropGradientVector(paint);
    case 'strokeMode':
      return setStrokeGradientMode(paint, how.mode);
    case 'removeStop':
      return removeStop(paint, Math.min(how.stop, last));
    case 'stopColor': {
      const { paint: color } = how;
      return withStopColor(paint, Math.min(how.stop, last), color, color.swatchId);
    }
    default: {
      if (gradientNumber(paint, how.edit, how.stop) === undefined) return paint;
      const { write }: GradientNumber = GRADIENT_NUMBERS[how.edit];
      return write(paint, numberAfter(paint, how.edit, how), Math.min(how.stop, last));
    }
  }
}
