/*
 * Opens the contents of one envelope, given by its id, and passes on the mesh tools, grid and
 * overlay, so that editing code can import them from one place.
 */
import type { Editor } from '../../core/editor/editor';
import { setEditingContents } from './envelope-operations';
import { isEnvelope } from './envelope-records';
import { openedIn } from './selected-envelopes';

export { envelopes } from './envelope-grids';
export { clearEnvelopePoints, envelopeDirectSelection, envelopeMeshTool } from './envelope-mesh-tool';
export { drawEnvelopeOverlay } from './envelope-overlay';

/** Starts editing the contents of an envelope, unless they are being edited already. */
export function openContents(editor: Editor, id: string): void {
  const { doc } = editor;
  const envelope = doc.get(id);
  // Leaving early for an open envelope avoids an undo step that changes nothing.
  if (!isEnvelope(envelope) || envelope.live.editing === 'contents' || doc.readOnly) return;
  openedIn(editor).add(id);
  doc.transact('Edit Contents', () => setEditingContents(doc, id, true));
}
