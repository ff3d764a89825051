import { clamp } from '../../base/numbers';
import type { Node, NodePatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { paintTargets } from './apply-paint';
import { transparencyTargets } from './apply-transparency';
import { changeInStep } from './held-step';
import { paintStyleHooks } from './paint-style-hooks';

/*
 * What the arrow keys do in fields that say "Mixed": each object is changed from its own value, so that they go on
 * differing.
 */

export function stepStrokeWeights(editor: Editor, points: number): void {
  const stroked = paintTargets(editor).filter(({ stroke }) => stroke);
  step(editor, 'strokeWidth', 'Stroke Weight', stroked, ({ strokeWidth = 0 }) =>
    clamp(strokeWidth + points, 0, 1000),
  );
}

export function stepOpacities(editor: Editor, percent: number): void {
  step(editor, 'opacity', 'Opacity', transparencyTargets(editor), ({ opacity = 1 }) =>
    clamp(opacity + percent / 100, 0, 1),
  );
}

function step(
  editor: Editor,
  key: 'opacity' | 'strokeWidth',
  label: string,
  nodes: readonly Node[],
  stepped: (node: Node) => number,
): void {
  // Chosen parts of an appearance have no values of their own here.
  if (!nodes.length || paintStyleHooks.commonStyle?.(editor, key) !== undefined) return;
  const patches = new Map(nodes.map(node => [node.id, { [key]: stepped(node) } as NodePatch]));
  changeInStep(editor.doc, label, `step ${key}`, () => editor.doc.updateAll(patches));
}
