import { declarePreferences, type Preferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { cachedSelectedPathItems } from '../../engines/geometry/engine-shapes';
import type { PathfinderKind } from '../../engines/geometry/pathfinder-operations';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    pathfinderOptions: Partial<PathfinderOptions>;
  }
}

declare module '../../shell/app/app' {
  interface AppExtras {
    /** What Repeat Pathfinder does again. */
    lastPathfinder?: PathfinderKind;
  }
}

export interface PathfinderEntry {
  kind: PathfinderKind;
  label: string;
  icon: string;
}

/** The operations that make one shape of many. */
export const SHAPE_MODES = [
  { kind: 'unite', label: 'Unite', icon: 'pathfinder-unite' },
  { kind: 'minusFront', label: 'Minus Front', icon: 'pathfinder-minus-front' },
  { kind: 'intersect', label: 'Intersect', icon: 'pathfinder-intersect' },
  { kind: 'exclude', label: 'Exclude', icon: 'pathfinder-exclude' },
] as const satisfies PathfinderEntry[];

/** The operations that cut shapes into pieces; Minus Back, listed with them, makes one shape as well. */
export const PATHFINDERS = [
  { kind: 'divide', label: 'Divide', icon: 'pathfinder-divide' },
  { kind: 'trim', label: 'Trim', icon: 'pathfinder-trim' },
  { kind: 'merge', label: 'Merge', icon: 'pathfinder-merge' },
  { kind: 'crop', label: 'Crop', icon: 'pathfinder-crop' },
  { kind: 'outline', label: 'Outline', icon: 'pathfinder-outline' },
  { kind: 'minusBack', label: 'Minus Back', icon: 'pathfinder-minus-back' },
] as const satisfies PathfinderEntry[];

export const PATHFINDER_KINDS = [...SHAPE_MODES, ...PATHFINDERS] as const;

export type ShapeMode = (typeof SHAPE_MODES)[number]['kind'];

export function pathfinderEntry(kind: PathfinderKind): PathfinderEntry {
  return PATHFINDER_KINDS.find(entry => entry.kind === kind)!;
}

export function isShapeMode(kind: unknown): kind is ShapeMode {
  return SHAPE_MODES.some(entry => entry.kind === kind);
}

export interface PathfinderOptions {
  /** How far results may lie from the shapes that they come from, in points. */
  precision: number;
  /** Takes out the points on straight lines. */
  removeRedundant: boolean;
  /** Divide and Outline leave out what has no paint. */
  removeUnpainted: boolean;
}

export const PATHFINDER_DEFAULTS: Readonly<PathfinderOptions> = Object.freeze({
  precision: 0.028,
  removeRedundant: true,
  removeUnpainted: false,
});

declarePreferences({ pathfinderOptions: PATHFINDER_DEFAULTS });

/** The options that every Pathfinder command works with. */
export function pathfinderOptions(prefs: Preferences): PathfinderOptions {
  return { ...PATHFINDER_DEFAULTS, ...prefs.get('pathfinderOptions') };
}

/** Some operations do something to a single compound path, whose parts may overlap; all others take two paths. */
export function pathfinderEnabled(editor: Editor | null, kind: PathfinderKind): boolean {
  if (!editor) return false;
  const items = cachedSelectedPathItems(editor);
  if (items.length !== 1) return items.length > 1;
  return items[0].type === 'compound' && (kind === 'unite' || kind === 'divide' || kind === 'outline');
}
