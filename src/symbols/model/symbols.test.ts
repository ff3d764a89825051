/*
 * Tests symbols from their definition in a document to the artwork and bounds of their instances.
 * Most tests build a small drawing with instances, add the symbol afterwards with define, and then
 * read the result through generateLive or geometricBounds. Some edit the symbol in a transaction
 * and read again, so they also cover the refresh of cached states. The last tests count generated
 * ids to show that instances share artwork instead of copying it.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { drawing, type NestedNodes, rectPath } from '../../../test/fixtures/drawing';
import { artworkReady } from '../../base/artwork-modules';
import { loadAhead } from '../../base/load-once';
import { plug } from '../../base/plug';
import { nodesUsingBrush } from '../../brushes/document-brushes';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { copyHooks } from '../../core/document/copy-subtrees';
import { createGroup, createText } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { newVirtualId, virtualIdCount } from '../../core/document/ids';
import type { Node, TextNode } from '../../core/document/node';
import { makeInstance, type SymbolInstance } from '../../core/document/symbol-records';
import { multiplyMatrix, rotateMatrix, scaleMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { generateLive } from '../../core/live/generate-live';
import { artworkDrawable } from '../../core/live/settled-artwork';
import { TextEngineHooks } from '../../engines/type/layout/hooks';
import type { App } from '../../shell/app/app';
import { threadCopies } from '../../type/stories/edit-threads';
import { storyFrames } from '../../type/stories/story-frames';
import { installStoryHook } from '../../type/stories/story-hook';
import { breakInstanceLink } from '../place-instance';
import { registerSymbolKinds } from '../symbol-kinds';
import { nineSliceCoord } from './nine-slice';
import { createSymbol, ensureSymbolsNode, symbolDefinitions, uniqueSymbolName } from './symbol-store';
import { tintColor, tintPaint } from './tint';

// The tests generate and measure artwork synchronously, so the asynchronous loading has to be
// finished before the first one runs.
beforeAll(async () => {
  registerSymbolKinds();
  await loadAhead(async () => {});
  await artworkReady();
});

/** Gives a document a symbol that holds the given nodes. */
function define(doc: Document, id: string, art: readonly Node[], def: object = {}): void {
  // The store has to exist before a definition can be inserted under 'symbols'. The group starts
  // empty and gets its children by the inserts that follow. Properties in def replace the
  // defaults, for example slice9.
  doc.transact('Define', () => {
    ensureSymbolsNode(doc);
    const symbolDef = { kind: 'dynamic', reg: { x: 0, y: 0 }, slice9: null, pixelAlign: false, ...def };
    doc.insert(createGroup([], { id, name: id, symbolDef } as object), 'symbols');
    for (const node of art) doc.insert(node, id);
  });
}

/**
 * The id follows from the symbol, so an instance of 's' is 'i-s', which is also the default of at.
 * A second instance of the same symbol in a document needs its own id in extra.
 */
const show = (symbol: string, transform?: Matrix, extra?: Partial<SymbolInstance>) =>
  makeInstance(symbol, transform, { id: `i-${symbol}`, ...extra });

/** The artwork of a node with all that is generated in it, as the ids of what it was made from. */
function drawn(doc: Document, id: string): string[] {
  // Generated ids carry a suffix after '~', which is cut off to compare with the ids in the
  // definition. Nested instances are resolved in the view that generated them, not in the
  // document.
  const leaves = (node: Node, view = doc as Parameters<typeof generateLive>[0]): string[] => {
    if (node.type !== 'instance') return [node.id.split('~')[0]];
    const { items, vdoc } = generateLive(view, node);
    return items.flatMap(item => leaves(item, vdoc ?? view));
  };
  return leaves(doc.get(id)!);
}

const at = (doc: Document, id = 'i-s') => {
  // Rounding to six decimals removes the tiny errors that sines and cosines leave in rotated
  // bounds. A missing box stays null.
  const box = geometricBounds(doc, doc.get(id));
  return box && [box.x, box.y, box.w, box.h].map(value => Math.round(value * 1e6) / 1e6);
};

it('has the lines of the group or layer that it lies in around its artwork', () => {
  const stroke = { type: 'solid', color: '#0000ff' } as const;
  const doc = drawing([
    createGroup([], { id: 'g', appearance: [{ type: 'stroke', stroke, strokeWidth: 2 }] }),
    show('s'),
  ]);
  define(doc, 's', [rectPath('a', 0, 0, 10, 10)]);
  const { items, vdoc } = generateLive(doc, doc.get('g')!);
  const paths = (node: Node): Node[] =>
    node.type === 'path' ? [node] : (node.children ?? []).flatMap(id => paths(vdoc.get(id)!));
  // Matching against an array also checks its length, so the square must come out as exactly one
  // path that has the group's stroke.
  expect(items.flatMap(paths)).toMatchObject([{ stroke, strokeWidth: 2 }]);
});

describe('names', () => {
  // A free name is kept even if it ends in a number, like 'Star 9'. For a taken one, the number is
  // cut off and counting starts at 2, so 'Star 7' becomes 'Star 2' and not 'Star 8'. The
  // comparison ignores case, but the result keeps the case that was asked for.
  it.each([
    [['Star'], 'star', 'star 2'],
    [['Star', 'Star 2'], 'Star', 'Star 3'],
    [['Star', 'Star 2'], 'Star 9', 'Star 9'],
    [['Star', 'Star 2'], 'Star 2', 'Star 3'],
    [['Star 7'], 'Star 7', 'Star 2'],
    [[], '  ', 'New Symbol'],
  ])('with %j, %s becomes %s', (present, name, expected) => {
    const doc = drawing();
    doc.transact('Make', () => present.forEach(each => void createSymbol(doc, { name: each })));
    expect(uniqueSymbolName(doc, name)).toBe(expected);
  });
});

it('keeps definitions outside the layers, through undo and files', () => {
  const doc = drawing();
  doc.transact('New', () => createSymbol(doc, { name: 'A' }));
  // ensureSymbolsNode inserts the store under the root and then takes it out of the root's
  // children, so only the layer is left there.
  expect(doc.root.children).toEqual(['layer']);
  expect(doc.get('symbols')).toMatchObject({ parent: null });
  // The clone shares no objects with the original, so the names must come from the saved data
  // itself.
  const copy = (doc.constructor as typeof Document).fromJSON(structuredClone(doc.toJSON()));
  expect(symbolDefinitions(copy).map(({ name }) => name)).toEqual(['A']);
  // The store was created in the same transaction as the symbol, so a single undo removes both.
  doc.undo();
  expect(doc.has('symbols')).toBe(false);
});

it('what means the whole document means the art of symbols as well', () => {
  const doc = drawing(rectPath('on-layer', 0, 0, 1, 1));
  define(doc, 's', [rectPath('in-symbol', 0, 0, 1, 1, { brush: { id: 'ink' } })]);
  expect(nodesUsingBrush(doc, 'ink')).toEqual(['in-symbol']);
});

describe('instances', () => {
  const square = () => rectPath('part', 0, 0, 10, 20);

  it('show the art where they are, and nothing without it', () => {
    // A turn by 90 degrees maps (x, y) to (-y, x). The square of 10 by 20 therefore covers x from
    // -20 to 0 and y from 0 to 10.
    const doc = drawing(show('s', rotateMatrix(90)));
    expect(at(doc)).toBeNull();
    define(doc, 's', [square()]);
    expect(at(doc)).toEqual([-20, 0, 20, 10]);
    // The edit replaces a record of the symbol but not the instance, so bounds cached for the
    // previous state must not be returned.
    doc.transact('Edit', () => doc.update('part', rectPath('part', 0, 0, 30, 20)));
    expect(at(doc)).toEqual([-20, 0, 20, 30]);
  });

  it('end where a symbol would show itself again', () => {
    const doc = drawing(show('a'));
    // Symbol a contains itself directly and also through b. Both inner instances of a have to draw
    // nothing, otherwise collecting the ids would never end. They get ids of their own because
    // 'i-a' is already placed on the layer.
    define(doc, 'a', [rectPath('in-a', 0, 0, 1, 1), show('b'), show('a', undefined, { id: 'self' })]);
    define(doc, 'b', [rectPath('in-b', 0, 0, 1, 1), show('a', undefined, { id: 'back' })]);
    expect(drawn(doc, 'i-a')).toEqual(['in-a', 'in-b']);
  });

  it('draw nothing when they would come to too much, with a warning', () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const doc = drawing(show('s29'));
    define(doc, 's0', [square()]);
    // Each symbol holds two instances of the one before, so s29 would show 2^29 squares, over 500
    // million. Counting them is only feasible because the size of each symbol is reused.
    for (let i = 1; i < 30; i++) {
      const inner = (n: number) => show(`s${i - 1}`, undefined, { id: `in-${i}-${n}` });
      define(doc, `s${i}`, [inner(0), inner(1)]);
    }
    expect(drawn(doc, 'i-s29')).toEqual([]);
    expect(warn.mock.lastCall![1].message).toContain('holds so many objects');
    // Each of these could be drawn, but not all of them.
    const many = Array.from({ length: 20 }, (_, n) => show('s16', undefined, { id: `large-${n}` }));
    doc.transact('Show', () => [show('s1'), ...many].forEach(each => void doc.insert(each, 'layer')));
    // Counted as in SymbolState, where nested instances are nodes too, s16 has 3 * 2^16 - 2 =
    // 196,606 nodes, and twenty of them almost four million. The instance of s1 has only 4 and is
    // still drawn beside them.
    expect([drawn(doc, 'large-7'), drawn(doc, 'i-s1')]).toEqual([[], ['part', 'part']]);
    warn.mockRestore();
  });

  it('keep the threads of their texts, also as plain artwork', () => {
    const stop = plug(copyHooks, threadCopies);
    const frame = (id: string, links: object) => createText('', 0, 0, { id, kind: 'area', ...links });
    const doc = drawing(show('s'));
    define(doc, 's', [frame('a', { threadNext: 'b' }), frame('b', { threadPrev: 'a' })]);
    // The story hook gets a minimal substitute for the app, with one editor and an own method that
    // does nothing.
    const app = { editors: [{ doc }], editor: { doc }, own() {} } as unknown as App;
    installStoryHook(app);
    const [, second] = generateLive(doc, doc.get('i-s')).items as TextNode[];
    // The story of the generated second frame names the first by its id in the definition, and
    // ends with the generated frame itself.
    expect(TextEngineHooks.story!(second)?.map(({ id }) => id)).toEqual(['a', second.id]);
    // Where another symbol shows this one, the instance that its parts come from stands in no document.
    expect(TextEngineHooks.story!({ ...second, source: 'i-s~1' })).toHaveLength(2);
    const { children } = doc.transact('Break', () => breakInstanceLink(doc, 'i-s'))!;
    // After the link is broken, each of the two frames must still find a story of two, so the
    // links have to survive the copying.
    expect(children!.map(id => storyFrames(doc, doc.get(id) as TextNode).length)).toEqual([2, 2]);
    stop();
  });

  it('change single parts, all of them by a style, and their colors by a tint', () => {
    const red = { type: 'solid', color: '#ff0000' } as const;
    const look = {
      overrides: { part: { strokeWidth: 7 } },
      style: { strokeWidth: 3, fill: red },
      tint: { color: '#0000ff', amount: 1 },
    };
    const doc = drawing(show('s', undefined, look));
    define(doc, 's', [square(), rectPath('other', 0, 0, 1, 1)]);
    const parts = () =>
      generateLive(doc, doc.get('i-s')).items.map(({ fill, strokeWidth }) => [fill, strokeWidth]);
    const blue = { type: 'solid', color: '#0000ff' };
    // The override wins over the style for the stroke width of 'part', while 'other' gets the
    // style's 3. The tint is applied to the red fill of the style, so both end up blue.
    expect(parts()).toEqual([
      [blue, 7],
      [blue, 3],
    ]);
    const definition = doc.get('s')!;
    doc.transact('Static', () =>
      doc.update('s', {
        symbolDef: { ...(definition as never as { symbolDef: object }).symbolDef, kind: 'static' },
      } as never),
    );
    // A static symbol ignores the override, so the width falls back from 7 to the style's 3. Style
    // and tint still apply.
    expect(parts()[0]).toEqual([blue, 3]);
  });

  it('keep the corners of a 9-slice when they are scaled', () => {
    const slice9 = { x: 30, y: 30, w: 30, h: 30 };
    const doc = drawing(show('s', scaleMatrix(2, 1)));
    const corner = rectPath('corner', 0, 0, 30, 30);
    define(doc, 's', [rectPath('all', 0, 0, 90, 90), corner], { slice9 });
    // The outer thirds keep their 30 points and the middle grows from 30 to 120, which makes 180
    // in total.
    expect(at(doc)).toEqual([0, 0, 180, 90]);
    const [, shown] = generateLive(doc, doc.get('i-s')).items;
    expect(geometricBounds(doc, shown)).toMatchObject({ w: 30, h: 30 });
  });

  it('stretch patterns in a 9-slice as their objects are', () => {
    const slice9 = { x: 30, y: 30, w: 30, h: 30 };
    const doc = drawing(show('s', multiplyMatrix(rotateMatrix(90), scaleMatrix(2, 1))));
    const fill = { type: 'pattern', id: 'dots', transform: [1, 0, 0, 1, 60, 0] } as never;
    const parts = [rectPath('all', 0, 0, 90, 90, { fill }), rectPath('corner', 60, 0, 30, 30, { fill })];
    define(doc, 's', parts, { slice9 });
    const patterns = generateLive(doc, doc.get('i-s')).items.map(item =>
      (item.fill as unknown as { transform: number[] }).transform.map(value => Math.round(value) + 0),
    );
    // The matrix maps (x, y) to (-y, 2x), so the pattern of 'all' is stretched and its origin
    // moves from (60, 0) to (0, 120). The corner is only moved and turned: its left edge at 60
    // goes to 150, and its pattern keeps a scale of 1.
    expect(patterns).toEqual([
      [0, 2, -1, 0, 0, 120],
      [0, 1, -1, 0, 0, 150],
    ]);
  });
});

// At half size only 45 points are left, less than the two fixed ends of 30 need. The ends shrink
// to 22.5 each and the middle collapses, so 30, 45 and 60 all land on 22.5.
it.each([
  [2, [0, 30, 60, 90], [0, 30, 150, 180]],
  [0.5, [0, 30, 45, 60, 90], [0, 22.5, 22.5, 22.5, 45]],
])('a 9-slice of 90 points scaled by %s places %j at %j', (scale, from, to) => {
  expect(from.map(v => nineSliceCoord(v, 0, 90, 30, 60, scale))).toEqual(to);
});

it('a tint takes over hue and saturation, and all that would be printed in its place goes', () => {
  // Lightness is kept: the highest and lowest channel of '#808080' add up to 256, as do 255 and 1
  // in '#ff0101'. The amount 5 has the effect of 1, and white stays white.
  expect(tintColor('#808080', '#ff0000', 0)).toBe('#808080');
  expect(tintColor('#808080', '#ff0000', 5)).toBe('#ff0101');
  expect(tintColor('#ffffff', '#ff0000', 1)).toBe('#ffffff');
  const inked = { color: '#804040', swatchId: 'w', mode: 'cmyk', cmyk: { c: 0, m: 1, y: 2, k: 3 } } as const;
  const tint = { color: '#00ff00', amount: 1 };
  // For '#804040' the channels add up to 128 + 64 = 192, which is c0 in hexadecimal, all of it in
  // green. The strict comparison also shows that the swatch and the CMYK values are gone.
  expect(tintPaint({ type: 'solid', ...inked, opacity: 0.5 }, tint)).toEqual({
    type: 'solid',
    opacity: 0.5,
    color: expect.stringMatching(/^#00c\w00$/),
  });
  const pattern = { type: 'pattern', id: 'p' } as const;
  expect(tintPaint(pattern, tint)).toBe(pattern);
});

it('turned instances are measured by what reaches furthest', () => {
  const doc = drawing(show('s', rotateMatrix(45)));
  const small = Array.from({ length: 9 }, (_, i) => rectPath(`p${i}`, 40 + i, 45, 2, 2));
  // Turned by 45 degrees, a point's x depends on x - y. The path 'left' reaches only -55 there,
  // but 'all' reaches -60. Turning the upright box around everything would give -80, which is too
  // far.
  define(doc, 's', [...small, rectPath('left', 0, 45, 10, 10), rectPath('all', 20, 20, 60, 60)]);
  const half = Math.SQRT1_2;
  const [x, y, w, h] = at(doc)!;
  expect([x, y, x + w, y + h].map(v => v / half)).toEqual([-60, 40, 60, 160].map(v => expect.closeTo(v, 4)));
});

it('instances are measured and readied to be drawn without a copy of their symbol, also after it has changed', async () => {
  const doc = drawing(show('s', [2, 0, 0, 2, 10, 0]));
  define(doc, 's', [rectPath('a', 0, 0, 10, 20), rectPath('b', 10, 0, 10, 20)]);
  // The count must not change up to the end of the test, so neither measuring nor preparing may
  // generate nodes with new ids, even after the edit.
  const copies = virtualIdCount();
  expect(at(doc)).toEqual([10, 0, 40, 40]);
  doc.transact('Edit', () => doc.update('b', rectPath('b', 10, 0, 30, 20)));
  expect(at(doc)).toEqual([10, 0, 80, 40]);
  await artworkDrawable(doc, undefined, { asPicture: true });
  expect(virtualIdCount()).toBe(copies);
});

it('thousands of instances are measured by the artwork that they share', () => {
  const places = Array.from({ length: 2000 }, (_, i) =>
    show('s', translateMatrix(i, 0), { id: `i${i}` }),
  ) as unknown as NestedNodes;
  const doc = drawing(...places);
  define(doc, 's', [rectPath('part', 0, 0, 10, 20)]);
  // Reading the counter uses up an id itself, so the difference is never zero. A copy for each of
  // the 2000 instances would exceed the limit by far.
  const before = Number.parseInt(newId(), 36);
  // The last instance starts at 1999 and is 10 wide, which gives 2009.
  expect(at(doc, 'layer')).toEqual([0, 0, 2009, 20]);
  expect(Number.parseInt(newId(), 36) - before).toBeLessThan(10);
});

/** The number of the next generated node. */
const newId = () => newVirtualId('v').slice(2);
