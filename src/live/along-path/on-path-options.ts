import type { GroupNode, LiveObject, Node, PathNode } from '../../core/document/node';
import { declarePreferences, type Preferences } from '../../core/document/preferences';

/** How objects are placed along a path. */
export interface OnPathOptions {
  /** Spreads the objects evenly over the path, or places them at a fixed distance. */
  spacing: 'even' | 'distance';
  /** In points. */
  distance: number;
  align: 'center' | 'above' | 'below';
  /** Rotates the objects with the path. */
  rotate: boolean;
  /** The additional rotation of each object, in degrees counterclockwise. */
  angle: number;
  /** The position of the first object, as a fraction of the path's length. */
  offset: number;
  /** Starts with the topmost object. */
  reverse: boolean;
}

/** The `live` record of objects on a path. `path` is the id of the child that they follow. */
export interface OnPathRecord extends LiveObject, Partial<OnPathOptions> {
  kind: 'onPath';
  path: string;
}

export type OnPathNode = GroupNode & { live: OnPathRecord };

export const ON_PATH_DEFAULTS: Readonly<OnPathOptions> = Object.freeze<OnPathOptions>({
  spacing: 'even',
  distance: 36,
  align: 'center',
  rotate: true,
  angle: 0,
  offset: 0,
  reverse: false,
});

export const MIN_DISTANCE = 0.01;

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The options last entered, which override `ON_PATH_DEFAULTS`. */
    onPathOptions: Partial<OnPathOptions>;
  }
}
declarePreferences({ onPathOptions: {} });

export function isOnPath(node: Node | null | undefined): node is OnPathNode {
  return node?.type === 'group' && node.live?.kind === 'onPath';
}

/** Whether objects can be placed along a node. */
export function isGuide(node: Node | null | undefined): node is PathNode {
  return node?.type === 'path' && node.anchors.length >= 2;
}

export function onPathPrefs({ prefs }: { prefs: Preferences }): OnPathOptions {
  return { ...ON_PATH_DEFAULTS, ...prefs.get('onPathOptions') };
}

/** Returns only the options of a record, with defaults for missing ones. */
export function onPathOptionsOf(record: Partial<OnPathOptions>): OnPathOptions {
  const options = { ...ON_PATH_DEFAULTS };
  for (const key of Object.keys(options) as (keyof OnPathOptions)[])
    if (record[key] !== undefined) Object.assign(options, { [key]: record[key] });
  return options;
}
