import { clamp, isFiniteNumber } from '../../base/numbers';
import type { GroupNode, LiveObject, Node } from '../../core/document/node';
import type { Matrix } from '../../core/geometry/types';
import type { DecimalSign } from './read-numbers';

declare module '../../core/document/node' {
  interface NodeBase {
    /** On the legend keys of a graph: the number of their series. Old files say `true`, and the place counts. */
    graphKey?: number | true;
  }
}

/** All types in the order of menus, with their names. */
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

/** The colors of series that nobody has styled, taken in turn. */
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

/** A table as people type it, row by row. */
export type GraphTable = readonly (readonly string[])[];

export interface ValueAxisOptions {
  /** `min`, `max` and `divisions` hold instead of a scale that fits the values. */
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
  /** Ticks stand on the boundaries between categories, not at the labels. */
  between: boolean;
}

/** How a design stands for the bars of a series. */
export interface ColumnDesign {
  design: string;
  /** Stretched, scaled to the length of the bar, repeated along it, or stretched at one place only. */
  mode?: 'vertical' | 'uniform' | 'repeat' | 'sliding';
  /** What one copy stands for while it is repeated. */
  unit?: number;
  /** What becomes of the last copy where the bar ends within it. */
  fraction?: 'scale' | 'chop';
  /** At which part of its height a sliding design is stretched. */
  slide?: number;
}

/** Which designs stand for the bars and markers of a series. */
export interface SeriesDesigns {
  column?: ColumnDesign;
  marker?: { design: string };
}

export interface GraphOptions {
  /** For horizontal bars `left` means the bottom and `right` the top. */
  valueAxis: 'left' | 'right' | 'both';
  shadow: boolean;
  legendTop: boolean;
  firstRowFront: boolean;
  firstColumnFront: boolean;
  /** Percent of a bar's slot, and of the band of a category. */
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
  /** By the number of the series. */
  series: Readonly<Record<string, SeriesDesigns>>;
}

/** What a record keeps of the options: only what was set. */
export type StoredGraphOptions = Partial<Omit<GraphOptions, 'value' | 'category'>> & {
  value?: Partial<ValueAxisOptions>;
  category?: Partial<CategoryAxisOptions>;
};

/** The `live` record of a graph. Its own space has the origin in the upper left corner of the plot area. */
export interface GraphRecord extends LiveObject {
  kind: 'graph';
  type?: GraphType;
  data?: GraphTable;
  /** What parts whole numbers from fractions where no cell of the table tells: it reads the same for everybody. */
  decimal?: DecimalSign;
  options?: StoredGraphOptions;
  /** The size of the plot area in points, without labels and legend. */
  frame?: { w: number; h: number };
  /** From the graph's own space to the document. */
  matrix?: Matrix;
  /** How much wider its own lines are than on a new graph, since they were enlarged with it. */
  lineScale?: number;
}

/** A graph: its children are the legend keys, from which the marks of each series take their style. */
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

/** What numbers can be, and which words there are. Dialogs offer no others. */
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
 * All options of a graph. Files may hold any numbers, and a graph with a billion divisions would never be drawn: what
 * is out of range counts as the nearest that dialogs offer, while the record stays as it is.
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

/** The type and the size of the plot area, as a graph is drawn with them. */
export function graphShape({ type, frame }: GraphRecord): { type: GraphType; w: number; h: number } {
  const side = (value: unknown, usual: number) => Math.max(1, (isFiniteNumber(value) && value) || usual);
  return { type: type ?? 'column', w: side(frame?.w, 200), h: side(frame?.h, 150) };
}
