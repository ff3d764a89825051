/*
 * Runs a real `Document` through edits, undo and redo, saving, amendments and remote changes, and
 * passes hand-made node maps to `repairTree`. Most cases start from `threePaths`, whose fresh
 * document already holds undo steps, so they note the stack length first and count or jump
 * relative to it. They then compare whole-tree copies from `contents`, or child lists read through
 * `order`, with what the tree held at an earlier step. The last group does the same with random
 * edits, where the expected states are recorded while the edits run.
 */
import fc from 'fast-check';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { displayName } from '../live/display-name';
import { createGroup, createLayer, createPath, createText, styleOf } from './create-node';
import { Document } from './document';
import type { DocumentChange } from './document-tree';
import { newId } from './ids';
import type { Node, NodePatch, PathNode } from './node';
import { DEFAULT_STYLE } from './node-defaults';
import { repairTree } from './repair-tree';

const anchor = (x: number, y: number) => ({ x, y, ix: x, iy: y, ox: x, oy: y });
/**
 * Tests that must find a path again spread the result and set an id of their own.
 */
const square = () => createPath([anchor(0, 0), anchor(10, 0), anchor(10, 10)], true);
/**
 * The deep copy keeps a recorded state from sharing records with the document. Turning the map
 * into an object also takes the map's insertion order out of comparisons, so a node that was
 * removed and restored may come back at another place in the map.
 */
const contents = (doc: Document) => structuredClone(Object.fromEntries(doc.nodes));

/**
 * Creates a document with the paths a, b and c in its only layer, and the given number of others above them.
 */
function threePaths({ others = 0 } = {}) {
  const doc = Document.create();
  const layer = doc.layers[0].id;
  const below = Array.from({ length: others }, (_, i) => ({ ...square(), id: `o${i}` }));
  // The others go in first and in one step, so with `others: 2` the layer lists o0, o1, a, b, c.
  if (others) doc.transact('Fill', () => below.forEach(path => void doc.insert(path, layer)));
  // Each of the three gets its own step. Without others the undo stack therefore starts with 3
  // entries, a number on which some tests below rely.
  for (const id of ['a', 'b', 'c']) doc.transact('Add', () => doc.insert({ ...square(), id }, layer));
  // `order` is a function because an edit leaves a list that was handed out earlier as it was;
  // each call reads the current one.
  return { doc, layer, order: () => doc.get(layer)!.children };
}

describe('records', () => {
  it('start with the documented styles and names', () => {
    const text = createText('\nsecond line', 1, 2);
    expect([text.fill, text.stroke, text.para.composer]).toEqual([
      { type: 'solid', color: '#000000' },
      null,
      'every',
    ]);
    expect(createLayer('Layer 1', '').color).toBe('#4f80ff');
    expect(styleOf(square())).toEqual(DEFAULT_STYLE);
    // A given name wins. Otherwise text shows its beginning, cut to 40 characters, and everything
    // else a bracketed kind. Text whose first line is empty counts as having nothing to show.
    const names: [Node, string][] = [
      [text, '<Text>'],
      [createText('x'.repeat(100), 0, 0), 'x'.repeat(40)],
      [square(), '<Path>'],
      [
        createPath([], true, {}, { shape: { kind: 'star', cx: 0, cy: 0, r1: 2, r2: 1, points: 5 } }),
        '<Star>',
      ],
      [createGroup([], { clip: true }), '<Clip Group>'],
      [createGroup([], { name: 'Logo' }), 'Logo'],
    ];
    for (const [node, name] of names) expect(displayName(node)).toBe(name);
  });
});

describe('a document', () => {
  it('lays out its artboards and checks its settings', () => {
    const doc = Document.create({
      artboards: 5,
      bleed: { top: 9, left: -3 },
      grid: { spacing: 36, subdivisions: 2.6 },
    });
    // The columns are 632 apart and the rows 812. Index 2 is at 2 × 632 = 1264 in the first row
    // and index 4 is in the second column of the second row, so a row holds three artboards.
    expect(doc.artboards.map(({ x, y }) => [x, y])[2]).toEqual([1264, 0]);
    expect(doc.artboards.map(({ x, y }) => [x, y])[4]).toEqual([632, 812]);
    // A negative bleed becomes 0, as do the sides left out.
    expect(doc.root.bleed).toEqual({ top: 9, bottom: 0, left: 0, right: 0 });
    expect(doc.root.grid).toEqual({ spacing: 36, subdivisions: 3 });
    // Subdivisions are rounded, as 2.6 to 3 above, but a spacing of 0 discards the grid as a
    // whole: the 4 is replaced too, although it would be valid by itself.
    expect(Document.create({ grid: { spacing: 0, subdivisions: 4 } }).root.grid).toEqual({
      spacing: 72,
      subdivisions: 8,
    });
  });

  it('comes back from its file form', () => {
    const { doc } = threePaths();
    // Going through a JSON string makes sure that the file form is plain data and shares no object
    // with the first document.
    const again = Document.fromJSON(JSON.parse(JSON.stringify(doc.toJSON())));
    expect(contents(again)).toEqual(contents(doc));
    expect(again.dirty).toBe(false);
    expect(() => Document.fromJSON({ nodes: {} })).toThrow('Not a Tessary document');
  });

  it('moves, copies and removes whole subtrees', () => {
    const { doc, layer, order } = threePaths();
    // The index counts in the list without the moved node: taking out a leaves b, c, and index 2
    // is the end. Counted in the old list, a would land before c.
    doc.transact('Move', () => doc.move('a', layer, 2));
    expect(order()).toEqual(['b', 'c', 'a']);
    const group = doc.transact('Group', () => {
      // The group lands between b and c. Moving both into it leaves the layer with the group and
      // a, to which the copy is added at the end below.
      const inserted = doc.insert(createGroup(), layer, 1);
      doc.move('b', inserted.id);
      doc.move('c', inserted.id);
      return inserted.id;
    });
    expect(() => doc.transact('Bad', () => doc.move(group, group))).toThrow('Cannot move a node into itself');
    // The copy needs ids of its own, and its children must name the copy as their parent.
    // Otherwise removing the original group below would take nodes of the copy with it.
    const copy = doc.transact('Copy', () => doc.importSubtree(doc.exportSubtree(group), layer));
    expect(doc.children(copy.id).map(child => child.parent)).toEqual([copy.id, copy.id]);
    doc.transact('Nothing', () => doc.insertAll([], layer));
    doc.transact('Delete', () => doc.remove(group));
    expect([...order()!]).toEqual(['a', copy.id]);
    expect(doc.has('b')).toBe(false);
    expect(doc.isAncestor(layer, copy.children![0])).toBe(true);
  });

  it('lets a loop over children move, copy and remove them', () => {
    const { doc, layer, order } = threePaths();
    doc.transact('Loop', () => {
      const group = doc.insert(createGroup(), layer).id;
      // The loop runs over the list as it was at its start, although each move takes an entry out
      // of the layer. In a list that shrank under the loop, b would slip into the place of a and
      // be skipped.
      for (const id of order()!) if (id !== group) doc.move(id, group);
      expect([order(), doc.get(group)!.children]).toEqual([[group], ['a', 'b', 'c']]);
      doc.insert({ ...square(), id: 'd' }, group);
      // Each copy goes to the front, hence the reversed d2, c2, b2, a2. If the loop saw its own
      // insertions, a would shift one place each time and be met again without end.
      for (const id of doc.get(group)!.children!) doc.insert({ ...square(), id: `${id}2` }, group, 0);
      expect(doc.get(group)!.children!.join()).toBe('d2,c2,b2,a2,a,b,c,d');
      for (const id of doc.get(group)!.children!) doc.remove(id);
      // The three nodes left are the root, the layer and the empty group.
      expect([doc.get(group)!.children, doc.nodes.size]).toEqual([[], 3]);
    });
  });

  it('hands out states that later edits of the same transaction leave alone', () => {
    const { doc, layer } = threePaths();
    doc.transact('Edit', () => {
      doc.insert({ ...square(), id: 'd' }, layer);
      // The states are taken after the list has already changed once in this transaction. From
      // then on an edit in place would be tempting, and it would let e appear in, and a and b
      // vanish from, what was handed out before.
      const [snapshot, exported, record] = [doc.snapshot(), doc.exportSubtree(layer), doc.get(layer)!];
      doc.insert({ ...square(), id: 'e' }, layer);
      doc.removeAll(['a', 'b']);
      for (const { children } of [snapshot.nodes.get(layer)!, exported.nodes[0], record])
        expect(children).toEqual(['a', 'b', 'c', 'd']);
    });
  });

  it('moves many nodes to one place at once', () => {
    const { doc, layer, order } = threePaths();
    doc.transact('Move', () => {
      doc.insert({ ...createGroup(['d']), id: 'g' }, layer, 0, [{ ...square(), id: 'd', parent: 'g' }]);
      // The nodes arrive in the order given, not in that of the tree, and may come from different
      // parents. With c, d and a taken out, the layer holds g and b, and index 1 lies between
      // them.
      doc.moveAll(['c', 'd', 'a'], layer, 1);
    });
    expect([order(), doc.get('g')!.children]).toEqual([['g', 'c', 'd', 'a', 'b'], []]);
    expect(() => doc.transact('Bad', () => doc.moveAll(['a', 'g'], 'g'))).toThrow('into itself');
  });

  it('changes only inside a transaction, which an error undoes', () => {
    const { doc, layer } = threePaths();
    expect(() => doc.update('a', { name: 'x' })).toThrow('Document changes must happen inside a transaction');
    const before = contents(doc);
    const attempt = () =>
      doc.transact('Broken', () => {
        // The first two edits succeed and only the third fails, so the comparison below shows that
        // an error also takes back the finished part of its transaction.
        doc.remove('b');
        doc.insert(square(), layer);
        doc.insert(square(), 'nowhere');
      });
    expect(attempt).toThrow('Cannot insert into nowhere');
    expect(contents(doc)).toEqual(before);
    const tx = doc.begin('Open');
    expect(() => doc.begin('Second')).toThrow('Transaction "Open" is still open');
    // The open transaction has to end first, or `begin` would have two reasons to refuse.
    tx.cancel();
    doc.readOnly = true;
    expect(() => doc.begin('No')).toThrow('This document is view only.');
  });
});

describe('a tree from outside', () => {
  // Builds bare records without a `Document`, so that nothing checks the lists beforehand. The
  // cast lets in entries that are no strings.
  const tree = (lists: Record<string, unknown[]>) =>
    new Map(
      Object.entries(lists).map(([id, children]) => [
        id,
        { ...createGroup(children as string[]), id } as Node,
      ]),
    );

  it('keeps each node at its first listing and loses its cycles', () => {
    const nodes = tree({
      root: ['a', 'a', 'b', 7, 'gone'],
      a: ['b', 'root'],
      b: ['a'],
      store: ['kept'],
      kept: [],
    });
    // Six entries go: the second a, the 7 and the missing node from the root, b and root from a,
    // and a from b. Although a lists b as well, the root's listing comes first and wins. The
    // children of store are kept even though the root doesn't lead to it.
    expect(repairTree(nodes)).toBe(6);
    expect(nodes.get('root')!.children).toEqual(['a', 'b']);
    expect([nodes.get('a')!.children, nodes.get('b')!.children]).toEqual([[], []]);
    expect(nodes.get('kept')!.parent).toBe('store');

    // The root doesn't reach this loop, so it has to be cut somewhere: x ends without a parent and
    // y stays below it. The leaf, which names itself as its parent, ends without one as well.
    const loop = tree({ root: [], x: ['y'], y: ['x'] });
    loop.set('x', { ...loop.get('x')!, parent: 'y' });
    loop.set('leaf', { ...square(), id: 'leaf', parent: 'leaf' });
    repairTree(loop);
    expect(['x', 'y', 'leaf'].map(id => loop.get(id)!.parent)).toEqual([null, 'x', null]);
  });

  it('is refused when it is nested without end, and answers fast when it lists everything twice', () => {
    const deep = Object.fromEntries(
      Array.from({ length: 2000 }, (_, i) => [i ? `n${i}` : 'root', [`n${i + 1}`]]),
    );
    expect(() => repairTree(tree(deep))).toThrow('1000 levels');
    // Following each entry would double the work at each of the 40 levels, which would never end
    // in practical time, so a node must be entered only once.
    const twice = Object.fromEntries(
      Array.from({ length: 40 }, (_, i) => [i ? `n${i}` : 'root', [`n${i + 1}`, `n${i + 1}`]]),
    );
    // 39 records lose the second of their two entries, and the last one loses both, since n40
    // doesn't exist: 39 + 2 = 41.
    expect(repairTree(tree(twice))).toBe(41);
  });
});

describe('history', () => {
  beforeEach(() => {
    // Whether commits merge depends on the time between them, so the tests move the clock
    // themselves. The returned function runs after each test and brings the real timers back.
    vi.useFakeTimers();
    return () => vi.useRealTimers();
  });

  const rename = (doc: Document, name: string, coalesce?: string) =>
    doc.transact(`Name ${name}`, () => doc.update('a', { name }), { coalesce });

  it('merges a stream of commits with one key into one step', () => {
    const { doc } = threePaths();
    const steps = doc.undoStack.length;
    // The time counts from the latest commit, not from the first. The third commit comes 2000 ms
    // after the first and still merges, while the fourth, 1600 ms after the third, starts a new
    // step. The merged step keeps the first label and the last state.
    for (const name of ['1', '2', '3']) {
      rename(doc, name, 'typing');
      vi.advanceTimersByTime(1000);
    }
    expect([doc.undoStack.length, doc.undoLabel]).toEqual([steps + 1, 'Name 1']);
    vi.advanceTimersByTime(600);
    rename(doc, '4', 'typing');
    expect(doc.undoStack.length).toBe(steps + 2);
    doc.goToHistory(steps);
    expect(doc.get('a')!.name).toBe('');
    doc.redo();
    expect(doc.get('a')!.name).toBe('3');
  });

  it('records nothing for a change that was changed back', () => {
    const { doc, layer, order } = threePaths();
    const [before, revision, changes] = [doc.get('a') as PathNode, doc.revision, [] as DocumentChange[]];
    doc.on('change', change => changes.push(change));
    doc.transact('Nothing', tx => {
      doc.update('a', { name: 'x' });
      // Puts the old record back directly in the map, past `update`. The node still counts as
      // changed in the transaction, and a final change event still names it, so listeners that
      // followed the live state learn of its end.
      doc.nodes.set('a', before);
      expect(tx.changed.has('a')).toBe(true);
    });
    expect(doc.revision).toBe(revision);
    expect(changes.at(-1)).toMatchObject({ ids: new Set(['a']), commit: true });

    // Undoing the insertion of c leaves something to redo, which a transaction without a net
    // effect must not discard.
    doc.undo();
    doc.transact('There and back', () => {
      doc.update('a', { anchors: [anchor(5, 5)], dashAlign: 'corners' });
      // The anchors are equal but new objects, and `dashAlign` is set to undefined. The node must
      // nevertheless count as unchanged, and the document must return to the very record it had,
      // not to an equal one, as `toBe` demands.
      doc.update('a', { anchors: structuredClone(before.anchors), dashAlign: undefined });
      doc.move('a', layer);
      doc.move('a', layer, 0);
      doc.remove(doc.insert(square(), layer).id);
    });
    expect([doc.get('a'), doc.canRedo, order()]).toEqual([before, true, ['a', 'b']]);
    expect(doc.get('a')).toBe(before);
  });

  it('keeps what was done to a long list instead of the list', () => {
    const { doc, layer, order } = threePaths({ others: 1000 });
    const steps = doc.undoStack.length;
    doc.transact('Draw', () => doc.insert(square(), layer, 500));
    doc.transact('Rename', () => doc.update(layer, { name: 'Sky' }));
    doc.transact('Send to Back', () => doc.move('c', layer, 0));
    doc.transact('Delete', () => doc.removeAll(['a', 'o3', 'o700']));
    // The ids of the thousand others alone take about 6900 characters as JSON, so a step that kept
    // even one full copy of the list would exceed the limit.
    for (const { before, after, lists } of doc.undoStack.slice(steps))
      expect(JSON.stringify([...before, ...after, ...lists]).length).toBeLessThan(6000);
    doc.goToHistory(steps);
    expect(order()!.join()).toBe([...Array.from({ length: 1000 }, (_, i) => `o${i}`), 'a', 'b', 'c'].join());
  });

  it('keeps of a heavy step only what it changed, and leads through the same documents', async () => {
    const { doc, layer, order } = threePaths({ others: 1200 });
    const start = doc.undoStack.length;
    const states = [contents(doc)];
    const changeAll = (label: string, change: (node: PathNode, i: number) => NodePatch) =>
      doc.transact(label, () => {
        const nodes = doc.children(layer) as PathNode[];
        doc.updateAll(new Map(nodes.map((node, i) => [node.id, change(node, i)])));
      });
    // Every second path also gets a new field in its anchors, so the nodes of one step don't all
    // change in the same way. Adding 0.1 leaves rounding errors, and the comparison is exact, so
    // an undo can't just subtract it again.
    const moved = ({ anchors }: PathNode, i: number) => ({
      anchors: anchors.map(each => ({ ...each, x: each.x + 0.1, ...(i % 2 ? { corner: { r: i } } : {}) })),
    });
    const edits = [
      () => changeAll('Move', moved),
      () => changeAll('Align dashes', () => ({ dashAlign: 'corners', strokeWidth: 3 })),
      () => doc.transact('Delete', () => doc.removeAll(order()!.slice(10))),
      () => changeAll('Move', moved),
      () => rename(doc, 'last'),
    ];
    for (const edit of edits) {
      edit();
      // The clock is still the fake one; `waitFor` moves it forward between its attempts, so that
      // waiting timers can run.
      states.push(contents(doc));
      // Large steps are finished in idle time, or at the latest when the next step is added.
      if (edit === edits[1]) await vi.waitFor(() => expect(doc.undoStack[start].isLight).toBe(true));
    }
    const [move, dashes] = doc.undoStack.slice(start);
    expect(move.weight! + dashes.weight!).toBeLessThan(1_000_000);
    // The jumps go both ways and over several steps at once. They end at the start, where o1 is
    // unmoved and all steps can be redone.
    for (const i of [4, 2, 0, 1, 3, 5, 0]) {
      doc.goToHistory(start + i);
      expect(contents(doc)).toEqual(states[i]);
    }
    // The redo moves the anchors of o1 by 0.1 but doesn't set its stroke width to 3: the remote
    // change wrote that field after the step was undone, and its 7 stays.
    doc.applyRemote(new Map([['o1', { ...doc.get('o1')!, strokeWidth: 7, name: 'theirs' } as Node]]));
    doc.goToHistory(start + 2);
    expect(doc.get('o1')).toMatchObject({
      strokeWidth: 7,
      name: 'theirs',
      anchors: [{ x: 0.1 }, {}, {}],
    });
  });

  it('drops the oldest steps when all together weigh too much, but ten always stay', () => {
    const { doc } = threePaths();
    for (const [megabytes, left] of [
      [20, 13],
      [60, 10],
    ]) {
      // Adding `i` makes each name differ from the one before; an equal name would record no step.
      // Names of 20 million characters leave 13 steps, and names three times as long leave just
      // the minimum of ten.
      for (let i = 0; i < 20; i++) rename(doc, 'x'.repeat(megabytes * 1e6 + i));
      expect(doc.undoStack).toHaveLength(left);
    }
  });

  it('keeps as many steps as the limit says', () => {
    const { doc } = threePaths();
    doc.historyLimit = 3;
    for (const name of ['1', '2', '3', '4', '5']) rename(doc, name);
    expect(doc.history().steps.map(step => step.label)).toEqual(['Name 3', 'Name 4', 'Name 5']);
  });

  it('knows which work no file holds', () => {
    const { doc } = threePaths();
    doc.markSaved();
    doc.undo();
    expect(doc.dirty).toBe(true);
    doc.redo();
    expect(doc.dirty).toBe(false);
    // One step back and one new step make the stack as long as it was when saved, so its length
    // alone can't tell whether the file holds this state.
    doc.undo();
    rename(doc, 'other');
    expect(doc.dirty).toBe(true);

    doc.markSaved();
    doc.undo();
    doc.clearHistory();
    rename(doc, 'again');
    expect(doc.dirty).toBe(true);
  });

  it('counts what was typed, undone, commented or received while a file was written', () => {
    const { doc } = threePaths();
    rename(doc, 'one', 'typing');
    let save = doc.beginSave();
    // The second rename has the same key and comes while the save is open. The save must keep the
    // name it began with, and `markSaved(save)` vouches only for that state, not for the current
    // one.
    rename(doc, 'two', 'typing');
    expect(save.nodes.find(node => node.id === 'a')!.name).toBe('one');
    doc.markSaved(save);
    expect(doc.dirty).toBe(true);

    save = doc.beginSave();
    doc.undo();
    rename(doc, 'three');
    doc.markSaved(save);
    expect(doc.dirty).toBe(true);

    save = doc.beginSave();
    doc.setComments({ note: 1 });
    doc.markSaved(save);
    expect(doc.dirty).toBe(true);

    // Only the user's own work counts as unsaved. Nodes and comments received from others leave
    // the document clean, in contrast to the local comment above.
    save = doc.beginSave();
    doc.applyRemote(new Map([['b', { ...doc.get('b')!, name: 'theirs' }]]));
    doc.setComments({ note: 2 }, { remote: true });
    doc.markSaved(save);
    expect(doc.dirty).toBe(false);
  });

  it('goes on with a step after a server has confirmed it, as unsaved work', () => {
    const { doc } = threePaths();
    const steps = doc.undoStack.length;
    for (const name of ['one', 'two']) {
      rename(doc, name, 'typing');
      expect(doc.dirty).toBe(true);
      // A confirmation makes the document clean like a save, but the next commit with the same key
      // still joins the step.
      doc.markConfirmed();
      expect([doc.dirty, doc.undoStack.length]).toEqual([false, steps + 1]);
    }
    doc.undo();
    expect([doc.dirty, doc.get('a')!.name]).toEqual([true, '']);
  });

  it('goes on with a step after a copy was written elsewhere, but not while or after the file is', () => {
    const { doc } = threePaths();
    const steps = doc.undoStack.length;
    const stepsAfter = (name: string) => {
      rename(doc, name, 'typing');
      return doc.undoStack.length - steps;
    };
    expect(stepsAfter('one')).toBe(1);
    doc.endSave(doc.beginSave());
    expect(stepsAfter('two')).toBe(1);
    // The second save begins and ends while the first is open. Its end must not release the first
    // one, so three starts a new step.
    const save = doc.beginSave();
    doc.endSave(doc.beginSave());
    expect(stepsAfter('three')).toBe(2);
    doc.markSaved(save);
    // Once the file is written, its state has to stay reachable by undo. A later copy elsewhere
    // doesn't lift this, so four can't join three.
    doc.markSaved();
    doc.endSave(doc.beginSave());
    expect(stepsAfter('four')).toBe(3);
  });

  it('writes the artwork without the gesture that is under way', () => {
    const { doc, layer } = threePaths();
    const tx = doc.begin('Drag');
    doc.update('a', { name: 'half way' });
    doc.remove('b');
    const added = doc.insert(square(), layer);
    // The save shows the state before the open transaction: the old name, b still present and the
    // new path absent. Cancelling then brings the document back to just what was saved, so it ends
    // clean.
    const save = doc.beginSave();
    const names = new Map(save.nodes.map(node => [node.id, node.name]));
    expect([names.get('a'), names.has('b'), names.has(added.id)]).toEqual(['', true, false]);
    tx.cancel();
    doc.markSaved(save);
    expect(doc.dirty).toBe(false);
  });

  it('comes back to a snapshot as one step', () => {
    const { doc, layer } = threePaths();
    const snapshot = doc.snapshot();
    const before = contents(doc);
    doc.transact('Edit', () => {
      doc.remove('a');
      doc.insert(square(), layer);
      doc.update('b', { name: 'b' });
    });
    // The four changed nodes are a, b, the added path and the layer, whose list differs.
    const changed = doc.transact('Snapshot: 1', () => doc.restoreSnapshot(snapshot));
    expect([changed, contents(doc)]).toEqual([4, before]);
  });
});

describe('an amendment', () => {
  const stateOf = (doc: Document) => {
    const { closed, name } = doc.get('a') as PathNode;
    return [closed, name];
  };

  it('is no step and no unsaved work, and reaches those who listen', () => {
    const { doc } = threePaths();
    doc.markSaved();
    const [{ revision }, steps, told] = [doc, doc.undoStack.length, [] as unknown[]];
    doc.on('transaction', ({ after, amend }) => told.push([[...after.keys()], amend]));
    doc.on('change', change => told.push(change));
    expect(doc.amendWithoutHistory('a', { name: 'traced' })).toBe(true);
    expect(told).toEqual([
      [['a'], true],
      { ids: new Set(['a']), structural: false, commit: true, amend: true },
    ]);
    expect([doc.get('a')!.name, doc.dirty, doc.revision, doc.undoStack.length]).toEqual([
      'traced',
      false,
      revision,
      steps,
    ]);
    // An amendment returns false and changes nothing if the node is missing or a transaction is
    // open.
    expect(doc.amendWithoutHistory('nobody', { name: '' })).toBe(false);
    const tx = doc.begin('Drag');
    expect(doc.amendWithoutHistory('a', { name: '' })).toBe(false);
    tx.cancel();
    expect(doc.get('a')!.name).toBe('traced');
  });

  it('goes with undo and redo as far as what it replaced', () => {
    const { doc } = threePaths();
    const start = doc.undoStack.length;
    doc.amendWithoutHistory('a', { name: 'first' });
    doc.transact('Options', () => doc.update('a', { closed: false, name: 'stale' }));
    doc.transact('Other', () => doc.update('a', { opacity: 0.5 }));
    doc.transact('More options', () => doc.update('a', { closed: true, name: 'later' }));
    doc.undo();
    // At this point the name is stale, set by the step Options. The amendment replaces it wherever
    // the history leads back to that state, while first, from before Options, and later, from the
    // last step, stay as they were.
    doc.amendWithoutHistory('a', { name: 'second' });
    for (const way of ['undo', 'redo'] as const) {
      doc.goToHistory(way === 'undo' ? start : start + 1);
      expect(stateOf(doc)).toEqual(way === 'undo' ? [true, 'first'] : [false, 'second']);
    }
    doc.redo();
    expect([stateOf(doc), (doc.get('a') as PathNode).opacity]).toEqual([[false, 'second'], 0.5]);
    doc.redo();
    expect(stateOf(doc)).toEqual([true, 'later']);
  });
});

describe('remote changes', () => {
  it('leave the user only their own work to undo', () => {
    const { doc, layer, order } = threePaths();
    doc.transact('Move', () => doc.update('a', { name: 'mine' }));
    doc.applyRemote(new Map([['a', { ...doc.get('a')!, opacity: 0.5 } as Node]]));
    doc.undo();
    expect(doc.get('a')).toMatchObject({ name: '', opacity: 0.5 });
    doc.redo();
    expect(doc.get('a')).toMatchObject({ name: 'mine', opacity: 0.5 });

    doc.transact('Delete', () => doc.remove('b'));
    const theirs = { ...square(), id: 'd', parent: layer };
    // The remote list holds d but not b, which the user has deleted. Undo must put b back between
    // a and c without restoring the old list, which would lose d.
    doc.applyRemote(
      new Map<string, Node>([
        ['d', theirs],
        [layer, { ...doc.get(layer)!, children: ['a', 'c', 'd'] } as Node],
      ]),
    );
    doc.undo();
    expect(order()).toEqual(['a', 'b', 'c', 'd']);
    doc.redo();
    expect(order()).toEqual(['a', 'c', 'd']);
  });

  it('that make something else of an object end what can be undone of it', () => {
    const { doc, layer, order } = threePaths();
    doc.transact('Rename', () => doc.update('a', { name: 'mine' }));
    // The id a now belongs to a group instead of a path. The rename recorded for the path must not
    // be applied to it, so undo and redo leave both the group and the layer's list alone.
    const group = { id: 'a', type: 'group', name: 'theirs', clip: false, children: ['part'], parent: layer };
    doc.applyRemote(
      new Map<string, Node>([
        ['a', group as Node],
        ['part', { ...square(), id: 'part', parent: 'a' }],
      ]),
    );
    for (const step of ['undo', 'redo'] as const) {
      doc[step]();
      expect(doc.get('a')).toEqual(group);
      expect(order()).toEqual(['a', 'b', 'c']);
    }
  });

  it('keep a clean document clean and never make an unsaved one look saved', () => {
    const { doc } = threePaths();
    // A new id serves as the name, so each call brings a real change.
    const receive = () => doc.applyRemote(new Map([['c', { ...doc.get('c')!, name: newId() }]]));
    doc.markSaved();
    receive();
    expect(doc.dirty).toBe(false);
    // After two undos and one redo the document is one step short of the saved state. Receiving a
    // change in between must not make that position count as saved.
    doc.undo();
    doc.undo();
    receive();
    doc.redo();
    expect(doc.dirty).toBe(true);
    expect(doc.applyRemote(new Map([['root', undefined]])).size).toBe(0);
    doc.begin('Drag');
    expect(receive).toThrow('Transaction "Drag" is still open');
  });
});

describe('under random edits', () => {
  // The numbers mean nothing until `apply` reduces them to the size of the current tree: with 5
  // nodes, a `pick` of 7 chooses index 2. So each edit fits whatever tree the earlier ones left.
  type Edit = {
    kind: 'insert' | 'group' | 'remove' | 'move' | 'update' | 'reverse';
    pick: number;
    to: number;
    at: number;
  };
  const edits = fc.array(
    fc.record({
      kind: fc.constantFrom<Edit['kind'][]>('insert', 'group', 'remove', 'move', 'update', 'reverse'),
      pick: fc.nat(999),
      to: fc.nat(999),
      at: fc.nat(6),
    }),
    { maxLength: 12 },
  );

  function apply(doc: Document, edit: Edit) {
    const nodes = [...doc.nodes.values()].filter(node => node.id !== 'root').reverse();
    const node = nodes[edit.pick % nodes.length];
    const containers = nodes.filter(each => each.children);
    const parent = containers[edit.to % containers.length];
    // Without any container the remainder is NaN and the parent undefined, so the edit is skipped.
    if (!parent) return;
    // The cases below leave out moves of a node into itself or its own descendants, which would
    // throw and undo the whole batch.
    if (edit.kind === 'insert') doc.insert(square(), parent.id, edit.at);
    else if (edit.kind === 'group') doc.insert(createGroup(), parent.id, edit.at);
    else if (edit.kind === 'reverse') doc.update(parent.id, { children: parent.children!.toReversed() });
    else if (edit.kind === 'update') doc.update(node.id, { name: String(edit.to) });
    else if (edit.kind === 'remove' && node.type !== 'layer') doc.remove(node.id);
    else if (edit.kind === 'move' && node !== parent && !doc.isAncestor(node.id, parent.id))
      doc.move(node.id, parent.id, edit.at);
  }

  function expectSoundTree(doc: Document) {
    // Three conditions make the tree sound: no node is listed twice, each node but the root is
    // listed, and each child names the node that lists it as its parent.
    const listed = [...doc.nodes.values()].flatMap(node =>
      (node.children ?? []).map(child => [child, node.id]),
    );
    expect(new Set(listed.map(([child]) => child)).size).toBe(listed.length);
    expect(listed.length).toBe(doc.nodes.size - 1);
    for (const [child, parent] of listed) expect(doc.get(child)?.parent).toBe(parent);
  }

  it('undo and redo lead through exactly the same documents, and the tree stays sound', () => {
    fc.assert(
      fc.property(
        fc.array(fc.tuple(edits, fc.constantFrom(null, 'joined')), { minLength: 1, maxLength: 8 }),
        fc.constantFrom(0, 0, 0, 100),
        (batches, others) => {
          const { doc } = threePaths({ others });
          const start = doc.undoStack.length;
          const states = [contents(doc)];
          for (const [batch, coalesce] of batches) {
            const edit = () => batch.forEach(each => void apply(doc, each));
            doc.transact('Edit', edit, { coalesce });
            expectSoundTree(doc);
            // The states are indexed by the number of steps. A batch that joins the previous step
            // or changes nothing doesn't lengthen the stack, so its result overwrites the entry,
            // just as the step then ends in the newer state.
            states[doc.undoStack.length - start] = contents(doc);
          }
          for (let i = states.length - 1; i >= 0; i--) {
            doc.goToHistory(start + i);
            expect(contents(doc)).toEqual(states[i]);
          }
          for (let i = 0; i < states.length; i++) {
            doc.goToHistory(start + i);
            expect(contents(doc)).toEqual(states[i]);
          }
        },
      ),
      { numRuns: 150 },
    );
  });

  it('undo never takes back what a collaborator wrote to another field', () => {
    fc.assert(
      fc.property(
        fc.array(fc.tuple(fc.boolean(), fc.constantFrom('a', 'b', 'c'), fc.nat(50)), { maxLength: 20 }),
        steps => {
          const { doc } = threePaths();
          const theirs = new Map<string, number>();
          for (const [remote, id, value] of steps) {
            if (remote) {
              doc.applyRemote(new Map([[id, { ...doc.get(id)!, strokeWidth: value } as Node]]));
              theirs.set(id, value);
            } else doc.transact('Name', () => doc.update(id, { name: `${value}` }));
          }
          // The first three steps add the paths, so this takes back every rename and nothing else.
          doc.goToHistory(3);
          for (const [id, value] of theirs) expect((doc.get(id) as PathNode).strokeWidth).toBe(value);
          for (const id of ['a', 'b', 'c']) expect(doc.get(id)!.name).toBe('');
          // At most 3 + 20 steps exist, so 99 lies past the end and leads to the last state.
          doc.goToHistory(99);
          for (const [id, value] of theirs) expect((doc.get(id) as PathNode).strokeWidth).toBe(value);
        },
      ),
      { numRuns: 100 },
    );
  });
});
