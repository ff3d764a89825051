/*
 * Bakes small documents and compares the outline or the nodes of the resulting view with what file
 * writers should find. The live kinds and the path effect registered below give simple,
 * predictable artwork and stay registered for the tests that follow. A view bakes a node when it
 * is first read, so walking it or calling `get` is what sets off the work. `exportBakers` is
 * shared with the baking code and must be emptied between tests.
 */
import { afterEach, describe, expect, it, test, vi } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { createCompound, createGroup, createText } from '../core/document/create-node';
import type { DocumentView } from '../core/document/document-view';
import type { AppearanceItem, Node } from '../core/document/node';
import { roundedRectAnchors } from '../core/geometry/shapes';
import { generateLive } from '../core/live/generate-live';
import { registerLiveKind } from '../core/live/live-kinds';
import { registerPathEffect } from '../core/live/path-effect-registry';
import { artworkSettled } from '../core/live/settled-artwork';
import { bakeDocument, unbaked } from './baked-document';
import { exportBakers } from './export-hooks';

/**
 * A baker further down finds its nodes by the identity of this object, so an equal copy would not
 * match.
 */
const red = { type: 'solid', color: '#ff0000' } as const;
const blue = { type: 'solid', color: '#0000ff' } as const;
const stroke: AppearanceItem = { type: 'stroke', stroke: red, strokeWidth: 3 };

/** What a view shows below the layer, as types and marks. */
function outline(view: DocumentView, describe: (node: Node) => unknown = node => node.type): unknown[] {
  const found: unknown[] = [];
  // The layer is visited first, at depth 1, and cut off below, so its children get one dot. `push`
  // returns a number and not false, so the walk also goes down into the children.
  view.walk((node, depth) => found.push(`${'.'.repeat(depth - 1)}${describe(node)}`));
  return found.slice(1);
}

// The items have an appearance stack and are thus live themselves, which gives a second level to
// bake. For node `g` their ids are `g~0` and `g~30`.
registerLiveKind('testTwins', {
  generate: (_, node) => {
    const items = [0, 30].map(x => rectPath(`${node.id}~${x}`, x, 0, 9, 9, { appearance: [stroke] }));
    return { items };
  },
});

// Replaces any outline by three squares at x = 0, 10 and 20. With `paint`, the last two turn blue
// and the first keeps the paint of the node.
registerPathEffect('testSplit', {
  apply: ([{ closed }], { paint }) =>
    [0, 1, 2].map(i => ({
      anchors: roundedRectAnchors(10 * i, 0, 5, 5),
      closed,
      ...(paint && i > 0 ? { paint: { fill: blue } } : {}),
    })),
});

/**
 * A mock, so that the last test can read from its calls which nodes were generated.
 */
const drawStroke = vi.fn((_: DocumentView, { id }: Node) => ({ items: [rectPath(`${id}~`, 0, 0, 9, 9)] }));
registerLiveKind('testStroke', {
  bounds: 'source',
  // Nodes become live by their name alone, without a `live` field.
  test: ({ name }) => name === 'stroke',
  reach: () => 2,
  generate: drawStroke,
});

afterEach(() => {
  // Setting the length empties the very array that the baking code imports. A baker left in it
  // would change the documents of later tests.
  exportBakers.length = 0;
});

describe('a baked document', () => {
  it('is the document itself when that is plain', () => {
    const doc = drawing(
      rectPath('a', 0, 0, 9, 9, { effects: [{ type: 'blur', radius: 2 }] }),
      createText('x', 0, 0),
    );
    // A blur doesn't count as a path effect and nothing here is live, so no view is made and the
    // identity holds.
    expect(bakeDocument(doc)).toBe(doc);
  });

  it('holds the artwork that the canvas draws, down to live objects within live objects', () => {
    const twins = createGroup([], { id: 'g', name: 'Twins', live: { kind: 'testTwins' }, opacity: 0.5 });
    const doc = drawing(twins, rectPath('plain', 0, 0, 9, 9));
    // Generated before baking, so that the identity check on `drawn[0]` shows the view taking over
    // these items and not making its own.
    const drawn = generateLive(doc, doc.get('g')).items;
    const view = bakeDocument(doc);
    // `g` becomes a group, and so does each twin, whose stack gives a fill and a stroke.
    expect(outline(view, node => node.appearanceItem ?? node.type)).toEqual([
      '.group',
      '..group',
      '...fill base',
      '...stroke',
      '..group',
      '...fill base',
      '...stroke',
      '.path',
    ]);
    expect(view.get('g')).toMatchObject({ name: 'Twins', opacity: 0.5, clip: false });
    // A reader that still found the field would take the group for a live object and generate it
    // again.
    expect(view.get('g')).not.toHaveProperty('live');
    expect(unbaked(view.get('g')!)).toBe(doc.get('g'));
    expect(unbaked(view.get(drawn[0].id)!)).toBe(drawn[0]);
    expect([view.get('plain'), view.get('g')]).toEqual([doc.get('plain'), view.get('g')]);
    expect(bakeDocument(doc, { keep: node => node.id === 'g' }).get('g')).toBe(doc.get('g'));
  });

  it('draws the stack of a layer around its objects', () => {
    const doc = drawing(rectPath('a', 0, 0, 9, 9));
    // Replaces the record before the view is made, since a view keeps what it has baked.
    doc.nodes.set('layer', { ...doc.get('layer')!, appearance: [stroke] } as Node);
    const view = bakeDocument(doc);
    // The first path is the object itself, and the group holds the stroke that the stack draws
    // around it.
    expect(outline(view)).toEqual(['.path', '.group', '..path']);
    expect(view.get('layer')!.appearance).toBeUndefined();
  });

  it('has the outlines that path effects give', () => {
    const effects = [{ type: 'testSplit' }, { type: 'blur', radius: 1 }];
    const corners = roundedRectAnchors(0, 0, 9, 9).map(anchor => ({ ...anchor, corner: { r: 2 } }));
    const doc = drawing(
      rectPath('three', 0, 0, 9, 9, { effects, opacity: 0.5 }),
      rectPath('paints', 0, 0, 9, 9, {
        effects: [{ type: 'testSplit', paint: true }],
        opacity: 0.5,
        fill: red,
      }),
      rectPath('round', 0, 0, 9, 9, {
        anchors: corners,
        shape: { kind: 'rect', cx: 4.5, cy: 4.5, w: 9, h: 9 },
      }),
    );
    const view = bakeDocument(doc);
    // `three` has one paint for all its squares, so they form one compound. `paints` has two, so
    // it becomes a group of a red path and a compound of the two blue squares.
    expect(outline(view)).toEqual([
      '.compound',
      '..path',
      '..path',
      '..path',
      '.group',
      '..path',
      '..compound',
      '...path',
      '...path',
      '.path',
    ]);
    // The split is used up by the new outline, while the blur must stay to be applied to it.
    expect(view.get('three')).toMatchObject({ opacity: 0.5, effects: [effects[1]], fillRule: 'nonzero' });
    expect(view.get('paints')).toMatchObject({ opacity: 0.5 });
    const parts = view.get('paints')!.children!.map(id => view.get(id)!);
    // The group keeps the opacity of 0.5, so the parts go back to 1; otherwise they would be drawn
    // at 0.25.
    expect(parts.map(({ fill, opacity }) => [fill, opacity])).toEqual([
      [red, 1],
      [blue, 1],
    ]);
    // Each of the four rounded corners turns into two anchors, which makes 8. The shape is cleared
    // since it no longer describes them.
    expect(view.get('round')).toMatchObject({ shape: undefined, anchors: { length: 8 } });
  });

  it('knows what artwork was made from, also where that was generated, as within a bent group', () => {
    const ring = [createCompound([]), rectPath('a', 0, 0, 9, 9), rectPath('b', 3, 3, 3, 3)];
    const baked = bakeDocument(drawing([createGroup([], { effects: [{ type: 'testSplit' }] }), ring]));
    const members: unknown[] = [];
    baked.walk(node => {
      const source = unbaked(node);
      // The record names its children by id, and the effect on the group generated them. An id
      // that the view can't resolve would put undefined into the list.
      if (source.type === 'compound') members.push(...source.children.map(id => baked.get(id)?.type));
      return true;
    });
    expect(members).toEqual(['path', 'path']);
  });

  it('is changed by the bakers that the caller does not replace', () => {
    exportBakers.push({
      key: 'double',
      test: node => node.fill === red,
      bake: (node, _, extra) => {
        // The blue fill keeps the copy from matching the baker again, and the stroke makes it
        // live, so it has to be baked in turn.
        const copy = { ...node, id: `${node.id}~copy`, fill: blue, appearance: [stroke] } as Node;
        extra.set(copy.id, copy);
        // The group takes over the id of the node, so the list of children in the layer still
        // leads to it.
        return { ...createGroup([copy.id]), id: node.id };
      },
    });
    const doc = drawing(rectPath('a', 0, 0, 9, 9, { fill: red }));
    expect(outline(bakeDocument(doc))).toEqual(['.group', '..group', '...path', '...path']);
    expect(bakeDocument(doc, { native: ['double'] })).toBe(doc);
  });

  it('has no silent holes', () => {
    registerLiveKind('testBroken', {
      generate: () => {
        throw new Error('broken');
      },
    });
    const view = bakeDocument(drawing(createGroup([], { id: 'g', live: { kind: 'testBroken' } })));
    // Making the view succeeds, as nothing is generated until the node is read.
    expect(() => view.get('g')).toThrow('broken');
  });
});

test('what lies on other pages is neither made nor baked for a file of one, and the rest once', async () => {
  const name = 'stroke';
  // The area ends at 100. `g` is a plain group, so its children are judged one by one and `far` at
  // 500 drops out. `faded` is judged as a whole, because its opacity applies to all it holds, and
  // is left out with its content.
  const doc = drawing(
    rectPath('here', 10, 10, 20, 20, { name }),
    [
      createGroup([], { id: 'g' }),
      rectPath('inside', 50, 10, 20, 20, { name }),
      rectPath('far', 500, 10, 20, 20, { name }),
    ],
    [createGroup([], { id: 'faded', opacity: 0.5 }), rectPath('farther', 600, 10, 20, 20, { name })],
  );
  const areas = [{ x: 0, y: 0, w: 100, h: 100 }];
  await artworkSettled(doc, undefined, { areas });
  const ids: string[] = [];
  bakeDocument(doc, { areas }).walk(({ id }) => void ids.push(id));
  expect(ids).toEqual(['layer', 'here', 'here~', 'g', 'inside', 'inside~']);
  // One call per node covers both settling and baking, so baking found the artwork in the cache.
  expect(drawStroke.mock.calls.map(([, { id }]) => id)).toEqual(['here', 'inside']);
  const canceled = artworkSettled(doc, undefined, { signal: AbortSignal.abort() });
  await expect(canceled).rejects.toThrow();
});
