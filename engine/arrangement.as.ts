import { sortSpokes } from './angles.as';
import { findCrossings } from './crossings.as';
import { makeEdges } from './edges.as';
import { traceFaces } from './faces.as';
import { buildPieces } from './segments.as';
import { setSight } from './sight.as';
import { joinSlivers } from './slivers.as';

/**
 * Divides the plane along the outlines in the segment table: into vertices where they meet, edges between these,
 * and faces. Everything after the crossings is found from the order of the edges around the vertices alone, so the
 * borders of whatever faces are picked are closed, however the arithmetic rounds.
 *
 * Points within `nearness` are one, and so are edges that run within `thickness` of each other. False when the
 * result contradicts itself and can't be relied on.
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
