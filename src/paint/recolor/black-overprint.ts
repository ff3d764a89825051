import { counted } from '../../base/counted';
import { UserError } from '../../base/user-error';
import type { Node, NodePatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { styledRanges } from '../../type/engine/styled-ranges';
import { hexToRgb, rgbToCmyk } from '../model/color';
import type { PaintKey } from '../model/node-paints';
import { selectedColorTargets } from './recolor-nodes';

export interface BlackOverprintOptions {
  /** Takes the overprint away instead. */
  remove?: boolean;
  /** The least black ink that counts as black. */
  percent?: number;
  fill?: boolean;
  stroke?: boolean;
  /** Blacks that hold other inks count, too. */
  withCMY?: boolean;
}

/** Whether a paint is black enough to be printed over what lies below. */
export function isOverprintBlack(paint: Paint | null | undefined, percent = 100, withCMY = false): boolean {
  if (paint?.type !== 'solid') return false;
  const { c, m, y, k } = paint.cmyk ?? rgbToCmyk(hexToRgb(paint.color));
  return k + 0.5 >= percent && (withCMY || Math.max(c, m, y) < 0.5);
}

/**
 * Whether all that a node paints passes: one coloured word in a black text would mix with what lies beneath it, if the text
 * were printed over that.
 */
export function allPaints(
  node: Node,
  key: PaintKey,
  test: (paint: Paint | null | undefined) => boolean,
): boolean {
  if (node.type !== 'text') return test(node[key]);
  return styledRanges(node).every(({ start, end, style }) => start === end || test(style[key]));
}

/** Sets black fills and strokes of the selection to overprint, or not to; answers how many objects have changed. */
export function setBlackOverprint(
  editor: Editor,
  { remove = false, percent = 100, fill = true, stroke = true, withCMY = false }: BlackOverprintOptions = {},
): number {
  const patches = new Map<string, NodePatch>();
  for (const node of selectedColorTargets(editor)) {
    const isBlack = (paint: Paint | null | undefined) => isOverprintBlack(paint, percent, withCMY);
    const changes = (key: PaintKey, isSet: boolean | undefined) =>
      !!isSet === remove && ((remove && isBlack(node[key])) || allPaints(node, key, isBlack));
    const patch: NodePatch = {
      ...(fill && changes('fill', node.overprintFill) && { overprintFill: !remove }),
      ...(stroke && changes('stroke', node.overprintStroke) && { overprintStroke: !remove }),
    };
    if (Object.keys(patch).length) patches.set(node.id, patch);
  }
  const label = remove ? 'Remove Black Overprint' : 'Add Black Overprint';
  editor.doc.transact(label, () => editor.doc.updateAll(patches));
  return patches.size;
}

interface OverprintForm extends Required<Omit<BlackOverprintOptions, 'remove'>> {
  action: 'add' | 'remove';
}

/** Asks which blacks overprint. */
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
  const objects = counted(count, 'object');
  if (!count) app.notify('No black fills or strokes matched.');
  else app.notify(`${remove ? 'Removed overprint from' : 'Set overprint on'} ${objects}.`, { polite: true });
}
