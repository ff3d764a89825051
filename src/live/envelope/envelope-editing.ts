import type { Document } from '../../core/document/document';
import { setEditingContents } from './envelope-operations';
import { isEnvelope } from './envelope-records';

export { envelopes } from './envelope-grids';
export { clearEnvelopePoints, envelopeDirectSelection, envelopeMeshTool } from './envelope-mesh-tool';
export { drawEnvelopeOverlay } from './envelope-overlay';

/** Makes the contents of an envelope reachable, unless they are already. */
export function openContents(doc: Document, id: string): void {
  const envelope = doc.get(id);
  if (!isEnvelope(envelope) || envelope.live.editing === 'contents' || doc.readOnly) return;
  doc.transact('Edit Contents', () => setEditingContents(doc, id, true));
}
