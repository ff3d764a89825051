import type { Editor } from '../../core/editor/editor';
import {
  edgeAt,
  edgeSamplePoints,
  faceAt,
  faceSamplePoints,
} from '../../engines/geometry/planar-map/planar-lookup';
import type { Pair, PlanarEdge, PlanarFace, PlanarMap } from '../../engines/geometry/planar-map/planar-types';
import { regionMap } from './region-map';
import { EDGE_PICK_TOLERANCE } from './region-paint';
import { isPaintRegions, type PaintRegionsNode } from './region-records';

/** The selected faces and edges of a group. Each is stored as a point, which identifies it after edits. */
export interface RegionSelection {
  group: string;
  faces: Pair[];
  edges: Pair[];
}

/** Faces and edges of a group's current map. */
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

/** Callbacks that remove the selection listeners. */
const watches = new WeakMap<Editor, () => void>();

/** Selects faces and edges until the selection changes. Null clears them. */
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

/** Returns the selected faces and edges, or null if none of them exist anymore. */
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
