import { pluralCount } from '../../base/plural-count';
import { UserError } from '../../base/user-error';
import type { Node, NodePatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { paintedAlike } from '../../editing/operations/paint-style-hooks';
import { hexToRgb, rgbToCmyk } from '../../engines/paint/color';
import type { PaintKey } from '../../engines/paint/node-paints';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { selectedColorTargets } from './recolor-nodes';

export interface BlackOverprintOptions {
  /** Removes the overprint instead. */
  remove?: boolean;
  /** The minimum percentage of black ink. */
  percent?: number;
  fill?: boolean;
  stroke?: boolean;
  /** Includes blacks that also contain cyan, magenta or yellow. */
  withCMY?: boolean;
}

/** Returns whether a paint counts as black. */
export function isOverprintBlack(paint: Paint | null | undefined, percent = 100, withCMY = false): boolean {
  if (paint?.type !== 'solid') return false;
  const { c, m, y, k } = paint.cmyk ?? rgbToCmyk(hexToRgb(paint.color));
  return k + 0.5 >= percent && (withCMY || Math.max(c, m, y) < 0.5);
}

const OVERPRINTS = { fill: 'overprintFill', stroke: 'overprintStroke' } as const;

/**
 * Returns the patch that makes a black node overprint, or null if it isn't black or already overprints. All
 * characters of a text must be black, because colored ones would mix with the background. `frames` are the
 * text frames of a story, the first of which holds its text.
 */
export function overprintingBlack(
  node: Node,
  key: PaintKey,
  isBlack: (paint: Paint | null | undefined) => boolean,
  frames: readonly Node[] = [node],
): NodePatch | null {
  if (node[OVERPRINTS[key]]) return null;
  const paints = frames.flatMap(frame =>
    frame.type === 'text'
      ? styledRanges(frame).flatMap(({ start, end, style }) => (start === end ? [] : style[key]))
      : [frame[key]],
  );
  return paints.length && paints.every(isBlack) ? { [OVERPRINTS[key]]: true } : null;
}

/** Returns the patch that turns off overprint for a black node. */
function knockingOutBlack(
  node: Node,
  key: PaintKey,
  isBlack: (paint: Paint | null | undefined) => boolean,
): NodePatch | null {
  return node[OVERPRINTS[key]] && isBlack(node[key]) ? { [OVERPRINTS[key]]: false } : null;
}

/**
 * Turns overprint on or off for black fills and strokes of the selection. Returns the number of changed
 * objects.
 */
export function setBlackOverprint(
  editor: Editor,
  { remove = false, percent = 100, fill = true, stroke = true, withCMY = false }: BlackOverprintOptions = {},
): number {
  const patches = new Map<string, NodePatch>();
  const isBlack = (paint: Paint | null | undefined) => isOverprintBlack(paint, percent, withCMY);
  const change = remove ? knockingOutBlack : overprintingBlack;
  for (const target of selectedColorTargets(editor)) {
    const frames = paintedAlike(editor.doc, target);
    for (const node of frames) {
      const filled = fill ? change(node, 'fill', isBlack, frames) : null;
      const stroked = stroke ? change(node, 'stroke', isBlack, frames) : null;
      if (filled || stroked) patches.set(node.id, { ...filled, ...stroked });
    }
  }
  const label = remove ? 'Remove Black Overprint' : 'Add Black Overprint';
  editor.doc.transact(label, () => editor.doc.updateAll(patches));
  return patches.size;
}

interface OverprintForm extends Required<Omit<BlackOverprintOptions, 'remove'>> {
  action: 'add' | 'remove';
}

/** Asks which black objects should overprint. */
export async function askForBlackOverprint(app: App): Promise<void> {
  const editor = app.editor!;
  const values = await app.dialogs.form<OverprintForm>({
    title: 'Overprint Black',
    fields: [
      {
        key: 'action',
        label: 'Action',
        type: 'select',
        value: 'add',
        options: [
          { value: 'add', label: 'Add Black Overprint' },
          { value: 'remove', label: 'Remove Black Overprint' },
        ],
      },
      { key: 'percent', label: 'Black at least (%)', type: 'percent', value: 100, min: 0, max: 100 },
      { type: 'heading', label: 'Apply To' },
      { key: 'fill', label: 'Fill', type: 'checkbox', value: true },
      { key: 'stroke', label: 'Stroke', type: 'checkbox', value: true, inline: true },
      { type: 'heading', label: 'Options' },
      {
        key: 'withCMY',
        label: 'Include blacks mixed with cyan, magenta or yellow',
        type: 'checkbox',
        value: false,
      },
    ],
  });
  if (!values) return;
  const { action, ...options } = values;
  if (!options.fill && !options.stroke) throw new UserError('Choose Fill, Stroke or both.');
  const remove = action === 'remove';
  const count = setBlackOverprint(editor, { ...options, remove });
  const objects = pluralCount(count, 'object');
  if (!count) app.notify('No black fills or strokes matched.');
  else app.notify(`${remove ? 'Removed overprint from' : 'Set overprint on'} ${objects}.`, { polite: true });
}
