import type { Editor } from '../../core/editor/editor';
import { repaintablePaths } from '../../core/render/repaint';
import type { ColorChange } from '../../engines/color/palettes/color-changes';
import { previewChoice } from '../../shell/ui/preview-choice';
import { colorEdit, type PaintChoice, recolorNodes, selectedColorTargets } from './recolor-nodes';

/** A change of colors and the paints that it applies to. */
export interface Recoloring extends PaintChoice {
  change: ColorChange;
}

/**
 * Recolors the selection with a live preview, as one undo step. `ask` opens the dialog and calls `show` with
 * each state, or with null for the original colors. Returns false if it was canceled.
 */
export async function runColorAdjustDialog(
  editor: Editor,
  label: string,
  ask: (show: (recoloring: Recoloring | null) => void) => Promise<Recoloring | null | undefined>,
): Promise<boolean> {
  const { doc } = editor;
  const targets = selectedColorTargets(editor);
  // With many paths, only their drawing changes until the dialog closes.
  const drawn = repaintablePaths(editor, targets);
  const changed = drawn.size ? targets.filter(({ id }) => !drawn.has(id)) : targets;
  const apply = (recoloring: Recoloring | null, isFinal: boolean): void => {
    if (recoloring) recolorNodes(doc, isFinal ? targets : changed, recoloring.change, recoloring);
    if (drawn.size && !isFinal)
      editor.setRepaint(recoloring && { ids: drawn, change: colorEdit(recoloring.change, recoloring) });
  };
  try {
    return !!(await previewChoice(doc, label, apply, ask));
  } finally {
    editor.setRepaint(null);
  }
}
