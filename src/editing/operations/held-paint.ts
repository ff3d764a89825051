import type { Node } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { repaintablePaths } from '../../core/render/repaint';
import { changeInStep, isStepHeld, onStepEnd } from './held-step';
import type { StylePatch } from './paint-style-hooks';

type ColorPatch = Partial<Record<'fill' | 'stroke', Paint>>;

/**
 * A color change in progress: `ids` are repainted on screen only, `others` are changed in the document at
 * once.
 */
interface HeldPaint {
  editor: Editor;
  selection: number;
  keys: string;
  patch: ColorPatch;
  ids: ReadonlySet<string>;
  others: readonly Node[];
}

let held: HeldPaint | null = null;

/**
 * While a control is dragged, shows a new color on many paths without changing the document. The document is
 * updated on release, in one undo step. Returns the targets that still have to be changed now.
 */
export function showHeldPaint(
  editor: Editor,
  patch: StylePatch,
  label: string,
  coalesce: string | null,
  targets: readonly Node[],
): readonly Node[] {
  if (!coalesce || !isStepHeld() || !isColorPatch(patch)) return targets;
  const keys = Object.keys(patch).join();
  const selection = editor.selectionChanges;
  if (held?.editor !== editor || held.selection !== selection || held.keys !== keys) {
    // Only existing paints can be repainted.
    const painted = targets.filter(node =>
      (Object.keys(patch) as (keyof ColorPatch)[]).every(key => node[key]),
    );
    const ids = repaintablePaths(editor, painted);
    if (!ids.size) return targets;
    // Opens the transaction, so that nothing else changes the document meanwhile.
    changeInStep(editor.doc, label, coalesce, () => {});
    const others = targets.filter(({ id }) => !ids.has(id));
    const drag: HeldPaint = { editor, selection, keys, patch, ids, others };
    held = drag;
    onStepEnd(() => {
      if (held === drag) held = null;
      editor.setRepaint(null);
      const patches = new Map(Array.from(ids, id => [id, drag.patch]));
      changeInStep(editor.doc, label, coalesce, () => editor.doc.updateAll(patches));
    });
  }
  held.patch = patch;
  editor.setRepaint({ ids: held.ids, change: (paint, key) => patch[key] ?? paint });
  return held.others;
}

/** Returns the color that is shown during a drag and not yet in the document. */
export function heldPaint(editor: Editor, key: string): Paint | undefined {
  return held?.editor === editor ? held.patch[key as keyof ColorPatch] : undefined;
}

function isColorPatch(patch: StylePatch): patch is ColorPatch {
  return Object.entries(patch).every(
    ([key, value]) =>
      (key === 'fill' || key === 'stroke') && (value as Paint | null | undefined)?.type === 'solid',
  );
}
