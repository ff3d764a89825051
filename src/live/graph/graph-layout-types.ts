import type { Anchor, Rect } from '../../core/geometry/types';
import type { GraphData } from './graph-data';
import type { GraphOptions, GraphType } from './graph-record';
import type { GraphScale } from './graph-scale';
import type { DecimalSign } from './read-numbers';

/** A shape that represents data. */
export interface GraphMark {
  series: number;
  /** -1 if the mark spans the whole series. */
  category: number;
  anchors: Anchor[];
  closed: boolean;
  role: 'fill' | 'line' | 'marker';
  /** Only for bars and markers. */
  rect?: Rect;
}

export interface GraphLine {
  anchors: Anchor[];
  role: 'axis' | 'tick' | 'grid';
  closed?: boolean;
}

/** A text label. `x` and `y` are on the baseline; `align` says which part of the text is at `x`. */
export interface GraphLabel {
  text: string;
  x: number;
  y: number;
  align: 'left' | 'center' | 'right';
  role?: 'value' | 'category' | 'wedge';
}

export interface LegendEntry {
  series: number;
  rect: Rect;
  label: GraphLabel;
}

export interface GraphBar {
  series: number;
  category: number;
  rect: Rect;
  /** The end value minus the start value. */
  value: number;
  horizontal: boolean;
  negative: boolean;
}

/** The geometry of a graph in its own coordinates. Later marks are in front. */
export interface GraphLayout {
  type: GraphType;
  data: GraphData;
  marks: GraphMark[];
  lines: GraphLine[];
  texts: GraphLabel[];
  legend: LegendEntry[];
  /** The rectangles of the legend keys, one for each series. */
  keys: Rect[];
  bars: GraphBar[];
  /** Null for pie graphs. */
  scale: GraphScale | null;
}

/** The input of all layout functions, which add their results to `out`. */
export interface Plot {
  type: GraphType;
  w: number;
  h: number;
  data: GraphData;
  options: GraphOptions;
  /** The decimal sign for axis labels. */
  decimal: DecimalSign;
  out: GraphLayout;
}
