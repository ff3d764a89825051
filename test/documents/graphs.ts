/*
 * Draws a stacked column, a line and a pie graph from small tables. The helper answers a list with
 * the group that carries the record, followed by one small box for each series, whose style the
 * series takes on. The index of a style becomes its `graphKey`, so styles must come in the order
 * of the columns.
 */
import { createGroup } from '../../src/core/document/create-node';
import type { PathNode } from '../../src/core/document/node';
import type { GraphRecord } from '../../src/live/graph/graph-record';
import type { NestedNodes } from '../fixtures/drawing';
import type { Gallery } from './gallery';
import { BLACK, BLUE, box, GREEN, gradient, YELLOW } from './parts';

/** A graph whose series look like these keys, one for each. */
const graph = (live: Omit<GraphRecord, 'kind'>, ...styles: Partial<PathNode>[]): NestedNodes => [
  createGroup([], { live: { kind: 'graph', ...live } }),
  ...styles.map((style, graphKey) => box(0, 0, 4, 4, { ...style, graphKey })),
];

/** What graphs bring. */
export const documents: Gallery = {
  // The columns mix signs, with 30 and -20 in Q1, so values lie on both sides of zero. The pie has
  // the values 4, 3 and 2, nine in sum, hence wedges of 160, 120 and 80 degrees, and its matrix
  // turns it by about 24 degrees.
  graphs: () => [
    graph(
      {
        type: 'stacked-column',
        data: [
          ['', 'A', 'B'],
          ['Q1', '30', '-20'],
          ['Q2', '50', '40'],
        ],
        options: { fontSize: 6, shadow: true, value: { tickLength: 'full', suffix: '%' } },
        frame: { w: 60, h: 40 },
        matrix: [1, 0, 0, 1, 20, 8],
      },
      { fill: gradient('linear', { angle: 90 }) },
      { fill: YELLOW, stroke: BLACK, strokeWidth: 1 },
    ),
    graph(
      {
        type: 'line',
        data: [
          ['', 'Line'],
          ['a', '3'],
          ['b', '1'],
          ['c', '4'],
        ],
        options: { fontSize: 6, legendTop: true, edgeToEdge: true },
        frame: { w: 50, h: 30 },
        matrix: [1, 0, 0, 1, 20, 76],
      },
      { fill: GREEN },
    ),
    graph(
      {
        type: 'pie',
        data: [
          ['', 'N', 'S', 'E'],
          ['', '4', '3', '2'],
        ],
        options: { fontSize: 10, pieLegend: 'wedges' },
        frame: { w: 50, h: 50 },
        matrix: [0.9, 0.4, -0.4, 0.9, 120, 45],
      },
      { fill: BLUE },
      { fill: YELLOW, opacity: 0.5 },
      { fill: null, stroke: BLACK, strokeWidth: 2, dash: [3, 2] },
    ),
  ],
};
