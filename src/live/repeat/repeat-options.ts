import type { GroupNode, LiveObject, Node } from '../../core/document/node';
import { declarePreferences, type Preferences } from '../../core/document/preferences';

export type RepeatMode = 'radial' | 'grid' | 'mirror';
export type GridType = 'grid' | 'brickRow' | 'brickCol';

export interface RadialOptions {
  /** How many there are around the centre, the source included. */
  count: number;
  /** The angle that they cover. */
  span: number;
  /** Each lies under the one before it instead of above. */
  reverse: boolean;
}

export interface GridOptions {
  cols: number;
  rows: number;
  /** The gaps between neighbours, in points; negative ones let them overlap. */
  hSpacing: number;
  vSpacing: number;
  /** `brickRow` shifts every other row by half a cell, `brickCol` every other column. */
  gridType: GridType;
  /** Which of every other row or column is mirrored, and how. */
  flipRowH: boolean;
  flipRowV: boolean;
  flipColH: boolean;
  flipColV: boolean;
}

/** What the interface shows of a repeat and changes; angles in degrees. */
export interface RepeatOptions extends Partial<RadialOptions>, Partial<GridOptions> {
  mode?: RepeatMode;
  radius?: number;
  /** Where around the centre the source stands: 0 is above it, counter-clockwise on screen. */
  angle?: number;
  axisAngle?: number;
}

/** The `live` record of a repeat; of all fields beside `mode` those of its mode are there. */
export interface RepeatRecord extends LiveObject, Partial<RadialOptions>, Partial<GridOptions> {
  kind: 'repeat';
  mode: RepeatMode;
  cx?: number;
  cy?: number;
  /** The instances go round counter-clockwise, as after a reflection. */
  ccw?: boolean;
  /**
   * Unit vectors of a grid's axes. Of a radial repeat or a mirror that was stretched or slanted, what made of its circle
   * an ellipse of the same area.
   */
  frame?: [number, number, number, number];
  /** Two points of the mirror's axis. */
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
/** Of columns, and of rows. */
export const MAX_GRID_CELLS = 200;

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** What new repeats of each kind begin with, over the defaults. */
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
