import { getOrMake } from '../../base/get-or-make';
import { isPathOrCompound } from '../../core/document/appearance';
import type { DocumentView } from '../../core/document/document-view';
import { childRecords } from '../../core/document/document-view';
import type { GroupNode, Node } from '../../core/document/node';
import { segmentAt, segmentCount } from '../../core/geometry/curves';
import { nodeSubpaths, type PathItem } from '../../editing/operations/engine-shapes';
import { buildPlanarMap } from '../../engines/geometry/planar-map/planar-map';
import type { PlanarMap, PlanarSegment } from '../../engines/geometry/planar-map/planar-types';
import { regionGapSize } from '../../engines/geometry/planar-map/region-gaps';

interface KnownMap {
  gap: number;
  records: Node[];
  /**
   * The error is stored as well, so that outlines that the engine can't process aren't tried again on every
   * call.
   */
  result: { map: PlanarMap } | { error: unknown };
}

/** Cached by the array of children, which stays the same when only the group's own paint changes. */
const knownMaps = new WeakMap<readonly string[], KnownMap>();

/** Returns the planar map of a Paint Regions group. Only rebuilt when a source has changed. */
export function regionMap(doc: DocumentView, group: GroupNode): PlanarMap {
  const result = mapOrError(doc, group);
  if ('error' in result) throw result.error;
  return result.map;
}

/** Returns whether the map of a group can be built. Very complex groups have none. */
export const hasRegionMap = (doc: DocumentView, group: GroupNode): boolean => 'map' in mapOrError(doc, group);

/** Returns the gaps that a group closes, or none if the map can't be built. */
export function closedGaps(doc: DocumentView, group: GroupNode): readonly PlanarSegment[] {
  const result = mapOrError(doc, group);
  return 'map' in result ? result.map.gaps : [];
}

function mapOrError(doc: DocumentView, group: GroupNode): KnownMap['result'] {
  const gap = regionGapSize(group.live);
  const sources = regionSources(doc, group);
  const records = sources.flatMap(source => [source, ...childRecords(doc, source)]);
  let known = knownMaps.get(group.children);
  const unchanged =
    known?.gap === gap &&
    known.records.length === records.length &&
    known.records.every((record, i) => record === records[i]);
  if (!known || !unchanged) {
    const segments = sources.flatMap(source => sourceSegments(doc, source));
    known = { gap, records, result: buildOrFail(segments, gap, known?.result) };
    knownMaps.set(group.children, known);
  }
  return known.result;
}

function buildOrFail(
  segments: readonly PlanarSegment[],
  gap: number,
  last?: KnownMap['result'],
): KnownMap['result'] {
  const before = last && 'map' in last ? last.map : undefined;
  try {
    return { map: buildPlanarMap(segments, { gap, before }) };
  } catch (error) {
    return { error };
  }
}

/** Returns the visible paths and compound paths in the group and its subgroups, from bottom to top. */
export function regionSources(doc: DocumentView, group: Node): PathItem[] {
  return childRecords(doc, group).flatMap(child => {
    if (child.hidden) return [];
    if (child.type === 'group') return regionSources(doc, child);
    return isPathOrCompound(child) ? [child] : [];
  });
}

/** Cached by path record, so that segments keep their identity and caches by segment stay valid. */
const segmentsOf = new WeakMap<Node, readonly PlanarSegment[]>();

/** Returns the outline of a source as segments that divide the plane. */
export function sourceSegments(doc: DocumentView, source: PathItem): readonly PlanarSegment[] {
  const paths = source.type === 'compound' ? childRecords(doc, source) : [source];
  return paths.flatMap(path => {
    return getOrMake(segmentsOf, path, () => outlineSegments(doc, path, source.id));
  });
}

function outlineSegments(doc: DocumentView, path: Node, owner: string): PlanarSegment[] {
  return nodeSubpaths(doc, path).flatMap(({ anchors, closed }) =>
    Array.from({ length: segmentCount(anchors, closed) }, (_, i): PlanarSegment => {
      return { c: segmentAt(anchors, i), owner };
    }),
  );
}
