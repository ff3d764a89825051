import type { Point, Rect } from '../../core/geometry/types';
import { REFERENCE_POINTS } from '../../shell/ui/reference-point';

/** The preset artboard sizes, in points. */
const ARTBOARD_PRESETS = [
  { id: 'letter', label: 'Letter', w: 612, h: 792 },
  { id: 'legal', label: 'Legal', w: 612, h: 1008 },
  { id: 'tabloid', label: 'Tabloid', w: 792, h: 1224 },
  { id: 'a5', label: 'A5', w: 419.528, h: 595.276 },
  { id: 'a4', label: 'A4', w: 595.276, h: 841.89 },
  { id: 'a3', label: 'A3', w: 841.89, h: 1190.551 },
  { id: 'b5', label: 'B5', w: 498.898, h: 708.661 },
  { id: 'b4', label: 'B4', w: 708.661, h: 1000.63 },
  { id: 'web-1280', label: 'Web 1280 x 800', w: 1280, h: 800 },
  { id: 'web-1366', label: 'Web 1366 x 768', w: 1366, h: 768 },
  { id: 'web-1920', label: 'Web 1920 x 1080', w: 1920, h: 1080 },
  { id: 'phone', label: 'Phone 390 x 844', w: 390, h: 844 },
  { id: 'phone-l', label: 'Phone Large 430 x 932', w: 430, h: 932 },
  { id: 'tablet', label: 'Tablet 820 x 1180', w: 820, h: 1180 },
  { id: 'square', label: 'Square Post 1080 x 1080', w: 1080, h: 1080 },
  { id: 'story', label: 'Story 1080 x 1920', w: 1080, h: 1920 },
  { id: 'hd', label: 'HD Video 1920 x 1080', w: 1920, h: 1080 },
  { id: 'icon-512', label: 'Icon 512 x 512', w: 512, h: 512 },
] as const;

/** The options for a list of presets, starting with Custom. */
export const PRESET_OPTIONS = [
  { value: 'custom', label: 'Custom' },
  ...ARTBOARD_PRESETS.map(({ id, label }) => ({ value: id, label })),
];

/**
 * The reference point for artboard positions and sizes, as an index of `REFERENCE_POINTS`. Shared by all
 * controls.
 */
export const artboardReference = { index: 4 };

/** Returns the preset with this size in either orientation, or `custom`. */
export function artboardPresetId(w: number, h: number): string {
  const isSize = (a: number, b: number) => Math.abs(a - w) <= 0.01 && Math.abs(b - h) <= 0.01;
  return (
    ARTBOARD_PRESETS.find(preset => isSize(preset.w, preset.h) || isSize(preset.h, preset.w))?.id ?? 'custom'
  );
}

/** Resizes a rectangle to a preset and keeps its orientation. Unknown presets change nothing. */
export function withPreset(rect: Rect, presetId: string, index = artboardReference.index): Rect {
  const preset = ARTBOARD_PRESETS.find(({ id }) => id === presetId);
  if (!preset) return rect;
  const [short, long] = [Math.min(preset.w, preset.h), Math.max(preset.w, preset.h)];
  return rect.w > rect.h
    ? resizeRectAtReference(rect, long, short, index)
    : resizeRectAtReference(rect, short, long, index);
}

export type Orientation = 'portrait' | 'landscape';

export const orientationOf = ({ w, h }: Pick<Rect, 'w' | 'h'>): Orientation =>
  w > h ? 'landscape' : 'portrait';

export function withOrientation(rect: Rect, wanted: Orientation, index = artboardReference.index): Rect {
  return orientationOf(rect) === wanted ? rect : resizeRectAtReference(rect, rect.h, rect.w, index);
}

export function rectReferencePoint({ x, y, w, h }: Rect, index = artboardReference.index): Point {
  const at = REFERENCE_POINTS[index] ?? REFERENCE_POINTS[4];
  return { x: x + w * at.x, y: y + h * at.y };
}

/** Returns a rectangle with the given size and position of its reference point. */
export function rectAtReference(
  w: number,
  h: number,
  x: number,
  y: number,
  index = artboardReference.index,
): Rect {
  const at = REFERENCE_POINTS[index] ?? REFERENCE_POINTS[4];
  return { x: x - w * at.x, y: y - h * at.y, w, h };
}

/** Resizes a rectangle about its reference point. */
export function resizeRectAtReference(
  rect: Rect,
  w: number,
  h: number,
  index = artboardReference.index,
): Rect {
  const { x, y } = rectReferencePoint(rect, index);
  return rectAtReference(w, h, x, y, index);
}
