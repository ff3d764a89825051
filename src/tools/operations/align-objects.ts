import { idsBounds } from '../../core/bounds/node-bounds';
import { transformNodes } from '../../core/bounds/transform-nodes';
import type { Editor } from '../../core/editor/editor';
import { translateMatrix } from '../../core/geometry/matrix';
import type { Rect } from '../../core/geometry/types';
import { movingOptions } from './move-selection';

/** A line of an object's bounds that others are brought into line with. */
export type AlignEdge = 'left' | 'hcenter' | 'right' | 'top' | 'vcenter' | 'bottom';

/** What is spread evenly: the objects' lines, or the room between the objects. */
export type DistributeMode = AlignEdge | 'hspace' | 'vspace';

export interface AlignOptions {
  /** What the objects align to: with `selection` one object alone aligns to the artboard. */
  to?: 'selection' | 'artboard' | 'key';
  /** The selected object that stays where it is. */
  key?: string | null;
  /** Strokes and effects count. */
  previewBounds?: boolean;
}

export interface DistributeOptions extends AlignOptions {
  /** The room between objects, in points; without it they keep their extent. */
  spacing?: number | null;
}

/** On which axis a line lies, and where between the two sides of the bounds. */
const LINES: Record<AlignEdge, { axis: 'x' | 'y'; at: number }> = {
  left: { axis: 'x', at: 0 },
  hcenter: { axis: 'x', at: 0.5 },
  right: { axis: 'x', at: 1 },
  top: { axis: 'y', at: 0 },
  vcenter: { axis: 'y', at: 0.5 },
  bottom: { axis: 'y', at: 1 },
};

const SIZES = { x: 'w', y: 'h' } as const;

/** Moves the selected objects so that one line of their bounds agrees. */
export function alignObjects(editor: Editor, edge: AlignEdge, options: AlignOptions = {}): void {
  const { doc } = editor;
  const { key = null, previewBounds = false } = options;
  const ids = editor.topSelection();
  const reference = alignmentReference(editor, ids, options);
  if (!reference) return;
  const target = lineOf(reference, edge);
  doc.transact('Align', () => {
    for (const id of ids) {
      const bounds = id !== key && idsBounds(doc, [id], previewBounds);
      if (bounds) moveAlong(editor, id, LINES[edge].axis, target - lineOf(bounds, edge));
    }
  });
}

/** Spreads the selected objects evenly between the outermost two, or at fixed distances. */
export function distributeObjects(
  editor: Editor,
  mode: DistributeMode,
  { spacing = null, key = null, previewBounds = false }: DistributeOptions = {},
): void {
  const { doc } = editor;
  const ids = editor.topSelection();
  if (ids.length < (spacing === null ? 3 : 2)) return;
  const spaces = mode === 'hspace' || mode === 'vspace';
  const edge = mode === 'hspace' ? 'left' : mode === 'vspace' ? 'top' : mode;
  const { axis } = LINES[edge];
  const row = ids
    .flatMap(id => {
      const bounds = idsBounds(doc, [id], previewBounds);
      return bounds ? { id, from: lineOf(bounds, edge), size: bounds[SIZES[axis]] } : [];
    })
    .sort((a, b) => a.from - b.from);
  if (row.length < 2) return;
  const places = spaces ? spacedPlaces(row, spacing, key) : evenPlaces(row);
  doc.transact('Distribute', () => {
    for (const [i, { id, from }] of row.entries()) moveAlong(editor, id, axis, places[i] - from);
  });
}

/** An object in the row that is being distributed: where it starts on the axis, and how much room it takes. */
interface Placed {
  id: string;
  from: number;
  size: number;
}

function evenPlaces(row: readonly Placed[]): number[] {
  const first = row[0].from;
  const step = (row.at(-1)!.from - first) / (row.length - 1);
  return row.map((_, i) => first + i * step);
}

function spacedPlaces(row: readonly Placed[], spacing: number | null, key: string | null): number[] {
  const first = row[0].from;
  const end = row.reduce((most, { from, size }) => Math.max(most, from + size), first);
  const filled = row.reduce((sum, { size }) => sum + size, 0);
  const gap = spacing ?? (end - first - filled) / (row.length - 1);
  let next = first;
  const places = row.map(({ size }) => {
    const place = next;
    next += size + gap;
    return place;
  });
  const held = spacing === null ? -1 : row.findIndex(({ id }) => id === key);
  const shift = held < 0 ? 0 : row[held].from - places[held];
  return places.map(place => place + shift);
}

function alignmentReference(
  editor: Editor,
  ids: readonly string[],
  { to = 'selection', key = null, previewBounds = false }: AlignOptions,
): Rect | null {
  if (!ids.length) return null;
  if (to === 'key' && key) return idsBounds(editor.doc, [key], previewBounds);
  if (to === 'artboard' || ids.length === 1) return editor.artboard();
  return idsBounds(editor.doc, ids, previewBounds);
}

function lineOf(bounds: Rect, edge: AlignEdge): number {
  const { axis, at } = LINES[edge];
  return bounds[axis] + at * bounds[SIZES[axis]];
}

function moveAlong(editor: Editor, id: string, axis: 'x' | 'y', distance: number): void {
  if (Math.abs(distance) < 1e-9) return;
  const matrix = axis === 'x' ? translateMatrix(distance, 0) : translateMatrix(0, distance);
  transformNodes(editor.doc, [id], matrix, movingOptions(editor));
}
