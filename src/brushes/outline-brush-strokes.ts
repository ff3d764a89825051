import type { Editor } from '../core/editor/editor';
import { liveGeneratorOf } from '../core/live/live-kinds';
import { addToStep, type UndoStep, undoStep } from '../geometry/commands/edit-paths';
import { expandLive, readyToExpand } from '../geometry/commands/expand-appearance';
import { brushTargets } from './brush-targets';

const DRAWN_AS_SHAPES: ReadonlySet<string | undefined> = new Set(['brush', 'variableWidth']);

/** Whether Outline Stroke has strokes before it that are drawn as shapes already. */
export function hasDrawnStrokes(editor: Editor): boolean {
  return drawnStrokes(editor).length > 0;
}

/**
 * Replaces strokes that are drawn as shapes by these shapes. All other selected strokes are left to `outlineOthers`,
 * which is to add to the same undo step.
 */
export async function outlineBrushStrokes(
  editor: Editor,
  outlineOthers: (step: UndoStep) => unknown,
): Promise<boolean> {
  const { doc } = editor;
  const step = undoStep('Outline Stroke');
  await readyToExpand(doc, drawnStrokes(editor));
  const outlined = new Set(drawnStrokes(editor));
  const others = editor.topSelection().filter(id => !outlined.has(id));
  const shapes = addToStep(doc, step, () => [...outlined].flatMap(id => expandLive(doc, id)?.id ?? []));
  editor.select(others);
  if (others.length) await outlineOthers(step);
  editor.select([...shapes, ...editor.selection].filter(id => doc.has(id)));
  return true;
}

function drawnStrokes(editor: Editor): string[] {
  return brushTargets(editor).flatMap(node =>
    DRAWN_AS_SHAPES.has(liveGeneratorOf(node)?.key) ? node.id : [],
  );
}
