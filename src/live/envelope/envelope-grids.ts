import type { Document } from '../../core/document/document';
import { GridObjects } from '../mesh-tools/grid-objects';
import { lastContentsBounds } from './envelope-artwork';
import { envelopeEditMesh } from './envelope-meshes';
import { resetWithMesh, setEnvelopeMesh } from './envelope-operations';
import { type EnvelopeMesh, type EnvelopeNode, isEnvelope } from './envelope-records';

/** Lets tools select and move the mesh points of envelopes. */
export const envelopes = new GridObjects<EnvelopeNode>({
  name: 'Envelope',
  matches: (node): node is EnvelopeNode => isEnvelope(node) && node.live.editing !== 'contents',
  gridOf: envelopeEditMeshOf,
  prepare: ensureMeshEnvelope,
  setPoints(doc, id, points) {
    // A keyboard command may have deleted the envelope during the drag.
    const envelope = doc.get(id);
    if (isEnvelope(envelope) && envelope.live.mesh)
      setEnvelopeMesh(doc, id, { ...envelope.live.mesh, points });
  },
});

/** Returns the mesh of an envelope, or an equivalent one for a warp. */
export function envelopeEditMeshOf(doc: Document, envelope: EnvelopeNode): EnvelopeMesh | null {
  return envelopeEditMesh(envelope.live, lastContentsBounds(doc, envelope));
}

/** Converts a warp to an equivalent mesh. */
export function ensureMeshEnvelope(doc: Document, id: string): void {
  const envelope = doc.get(id);
  if (!isEnvelope(envelope) || (envelope.live.mode === 'mesh' && envelope.live.mesh)) return;
  const mesh = envelopeEditMeshOf(doc, envelope);
  if (mesh) resetWithMesh(doc, id, mesh.rows, mesh.cols);
}
