import { sortSpokes } from './angles.as';
import { findCrossings } from './crossings.as';
import { makeEdges } from './edges.as';
import { traceFaces } from './faces.as';
import { buildPieces } from './segments.as';
import { setSight } from './sight.as';
import { joinSlivers } from './slivers.as';

/**
 * Divides the plane along the outlines in the segment table: into vertices, where outlines meet, edges
 * between vertices, and faces. After the crossings are found, everything follows from the order of the edges
 * around the vertices. So the borders of any set of faces are closed, regardless of rounding errors.
 * Points within `nearness` are merged, and so are edges within `thickness` of each other. Returns false if
 * the result contradicts itself.
 */
export function arrange(nearness: f64, thickness: f64): bool {
  buildPieces();
  if (!findCrossings(nearness)) return false;
  makeEdges(thickness);
  joinSlivers(thickness);
  sortSpokes();
  setSight(nearness);
  return traceFaces();
}
