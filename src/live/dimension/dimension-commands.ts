import type { NodePatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { changeInStep } from '../../editing/operations/held-step';
import { selectedDimensions } from './dimension-choices';
import { LINEAR_LABELS, RADIAL_LABELS } from './dimension-labels';
import { type DimensionNode, type DimensionStyle, dimensionStyle } from './dimension-record';
import { isDimensionAttached, ownPoints } from './held-points';

/**
 * Detaches the selected dimensions from the objects that they measure, without moving them. Returns their
 * number.
 */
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

/**
 * Changes all selected dimensions that aren't locked. Changes with the same `coalesce` key become one undo
 * step.
 */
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

/** Changes how the selected dimensions measure. Skips those whose kind doesn't support it. */
export function setDimensionMeasure(editor: Editor, orient: string): void {
  changeDimensions(editor, 'Dimension Type', ({ kind }) =>
    orient in MEASURES[kind] ? { orient: orient as DimensionNode['orient'] } : {},
  );
}

const MEASURES = { linear: LINEAR_LABELS, radial: RADIAL_LABELS, angular: {} };

/** Swaps labels above the line and labels below it. */
export function flipDimensionLabels(editor: Editor): void {
  const others = { above: 'below', below: 'above', center: 'center' } as const;
  changeDimensions(editor, 'Flip Label Side', (_, style) => ({
    dim: { ...style, labelPosition: others[style.labelPosition] },
  }));
}
