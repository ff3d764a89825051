import { beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { plug, wrap } from '../../base/plug';
import { copyHooks, linkCopies } from '../../core/document/copy-subtrees';
import { createGroup, createText } from '../../core/document/create-node';
import { deletionHooks } from '../../core/document/deletion-hooks';
import { Document } from '../../core/document/document';
import { expansionHooks } from '../../core/document/in-place-of';
import type { TextNode } from '../../core/document/node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../core/document/node-defaults';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { copyInPlace } from '../../editing/gestures/copy-in-place';
import { copySelection } from '../../editing/operations/copy-selection';
import { pasteClipboard } from '../../editing/operations/paste-clipboard';
import { replaceNodes } from '../../editing/operations/results';
import { TextEngineHooks } from '../../engines/type/layout/hooks';
import { paraAttrsAt } from '../../engines/type/layout/paragraphs';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import { textNote, threads } from '../../io/text-notes';
import type { App } from '../../shell/app/app';
import {
  breakThread,
  cutOutOfThreads,
  frameAlone,
  healThreads,
  linkStory,
  partThreads,
  releaseFrames,
  removeThreading,
  threadCopies,
  threadFrames,
} from './edit-threads';
import { joinStories, sliceStory } from './story-fields';
import { storyFrames, storyHead } from './story-frames';
import { threadText } from './thread-operations';

let doc: Document;

/** Frames that show one line of 50 points in 10-point type, which holds eight or nine letters. */
function addFrames(texts: Record<string, string>): void {
  doc.transact('Frames', () => {
    for (const [id, text] of Object.entries(texts)) {
      const frame = { kind: 'area', width: 50, height: 13 } as const;
      const char = { ...CHAR_DEFAULTS, fontSize: 10 };
      doc.insert(createText(text, 0, 0, { id, ...frame, char, para: PARA_DEFAULTS }), doc.layers[0].id);
    }
  });
}

const frame = (id: string) => doc.get(id) as TextNode;
const thread = (...ids: string[]) => doc.transact('Thread', () => threadFrames(doc, ids.map(frame)));
/** Each thread as `a>b: its story`. */
const stories = () => {
  const texts = doc.leaves() as TextNode[];
  const heads = new Set(texts.map(text => storyHead(doc, text)));
  return [...heads].map(
    head =>
      `${storyFrames(doc, head)
        .map(({ id }) => id)
        .join('>')}: ${head.text}`,
  );
};

beforeEach(() => {
  doc = Document.create();
});

test('frames that were repeated are threads of their own', () => {
  copyHooks.add(threadCopies);
  const copy = (id: string, links: object) => createText('', 0, 0, { id, ...links });
  const copies = ['1', '2'].flatMap(n => [
    copy(`b${n}`, { threadPrev: 'a' }),
    copy(`a${n}`, { threadNext: 'b' }),
  ]);
  const linked = linkCopies(copies, ({ id }) => id[0]);
  expect([...linked.values()]).toMatchObject([
    { id: 'b1', threadPrev: 'a1' },
    { id: 'a1', threadNext: 'b1' },
    { id: 'b2', threadPrev: 'a2' },
    { id: 'a2', threadNext: 'b2' },
  ]);
  copyHooks.delete(threadCopies);
});

describe('stories', () => {
  const bold = { len: 2, fontWeight: 700 };
  const a = createText('aabb', 0, 0, { runs: [{ len: 2 }, bold], para: { ...PARA_DEFAULTS, align: 'left' } });
  const b = createText('cc\ndd', 0, 0, {
    char: { ...CHAR_DEFAULTS, fontSize: 20 },
    para: { ...PARA_DEFAULTS, align: 'center' },
    paras: [null, { align: 'left' }],
  });
  const looks = (text: TextNode) =>
    styledRanges(text).map(({ start, end, style }) => [
      text.text.slice(start, end),
      style.fontSize,
      style.fontWeight,
    ]);

  test('joined text keeps its look on the base of the first story', () => {
    const joined = { ...a, ...joinStories(a, b) };
    expect(looks(joined)).toEqual([
      ['aa', 12, 400],
      ['bb\n', 12, 700],
      ['cc\ndd', 20, 400],
    ]);
    expect([0, 1, 2].map(index => paraAttrsAt(joined, index).align)).toEqual(['left', 'center', 'left']);
    expect(joined.paras).toEqual([null, { align: 'center' }, null]);
    expect(joinStories(a, { ...b, text: '' })).toMatchObject({ text: 'aabb', runs: a.runs });
  });

  test('a slice keeps the look of its characters and paragraphs', () => {
    const joined = { ...a, ...joinStories(a, b) };
    const slice = { ...joined, ...sliceStory(joined, 3, 7) };
    expect(looks(slice)).toEqual([
      ['b\n', 12, 700],
      ['cc', 20, 400],
    ]);
    expect(slice.paras).toEqual([null, { align: 'center' }]);
  });
});

describe('threads', () => {
  beforeAll(() => {
    deletionHooks.add(healThreads);
    copyHooks.add(threadCopies);
  });

  test('threading joins the stories in order; more frames can join on either side', () => {
    addFrames({ a: 'one', b: 'two', c: 'three', d: '' });
    expect(thread('a', 'b')).toEqual(['a', 'b']);
    expect(stories()).toEqual(['a>b: one\ntwo', 'c: three', 'd: ']);
    doc.transact('Link', () => linkStory(doc, 'a', 'c', { before: true }));
    expect(stories()).toEqual(['c>a>b: three\none\ntwo', 'd: ']);
    doc.transact('Link', () => linkStory(doc, 'a', 'd'));
    expect(stories()).toEqual(['c>a>d>b: three\none\ntwo']);
  });

  test('the frames of a thread follow each other as they were selected', () => {
    addFrames({ a: '', b: 'One', c: '' });
    const editor = new Editor(doc, new Preferences(null));
    editor.select(['b', 'c', 'a']);
    threadText({ editor } as App);
    expect(stories()).toEqual(['b>c>a: One']);
  });

  test('a link that isn’t returned ends the thread, and a circle is walked once', () => {
    addFrames({ a: 'one', b: 'two', c: 'three' });
    doc.transact('Damage', () => {
      doc.update('a', { threadNext: 'b' });
      doc.update('b', { threadNext: 'c', threadPrev: 'c' });
      doc.update('c', { threadNext: 'b', threadPrev: 'b' });
    });
    expect(storyFrames(doc, frame('a')).map(({ id }) => id)).toEqual(['a']);
    expect(storyFrames(doc, frame('b'))).toHaveLength(2);
  });

  test.each([
    [['b'], ['a>c: all of it', 'b: ']],
    [['a'], ['a: ', 'b>c: all of it']],
    [
      ['a', 'b', 'c'],
      ['a: all of it', 'b: ', 'c: '],
    ],
  ])('releasing %j never loses the story', (released, left) => {
    addFrames({ a: 'all of it', b: '', c: '' });
    thread('a', 'b', 'c');
    doc.transact('Release', () => releaseFrames(doc, released));
    expect(stories()).toEqual(left);
  });

  test('without its thread, each frame keeps what it showed, and the last one what nobody saw', () => {
    addFrames({ a: 'aaaaaa bbbbbb\ncccccc dddddd eeeeee', b: '', c: '' });
    thread('a', 'b', 'c');
    doc.transact('Justify', () => doc.update('a', { para: { ...PARA_DEFAULTS, align: 'justify' } }));
    doc.transact('Remove', () => removeThreading(doc, ['b']));
    expect(stories()).toEqual(['a: aaaaaa ', 'b: bbbbbb', 'c: cccccc dddddd eeeeee']);
    // Within a paragraph the last line of a frame is justified, too.
    expect(['a', 'b', 'c'].map(id => paraAttrsAt(frame(id), 0).align)).toEqual([
      'justify-all',
      'justify',
      'justify',
    ]);
  });

  test('files of other formats know each frame as a text of its own', () => {
    addFrames({ a: 'one two three four five', b: '', c: '' });
    thread('a', 'b', 'c');
    const undo = [
      wrap(TextEngineHooks, 'story', () => node => storyFrames(doc, frame(node.id))),
      wrap(threads, 'frameAlone', () => frameAlone),
    ];
    const shown = ['a', 'b', 'c'].map(id => textNote(frame(id)));
    for (const step of undo) step();
    expect(shown.map(note => note?.text.trim())).toEqual(['one two', 'three four', 'five']);
  });

  test('a part that begins within a paragraph has no beginning of one, and one that ends in a word its hyphen', () => {
    addFrames({ a: 'aaaaaa\u00adbbbbbb', b: '' });
    thread('a', 'b');
    const list = { kind: 'bullet' } as const;
    doc.transact('Style', () =>
      doc.update('a', { para: { ...PARA_DEFAULTS, indentFirst: 5, indentLeft: 1, spaceBefore: 9, list } }),
    );
    doc.transact('Remove', () => removeThreading(doc, ['b']));
    expect(stories()).toEqual(['a: aaaaaa-', 'b: bbbbbb']);
    expect([frame('a').para, frame('b').para]).toMatchObject([
      { indentFirst: 5, spaceBefore: 9, list },
      { indentFirst: 0, indentLeft: 1, spaceBefore: 0, list: null },
    ]);
  });

  test.each([
    [1, ['a: aaaaaa ', 'b>c: bbbbbb\ncccccc dddddd eeeeee']],
    [2, ['a>b: aaaaaa bbbbbb', 'c: cccccc dddddd eeeeee']],
    [3, ['a>b>c: aaaaaa bbbbbb\ncccccc dddddd eeeeee']],
  ])('broken before frame %i, a thread becomes two that show the same', (index, left) => {
    addFrames({ a: 'aaaaaa bbbbbb\ncccccc dddddd eeeeee', b: '', c: '' });
    thread('a', 'b', 'c');
    doc.transact('Break', () => breakThread(doc, 'b', index));
    expect(stories()).toEqual(left);
  });

  test.each([
    [['a'], ['b>c: all of it']],
    [['c', 'a'], ['b: all of it']],
    [['a', 'b', 'c'], []],
  ])('when %j are deleted, the frames that stay keep the story, until that is undone', (gone, left) => {
    addFrames({ a: 'all of it', b: '', c: '' });
    thread('a', 'b', 'c');
    doc.transact('Clear', () => {
      for (const id of gone) doc.remove(id);
    });
    expect(stories()).toEqual(left);
    doc.undo();
    expect(stories()).toEqual(['a>b>c: all of it']);
  });

  /** What copies of frames say, as `stories` writes it; a letter of its own stands for each copy. */
  const copied = (copies: readonly string[]) => {
    const threads = new Set(copies.map(id => storyFrames(doc, frame(id))));
    return [...new Map([...threads].map(frames => [frames[0].id, frames])).values()].map(
      frames => `${frames.map(({ id }) => 'ABC'[copies.indexOf(id)]).join('>')}: ${frames[0].text}`,
    );
  };

  test.each([
    [['a', 'b', 'c'], ['A>B>C: aaaaaa bbbbbb\ncccccc dddddd eeeeee']],
    [['b'], ['A: bbbbbb']],
    [['b', 'c'], ['A>B: bbbbbb\ncccccc dddddd eeeeee']],
    [
      ['a', 'c'],
      ['A: aaaaaa ', 'B: cccccc dddddd eeeeee'],
    ],
  ])('copies of %j are a thread of their own and show the same', (chosen, expected) => {
    addFrames({ a: 'aaaaaa bbbbbb\ncccccc dddddd eeeeee', b: '', c: '' });
    thread('a', 'b', 'c');
    const before = stories();
    const editor = new Editor(doc, new Preferences(null));
    editor.select(chosen);
    const copies = doc.transact('Duplicate', () => copyInPlace(editor, editor.topSelection()));
    expect(copied(copies)).toEqual(expected);
    doc.undo();
    expect(stories()).toEqual(before);

    editor.select(chosen);
    copySelection(editor, { cut: true });
    for (const _ of [1, 2]) {
      pasteClipboard(editor, 'all');
      expect(copied(editor.topSelection())).toEqual(expected);
    }
  });

  test('frames that leave the drawing show what they did, and the story stays', () => {
    addFrames({ a: 'aaaaaa bbbbbb\ncccccc dddddd eeeeee', b: '', c: '', d: '' });
    thread('a', 'b', 'c', 'd');
    doc.transact('Part', () => partThreads(doc, ['b', 'c']));
    expect(stories()).toEqual(['a>d: aaaaaa bbbbbb\ncccccc dddddd eeeeee', 'b>c: bbbbbb\ncccccc ']);
  });

  test('a frame that becomes a picture of itself takes along what it shows', () => {
    const unplug = plug(expansionHooks, cutOutOfThreads);
    addFrames({ a: 'aaaaaa bbbbbb\ncccccc', b: '', c: '' });
    thread('a', 'b', 'c');
    const picture = { node: createGroup([]), descendants: [] };
    doc.transact('Rasterize', () => replaceNodes(doc, [frame('b')], [picture]));
    expect([frame('a').text, frame('c').text]).toEqual(['aaaaaa ', 'cccccc']);
    unplug();
  });

  test('a deleted group takes none of the story of its frames along', () => {
    addFrames({ a: 'all of it', b: '', c: '' });
    thread('a', 'b', 'c');
    doc.transact('Group', () => {
      const group = doc.insert(createGroup([]), doc.layers[0].id);
      for (const id of ['a', 'b']) doc.move(id, group.id);
      doc.remove(group.id);
    });
    expect(stories()).toEqual(['c: all of it']);
  });
});
