import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { GroupNode, LiveObject, Node, StyleFields } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { declarePreferences, type Preferences } from '../../core/document/preferences';
import { isPlainGroup } from '../../core/live/live-kinds';
import type { Pair } from '../../engines/geometry/planar-map/planar-types';
import { REGION_GAP_DEFAULTS, type RegionGapOptions } from '../../engines/geometry/planar-map/region-gaps';

/** The fill of every face that one of the points lies in; null leaves it unpainted. */
export interface FaceEntry {
  fill: Paint | null;
  pts: Pair[];
}

/** The stroke of every edge that one of the points lies on; null hides the one of its source. */
export interface EdgeEntry extends Partial<Pick<StyleFields, StrokeStyleKey>> {
  stroke: Paint | null;
  strokeWidth: number;
  pts: Pair[];
}

/**
 * How the areas and outlines between overlapping paths are painted. Later entries win over earlier ones. Paint is kept
 * with points, which find their areas again after the paths were edited.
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

/** How an edge is stroked. */
export type EdgeStyle = Pick<StyleFields, 'stroke' | 'strokeWidth'> &
  Partial<Pick<StyleFields, StrokeStyleKey>>;

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** How new Paint Regions groups close gaps, over the defaults. */
    regionGaps: Partial<RegionGapOptions>;
  }
}
declarePreferences({ regionGaps: {} });

declare module '../../core/editor/view-options' {
  interface ViewOptions {
    /** Show the gaps that Paint Regions groups have closed. */
    paintRegionsGaps?: boolean;
  }
}

export function isPaintRegions(node: Node | null | undefined): node is PaintRegionsNode {
  return node?.type === 'group' && node.live?.kind === 'paintRegions';
}

export function regionGapDefaults({ prefs }: { prefs: Preferences }): RegionGapOptions {
  return { ...REGION_GAP_DEFAULTS, ...prefs.get('regionGaps') };
}

/** The gap options of a group, with those that it doesn't say. */
export function regionGapsOf({ live }: PaintRegionsNode): RegionGapOptions {
  return { ...REGION_GAP_DEFAULTS, ...live.gaps };
}

/** Whether an object can be one of those whose outlines divide a Paint Regions group. */
export function isPaintableSource(doc: DocumentView, node: Node | null | undefined): boolean {
  if (!node || node.locked || node.live) return false;
  if (node.type === 'path' || node.type === 'compound') return true;
  if (!isPlainGroup(node) || node.clip) return false;
  return childRecords(doc, node).some(child => isPaintableSource(doc, child));
}
