import { createPath } from '../../../core/document/create-node';
import { MappedDocument } from '../../../core/document/derived-document';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';
import { isMesh, meshOutline } from '../../../engines/mesh/mesh-node';
import { bakeDocument } from '../../baked-document';

/**
 * Returns a view of a document, or of some areas, that only contains paths, images and texts, as the format
 * requires.
 */
export function dxfView(doc: DocumentView, areas?: readonly Rect[]): DocumentView {
  return new MappedDocument(bakeDocument(doc, { areas }), node => (isMesh(node) ? meshArea(node) : node));
}

/** Returns the outline of a gradient mesh, filled with a gradient of its colors. */
function meshArea(mesh: Extract<Node, { type: 'mesh' }>): Node {
  const { id, parent, hidden, points } = mesh;
  const stops = points.map(({ c }, i) => ({ offset: i / (points.length - 1), color: c }));
  const look = { fill: { type: 'linear' as const, angle: 0, stops }, stroke: null };
  return createPath(meshOutline(mesh), true, look, { id, parent, hidden });
}
