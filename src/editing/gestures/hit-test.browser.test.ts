import { describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { createCompound, createGroup, createPath, createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { pointInPolygon } from '../../core/geometry/point-in-polygon';
import { ellipseAnchors, lineAnchors } from '../../core/geometry/shapes';
import { appearanceKind } from '../../core/live/appearance-kind';
import { registerLiveKind } from '../../core/live/live-kinds';
import { textEngine } from '../../core/text/text-engine';
import { type HitOptions, hitTestDocument } from './hit-test';
import { nodesInRect } from './marquee';

const black = { type: 'solid', color: '#000000' } as const;

const hit = (doc: Document, x: number, y: number, options?: HitOptions) =>
  hitTestDocument(doc, x, y, 3, options)?.id ?? null;

describe('a click', () => {
  test('hits fills anywhere, lines within reach and strokes within their width', () => {
    const doc = drawing(
      rectPath('filled', 0, 0, 50, 50),
      rectPath('empty', 100, 0, 50, 50, { fill: null }),
      createPath(
        lineAnchors(0, 100, 100, 100),
        false,
        { fill: null, stroke: black, strokeWidth: 20 },
        { id: 'wide' },
      ),
    );
    expect(hit(doc, 25, 25)).toBe('filled');
    expect(hit(doc, 52, 25)).toBe('filled');
    expect(hit(doc, 54, 25)).toBeNull();
    expect(hit(doc, 125, 25)).toBeNull();
    expect(hit(doc, 102, 25)).toBe('empty');
    expect(hit(doc, 50, 109)).toBe('wide');
    expect(hit(doc, 50, 109, { outline: true })).toBeNull();
    expect(hit(doc, 25, 25, { outline: true })).toBeNull();
  });

  test('finds thin curves exactly at the largest zoom', () => {
    const arc = [
      { x: 0, y: 0, ix: 0, iy: 0, ox: 0, oy: 50 },
      { x: 100, y: 0, ix: 100, iy: 50, ox: 100, oy: 0 },
    ];
    const doc = drawing(createPath(arc, false, { fill: null, stroke: null }, { id: 'arc' }));
    expect(hitTestDocument(doc, 50, 37.5, 0.005)?.id).toBe('arc');
    expect(hitTestDocument(doc, 50, 37.52, 0.005)).toBeNull();
  });

  test('goes by paint order and passes what is hidden, locked or skipped', () => {
    const doc = drawing(
      rectPath('low', 0, 0, 50, 50),
      rectPath('high', 0, 0, 50, 50),
      rectPath('locked', 0, 0, 50, 50, { locked: true }),
      [createGroup([], { id: 'gone', hidden: true }), rectPath('inside', 0, 0, 50, 50)],
    );
    expect(hit(doc, 25, 25)).toBe('high');
    expect(hit(doc, 25, 25, { skip: new Set(['high']) })).toBe('low');
    expect(hit(doc, 25, 25, { filter: node => node.id === 'low' })).toBe('low');
  });

  test('reaches clipped artwork only inside the clipping path, whose outline it hits', () => {
    const doc = drawing([
      createGroup([], { id: 'clip', clip: true }),
      rectPath('art', 0, 0, 100, 100),
      rectPath('mask', 20, 20, 40, 40, { fill: null }),
    ]);
    expect(hit(doc, 40, 40)).toBe('art');
    expect(hit(doc, 80, 80)).toBeNull();
    expect(hit(doc, 61, 40)).toBe('mask');
  });

  test('takes a compound path as one, or the member whose line is near', () => {
    const doc = drawing([
      createCompound([], { stroke: null }, { id: 'ring', fillRule: 'evenodd' }),
      rectPath('outer', 0, 0, 100, 100),
      rectPath('inner', 30, 30, 40, 40),
    ]);
    const into = { intoCompound: true };
    expect(hit(doc, 15, 50)).toBe('ring');
    expect(hit(doc, 50, 50)).toBeNull();
    expect(hit(doc, 15, 50, into)).toBe('ring');
    expect(hit(doc, 31, 50, into)).toBe('inner');
  });

  test('answers the source of generated artwork, else the first object that it was made of', () => {
    const copy = (id: string, x: number, source?: string) => rectPath(id, x, 0, 50, 50, { source });
    registerLiveKind('two-copies', {
      generate: () => {
        const made = [copy('first~1', 100, 'first'), copy('other~1', 200)];
        return { items: made, extra: new Map(made.map(node => [node.id, node])) };
      },
    });
    const doc = drawing([
      createGroup([], { id: 'live', live: { kind: 'two-copies' } }),
      rectPath('lowest', 0, 0, 50, 50),
      rectPath('first', 0, 0, 50, 50),
    ]);
    expect(hit(doc, 125, 25)).toBe('first');
    expect(hit(doc, 225, 25)).toBe('lowest');
    expect(hit(doc, 25, 25)).toBeNull();
  });

  test('asks live artwork only where it lies, also after what it depends on has grown', () => {
    let asked = 0;
    registerLiveKind('twin', {
      deps: doc => [doc.get('master')],
      generate: doc => ({ items: [{ ...doc.get('master')!, id: 'master~1', source: 'twin' } as Node] }),
      composites: () => {
        asked++;
        return true;
      },
    });
    const master = rectPath('master', 0, 0, 50, 50, { locked: true });
    const doc = drawing(master, [
      createGroup([], { clip: true }),
      [createGroup([], { id: 'in' }), createGroup([], { id: 'twin', live: { kind: 'twin' } })],
      rectPath('all', 0, 0, 500, 50, { fill: null }),
    ]);
    expect(hit(doc, 25, 25)).toBe('twin');
    expect(hit(doc, 225, 25)).toBeNull();
    asked = 0;
    expect(hit(doc, 225, 25)).toBeNull();
    expect(asked).toBe(0);
    doc.transact('Grow', () => doc.update('master', { anchors: rectPath('', 0, 0, 300, 50).anchors }));
    expect(hit(doc, 225, 25)).toBe('twin');
  });

  test('hits large text with several looks on its lines, and what stands above it above it', async () => {
    await textEngine();
    registerLiveKind('appearance', appearanceKind);
    const outline = { type: 'stroke', stroke: black, strokeWidth: 4 } as const;
    const number = createText('10', 0, 300, {
      id: 'number',
      char: { ...createText('', 0, 0).char, fontSize: 200 },
      appearance: [{ type: 'contents' }, outline],
    });
    const top = geometricBounds(drawing(number), number)!.y;
    const doc = drawing(rectPath('name', 0, top - 30, 50, 20), number);
    expect(hit(doc, 25, top + 20)).toBe('number');
    expect(hit(doc, 25, top - 20)).toBe('name');
  });

  test('tells texts on one circle apart by their letters, else hits the path of the upper one', async () => {
    await textEngine();
    const onCircle = (id: string, start: number) =>
      createText('Seal', 0, 0, {
        id,
        kind: 'path',
        pathAnchors: ellipseAnchors(0, 0, 200, 200),
        pathClosed: true,
        pathOptions: { start },
      });
    const at = (along: number): [number, number] => [
      100 - 101 * Math.cos(along / 100),
      100 - 101 * Math.sin(along / 100),
    ];
    const texts = [onCircle('lower', 300), onCircle('upper', 620)];
    const word = createText('word', at(150)[0], at(150)[1] + 2, { id: 'word' });
    const clicks = (doc: Document, options?: HitOptions) =>
      [310, 625, 10, 500, 155].map(along => hit(doc, ...at(along), options));
    const isText = { filter: (node: Node) => node.type === 'text' };
    const seen = drawing(word, ...texts);
    expect(clicks(seen)).toEqual(['lower', 'upper', 'upper', 'upper', 'word']);
    const covered = drawing(word, texts[0], rectPath('paper', -50, -50, 300, 300), texts[1]);
    expect(clicks(covered, isText)).toEqual(Array(5).fill('upper'));
  });

  test('sees what has changed since the last one', () => {
    const doc = drawing(rectPath('a', 0, 0, 50, 50), rectPath('b', 0, 0, 50, 50));
    expect(hit(doc, 25, 25)).toBe('b');
    doc.transact('Move', () => doc.update('b', { anchors: rectPath('', 200, 0, 50, 50).anchors }));
    expect(hit(doc, 25, 25)).toBe('a');
    expect(hit(doc, 225, 25)).toBe('b');
  });
});

test('a marquee takes what it touches: lines it meets, fills around it, boxes it holds', () => {
  const arc = [
    { x: 0, y: 0, ix: 0, iy: 0, ox: 0, oy: 100 },
    { x: 100, y: 0, ix: 100, iy: 100, ox: 100, oy: 0 },
  ];
  const doc = drawing(
    createPath(arc, false, { fill: black }, { id: 'arc' }),
    rectPath('filled', 200, 0, 100, 100),
    rectPath('empty', 200, 0, 100, 100, { fill: null }),
    [createGroup([], { id: 'group' }), rectPath('locked', 200, 0, 100, 100, { locked: true })],
  );
  const found = (x: number, y: number, size: number) =>
    nodesInRect(doc, { x, y, w: size, h: size }).map(({ id }) => id);
  expect(found(0, 60, 10)).toEqual([]);
  expect(found(45, 70, 10)).toEqual(['arc']);
  expect(found(-10, -10, 200)).toEqual(['arc']);
  expect(found(240, 40, 10)).toEqual(['filled']);
  expect(found(195, 40, 10)).toEqual(['filled', 'empty']);
});

test('a marquee takes what is clipped only where it shows', () => {
  const doc = drawing(
    [createGroup([], { id: 'group', clip: true }), rectPath('figure', 0, 0, 300, 300)],
    rectPath('below', 0, 200, 300, 50),
  );
  doc.transact('Clip', () => doc.insert(rectPath('clip', 0, 0, 100, 100, { fill: null }), 'group'));
  const found = (y: number) => nodesInRect(doc, { x: 20, y, w: 30, h: 30 }).map(({ id }) => id);
  expect([found(40), found(210)]).toEqual([['figure'], ['below']]);
});

test('a loop that crosses itself leaves out what it encloses twice', () => {
  const twice = [...lineAnchors(0, 0, 30, 0), ...lineAnchors(30, 30, 0, 30)];
  const inner = [...lineAnchors(10, 10, 20, 10), ...lineAnchors(20, 20, 10, 20)];
  expect(pointInPolygon(5, 15, twice)).toBe(true);
  expect(pointInPolygon(15, 15, [...twice, twice[0], ...inner, inner[0]])).toBe(false);
  expect(pointInPolygon(35, 15, twice)).toBe(false);
});
