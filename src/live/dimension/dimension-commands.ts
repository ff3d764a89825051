import type { NodePatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { selectedDimensions } from './dimension-choices';
import { dimensionStyle } from './dimension-record';
import { isDimensionAttached, ownPoints } from './held-points';

/** Has the selected dimensions stay where they are, whatever becomes of what they measure. Answers how many did. */
export function detachDimensions(editor: Editor): number {
  const { doc } = editor;
  const attached = selectedDimensions(editor).filter(isDimensionAttached);
  doc.transact('Detach Dimensions', () =>
    doc.updateAll(
      new Map(attached.map(node => [node.id, { ...ownPoints(doc, node), attach: undefined } as NodePatch])),
    ),
  );
  return attached.length;
}

/** Puts labels that stand above their line below it, and the other way round. */
export function flipDimensionLabels(editor: Editor): void {
  const { doc } = editor;
  doc.transact('Flip Label Side', () => {
    for (const { id, dim } of selectedDimensions(editor)) {
      const style = dimensionStyle(dim);
      const labelPosition = ({ above: 'below', below: 'above', center: 'center' } as const)[
        style.labelPosition
      ];
      doc.update(id, { dim: { ...style, labelPosition } } as NodePatch);
    }
  });
}
