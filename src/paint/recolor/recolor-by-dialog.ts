import type { Node } from '../../core/document/node';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import { repaintablePaths } from '../../core/render/repaint';
import type { ColorChange } from '../../engines/color/palettes/color-changes';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import { colorEdit, type PaintChoice, recolorNodes, selectedColorTargets } from './recolor-nodes';

/** What a dialog does to colours, and to which paints. */
export interface Recoloring extends PaintChoice {
  change: ColorChange;
}

/**
 * Lets `ask` choose what becomes of the colours of the selected artwork, which shows it meanwhile: `show` takes every
 * state of the dialog, null for one that leaves the artwork as it is. Answers whether something was chosen; that is one
 * undo step.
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

  // Of many, most stay as they are until the end.
  const drawn = repaintablePaths(editor, targets);
  const changed = drawn.size ? targets.filter(({ id }) => !drawn.has(id)) : targets;
  let wanted: Recoloring | null = null;
  const showWanted = (): void => {
    change(changed, wanted);
    if (drawn.size) editor.setRepaint(wanted && { ids: drawn, change: colorEdit(wanted.change, wanted) });
  };
  const showSoon = oncePerFrame(() => !preview.disposed && showWanted());
  // The open step keeps others from changing the artwork meanwhile.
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
