import type { GroupNode, LiveObject, Node } from '../../core/document/node';
import { declarePreferences, type Preferences } from '../../core/document/preferences';

export type RepeatMode = 'radial' | 'grid' | 'mirror';
export type GridType = 'grid' | 'brickRow' | 'brickCol';

export interface RadialOptions {
  /** The number of instances, including the source. */
  count: number;
  /** The angle covered by all instances, in degrees. */
  span: number;
  /** Stacks each instance below the previous one instead of above it. */
  reverse: boolean;
}

export interface GridOptions {
  cols: number;
  rows: number;
  /** The gaps between neighboring cells, in points. Negative values make them overlap. */
  hSpacing: number;
  vSpacing: number;
  /** `brickRow` shifts every other row by half a cell, `brickCol` every other column. */
  gridType: GridType;
  /** Flips every other row or column. */
  flipRowH: boolean;
  flipRowV: boolean;
  flipColH: boolean;
  flipColV: boolean;
}

/** The options of a repeat as shown in the interface. Angles are in degrees. */
export interface RepeatOptions extends Partial<RadialOptions>, Partial<GridOptions> {
  mode?: RepeatMode;
  radius?: number;
  /** The direction from the center to the source: 0 is up, positive angles are counterclockwise. */
  angle?: number;
  axisAngle?: number;
}

/** The `live` record of a repeat. Only the fields of its mode are set. */
export interface RepeatRecord extends LiveObject, Partial<RadialOptions>, Partial<GridOptions> {
  kind: 'repeat';
  mode: RepeatMode;
  cx?: number;
  cy?: number;
  /** The instances run counterclockwise, for example after a reflection. */
  ccw?: boolean;
  /**
   * For grids, the unit vectors of the axes. For radial and mirror repeats that were stretched or skewed, the
   * matrix that turns the circle into an ellipse of the same area.
   */
  frame?: [number, number, number, number];
  /** The end points of the mirror axis. */
  x1?: number;
  y1?: number;
  x2?: number;
  y2?: number;
}

export type RepeatNode = GroupNode & { live: RepeatRecord };

export const REPEAT_DEFAULTS = Object.freeze({
  radial: Object.freeze<RadialOptions>({ count: 8, span: 360, reverse: false }),
  grid: Object.freeze<GridOptions>({
    cols: 3,
    rows: 3,
    hSpacing: 10,
    vSpacing: 10,
    gridType: 'grid',
    flipRowH: false,
    flipRowV: false,
    flipColH: false,
    flipColV: false,
  }),
  mirror: Object.freeze({}),
});

export const MAX_REPEAT_COUNT = 1000;
/** The maximum number of columns, and of rows. */
export const MAX_GRID_CELLS = 200;

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The default options of new repeats, which override `REPEAT_DEFAULTS`. */
    repeatOptions: { radial?: Partial<RadialOptions>; grid?: Partial<GridOptions>; mirror?: object };
  }
}
declarePreferences({ repeatOptions: {} });

export function isRepeat(node: Node | null | undefined): node is RepeatNode {
  return node?.type === 'group' && node.live?.kind === 'repeat';
}

export function repeatPrefs({ prefs }: { prefs: Preferences }) {
  const { radial, grid } = prefs.get('repeatOptions');
  return {
    radial: { ...REPEAT_DEFAULTS.radial, ...radial },
    grid: { ...REPEAT_DEFAULTS.grid, ...grid },
    mirror: {},
  };
}
