import type { Anchor, Rect } from '../../core/geometry/types';
import type { GraphData } from './graph-data';
import type { GraphOptions, GraphType } from './graph-record';
import type { GraphScale } from './graph-scale';
import type { DecimalSign } from './read-numbers';

/** A shape that stands for data. */
export interface GraphMark {
  series: number;
  /** -1 for what spans the whole series. */
  category: number;
  anchors: Anchor[];
  closed: boolean;
  role: 'fill' | 'line' | 'marker';
  /** Of bars and markers. */
  rect?: Rect;
}

export interface GraphLine {
  anchors: Anchor[];
  role: 'axis' | 'tick' | 'grid';
  closed?: boolean;
}

/** A label; x and y are a point of its baseline, to the right of which, around or to the left of which it stands. */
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
  /** What it stands for: its end minus its start. */
  value: number;
  horizontal: boolean;
  negative: boolean;
}

/** A graph as plain geometry in its own space, later marks in front. */
export interface GraphLayout {
  type: GraphType;
  data: GraphData;
  marks: GraphMark[];
  lines: GraphLine[];
  texts: GraphLabel[];
  legend: LegendEntry[];
  /** Where the legend key of each series lies. */
  keys: Rect[];
  bars: GraphBar[];
  /** Pies have none. */
  scale: GraphScale | null;
}

/** The width of a text in a font size. */
export type MeasureLabel = (text: string, size: number) => number;

/** What the layouts of all types work with; they add to `out`. */
export interface Plot {
  type: GraphType;
  w: number;
  h: number;
  data: GraphData;
  options: GraphOptions;
  measure: MeasureLabel;
  /** The sign before decimals on the axes. */
  decimal: DecimalSign;
  out: GraphLayout;
}
