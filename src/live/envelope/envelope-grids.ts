import type { Document } from '../../core/document/document';
import { GridObjects } from '../mesh-tools/grid-objects';
import { lastContentsBounds } from './envelope-artwork';
import { envelopeEditMesh } from './envelope-meshes';
import { resetWithMesh, setEnvelopeMesh } from './envelope-operations';
import { type EnvelopeMesh, type EnvelopeNode, isEnvelope } from './envelope-records';

/** Envelopes as objects whose points can be selected and moved. */
export const envelopes = new GridObjects<EnvelopeNode>({
  name: 'Envelope',
  matches: (node): node is EnvelopeNode => isEnvelope(node) && node.live.editing !== 'contents',
  gridOf: envelopeEditMeshOf,
  prepare: ensureMeshEnvelope,
  setPoints(doc, id, points) {
    // A key may have cut the envelope in the middle of a drag.
    const envelope = doc.get(id);
    if (isEnvelope(envelope) && envelope.live.mesh)
      setEnvelopeMesh(doc, id, { ...envelope.live.mesh, points });
  },
});

/** The grid that an envelope shows: that of a warp stands for it. */
export function envelopeEditMeshOf(doc: Document, envelope: EnvelopeNode): EnvelopeMesh | null {
  return envelopeEditMesh(envelope.live, lastContentsBounds(doc, envelope));
}

/** Has a warp give way to the grid that stands for it, which looks the same. */
export function ensureMeshEnvelope(doc: Document, id: string): void {
  const envelope = doc.get(id);
  if (!isEnvelope(envelope) || (envelope.live.mode === 'mesh' && envelope.live.mesh)) return;
  const mesh = envelopeEditMeshOf(doc, envelope);
  if (mesh) resetWithMesh(doc, id, mesh.rows, mesh.cols);
}
