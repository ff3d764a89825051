import { declarePreferences, type Preferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { cachedSelectedPathItems } from '../../editing/operations/engine-shapes';
import type { PathfinderKind } from '../../engines/geometry/pathfinder-operations';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    pathfinderOptions: Partial<PathfinderOptions>;
  }
}

declare module '../../shell/app/app' {
  interface AppExtras {
    /** The operation that Repeat Pathfinder runs. */
    lastPathfinder?: PathfinderKind;
  }
}

export interface PathfinderEntry {
  kind: PathfinderKind;
  label: string;
  icon: string;
}

/** The operations that combine shapes into one. */
export const SHAPE_MODES = [
  { kind: 'unite', label: 'Unite', icon: 'pathfinder-unite' },
  { kind: 'minusFront', label: 'Minus Front', icon: 'pathfinder-minus-front' },
  { kind: 'intersect', label: 'Intersect', icon: 'pathfinder-intersect' },
  { kind: 'exclude', label: 'Exclude', icon: 'pathfinder-exclude' },
] as const satisfies PathfinderEntry[];

/** The operations that divide shapes. Minus Back is listed here, but also produces a single shape. */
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
  /** The maximum deviation of the results from the original shapes, in points. */
  precision: number;
  /** Removes points on straight lines. */
  removeRedundant: boolean;
  /** Divide and Outline discard unpainted pieces. */
  removeUnpainted: boolean;
}

export const PATHFINDER_DEFAULTS: Readonly<PathfinderOptions> = Object.freeze({
  precision: 0.028,
  removeRedundant: true,
  removeUnpainted: false,
});

declarePreferences({ pathfinderOptions: PATHFINDER_DEFAULTS });

/** Returns the options of all Pathfinder commands. */
export function pathfinderOptions(prefs: Preferences): PathfinderOptions {
  return { ...PATHFINDER_DEFAULTS, ...prefs.get('pathfinderOptions') };
}

/**
 * Returns whether an operation can run. Unite, Divide and Outline also accept a single compound path, whose
 * parts may overlap. All others need two paths.
 */
export function pathfinderEnabled(editor: Editor | null, kind: PathfinderKind): boolean {
  if (!editor) return false;
  const items = cachedSelectedPathItems(editor);
  if (items.length !== 1) return items.length > 1;
  return items[0].type === 'compound' && (kind === 'unite' || kind === 'divide' || kind === 'outline');
}
