/*
 * Builds two controls that write straight into the targeted appearance item through
 * changeAppearanceItem. The start values are read once on opening, and every commit goes to the
 * index given then.
 */
import type { BlendMode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { BLEND_MODES } from '../../core/render/blend-modes';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { BLEND_MODE_LABELS } from '../../shell/ui/paint-swatch';
import { openPopover } from '../../shell/ui/popover';
import { propertyRow, selectField } from '../../shell/ui/small-controls';
import { stackInfo } from './appearance-target';
import { changeAppearanceItem } from './edit-appearance';

let opened = 0;

/** Opens a popover for the opacity and blend mode of a fill or stroke. */
export function openItemOpacity(
  editor: Editor,
  index: number,
  type: 'fill' | 'stroke',
  anchor: HTMLElement,
): void {
  // The stack must exist and hold an item at this index, or the destructuring throws. Items
  // without stored values show as 100 % and normal.
  const { opacity = 1, blendMode = 'normal' } = stackInfo(editor)!.items[index];
  // A new number for each opening keeps opacity edits of two openings from sharing an undo step,
  // while quick edits within one opening merge.
  const key = `ap-item-opacity-${++opened}`;
  const amount = numberField({
    ariaLabel: 'Opacity',
    kind: 'percent',
    value: opacity * 100,
    min: 0,
    max: 100,
    // The field works in percent and the item stores a fraction, so 45 is stored as 0.45.
    onCommit: value => changeAppearanceItem(editor, index, { opacity: value / 100 }, 'Item Opacity', key),
  });
  const blending = selectField(
    'Blending mode',
    BLEND_MODES.map(value => ({ value, label: BLEND_MODE_LABELS[value] })),
    blendMode,
    value => changeAppearanceItem(editor, index, { blendMode: value as BlendMode }, 'Item Blending Mode'),
  );
  const content = buildElement(
    'div.ap-opacity',
    buildElement('h3', `${type === 'fill' ? 'Fill' : 'Stroke'} Opacity`),
    propertyRow('Opacity', amount.el),
    propertyRow('Blending', blending.el),
  );
  openPopover(anchor, content, { label: 'Item opacity' });
}
