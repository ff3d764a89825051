import type { GroupNode, LiveObject, Node, PathNode } from '../../core/document/node';
import { declarePreferences, type Preferences } from '../../core/document/preferences';

/** How objects stand along a path. */
export interface OnPathOptions {
  /** Spread over the path, or a fixed distance apart. */
  spacing: 'even' | 'distance';
  /** In points. */
  distance: number;
  align: 'center' | 'above' | 'below';
  /** They turn with the path. */
  rotate: boolean;
  /** By how many degrees each is turned further, counter-clockwise on screen. */
  angle: number;
  /** Where the first one stands, as a fraction of the path. */
  offset: number;
  /** The topmost object comes first. */
  reverse: boolean;
}

/** The `live` record of a group of objects on a path; `path` is the child that leads them. */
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
    /** What the dialog was closed with last, over the defaults. */
    onPathOptions: Partial<OnPathOptions>;
  }
}
declarePreferences({ onPathOptions: {} });

export function isOnPath(node: Node | null | undefined): node is OnPathNode {
  return node?.type === 'group' && node.live?.kind === 'onPath';
}

/** Whether objects can stand along a node. */
export function isGuide(node: Node | null | undefined): node is PathNode {
  return node?.type === 'path' && node.anchors.length >= 2;
}

export function onPathPrefs({ prefs }: { prefs: Preferences }): OnPathOptions {
  return { ...ON_PATH_DEFAULTS, ...prefs.get('onPathOptions') };
}

/** The options alone of a record that may say more. */
export function onPathOptionsOf(record: Partial<OnPathOptions>): OnPathOptions {
  const options = { ...ON_PATH_DEFAULTS };
  for (const key of Object.keys(options) as (keyof OnPathOptions)[])
    if (record[key] !== undefined) Object.assign(options, { [key]: record[key] });
  return options;
}
