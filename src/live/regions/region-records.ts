import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { GroupNode, LiveObject, Node, StyleFields } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { declarePreferences, type Preferences } from '../../core/document/preferences';
import { isPlainGroup } from '../../core/live/live-kinds';
import type { Pair } from '../../engines/geometry/planar-map/planar-types';
import { REGION_GAP_DEFAULTS, type RegionGapOptions } from '../../engines/geometry/planar-map/region-gaps';

/** The fill of all faces that contain one of the points. Null means no fill. */
export interface FaceEntry {
  fill: Paint | null;
  pts: Pair[];
}

/**
 * The stroke of all edges that contain one of the points. Null hides the stroke inherited from the source.
 */
export interface EdgeEntry extends Partial<Pick<StyleFields, StrokeStyleKey>> {
  stroke: Paint | null;
  strokeWidth: number;
  pts: Pair[];
}

/**
 * The `live` record of a Paint Regions group. Later entries override earlier ones. Paint is stored with
 * points, which identify its faces and edges again after the paths were edited.
 */
export interface PaintRegionsRecord extends LiveObject {
  kind: 'paintRegions';
  faces: readonly FaceEntry[];
  edges: readonly EdgeEntry[];
  gaps?: Partial<RegionGapOptions>;
}

export type PaintRegionsNode = GroupNode & { live: PaintRegionsRecord };

export const STROKE_STYLE_KEYS = ['strokeCap', 'strokeJoin', 'miterLimit', 'dash', 'dashOffset'] as const;
type StrokeStyleKey = (typeof STROKE_STYLE_KEYS)[number];

export type EdgeStyle = Pick<StyleFields, 'stroke' | 'strokeWidth'> &
  Partial<Pick<StyleFields, StrokeStyleKey>>;

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The default gap options of new Paint Regions groups, which override `REGION_GAP_DEFAULTS`. */
    regionGaps: Partial<RegionGapOptions>;
  }
}
declarePreferences({ regionGaps: {} });

declare module '../../core/editor/view-options' {
  interface ViewOptions {
    /** Shows the closed gaps of Paint Regions groups. */
    paintRegionsGaps?: boolean;
  }
}

export function isPaintRegions(node: Node | null | undefined): node is PaintRegionsNode {
  return node?.type === 'group' && node.live?.kind === 'paintRegions';
}

export function regionGapDefaults({ prefs }: { prefs: Preferences }): RegionGapOptions {
  return { ...REGION_GAP_DEFAULTS, ...prefs.get('regionGaps') };
}

/** Returns the gap options of a group, with defaults for missing ones. */
export function regionGapsOf({ live }: PaintRegionsNode): RegionGapOptions {
  return { ...REGION_GAP_DEFAULTS, ...live.gaps };
}

/** Whether an object can be a source of a Paint Regions group. */
export function isPaintableSource(doc: DocumentView, node: Node | null | undefined): boolean {
  if (!node || node.locked || node.live) return false;
  if (node.type === 'path' || node.type === 'compound') return true;
  if (!isPlainGroup(node) || node.clip) return false;
  return childRecords(doc, node).some(child => isPaintableSource(doc, child));
}
