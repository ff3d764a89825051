import type { ColorChange } from '../../color/palettes/color-changes';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import { type PaintChoice, recolorNodes, selectedColorTargets } from './recolor-nodes';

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
  let wanted: Recoloring | null = null;
  const showWanted = () =>
    preview.show(() => wanted && doc.updateAll(recolorNodes(targets, wanted.change, wanted)));
  const showSoon = oncePerFrame(showWanted);
  // The open step keeps others from changing the artwork meanwhile.
  showWanted();
  try {
    const chosen = await ask(recoloring => {
      wanted = recoloring;
      showSoon();
    });
    if (!chosen) return false;
    wanted = chosen;
    showWanted();
    preview.commit();
    return true;
  } finally {
    preview.dispose();
  }
}
