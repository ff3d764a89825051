import { afterEach, beforeEach, describe, expect, it, type MockInstance, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { artworkModule, now } from '../../base/artwork-modules';
import './core-live-kinds';
import { geometricBounds, visualBounds } from '../bounds/node-bounds';
import { createCompound, createGroup, createImage } from '../document/create-node';
import type { DocumentView } from '../document/document-view';
import { isVirtualId, newVirtualId } from '../document/ids';
import type { Node } from '../document/node';
import { expandLiveNode } from './expand-live';
import { generateLive, generateLiveStrictly } from './generate-live';
import { generationLimit } from './generation-count';
import { liveGeneratorOf, registerLiveKind } from './live-kinds';
import { registerPathEffect } from './path-effect-registry';
import {
  activePathEffects,
  clearPathEffectCaches,
  effectSubpaths,
  groupSubpathsByPaint,
} from './path-effects';

let warn: MockInstance;
beforeEach(() => {
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => warn.mockRestore());

registerPathEffect('twice', { apply: subpaths => [...subpaths, ...subpaths] });
registerPathEffect('broken', {
  apply: () => {
    throw new Error('no');
  },
});
registerPathEffect('merge', {
  apply: () => null,
  combine: entries => [{ ...entries[0], subpaths: entries.flatMap(entry => entry.subpaths) }],
});

/** Repeats its children the given number of times. */
registerLiveKind('copies', {
  deps: (_, node) => [node.live?.dependency],
  generate: (doc, node) => {
    const extra = new Map<string, Node>();
    const copy = (source: Node): string => {
      const id = newVirtualId(source.id);
      const children = source.children?.map(child => copy(doc.get(child)!));
      extra.set(id, { ...source, id, source: source.id, ...(children && { children }) } as Node);
      return id;
    };
    const times = Array.from({ length: node.live!.times as number });
    return { items: times.flatMap(() => node.children!.map(id => copy(doc.get(id)!))), extra };
  },
});

const copies = (id: string, times: number, extra: Partial<Node> = {}) =>
  createGroup([], { id, live: { kind: 'copies', times }, ...(extra as object) });

describe('path effects', () => {
  it('run in order without the hidden, unknown and failing ones', () => {
    const effects = [
      { type: 'dropShadow' },
      { type: 'twice' },
      { type: 'broken' },
      { type: 'twice', hidden: true },
      { type: 'twice' },
    ];
    const doc = drawing(
      rectPath('a', 0, 0, 10, 10, { effects }),
      rectPath('b', 0, 0, 10, 10, { effects: effects.slice(0, 1) }),
    );
    expect(effectSubpaths(doc, doc.get('a')!)).toHaveLength(4);
    expect(warn).toHaveBeenCalledWith('Effect broken failed', expect.any(Error));
    expect(activePathEffects(doc.get('b'))).toBeNull();
  });

  it('round corners of the path itself before all others', () => {
    const square = rectPath('a', 0, 0, 10, 10);
    const cornered = square.anchors.map((anchor, i) => (i ? anchor : { ...anchor, corner: { r: 2 } }));
    const doc = drawing({
      ...square,
      anchors: cornered,
      effects: [{ type: 'roundCorners', radius: -4 }],
    } as Node);
    expect(activePathEffects(doc.get('a'))!.map(effect => effect.type)).toEqual([
      'liveCorners',
      'roundCorners',
    ]);
    expect(effectSubpaths(doc, doc.get('a')!)[0].anchors).toHaveLength(5);
    // Members of a compound path keep their round corners.
    const both = drawing([createCompound([], {}, { id: 'c' }), { ...square, anchors: cornered } as Node]);
    expect(effectSubpaths(both, both.get('c')!)[0].anchors).toHaveLength(5);
  });

  it('of a compound path run again when a member is replaced', () => {
    const compound = createCompound([], {}, { id: 'c', effects: [{ type: 'twice' }] });
    const doc = drawing([compound, rectPath('a', 0, 0, 10, 10)]);
    const before = effectSubpaths(doc, doc.get('c')!);
    expect(effectSubpaths(doc, doc.get('c')!)).toBe(before);
    doc.transact('Edit', () => doc.update('a', { anchors: rectPath('', 5, 5, 1, 1).anchors }));
    expect(effectSubpaths(doc, doc.get('c')!)[1].anchors[0].x).toBe(5);
  });

  it('whose answer is awaited are measured again when it comes', () => {
    let answer = 10;
    registerPathEffect('awaited', {
      apply: (subpaths, _, { pending }) => {
        if (answer === 10) pending();
        return [{ ...subpaths[0], anchors: rectPath('', 0, 0, answer, 10).anchors }];
      },
    });
    const doc = drawing(rectPath('a', 0, 0, 10, 10, { effects: [{ type: 'awaited' }] }));
    expect(visualBounds(doc, doc.get('a'))!.w).toBe(10);
    answer = 30;
    clearPathEffectCaches();
    expect(visualBounds(doc, doc.get('a'))!.w).toBe(30);
  });

  it('may paint outlines of their own, in colors of the node too', () => {
    const outline = { anchors: [], closed: true };
    const red = { type: 'solid', color: '#ff0000' } as const;
    expect(groupSubpathsByPaint({}, [outline])).toBeNull();
    const groups = groupSubpathsByPaint({ fill: red }, [
      outline,
      { ...outline, paint: { stroke: 'fill', fill: 'stroke' } },
      outline,
    ]);
    expect(groups!.map(group => [group.style, group.subpaths.length])).toEqual([
      [{}, 2],
      [{ stroke: red, fill: null }, 1],
    ]);
  });
});

describe('live artwork', () => {
  it('is made again only when something below the node or a dependency changes', () => {
    const doc = drawing([copies('g', 2), rectPath('a', 0, 0, 10, 10)], rectPath('b', 0, 0, 10, 10));
    const first = generateLive(doc, doc.get('g'));
    expect(generateLive(doc, doc.get('g'))).toBe(first);
    doc.transact('Edit', () => doc.update('b', { name: 'other' }));
    expect(generateLive(doc, doc.get('g'))).toBe(first);
    doc.transact('Edit', () => doc.update('a', { name: 'other' }));
    expect(generateLive(doc, doc.get('g'))).not.toBe(first);
  });

  it('is made again when the module that makes it has come', async () => {
    const late = artworkModule(async () => ({ times: 2 }));
    registerLiveKind('late', {
      generate: (_, { children }) => ({ items: Array(now(late)?.times ?? 1).fill(children![0]) }),
    });
    const doc = drawing([createGroup([], { id: 'g', live: { kind: 'late' } }), rectPath('a', 0, 0, 10, 10)]);
    expect(generateLive(doc, doc.get('g')).items).toHaveLength(1);
    await late();
    const artwork = generateLive(doc, doc.get('g'));
    expect(artwork.items).toHaveLength(2);
    await artworkModule(async () => 'of no use to anything here')();
    expect(generateLive(doc, doc.get('g'))).toBe(artwork);
  });

  it('follows what live objects in it, or those that it draws, depend on', () => {
    registerLiveKind('stamp', {
      test: node => !!node.name?.startsWith('stamp of '),
      deps: (doc, { name }) => [doc.get(name.slice(9))],
      generate: (doc, { name }) => ({
        items: [{ ...doc.get(name.slice(9))!, id: newVirtualId('s') } as Node],
      }),
    });
    const stampOf = (id: string, of: string) => rectPath(id, 0, 0, 1, 1, { name: `stamp of ${of}` });
    const doc = drawing(rectPath('master', 0, 0, 10, 10), stampOf('s', 'master'), [
      copies('g', 2),
      stampOf('t', 's'),
    ]);
    expect(visualBounds(doc, doc.get('g'))!.w).toBe(10);
    doc.transact('Edit', () => doc.update('master', { anchors: rectPath('', 0, 0, 30, 10).anchors }));
    expect(visualBounds(doc, doc.get('g'))!.w).toBe(30);
  });

  it('costs no look at the records while the document is unchanged', () => {
    const doc = drawing([copies('g', 2), rectPath('a', 0, 0, 10, 10)]);
    const node = doc.get('g');
    generateLive(doc, node);
    const get = vi.spyOn(doc, 'get');
    generateLive(doc, node);
    expect(get).not.toHaveBeenCalled();
  });

  it('that fails is missing on screen, stops an export and is never expanded to nothing', () => {
    registerLiveKind('failing', {
      generate: () => {
        throw new Error('no');
      },
    });
    const doc = drawing([createGroup([], { id: 'g', live: { kind: 'failing' } }), rectPath('a', 0, 0, 1, 1)]);
    expect(generateLive(doc, doc.get('g')).items).toEqual([]);
    expect(() => generateLiveStrictly(doc, doc.get('g')!)).toThrow('no');
    expect(() => doc.transact('Expand', () => expandLiveNode(doc, 'g'))).toThrow('no');
    expect(doc.has('a')).toBe(true);
    // Artwork that contains the failed artwork is incomplete, too.
    registerLiveKind('frame', {
      generate: (view, { children }) => generateLive(view, view.get(children![0])) as never,
    });
    const framed = drawing([
      createGroup([], { id: 'f', live: { kind: 'frame' } }),
      [createGroup([], { id: 'g', live: { kind: 'failing' } })],
    ]);
    expect(generateLive(framed, framed.get('f')).items).toEqual([]);
    expect(() => generateLiveStrictly(framed, framed.get('f')!)).toThrow('no');
  });

  it('has a limit for all copies of copies together', () => {
    generationLimit.nodes = 10_000;
    registerLiveKind('nested', {
      generate: (_, { live }) => {
        const inner = (live!.depth as number) - 1;
        const copy = { type: 'group', ...(inner && { live: { kind: 'nested', depth: inner } }) };
        return { items: Array.from({ length: 50 }, () => ({ ...copy, id: newVirtualId() }) as Node) };
      },
    });
    let drawn = 0;
    const draw = (view: DocumentView, node: Node): void => {
      const { items, vdoc } = generateLive(view, node);
      drawn += items.length;
      for (const item of items) if (item.live) draw(vdoc, item);
    };
    const doc = drawing(createGroup([], { id: 'g', live: { kind: 'nested', depth: 3 } }));
    draw(doc, doc.get('g')!);
    generationLimit.nodes = 1_000_000;
    expect(drawn).toBeGreaterThan(9000);
    expect(drawn).toBeLessThanOrEqual(10_000);
    expect(warn).toHaveBeenCalledTimes(1);

    generationLimit.nodes = 40;
    const alone = drawing([
      createGroup([], { id: 'g', live: { kind: 'nested', depth: 1 } }),
      rectPath('original', 0, 0, 9, 9),
    ]);
    expect(generateLive(alone, alone.get('g')).items).toEqual([alone.get('original')]);
    generationLimit.nodes = 1_000_000;
  });

  it('tries the kind that says so first, and stacks of paints before strokes', () => {
    const test = (node: Node) => node.name === 'both';
    const generate = () => ({ items: [] });
    for (const key of ['brush', 'late']) registerLiveKind(key, { test, generate });
    const node = rectPath('a', 0, 0, 1, 1, { name: 'both' });
    expect(liveGeneratorOf(node)?.key).toBe('brush');
    expect(liveGeneratorOf({ ...node, live: { kind: 'late' } })?.key).toBe('late');
    expect(liveGeneratorOf({ ...node, live: { kind: 'unknown' } })?.key).toBe('brush');
    expect(liveGeneratorOf({ ...node, appearance: [{ type: 'fill' }] })?.key).toBe('appearance');
    registerLiveKind('urgent', { first: true, test, generate });
    expect(liveGeneratorOf({ ...node })?.key).toBe('urgent');
  });
});

describe('expanding', () => {
  it('leaves plain objects in the place of the live one, with its look and its mask', () => {
    const opacityMask = {
      art: { root: 'm', nodes: [] },
      transform: [1, 0, 0, 1, 0, 0] as [number, number, number, number, number, number],
    };
    const look = {
      name: 'Copies',
      opacity: 0.5,
      opacityMask,
      effects: [{ type: 'twice' }, { type: 'blur' }],
    };
    const doc = drawing(
      rectPath('a', 0, 0, 1, 1),
      [copies('g', 2, look), [createGroup([], { id: 'in' }), rectPath('b', 0, 0, 1, 1)]],
      rectPath('c', 0, 0, 1, 1),
    );
    const group = doc.transact('Expand', () => expandLiveNode(doc, 'g'))!;
    expect(doc.get('layer')!.children).toEqual(['a', group.id, 'c']);
    expect(group).toMatchObject({ name: 'Copies', opacity: 0.5, opacityMask, effects: [{ type: 'blur' }] });
    const below = doc.descendants(group.id);
    expect(below.map(node => node.type)).toEqual(['group', 'path', 'group', 'path']);
    for (const node of below)
      expect([
        isVirtualId(node.id),
        'source' in node,
        doc.parentOf(node.id)?.children?.includes(node.id),
      ]).toEqual([false, false, true]);
  });
});

it.each([true, false])('a stack of paints paints what a live group shows: its own %s', isOwn => {
  const paint = { type: 'solid', color: '#0000ff' } as const;
  const stack = { appearance: [{ type: 'stroke' as const, stroke: paint }] };
  const row = [copies('row', 3, isOwn ? stack : {}), [copies('one', 1), rectPath('a', 0, 0, 10, 10)]];
  const doc = drawing([createGroup([], { id: 'g', ...(!isOwn && stack) }), row]);
  const { items, vdoc } = generateLive(doc, doc.get(isOwn ? 'row' : 'g'));
  const strokes: unknown[] = [];
  const visit = (node: Node | undefined) => {
    if (node?.type === 'path') strokes.push(node.stroke);
    for (const id of node?.children ?? []) visit(vdoc.get(id));
  };
  visit(items.at(-1));
  expect(strokes).toEqual([paint, paint, paint]);
  expect(liveGeneratorOf(doc.get('row'))?.key).toBe('copies');
});

it('text flows around what a group holds, and not around the lines that its stack draws there', () => {
  const textWrap = { offset: 6, invert: false };
  const stroke = { type: 'solid', color: '#0000ff' } as const;
  const appearance = [{ type: 'contents' as const }, { type: 'stroke' as const, stroke }];
  const doc = drawing([createGroup([], { id: 'g', appearance }), rectPath('a', 0, 0, 10, 10, { textWrap })]);
  const { items, vdoc } = generateLive(doc, doc.get('g'));
  const wraps = (node: Node): unknown[] => [
    ...(node.textWrap ? [node.source ?? node.id] : []),
    ...(node.children ?? []).flatMap(id => wraps(vdoc.get(id)!)),
  ];
  expect(items.flatMap(wraps)).toEqual(['a']);
});

describe('effects on a group', () => {
  const artwork = (type: string) =>
    drawing([
      createGroup([], { id: 'g', opacity: 0.5, effects: [{ type }] }),
      rectPath('a', 0, 0, 10, 10, { effects: [{ type: 'twice' }] }),
      createImage('', 5, 5, [1, 0, 0, 1, 0, 0], { id: 'i' }),
    ]);

  it('go on to every path in it, measured by the whole group', () => {
    const doc = artwork('roundCorners');
    const { items, vdoc } = generateLive(doc, doc.get('g'));
    const [path, image] = items[0].children!.map(id => vdoc.get(id)!);
    expect([items[0].opacity, items[0].effects, image.id]).toEqual([1, [], 'i']);
    expect(path).toMatchObject({
      source: 'a',
      effects: [{ type: 'twice' }, { type: 'roundCorners', frame: { x: 0, y: 0, w: 10, h: 10 } }],
    });
    const before = generateLive(doc, doc.get('g'));
    clearPathEffectCaches();
    expect(generateLive(doc, doc.get('g'))).not.toBe(before);
  });

  it('come after those of a group in it', () => {
    const inner = [createGroup([], { effects: [{ type: 'roundCorners' }] }), rectPath('a', 0, 0, 10, 10)];
    const doc = drawing([createGroup([], { id: 'g', effects: [{ type: 'twice' }] }), inner]);
    const { items, vdoc } = generateLive(doc, doc.get('g'));
    const [bent] = items[0].children!.map(id => vdoc.get(id)!);
    expect(bent.effects!.map(({ type }) => type)).toEqual(['roundCorners', 'twice']);
  });

  it('may join all of its outlines', () => {
    const doc = artwork('merge');
    const { items, vdoc } = generateLive(doc, doc.get('g'));
    const [joined] = items[0].children!.map(id => vdoc.get(id)!);
    expect([joined.type, joined.source, joined.children!.length]).toEqual(['compound', 'a', 2]);
    expect(visualBounds(doc, doc.get('g'))).toEqual(geometricBounds(vdoc, joined));
  });
});
