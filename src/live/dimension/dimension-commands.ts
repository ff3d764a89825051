import type { NodePatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { changeInStep } from '../../editing/operations/held-step';
import { selectedDimensions } from './dimension-choices';
import { LINEAR_LABELS, RADIAL_LABELS } from './dimension-labels';
import { type DimensionNode, type DimensionStyle, dimensionStyle } from './dimension-record';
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

/** Changes the selected dimensions that may be changed, as one step; changes with one `coalesce` key share theirs. */
export function changeDimensions(
  editor: Editor,
  label: string,
  change: (node: DimensionNode, style: DimensionStyle) => Partial<DimensionNode>,
  coalesce: string | null = null,
): void {
  const { doc } = editor;
  const patches = selectedDimensions(editor).map(
    node => [node.id, change(node, dimensionStyle(node.dim)) as NodePatch] as const,
  );
  changeInStep(doc, label, coalesce, () => doc.updateAll(new Map(patches)));
}

/** Has the selected dimensions measure another way, as far as their kind knows it. */
export function setDimensionMeasure(editor: Editor, orient: string): void {
  changeDimensions(editor, 'Dimension Type', ({ kind }) =>
    orient in MEASURES[kind] ? { orient: orient as DimensionNode['orient'] } : {},
  );
}

const MEASURES = { linear: LINEAR_LABELS, radial: RADIAL_LABELS, angular: {} };

/** Puts labels that stand above their line below it, and the other way round. */
export function flipDimensionLabels(editor: Editor): void {
  const others = { above: 'below', below: 'above', center: 'center' } as const;
  changeDimensions(editor, 'Flip Label Side', (_, style) => ({
    dim: { ...style, labelPosition: others[style.labelPosition] },
  }));
}
