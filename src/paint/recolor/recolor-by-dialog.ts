import type { Node } from '../../core/document/node';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import { repaintablePaths } from '../../core/render/repaint';
import type { ColorChange } from '../../engines/color/palettes/color-changes';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import { colorEdit, type PaintChoice, recolorNodes, selectedColorTargets } from './recolor-nodes';

/** A change of colors and the paints that it applies to. */
export interface Recoloring extends PaintChoice {
  change: ColorChange;
}

/**
 * Recolors the selection with a live preview, as one undo step. `ask` opens the dialog and calls `show` with
 * each state, or with null for the original colors. Returns false if it was canceled.
 */
export async function recolorByDialog(
  editor: Editor,
  label: string,
  ask: (show: (recoloring: Recoloring | null) => void) => Promise<Recoloring | null | undefined>,
): Promise<boolean> {
  const { doc } = editor;
  const targets = selectedColorTargets(editor);
  const preview = new PreviewTransaction(doc, label);
  const change = (nodes: readonly Node[], recoloring: Recoloring | null) =>
    preview.show(() => recoloring && recolorNodes(doc, nodes, recoloring.change, recoloring));

  // With many paths, only their drawing changes until the dialog closes.
  const drawn = repaintablePaths(editor, targets);
  const changed = drawn.size ? targets.filter(({ id }) => !drawn.has(id)) : targets;
  let wanted: Recoloring | null = null;
  const showWanted = (): void => {
    change(changed, wanted);
    if (drawn.size) editor.setRepaint(wanted && { ids: drawn, change: colorEdit(wanted.change, wanted) });
  };
  const showSoon = oncePerFrame(() => !preview.disposed && showWanted());
  // Open the transaction now, so that nothing else changes the artwork meanwhile.
  showWanted();
  try {
    const chosen = await ask(recoloring => {
      wanted = recoloring;
      showSoon();
    });
    if (!chosen) return false;
    change(targets, chosen);
    preview.commit();
    return true;
  } finally {
    preview.dispose();
    editor.setRepaint(null);
  }
}
