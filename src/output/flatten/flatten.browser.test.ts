import { describe, expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup, createLayer, createPath, createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { GradientPaint } from '../../core/document/paint-types';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { lineAnchors } from '../../core/geometry/shapes';
import '../../geometry/effects/geometry-effects';
import { type FlattenOptions, flattenTransparency } from './flatten-transparency';

const solid = (color: string, opacity?: number) => ({ type: 'solid', color, opacity }) as const;
const half = { opacity: 0.5 };
const square = (id: string, x: number, extra: object) => rectPath(id, x, 0, 10, 10, extra);

/** Flattens a whole drawing and returns its new contents. */
async function flatten(doc: Document, options: FlattenOptions = {}) {
  const editor = new Editor(doc, new Preferences(null));
  editor.select(doc.get('layer')!.children!);
  const result = await flattenTransparency(editor, options);
  if (result.error !== undefined) return result.error;
  const shapes: string[] = [];
  doc.walk(node => {
    const paint = [node.fill, node.stroke]
      .map(each => (each?.type === 'solid' ? each.color : (each?.type ?? '')))
      .join('');
    if (node.type === 'image') shapes.push(`image ${Math.round(node.width)}`);
    else if (node.type === 'path' || node.type === 'compound') shapes.push(paint || 'clip');
    return node.type !== 'compound';
  }, result.id);
  return shapes;
}

describe('Flatten Transparency', () => {
  it('makes opaque shapes of overlapping transparent ones', async () => {
    const doc = drawing(
      square('a', 0, { fill: solid('#ff0000'), ...half }),
      square('b', 5, { fill: solid('#0000ff'), ...half }),
    );
    expect(await flatten(doc)).toEqual(['#ff8080', '#8040bf', '#8080ff']);
    expect(doc.undoStack.map(({ label }) => label)).toEqual(['Flatten Transparency']);
  });

  it('leaves untouched pieces their inks, and does not count what lies hidden', async () => {
    const ink = { ...solid('#ff6600'), swatchId: 'ink' };
    const doc = drawing(
      square('under', 0, { fill: solid('#123456'), ...half }),
      square('a', 0, { fill: ink }),
      square('b', 5, { fill: solid('#0000ff'), ...half }),
    );
    expect(await flatten(doc)).toEqual(['#ff6600', '#803380', '#8080ff']);
    expect(doc.leaves()[0].fill).toEqual(ink);
  });

  it('mixes named inks, and shows them as before', async () => {
    const black = { ...solid('#000000'), cmyk: { c: 0, m: 0, y: 0, k: 100 } };
    const doc = drawing(square('a', 0, { fill: black, opacity: 0.6 }));
    await flatten(doc);
    expect(doc.leaves()[0].fill).toMatchObject({ color: '#666666', cmyk: { c: 0, m: 0, y: 0, k: 60 } });
  });

  it('says why it does nothing', async () => {
    expect(await flatten(drawing())).toBe('Select the artwork to flatten.');
    const opaque = drawing(square('a', 0, { fill: solid('#ff0000') }));
    expect(await flatten(opaque)).toBe('The selection has no transparency to flatten.');
  });

  it('keeps what several layers do to their part of the artwork', async () => {
    const doc = drawing(square('a', 0, { fill: solid('#ff0000') }), [
      { ...createLayer('Faded', '#ff0000'), ...half },
      square('b', 5, { fill: solid('#0000ff') }),
    ]);
    const editor = new Editor(doc, new Preferences(null));
    editor.select(['a', 'b']);
    await flattenTransparency(editor);
    const colors = doc.leaves().map(({ fill }) => fill?.type === 'solid' && fill.color);
    expect(colors).toEqual(['#ff0000', '#800080', '#8080ff']);
    expect(doc.ancestors(editor.topSelection()[0]).map(({ id }) => id)).toEqual(['layer']);
  });

  it('takes a picture where shapes cannot show the colors', async () => {
    const gradient = { type: 'linear', angle: 0, stops: [] } as unknown as GradientPaint;
    gradient.stops = [
      { offset: 0, color: '#ff0000' },
      { offset: 1, color: '#0000ff' },
    ];
    const nodes = () => [
      square('a', 0, { fill: gradient }),
      square('b', 5, { fill: solid('#0000ff'), ...half }),
    ];
    const options = { gradientResolution: 144, resolution: 72 };
    expect(await flatten(drawing(...nodes()), options)).toEqual(['linear', '#8080ff', 'image 34', 'clip']);
    expect(await flatten(drawing(...nodes()), { ...options, balance: 0 })).toEqual(['image 17', 'clip']);
  });

  it('keeps arrowheads, and strokes that nothing covers', async () => {
    const arrow = { arrowEnd: { shape: 'triangle' } };
    const line = (id: string, y: number, extra = {}) =>
      createPath(
        lineAnchors(0, y, 60, y),
        false,
        { fill: null, stroke: solid('#000000'), strokeWidth: 2, ...extra },
        { id },
      );
    const doc = drawing(line('a', 0, { ...arrow, ...half }));
    await flatten(doc);
    const headless = drawing(line('a', 0, half));
    await flatten(headless);
    const reach = (each: Document) => {
      const anchors: number[] = [];
      each.walk(node => void (node.type === 'path' && anchors.push(...node.anchors.map(({ y }) => y))));
      return Math.max(...anchors);
    };
    expect(reach(headless)).toBeCloseTo(1);
    expect(reach(doc)).toBeGreaterThan(2);

    const veil = rectPath('c', 0, 20, 60, 20, { fill: solid('#ffffff'), ...half });
    const lines = drawing(line('a', 0), line('b', 30), veil);
    expect(await flatten(lines, { strokesToOutlines: false })).toEqual(['#808080', '#ffffff', '#000000']);
    expect(lines.leaves().at(-1)).toMatchObject({ strokeWidth: 2, fill: null });
  });

  it('keeps texts that nothing lies above', async () => {
    const text = (id: string, x: number) => createText('words', x, 100, { id });
    const veil = rectPath('veil', 290, 50, 90, 90, { fill: solid('#ffffff'), ...half });
    const doc = drawing(rectPath('page', 0, 0, 400, 200, {}), text('free', 20), text('under', 300), veil);
    await flatten(doc);
    const shown = doc.leaves().flatMap(node => (node.type === 'text' ? node.x : []));
    expect([shown, doc.leaves().some(({ type }) => type === 'image')]).toEqual([[20], true]);
  });

  it('leaves shapes beside a shadow, and texts also where it lies on them, which flow around what they did', async () => {
    const effects = [{ type: 'dropShadow', x: 3, y: 3, blur: 1, opacity: 0.5, color: '#000000' }];
    const textWrap = { offset: 6, invert: false };
    const corner = [
      [0, 0],
      [200, 200],
      [0, 200],
    ].map(([x, y]) => ({ x, y, ix: x, iy: y, ox: x, oy: y }));
    const doc = drawing(
      rectPath('free', 150, 20, 10, 10, { fill: solid('#ff0000') }),
      rectPath('under', 20, 150, 10, 10, { fill: solid('#00ff00') }),
      createText('words', 130, 60),
      createText('more words that are partly covered', 100, 150),
      createPath(corner, true, { fill: solid('#0000ff'), stroke: null }, { effects, textWrap }),
    );
    expect(await flatten(doc)).toEqual(['#ff0000', expect.stringMatching('image'), 'clip', 'clip']);
    const leaves = doc.leaves();
    expect(leaves.map(({ type }) => type)).toEqual(['path', 'text', 'image', 'path', 'text', 'path']);
    expect(leaves.at(-1)).toMatchObject({ fill: null, stroke: null, textWrap });
  });

  it('leaves what was edited meanwhile', async () => {
    const doc = drawing([createGroup([], { id: 'g' }), square('a', 0, { fill: solid('#ff0000'), ...half })]);
    const done = flatten(doc);
    doc.transact('Edit', () => doc.update('a', { opacity: 0.7 }));
    expect(await done).toBe('Flatten Transparency was canceled because the artwork changed.');
    expect(doc.has('a')).toBe(true);
  });
});
