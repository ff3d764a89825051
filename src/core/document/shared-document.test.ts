/*
 * Checks that undo and redo change only what one person did while somebody else edits the same
 * document. Two linked copies stand for the two people, and each transaction reaches the other
 * copy before the next line of a test runs, so the order of the statements is the order of the
 * edits. Most tests play through one conflict with fixed content and compare the result. The last
 * one runs random steps on both copies and checks the links of the tree and the equality of the
 * copies after each step.
 */
import fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { createGroup, createPath, createText } from './create-node';
import { Document } from './document';
import { Typist } from './letter-names';
import { noteWritten } from './letter-places';
import type { Node, TextNode } from './node';

const square = (id: string) => createPath([], true, {}, { id });

/**
 * Two copies of one document. Every change on one, including undo and redo, is applied to the other at once.
 */
function sharedDocument({ further = 0 } = {}) {
  const mine = Document.fromJSON(Document.create().toJSON());
  const layer = mine.layers[0].id;
  mine.transact('Draw', () => {
    for (const id of ['a', 'b', 'c']) mine.insert(square(id), layer);
    // Each goes to the front, so the layer starts with the last one: `further` = 3 gives f2, f1,
    // f0, a, b, c.
    for (let i = 0; i < further; i++) mine.insert(square(`f${i}`), layer, 0);
  });
  // Without this, an undo in a test could take back the drawing of the first squares.
  mine.clearHistory();
  const theirs = Document.fromJSON(mine.toJSON());
  // Shared by both directions. While one copy takes in a change, no transaction is passed on, so a
  // change can't bounce back to its sender.
  let isReceiving = false;
  const typist = new Typist();
  for (const [from, to] of [
    [mine, theirs],
    [theirs, mine],
  ])
    from.on('transaction', ({ before, after }) => {
      if (isReceiving) return;
      // Letters are named before the records are passed on. Only texts that exist before and after
      // the step count; a text that was just inserted or deleted has no two versions to compare.
      for (const [id, old] of before) {
        const now = after.get(id);
        if (old?.type === 'text' && now?.type === 'text') typist.nameLetters(old, now);
      }
      isReceiving = true;
      to.applyRemote(after);
      isReceiving = false;
    });
  // `order` joins the ids without a separator and reads `mine` at the time of the call. It gives
  // undefined for a node that is gone.
  return { mine, theirs, layer, order: (id = layer) => mine.get(id)?.children?.join('') };
}

/**
 * Compares the links in both directions. Lists are used instead of sets, so that a child listed
 * twice shows up as a surplus entry.
 */
function expectSoundTree(doc: Document) {
  const listed = [...doc.nodes.values()].flatMap(({ id, children }) =>
    (children ?? []).map(child => `${child} in ${id}`),
  );
  const placed = [...doc.nodes.values()].flatMap(({ id, parent }) => (parent ? `${id} in ${parent}` : []));
  expect(listed.sort()).toEqual(placed.sort());
  // Two groups that contain each other would pass the comparison above, but a walk from the top
  // never gets to them, and the count falls short. It starts at 1 because the walk is expected to
  // report one node fewer than the map holds.
  let count = 1;
  doc.walk(() => count++);
  expect(count).toBe(doc.nodes.size);
}

describe('undo in a shared document', () => {
  it('brings back every deleted object, next to the neighbors that it had', () => {
    const { mine, theirs, layer, order } = sharedDocument();
    mine.transact('Delete', () => mine.remove('b'));
    mine.transact('Delete', () => mine.remove('c'));
    theirs.transact('Draw', () => theirs.insert(square('e'), layer));
    theirs.transact('Draw', () => theirs.insert(square('0'), layer, 0));
    // The last deletion comes back first. The children are now 0, a, e, and c stood at index 1
    // when it was deleted. That index alone would put it before a; its neighbor a puts it behind,
    // which gives 0ace. Then b returns between a and c.
    mine.undo();
    mine.undo();
    expect(order()).toBe('0abce');
    mine.redo();
    expect(order()).toBe('0ace');
  });

  // Each row holds the first text, what `mine` makes of it, and what `theirs` then puts in its
  // place. In the third row both change the same digit, 1 to 2 and then 2 to 5, so the undo finds
  // no 2 to turn back and the 5 stays.
  it.each([
    ['Press', 'Presse', 'Guide'],
    ['Presse', 'Press', 'Guide'],
    ['11,99 €', '12,99 €', '15,99 €'],
    ['Art. 4711', 'Art. 4712', 'Art. 4811'],
    ['The whole of the old line', 'New words', 'New phrase'],
  ])('leaves a text in which others have replaced the same letters: %s, %s, %s', (...texts) => {
    const { mine, theirs, layer } = sharedDocument();
    const [before, after, replaced] = texts;
    const write = (doc: Document, text: string) =>
      doc.transact('Write', () => doc.update('role', { text } as Partial<TextNode>));
    mine.transact('Write', () => mine.insert(createText(before, 0, 0, { id: 'role' }), layer));
    write(mine, after);
    write(theirs, replaced);
    mine.undo();
    expect([mine, theirs].map(doc => (doc.get('role') as TextNode).text)).toEqual([replaced, replaced]);
  });

  it('takes back letters of a word in which somebody else has typed, too', () => {
    const { mine, theirs, layer } = sharedDocument();
    const type = (doc: Document, text: string, start: number, end = start) =>
      doc.transact('Write', () => {
        const old = doc.get('role')!;
        // `start` and `end` give the replaced range in the old text; they are equal if letters are
        // only inserted.
        noteWritten(old, doc.update('role', { text } as Partial<TextNode>)!, { start, end });
      });
    mine.transact('Write', () => mine.insert(createText('Press', 0, 0, { id: 'role' }), layer));
    type(mine, 'Pressure', 5);
    // Replaces the P by "Dep". The undo then has to remove just "ure", although the word around it
    // has changed.
    type(theirs, 'Depressure', 0, 1);
    mine.undo();
    expect([mine, theirs].map(doc => (doc.get('role') as TextNode).text)).toEqual(['Depress', 'Depress']);
  });

  it('takes back capitals, and leaves the words bold that somebody else has made so', () => {
    const { mine, theirs, layer } = sharedDocument();
    const change = (doc: Document, patch: Partial<TextNode>) =>
      doc.transact('Write', () => doc.update('role', patch));
    mine.transact('Write', () => mine.insert(createText('Press desk', 0, 0, { id: 'role' }), layer));
    // The lengths cover all ten letters: "Press" in bold, then " desk". Capitals don't change the
    // length, so the runs fit both spellings.
    const runs = [{ len: 5, fontWeight: 700 }, { len: 5 }];
    change(mine, { text: 'PRESS DESK' });
    change(theirs, { runs });
    mine.undo();
    expect(mine.get('role')).toMatchObject({ text: 'Press desk', runs });
  });

  it('mixes no words of two data sets, however alike they are', () => {
    const { mine, theirs, layer } = sharedDocument();
    const price = () => (mine.get('price') as TextNode).text;
    const write = (doc: Document, text: string, dataSet = doc.root.dataSet) =>
      doc.transact('Write', () => {
        doc.update('price', { text, dataSet } as Partial<TextNode>);
        // Belongs to the same step as the words, so one undo takes back both.
        if (dataSet !== doc.root.dataSet) doc.updateRoot({ dataSet });
      });
    mine.transact('Write', () => mine.insert(createText('1,95', 0, 0, { id: 'price' }), layer));
    write(mine, '1,99');
    write(theirs, '11,99', 'second');
    // Merged letter by letter, taking back 1,95 to 1,99 would turn 11,99 into 11,95. The words now
    // belong to the data set "second", so they stay.
    mine.undo();
    expect(price()).toBe('11,99');

    write(mine, '11,95');
    write(mine, '2,39', 'third');
    write(theirs, '2,49');
    // This step switched from "second" to "third", so the undo brings back the whole text of
    // "second" and nothing of 2,49. The second redo below returns to "third" with 2,49, the latest
    // words there, and not with the 2,39 that the step wrote.
    mine.undo();
    expect(price()).toBe('11,95');
    mine.undo();
    expect(price()).toBe('11,99');
    mine.redo();
    mine.redo();
    expect(price()).toBe('2,49');
  });

  it('keeps a group into which somebody else has drawn', () => {
    const { mine, theirs, layer, order } = sharedDocument();
    mine.transact('Group', () => {
      mine.insert(createGroup([], { id: 'g' }), layer, 1);
      mine.moveAll(['a', 'b'], 'g');
    });
    theirs.transact('Draw', () => theirs.insert(square('e'), 'g'));
    // a and b return to the layer, but g has to stay because e is still in it. The redo moves them
    // back in before e.
    mine.undo();
    expect([order(), order('g')]).toEqual(['abgc', 'e']);
    mine.redo();
    expect([order(), order('g')]).toEqual(['gc', 'abe']);
  });

  it('finds a place for an object whose group somebody else has deleted', () => {
    const { mine, theirs, layer, order } = sharedDocument();
    theirs.transact('Group', () => {
      theirs.insert(createGroup([], { id: 'g' }), layer);
      theirs.moveAll(['a', 'b'], 'g');
    });
    mine.transact('Delete', () => mine.remove('a'));
    theirs.transact('Delete', () => theirs.remove('g'));
    // The former parent g no longer exists, so a goes to the end of the layer. b was deleted along
    // with g by the other person and stays away.
    mine.undo();
    expect(order()).toBe('ca');
  });

  it('takes back only its own artboard, swatch and words', () => {
    const { mine, theirs, layer } = sharedDocument();
    const add = (doc: Document, id: string) =>
      doc.transact('Add', () => {
        const { artboards, swatches } = doc.root;
        doc.updateRoot({
          artboards: [...artboards, { ...artboards[0], id }],
          swatches: swatches.map((swatch, i) => (i === 3 ? { ...swatch, name: id } : swatch)),
        });
      });
    const write = (doc: Document, text: string) => doc.transact('Type', () => doc.update('t', { text }));
    theirs.transact('Type', () => theirs.insert(createText('one', 0, 0, { id: 't' }), layer));
    write(mine, 'one two');
    write(theirs, 'zero one two');
    add(mine, 'mine');
    add(theirs, 'theirs');
    // The first undo removes the artboard "mine" but leaves the swatch, which `theirs` has renamed
    // since. The second takes " two" out of "zero one two".
    mine.undo();
    mine.undo();
    expect(mine.artboards.map(({ id }) => id).slice(1)).toEqual(['theirs']);
    expect([mine.get('t'), mine.root.swatches[3].name]).toMatchObject([{ text: 'zero one' }, 'theirs']);
    mine.redo();
    expect(theirs.get('t')).toMatchObject({ text: 'zero one two' });
  });

  it('keeps what somebody types while a whole book is pasted into the same text', () => {
    const { mine, theirs, layer } = sharedDocument();
    const write = (doc: Document, text: string) => doc.transact('Type', () => doc.update('t', { text }));
    // 156,000 letters that repeat one sentence, so that nearly every part of the text occurs
    // thousands of times.
    const book = 'All is well. '.repeat(12_000);
    mine.transact('Type', () => mine.insert(createText('end', 0, 0, { id: 't' }), layer));
    write(mine, `${book}end`);
    write(theirs, `${book}end!`);
    mine.undo();
    expect(theirs.get('t')).toMatchObject({ text: 'end!' });
    mine.redo();
    expect(theirs.get('t')).toMatchObject({ text: `${book}end!` });
  });

  it('leaves the tree sound and both documents alike, whatever the two do', () => {
    // `undo` is listed twice so that it is drawn twice as often as the others.
    const kinds = ['insert', 'group', 'wrap', 'remove', 'move', 'reverse', 'undo', 'undo', 'redo'] as const;
    const steps = fc.array(
      fc.record({
        isMine: fc.boolean(),
        kind: fc.constantFrom(...kinds),
        pick: fc.nat(99),
        to: fc.nat(99),
        at: fc.nat(4),
      }),
      { maxLength: 40 },
    );
    fc.assert(
      fc.property(steps, fc.boolean(), (actions, isLong) => {
        const { mine, theirs, layer } = sharedDocument({ further: isLong ? 100 : 0 });
        let made = 0;
        for (const { isMine, kind, pick, to, at } of actions) {
          const doc = isMine ? mine : theirs;
          const nodes = [...doc.nodes.values()].filter(({ id }) => id !== 'root' && id !== layer).reverse();
          // With no nodes left, the index is NaN and the result undefined, which the steps below
          // have to allow for.
          const node: Node | undefined = nodes[pick % nodes.length];
          const groups = [layer, ...nodes.filter(each => each.children).map(({ id }) => id)];
          const parent = groups[to % groups.length];
          // `made` counts for both copies, so no id occurs twice, and the prefix tells who made
          // the node.
          const id = `${isMine ? 'my' : 'their'}${made++}`;
          // Everything that this copy didn't create, including the root, the layer and the first
          // squares.
          const others = [...doc.nodes.keys()].filter(each => !each.startsWith(isMine ? 'my' : 'their'));
          if (kind === 'undo' || kind === 'redo') doc[kind]();
          else
            doc.transact(kind, () => {
              if (kind === 'insert') doc.insert(square(id), parent, at);
              else if (kind === 'group') doc.insert(createGroup([], { id }), parent, at);
              else if (kind === 'reverse')
                doc.update(parent, { children: doc.get(parent)!.children!.toReversed() });
              else if (!node) return;
              else if (kind === 'wrap') {
                doc.insert(createGroup([], { id }), node.parent!, at);
                // Takes the picked node and the siblings before `at` into the new group. If the
                // list is shorter than `at`, the group itself lies in that slice: among two
                // children with `at` = 4 it lands at index 2. The filter keeps it from being moved
                // into itself.
                doc.moveAll(
                  [node.id, ...doc.get(node.parent!)!.children!.slice(0, at)].filter(x => x !== id),
                  id,
                );
              } else if (kind === 'remove') doc.remove(node.id);
              else if (node.id !== parent && !doc.isAncestor(node.id, parent)) doc.move(node.id, parent, at);
            });
          // An undo may remove only nodes that its own side made. Redo is left out, since
          // repeating a deletion can rightly remove a node of the other side.
          if (kind === 'undo') expect(others.filter(each => !doc.has(each))).toEqual([]);
          expectSoundTree(mine);
          // Compared as objects, so the order of the nodes in the two maps doesn't matter.
          expect(Object.fromEntries(theirs.nodes)).toEqual(Object.fromEntries(mine.nodes));
        }
      }),
      { numRuns: 300 },
    );
  });
});
