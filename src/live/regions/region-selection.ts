import type { Editor } from '../../core/editor/editor';
import {
  edgeAt,
  edgeSamplePoints,
  faceAt,
  faceSamplePoints,
} from '../../engines/geometry/planar-map/planar-lookup';
import type { Pair, PlanarEdge, PlanarFace, PlanarMap } from '../../engines/geometry/planar-map/planar-types';
import { regionMap } from '../../engines/geometry/planar-map/region-map';
import { EDGE_PICK_TOLERANCE } from './region-paint';
import { isPaintRegions, type PaintRegionsNode } from './region-records';

/** Selected faces and edges of one group, each as a point by which it is found again after edits. */
export interface RegionSelection {
  group: string;
  faces: Pair[];
  edges: Pair[];
}

/** Faces and edges of a group as they are now. */
export interface RegionParts {
  group: PaintRegionsNode;
  map: PlanarMap;
  faces: PlanarFace[];
  edges: PlanarEdge[];
}

declare module '../../core/editor/editor' {
  interface EditorExtras {
    regionSelection?: RegionSelection | null;
  }
}

/** What ends listening for other selections. */
const watches = new WeakMap<Editor, () => void>();

/** Selects faces and edges together with their group, for as long as exactly that stays selected; null selects none. */
export function setRegionSelection(editor: Editor, selection: RegionSelection | null): void {
  watches.get(editor)?.();
  editor.regionSelection = null;
  if (selection && selection.faces.length + selection.edges.length) {
    const { group } = selection;
    editor.select([group]);
    editor.regionSelection = selection;
    const unwatch = editor.on('selection', () => {
      const [id, ...others] = editor.topSelection();
      if (id === group && !others.length) return;
      editor.regionSelection = null;
      unwatch();
    });
    watches.set(editor, unwatch);
  }
  editor.emit('selection');
  editor.emit('overlay');
}

export function selectionOfParts({ group, faces, edges }: Omit<RegionParts, 'map'>): RegionSelection {
  return {
    group: group.id,
    faces: faces.flatMap(face => faceSamplePoints(face, 1)),
    edges: edges.map(edge => edgeSamplePoints(edge)[1]),
  };
}

/** The selected faces and edges, or null when none of them is left. */
export function resolveRegionSelection({ doc, regionSelection }: Editor): RegionParts | null {
  const group = regionSelection && doc.get(regionSelection.group);
  if (!regionSelection || !isPaintRegions(group)) return null;
  const map = regionMap(doc, group);
  const faces = new Set(regionSelection.faces.flatMap(([x, y]) => faceAt(map, x, y) ?? []));
  const edges = new Set(
    regionSelection.edges.flatMap(([x, y]) => edgeAt(map, x, y, EDGE_PICK_TOLERANCE) ?? []),
  );
  return faces.size + edges.size ? { group, map, faces: [...faces], edges: [...edges] } : null;
}
