import { getOrMake } from '../../base/get-or-make';
import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { paintKey, selectSameCandidates, wholeObject } from '../../editing/operations/select-same';
import { hexToRgb, type Rgb } from '../../engines/paint/color';
import type { App } from '../../shell/app/app';
import { type MagicWandOptions, magicWandOptions } from './wand-options';

/** The allowed rounding error. */
const EPSILON = 1e-9;

/** Returns the ids of all editable objects that are similar to the reference, except images. */
export function magicWandMatches(editor: Editor, reference: Node, options: MagicWandOptions): string[] {
  const { doc } = editor;
  const isSimilar = magicWandSimilar(reference, options);
  const layer = options.allLayers.on ? null : doc.layerOf(reference.id);
  return selectSameCandidates(editor)
    .filter(node => node.type !== 'image' && isSimilar(node) && (!layer || doc.layerOf(node.id) === layer))
    .map(({ id }) => id);
}

/** Returns a test for similarity in all attributes that are turned on. */
export function magicWandSimilar(reference: Node, options: MagicWandOptions): (candidate: Node) => boolean {
  const { fill, stroke, strokeWeight, opacity, blendMode } = options;
  const tests: ((candidate: Node) => boolean)[] = [];
  if (fill.on) tests.push(colorTest(reference.fill, fill.tol, node => node.fill));
  if (stroke.on) tests.push(colorTest(reference.stroke, stroke.tol, node => node.stroke));
  const near = (read: (node: Node) => number, tolerance: number) => {
    const wanted = read(reference);
    tests.push(candidate => Math.abs(read(candidate) - wanted) <= tolerance + EPSILON);
  };
  if (strokeWeight.on) near(node => (node.stroke ? (node.strokeWidth ?? 0) : 0), strokeWeight.tol);
  if (opacity.on) near(node => node.opacity ?? 1, opacity.tol / 100);
  if (blendMode.on) {
    const mode = reference.blendMode ?? 'normal';
    tests.push(candidate => (candidate.blendMode ?? 'normal') === mode);
  }
  return candidate => tests.every(test => test(candidate));
}

type PaintValue = Paint | null | undefined;

function colorTest(wanted: PaintValue, tolerance: number, read: (node: Node) => PaintValue) {
  const color = paintRgb(wanted);
  // Cached, because most objects share a few colors.
  const known = new Map<string, boolean>();
  const isNear = (paint: PaintValue): boolean => {
    const other = paintRgb(paint);
    // Paints without a color, such as patterns, are compared by key, so that they differ from no paint.
    if (!color || !other) return !color && !other && paintKey(paint) === paintKey(wanted);
    const channels = ['r', 'g', 'b'] as const;
    return channels.every(channel => Math.abs(color[channel] - other[channel]) <= tolerance + EPSILON);
  };
  return (candidate: Node): boolean => {
    const paint = read(candidate);
    if (paint?.type !== 'solid') return isNear(paint);
    return getOrMake(known, paint.color, () => isNear(paint));
  };
}

/** Returns the color of a paint: for gradients the average of their stops, for others null. */
function paintRgb(paint: PaintValue): Rgb | null {
  if (paint?.type === 'solid') return hexToRgb(paint.color);
  if (!paint || !('stops' in paint) || !paint.stops.length) return null;
  const sum = { r: 0, g: 0, b: 0 };
  for (const { color } of paint.stops) {
    const { r, g, b } = hexToRgb(color);
    sum.r += r;
    sum.g += g;
    sum.b += b;
  }
  const { length } = paint.stops;
  return { r: sum.r / length, g: sum.g / length, b: sum.b / length };
}

/** Selects the objects that are similar to the first selected one and returns their number. */
export function selectSimilar(app: App): number {
  const { editor, prefs } = app;
  const kinds = ['path', 'compound', 'text'];
  const reference = editor?.selectedNodes().find(({ type }) => kinds.includes(type));
  if (!editor || !reference) {
    app.notify('Select an object to match.');
    return 0;
  }
  const { doc } = editor;
  const matches = magicWandMatches(editor, wholeObject(doc, reference), magicWandOptions(prefs));
  editor.select(matches);
  return matches.length;
}
