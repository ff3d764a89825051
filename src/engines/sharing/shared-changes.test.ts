import { describe, expect, it } from 'vitest';
import { createGroup, createLayer, createPath } from '../../core/document/create-node';
import { Document } from '../../core/document/document';
import { Typist } from '../../core/document/letter-names';
import type { ChildEdit } from '../../core/document/list-edits';
import type { Node, NodePatch, Swatch } from '../../core/document/node';
import { SYMBOLS_NODE_ID } from '../../core/document/symbol-records';
import { applyNodeOps } from './apply-node-ops';
import { diffNodes, reuseEqualFields } from './diff-nodes';
import type { NodeOp } from './records';

const LIVE: NodePatch = { live: { kind: 'graph', data: [['1']], options: { lineWidth: 1, shadow: false } } };
const SHADOW = { type: 'dropShadow', x: 1, y: 1 };

/** Two copies of one drawing with a layer `L` that holds `a`, `b` and a text `t`, and what is sent between them. */
function twoCopies() {
  const mine = Document.fromJSON(Document.create().toJSON());
  mine.transact('Draw', () => {
    mine.remove(mine.layers[0].id);
    mine.insert({ ...createLayer('L'), id: 'L' }, 'root');
    for (const id of ['a', 'b']) mine.insert(createPath([], true, {}, { id }), 'L');
    mine.update('b', { ...LIVE, effects: [SHADOW, { type: 'blur', radius: 1 }] });
    mine.insert({ id: 't', type: 'text', name: '', text: 'one three' } as unknown as Node, 'L');
  });
  const theirs = Document.fromJSON(JSON.parse(JSON.stringify(mine.toJSON())));
  return { mine, theirs };
}

/** What an edit sends; it goes as text, as on the way to others. */
function sentBy(doc: Document, edit: (doc: Document) => unknown): NodeOp[] {
  let ops: NodeOp[] = [];
  const typist = new Typist();
  const stop = doc.on('transaction', ({ before, after }) => {
    for (const [id, old] of before) {
      const now = after.get(id);
      if (old?.type === 'text' && now?.type === 'text') typist.nameLetters(old, now);
    }
    ops = diffNodes(before, after);
  });
  doc.transact('Edit', () => edit(doc));
  stop();
  return JSON.parse(JSON.stringify(ops));
}

const nodesOf = (doc: Document) => JSON.parse(JSON.stringify(Object.fromEntries(doc.nodes)));

describe('shared changes', () => {
  it.each<[string, (doc: Document) => unknown, (doc: Document) => unknown, (doc: Document) => void]>([
    [
      'keep the art of symbols outside of the layers',
      doc => doc.insert(createPath([], true, {}, { id: 'c' }), 'L'),
      doc => {
        doc.update('root', {});
        const symbols = { id: SYMBOLS_NODE_ID, type: 'symbols', name: '', children: ['s'], editing: [] };
        doc.insert(symbols as unknown as Node, 'root', 0, [createGroup([], { id: 's', parent: 'symbols' })]);
        doc.updateRoot({ children: ['L'] });
        doc.update(SYMBOLS_NODE_ID, { parent: null });
      },
      doc => {
        expect(doc.get('symbols')).toMatchObject({ parent: null, children: ['s'] });
        expect([doc.get('s')?.parent, doc.root.children]).toEqual(['symbols', ['L']]);
      },
    ],
    [
      'leave layers in layers',
      doc => doc.insert({ ...createLayer('S'), id: 'S' }, 'L'),
      doc => doc.update('a', { opacity: 0.5 }),
      doc => expect(doc.get('S')?.parent).toBe('L'),
    ],
    [
      'bring what was cleared to others',
      doc => doc.update('a', { name: 'A' }),
      doc => doc.update('a', { opacity: undefined, graphicStyle: undefined }),
      doc => expect(doc.get('a')).not.toHaveProperty('opacity', expect.anything()),
    ],
    [
      'keep both of two swatches, artboards and guides that were added at once',
      doc => addToLists(doc, 'mine'),
      doc => addToLists(doc, 'theirs'),
      doc => {
        for (const list of [doc.root.swatches, doc.artboards] as { id: string }[][])
          expect(list.map(({ id }) => id)).toEqual(expect.arrayContaining(['mine', 'theirs']));
        expect(doc.root.guides).toHaveLength(2);
      },
    ],
    [
      'keep the name that one gives a swatch, and the color that another mixes for it',
      doc => changeSwatch(doc, { name: 'Sky' }),
      doc => changeSwatch(doc, { paint: { type: 'solid', color: '#123456' } }),
      doc => expect(doc.root.swatches[4]).toMatchObject({ name: 'Sky', paint: { color: '#123456' } }),
    ],
    [
      'keep the words and formats of two who type in one text',
      doc => doc.update('t', { text: 'zero one three' }),
      doc =>
        doc.update('t', {
          text: 'one two three',
          runs: [{ len: 4 }, { len: 3, fontWeight: 700 }, { len: 6 }],
        } as NodePatch),
      doc =>
        expect(doc.get('t')).toMatchObject({
          text: 'zero one two three',
          runs: [{ len: 9 }, { len: 3, fontWeight: 700 }, { len: 6 }],
        }),
    ],
    [
      'write before a word whose beginning somebody replaces',
      doc => doc.update('t', { text: 'here one three' }),
      doc => doc.update('t', { text: 'une three' }),
      doc => expect(doc.get('t')).toMatchObject({ text: 'here une three' }),
    ],
    [
      'keep the looks and capitals that two give the same word',
      doc =>
        doc.update('t', {
          text: 'ONE THREE',
          runs: [{ len: 3, fontWeight: 700 }, { len: 6 }],
        } as NodePatch),
      doc =>
        doc.update('t', {
          text: 'one and three',
          runs: [{ len: 3, fontStyle: 'italic' }, { len: 10 }],
        } as NodePatch),
      doc =>
        expect(doc.get('t')).toMatchObject({
          text: 'ONE and THREE',
          runs: [{ len: 3, fontWeight: 700, fontStyle: 'italic' }, { len: 10 }],
        }),
    ],
    [
      'find a place for what was drawn in a group that somebody else deletes',
      doc => doc.insert(createPath([], true, {}, { id: 'c' }), 'L'),
      doc => doc.remove('L'),
      doc => expect(doc.has('a')).toBe(false),
    ],
  ])('%s', (_, mineEdit, theirEdit, check) => {
    const { mine, theirs } = twoCopies();
    const [first, second] = [sentBy(mine, mineEdit), sentBy(theirs, theirEdit)];
    const room = Document.fromJSON(JSON.parse(JSON.stringify(twoCopies().mine.toJSON())));
    const names = new Map();
    applyNodeOps(room.nodes, first, names);
    applyNodeOps(room.nodes, second, names);
    check(room);
  });

  it('reach others as they were made', () => {
    const { mine, theirs } = twoCopies();
    const edits: ((doc: Document) => unknown)[] = [
      doc => doc.insert(createGroup([], { id: 'g' }), 'L', 0),
      doc => doc.moveAll(['t', 'a'], 'g'),
      doc => doc.update('g', { children: ['a', 't'] }),
      doc => doc.update('t', { text: 'one\n2 three', paras: [null, { align: 'center' }] } as NodePatch),
      doc => doc.updateRoot({ artboards: [{ ...doc.artboards[0], x: 5 }], colorMode: 'CMYK' }),
      doc => doc.update('b', { live: { kind: 'graph', data: [['3', '4']], options: { shadow: true } } }),
      doc => doc.update('b', { effects: [{ type: 'glow' }, SHADOW] }),
      doc => doc.update('b', { effects: [], live: { kind: 'repeat', count: 3 } }),
      doc => changeSwatch(doc, { name: 'Sky', global: true }),
      doc => doc.remove('g'),
    ];
    mine.on('transaction', ({ before, after }) => {
      applyNodeOps(theirs.nodes, JSON.parse(JSON.stringify(diffNodes(before, after))));
      expect(nodesOf(theirs)).toEqual(nodesOf(mine));
    });
    for (const edit of edits) mine.transact('Edit', () => edit(mine));
    while (mine.undo());
    while (mine.redo());
    expect(theirs.get('t')).toBeUndefined();
  });

  it('leave out what every page works out for itself', () => {
    const live = (paths: number, result: string) => ({ live: { kind: 'trace', options: { paths }, result } });
    const { mine, theirs } = twoCopies();
    applyNodeOps(
      theirs.nodes,
      sentBy(mine, doc => doc.insert(createGroup([], { id: 'g', ...live(70, 'shapes') }), 'L')),
    );
    expect(theirs.get('g')).toMatchObject(live(70, 'shapes'));
    const nudge = sentBy(mine, doc => doc.update('g', live(80, 'shapes')));
    expect(JSON.stringify(nudge)).not.toContain('shapes');
    applyNodeOps(theirs.nodes, nudge);
    expect(theirs.get('g')).toMatchObject(live(80, 'shapes'));
    expect(sentBy(mine, doc => doc.update('g', live(80, 'finer shapes')))).toEqual([]);
    // What the room still has doesn't take the place of what this page has found out.
    const shown = mine.get('g')!;
    expect(reuseEqualFields(shown, { ...theirs.get('g')! })).toBe(shown);
  });

  it('correct the data set in which somebody has typed, and not the one that others show by then', () => {
    const { mine, theirs } = twoCopies();
    const sets = ['bread', 'cheese'].map(id => ({ id, name: id, values: { price: `${id} 1,29` } }));
    for (const doc of [mine, theirs])
      doc.transact('Bind', () => {
        doc.update('t', { text: 'bread 1,29', bindings: { text: 'price' }, dataSet: 'bread' } as NodePatch);
        doc.updateRoot({ dataSets: sets, dataSet: 'bread' });
      });
    const typed = sentBy(mine, doc => doc.update('t', { text: 'bread 1,35' } as NodePatch));
    theirs.transact('Apply Data Set', () => {
      theirs.update('t', { text: 'cheese 1,29', dataSet: 'cheese' } as NodePatch);
      theirs.updateRoot({ dataSet: 'cheese' });
    });
    applyNodeOps(theirs.nodes, typed);
    expect(theirs.get('t')).toMatchObject({ text: 'cheese 1,29' });
    expect(theirs.root.dataSets?.map(({ values }) => values.price)).toEqual(['bread 1,35', 'cheese 1,29']);
  });

  it('go to the next frame of a story when somebody has deleted the first one', () => {
    const { mine, theirs } = twoCopies();
    for (const doc of [mine, theirs])
      doc.transact('Thread', () => {
        doc.update('t', { threadNext: 'u' } as NodePatch);
        doc.insert({ id: 'u', type: 'text', name: '', text: '', threadPrev: 't' } as unknown as Node, 'L');
      });
    const typed = sentBy(theirs, doc => doc.update('t', { text: 'one two three' }));
    mine.transact('Clear', () => {
      mine.remove('t');
      mine.update('u', { text: 'one three', threadPrev: undefined } as NodePatch);
    });
    const nodes = new Map(mine.nodes);
    applyNodeOps(nodes, typed);
    expect(nodes.get('u')).toMatchObject({ text: 'one two three' });
  });

  it('mix no words of two data sets that are shown at once', () => {
    const { mine, theirs } = twoCopies();
    const bold = { len: 4, fontWeight: 700 };
    const [cheese, eggs] = [{ text: 'Cheese 2,39' }, { text: 'Eggs 3,99', runs: [bold, { len: 5 }] }].map(
      (patch, i) =>
        sentBy([mine, theirs][i], doc => {
          doc.update('t', { ...patch, dataSet: `${i}` } as NodePatch);
          doc.updateRoot({ dataSet: `${i}` });
        }),
    );
    applyNodeOps(mine.nodes, eggs);
    applyNodeOps(theirs.nodes, cheese);
    expect(mine.get('t')).toMatchObject({ text: 'Eggs 3,99', runs: [bold, { len: 5 }] });
    expect(theirs.get('t')).toMatchObject({ text: 'Cheese 2,39' });
    expect(theirs.get('t')).not.toHaveProperty('runs');
  });

  it('bring back a group for two, with what was drawn in it in between', () => {
    const { mine } = twoCopies();
    const { nodes } = mine;
    const group = createGroup(['c'], { id: 'g', parent: 'L' });
    const child = createPath([], true, {}, { id: 'c', parent: 'g' });
    const undone: NodeOp[] = [
      { id: 'g', put: group },
      { id: 'c', put: child },
    ];
    applyNodeOps(nodes, undone);
    applyNodeOps(nodes, [{ id: 'd', put: { ...child, id: 'd' } }]);
    applyNodeOps(nodes, undone);
    expect(mine.get('g')?.children).toEqual(['c', 'd']);
    // It becomes a path: what others have in it comes out.
    const path = { id: 'g', set: { type: 'path' }, unset: ['children'] };
    applyNodeOps(nodes, [path, { id: 'c', del: true }]);
    expect(mine.get('g')).not.toHaveProperty('children');
    expect(mine.get('d')?.parent).toBe('L');
    expect(mine.get('L')?.children).toContain('d');
  });

  it('leave a layer to draw in when two have deleted all of them, with what a third drew there', () => {
    const { nodes } = twoCopies().mine;
    applyNodeOps(nodes, [{ id: 'M', put: { ...createLayer('M'), id: 'M', parent: 'root' } }]);
    const gone = (...ids: string[]): NodeOp[] => ids.map(id => ({ id, del: true }));
    applyNodeOps(nodes, gone('M'));
    applyNodeOps(nodes, gone('L', 'a', 'b'));
    const [layer, ...others] = nodes.get('root')!.children!;
    expect([nodes.get(layer), others]).toMatchObject([
      { type: 'layer', parent: 'root', children: ['t'] },
      [],
    ]);
    // The same one comes back when it is deleted in its turn, with what somebody has drawn in it meanwhile.
    applyNodeOps(nodes, [{ id: 'x', put: createPath([], true, {}, { id: 'x', parent: layer }) }]);
    applyNodeOps(nodes, gone(layer, 't'));
    expect([nodes.get('root')!.children, nodes.get(layer)!.children]).toEqual([[layer], ['x']]);
    // Whoever puts another one in its place gets no further one.
    applyNodeOps(nodes, [
      ...gone(layer, 'x'),
      { id: 'N', put: { ...createLayer('N'), id: 'N', parent: 'root' } },
    ]);
    expect(nodes.get('root')!.children).toEqual(['N']);
  });

  it('never put a node into itself', () => {
    const { mine } = twoCopies();
    for (const id of ['g', 'h'])
      applyNodeOps(mine.nodes, [{ id, put: createGroup([], { id, parent: 'L' }) }]);
    const into = (id: string, parent: string): NodeOp[] => [
      { id, set: { parent } },
      { id: parent, kids: [['+', id, null, null]] },
      { id: 'L', kids: [['-', id]] },
    ];
    applyNodeOps(mine.nodes, into('g', 'h'));
    applyNodeOps(mine.nodes, into('h', 'g'));
    expect([mine.get('h')?.parent, mine.get('g')?.parent]).toEqual(['L', 'h']);
    expect(mine.get('L')?.children).toEqual(['a', 'b', 't', 'h']);
  });

  it('hold nobody up, however many there are at once', () => {
    const ids = Array.from({ length: 20_000 }, (_, n) => `n${n}`);
    const at = (n: number) => ids[n % ids.length];
    const group = (id: string, parent: string): NodeOp => ({ id, put: createGroup([], { id, parent }) });
    const { mine } = twoCopies();
    const { nodes } = mine;
    const startedAt = performance.now();
    // All in one circle, and then all over the place.
    applyNodeOps(
      nodes,
      ids.map((id, n) => group(id, at(n + 1))),
    );
    expect(nodes.get('L')?.children).toEqual(['a', 'b', 't', 'n0']);
    applyNodeOps(
      nodes,
      ids.map(id => group(id, 'L')),
    );
    const kids = ids.map((_, n): ChildEdit => ['+', at(n * 7919), at(n * 104_729 + 5), null]);
    applyNodeOps(nodes, [{ id: 'L', kids }]);
    expect(nodes.get('L')?.children).toHaveLength(ids.length + 3);
    expect(performance.now() - startedAt).toBeLessThan(10_000);
  });
});

function changeSwatch(doc: Document, patch: Partial<Swatch>): void {
  const { swatches } = doc.root;
  doc.updateRoot({ swatches: swatches.with(4, { ...swatches[4], ...patch }) });
}

function addToLists(doc: Document, id: string): void {
  const { swatches, artboards, guides } = doc.root;
  doc.updateRoot({
    swatches: [...swatches, { id, name: id, paint: '#123456' as never }],
    artboards: [...artboards, { ...artboards[0], id }],
    guides: [...guides, { axis: 'x', pos: id.length }],
  });
}
