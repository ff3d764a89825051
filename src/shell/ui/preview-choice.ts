import type { Document } from '../../core/document/document';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import { oncePerFrame } from './once-per-frame';

/**
 * Lets the user choose something in a dialog while the document shows it, as one undo step. `ask` opens the
 * dialog and calls `show` whenever the choice changes. `apply` changes the document for a choice, or for null
 * while there is none. Returns the choice, or null if the user cancels.
 */
export async function previewChoice<Choice>(
  doc: Document,
  label: string,
  apply: (choice: Choice | null, isFinal: boolean) => void,
  ask: (show: (choice: Choice | null) => void) => Promise<Choice | null | undefined>,
): Promise<Choice | null> {
  const preview = new PreviewTransaction(doc, label);
  let wanted: Choice | null = null;
  const showWanted = (): void => preview.show(() => apply(wanted, false));
  const showSoon = oncePerFrame(showWanted);
  // The open transaction prevents other changes to the document meanwhile.
  showWanted();
  try {
    const chosen = await ask(choice => {
      wanted = choice;
      showSoon();
    });
    if (!chosen) return null;
    preview.show(() => apply(chosen, true));
    preview.commit();
    return chosen;
  } finally {
    preview.dispose();
  }
}
