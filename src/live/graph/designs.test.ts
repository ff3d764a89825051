import { beforeAll, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { loadAhead } from '../../base/load-once';
import { plug } from '../../base/plug';
import { createGroup } from '../../core/document/create-node';
import { lastingFields } from '../../core/document/in-place-of';
import type { Node, PathNode } from '../../core/document/node';
import { identityMatrix } from '../../core/geometry/matrix';
import { registerLiveKind } from '../../core/live/live-kinds';
import { soundGraphDesigns } from './check-graph';
import { defineGraphDesign } from './define-design';
import { generateGraph } from './graph-artwork';
import { editDesigns, graphDesigns, nextGraphDesignName } from './graph-designs';
import type { GraphBar } from './graph-layout-types';
import type { ColumnDesign } from './graph-record';
import { createGraph } from './legend-keys';
import { placeColumnDesign } from './place-design';

registerLiveKind('shown-twice', {
  generate: (doc, { children = [] }) => ({
    items: children.flatMap(id => [doc.get(id)!, { ...doc.get(id)!, id: `${id}~2` } as Node]),
  }),
});
beforeAll(() => loadAhead(async () => {}));

const fill = (color: string) => ({ fill: { type: 'solid', color } as const });

function designed() {
  const doc = drawing(rectPath('a', 100, 200, 10, 20, fill('#ff0000')), [
    createGroup(['b'], { id: 'live', children: [], live: { kind: 'shown-twice' } }),
    rectPath('b', 100, 220, 10, 20),
  ]);
  const design = doc.transact('', () => defineGraphDesign(doc, ['live', 'a'], nextGraphDesignName(doc)))!;
  return { doc, design };
}

test('a design keeps what is shown, follows changed colors, and comes through the door', () => {
  const { doc, design } = designed();
  expect(design).toMatchObject({ name: 'Design 1', bounds: { x: 100, y: 200, w: 10, h: 40 } });
  expect(design.nodes.filter(({ type }) => type === 'path')).toHaveLength(3);
  expect(design.nodes.some(({ live }) => live)).toBe(false);
  doc.transact('', () => editDesigns(doc, piece => piece.update('a', fill('#00ff00'))));
  const [edited] = graphDesigns(doc);
  expect(edited.nodes.find(({ id }) => id === 'a')).toMatchObject(fill('#00ff00'));
  expect(doc.get('a')).toMatchObject(fill('#ff0000'));
  expect(soundGraphDesigns([edited, { id: 'x', name: 'y' }])).toEqual([edited]);
});

test('every bar does what its legend key does, also as a design', () => {
  const { doc, design } = designed();
  const unplug = plug(lastingFields, 'name');
  const series = { 1: { column: { design: design.id } } };
  const options = { options: { series } };
  const id = doc.transact('', () => createGraph(doc, 'layer', { x: 0, y: 0, w: 100, h: 100 }, options));
  const { items } = generateGraph(doc, doc.get(id)!);
  unplug();
  const marks = (items as Node[]).filter(({ source }) => source);
  // Four bars and a swatch of each series.
  expect(marks.map(({ name }) => name).sort()).toEqual([
    ...Array(5).fill('Series 1'),
    ...Array(5).fill('Series 2'),
  ]);
});

test('outlines of a design keep their widths in bars of any length', () => {
  const outline = { stroke: { type: 'solid', color: '#000000' }, strokeWidth: 4 } as const;
  const doc = drawing(rectPath('a', 100, 200, 40, 40, outline));
  const design = doc.transact('', () => defineGraphDesign(doc, ['a'], 'Icon'))!;
  const widths = (['vertical', 'sliding', 'repeat'] as const).flatMap(mode =>
    [10, 90].flatMap(h => {
      const extra = new Map<string, Node>();
      const bar = { series: 0, category: 0, value: 20, horizontal: false, negative: false };
      const rect = { x: 0, y: 0, w: 10, h };
      const where = { doc, matrix: identityMatrix(), extra, own: { source: 'key' } };
      placeColumnDesign(where, design, { ...bar, rect }, { design: design.id, mode });
      return [...extra.values()].flatMap(each => (each.type === 'path' ? each.strokeWidth : []));
    }),
  );
  expect(widths).toEqual(Array(8).fill(4));
});

test('bars are stretched, repeated and cut designs, or plain where there would be too many', () => {
  const { doc, design } = designed();
  const place = (column: Partial<ColumnDesign>, more: Partial<GraphBar> = {}) => {
    const extra = new Map<string, Node>();
    const bar = {
      series: 0,
      category: 0,
      value: 25,
      horizontal: false,
      negative: false,
      rect: { x: 0, y: 0, w: 10, h: 100 },
      ...more,
    };
    const where = { doc, matrix: identityMatrix(), extra, own: { source: 'key' } };
    const nodes = placeColumnDesign(where, design, bar, { design: design.id, ...column });
    const all = [...extra.values()];
    expect(all.every(({ source, type }) => source === 'key' || type === 'path')).toBe(true);
    const reds = all.filter(each => each.type === 'path' && JSON.stringify(each.fill).includes('ff0000'));
    const tops = reds.map(each => Math.min(...(each as PathNode).anchors.map(({ y }) => y)));
    return { nodes, tops: tops.map(top => Math.round(top * 100) / 100) };
  };
  expect(place({}).tops).toEqual([0]);
  expect(place({}, { negative: true }).tops).toEqual([50]);
  expect(place({ mode: 'sliding' }).tops).toEqual([0]);
  expect(place({ mode: 'repeat' }).tops).toEqual([60, 20, 0]);
  const chopped = place({ mode: 'repeat', fraction: 'chop' });
  expect(chopped.tops).toEqual([60, 20, -20]);
  expect(chopped.nodes).toMatchObject([{ type: 'group', clip: true }]);
  expect(place({ mode: 'repeat' }, { value: 1e6 }).nodes).toBeNull();
});
