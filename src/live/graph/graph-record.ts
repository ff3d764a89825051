import { clamp, isFiniteNumber } from '../../base/numbers';
import type { GroupNode, LiveObject, Node } from '../../core/document/node';
import type { Matrix } from '../../core/geometry/types';
import type { DecimalSign } from './read-numbers';

declare module '../../core/document/node' {
  interface NodeBase {
    /** The series number of a legend key. In old files it is `true`, and the position counts. */
    graphKey?: number | true;
  }
}

/** All graph types in menu order, with their names. */
export const GRAPH_TYPE_LABELS = {
  column: 'Grouped Column',
  'stacked-column': 'Stacked Column',
  bar: 'Bar',
  'stacked-bar': 'Stacked Bar',
  line: 'Line',
  area: 'Area',
  scatter: 'Scatter',
  pie: 'Pie',
  radar: 'Radar',
} as const;

export type GraphType = keyof typeof GRAPH_TYPE_LABELS;

export const GRAPH_TYPES = Object.keys(GRAPH_TYPE_LABELS) as GraphType[];

/** Default colors of series, used in turn. */
export const GRAPH_PALETTE = [
  '#2f5fb3',
  '#e07a2e',
  '#3c9a5f',
  '#c8445f',
  '#7a5cc4',
  '#2aa5b5',
  '#c49a1c',
  '#6b7685',
  '#a8c8f0',
  '#f2b98a',
] as const;

/** The cells of a table as typed, row by row. */
export type GraphTable = readonly (readonly string[])[];

export interface ValueAxisOptions {
  /** Uses `min`, `max` and `divisions` instead of an automatic scale. */
  manual: boolean;
  min: number;
  max: number;
  divisions: number;
  /** `full` draws grid lines across the plot. */
  tickLength: 'none' | 'short' | 'full';
  tickCount: number;
  prefix: string;
  suffix: string;
}

export interface CategoryAxisOptions {
  tickLength: 'none' | 'short' | 'full';
  tickCount: number;
  /** Places ticks between categories instead of at their labels. */
  between: boolean;
}

/** How a design is drawn in place of the bars of a series. */
export interface ColumnDesign {
  design: string;
  /** Stretched to the bar's length, scaled proportionally, repeated, or stretched at one height only. */
  mode?: 'vertical' | 'uniform' | 'repeat' | 'sliding';
  /** The value that each repeated copy represents. */
  unit?: number;
  /** Whether the last, partial copy is scaled or cut off. */
  fraction?: 'scale' | 'chop';
  /** Where a sliding design is stretched, as a fraction of its height from the bottom. */
  slide?: number;
}

/** The designs that replace the bars and markers of a series. */
export interface SeriesDesigns {
  column?: ColumnDesign;
  marker?: { design: string };
}

export interface GraphOptions {
  /** For horizontal bars, `left` means bottom and `right` means top. */
  valueAxis: 'left' | 'right' | 'both';
  shadow: boolean;
  legendTop: boolean;
  firstRowFront: boolean;
  firstColumnFront: boolean;
  /** The width of a bar in its slot, and of all bars in the band of their category, in percent. */
  columnWidth: number;
  clusterWidth: number;
  markPoints: boolean;
  connectPoints: boolean;
  edgeToEdge: boolean;
  filledLines: boolean;
  lineWidth: number;
  markerSize: number;
  pieLegend: 'standard' | 'wedges' | 'none';
  pieSort: 'none' | 'all' | 'first';
  piePosition: 'ratio' | 'even' | 'stacked';
  fontSize: number;
  value: ValueAxisOptions;
  category: CategoryAxisOptions;
  /** Keyed by series number. */
  series: Readonly<Record<string, SeriesDesigns>>;
}

/** The options as stored: only those that were set. */
export type StoredGraphOptions = Partial<Omit<GraphOptions, 'value' | 'category'>> & {
  value?: Partial<ValueAxisOptions>;
  category?: Partial<CategoryAxisOptions>;
};

/** The `live` record of a graph. The origin of its coordinates is the top left corner of the plot area. */
export interface GraphRecord extends LiveObject {
  kind: 'graph';
  type?: GraphType;
  data?: GraphTable;
  /** The decimal sign for ambiguous cells. Stored, so that every user reads the same numbers. */
  decimal?: DecimalSign;
  options?: StoredGraphOptions;
  /** The size of the plot area in points, without labels and legend. */
  frame?: { w: number; h: number };
  /** From graph coordinates to document coordinates. */
  matrix?: Matrix;
  /** The factor for line widths after the graph was scaled together with its strokes. */
  lineScale?: number;
}

/** A graph. Its children are the legend keys, which define the style of each series. */
export type GraphNode = GroupNode & { live: GraphRecord };

export const isGraph = (node: Node | null | undefined): node is GraphNode =>
  node?.type === 'group' && node.live?.kind === 'graph';

export const isHorizontal = (type: GraphType): boolean => type === 'bar' || type === 'stacked-bar';

export const GRAPH_DEFAULTS: Readonly<GraphOptions> = Object.freeze({
  valueAxis: 'left',
  shadow: false,
  legendTop: false,
  firstRowFront: true,
  firstColumnFront: true,
  columnWidth: 90,
  clusterWidth: 80,
  markPoints: true,
  connectPoints: true,
  edgeToEdge: false,
  filledLines: false,
  lineWidth: 3,
  markerSize: 6,
  pieLegend: 'standard',
  pieSort: 'none',
  piePosition: 'ratio',
  fontSize: 9,
  value: Object.freeze({
    manual: false,
    min: 0,
    max: 100,
    divisions: 5,
    tickLength: 'short',
    tickCount: 1,
    prefix: '',
    suffix: '',
  }),
  category: Object.freeze({ tickLength: 'short', tickCount: 1, between: true }),
  series: Object.freeze({}),
});

/** The range of a number, or the allowed strings. Dialogs use the same limits. */
type Limit = readonly [min: number, max: number] | readonly string[];

const TICK_LENGTHS = ['none', 'short', 'full'];
const LIMITS: Readonly<Record<string, Limit>> = {
  valueAxis: ['left', 'right', 'both'],
  columnWidth: [1, 1000],
  clusterWidth: [1, 1000],
  lineWidth: [0.1, 100],
  markerSize: [1, 100],
  pieLegend: ['standard', 'wedges', 'none'],
  pieSort: ['none', 'all', 'first'],
  piePosition: ['ratio', 'even', 'stacked'],
  fontSize: [1, 1000],
  divisions: [1, 100],
  tickLength: TICK_LENGTHS,
  tickCount: [1, 20],
};

/**
 * Returns all options of a graph, with defaults for missing ones. Clamps numbers to their limits, because a
 * file could ask for a billion divisions. The record itself isn't changed.
 */
export function graphOptions(stored: StoredGraphOptions = {}): GraphOptions {
  return {
    ...limited(stored, GRAPH_DEFAULTS),
    value: limited(stored.value, GRAPH_DEFAULTS.value),
    category: limited(stored.category, GRAPH_DEFAULTS.category),
    series: { ...stored.series },
  };
}

function limited<T extends object>(stored: object | undefined, defaults: T): T {
  const read = { ...defaults, ...stored } as Record<string, unknown>;
  for (const [key, usual] of Object.entries(defaults)) {
    const value = read[key];
    const limit = LIMITS[key];
    if (typeof value !== typeof usual || (typeof value === 'number' && !Number.isFinite(value)))
      read[key] = usual;
    else if (typeof value === 'number' && limit)
      read[key] = clamp(value, limit[0] as number, limit[1] as number);
    else if (typeof value === 'string' && limit && !(limit as readonly string[]).includes(value))
      read[key] = usual;
  }
  return read as unknown as T;
}

/** Returns the type and the size of the plot area, with defaults for missing or invalid values. */
export function graphShape({ type, frame }: GraphRecord): { type: GraphType; w: number; h: number } {
  const side = (value: unknown, usual: number) => Math.max(1, (isFiniteNumber(value) && value) || usual);
  return { type: type ?? 'column', w: side(frame?.w, 200), h: side(frame?.h, 150) };
}
