import { expect, it, vi } from 'vitest';
import { SharedRoom } from '../../../test/fixtures/shared-room';
import { createText } from '../../core/document/create-node';
import { Document } from '../../core/document/document';
import { followCaret } from '../../core/document/follow-caret';
import { firstNames, namesOf } from '../../core/document/letter-names';
import { noteWritten } from '../../core/document/letter-places';
import type { TextNode } from '../../core/document/node';
import { serializeRoomState } from '../../engines/sharing/room-state';
import { healThreads, removeThreading } from '../../type/stories/edit-threads';
import { CollabSession } from './collab-session';

/** Types in the text of a shared drawing, like the Type tool. */
class Writer {
  caret = 0;
  readonly doc: Document;
  readonly session: CollabSession;

  constructor(doc: Document, session: CollabSession) {
    this.doc = doc;
    this.session = session;
    let known = this.node;
    doc.on('change', ({ remote }) => {
      if (remote && this.node !== known) this.caret = followCaret(known, this.node, this.caret);
      known = this.node;
    });
  }

  get node(): TextNode {
    return this.doc.get('t') as TextNode;
  }

  goTo(place: string): void {
    this.caret = this.node.text.indexOf(place) + place.length;
  }

  /** Types letters; "<" deletes the one before the caret. */
  type(letters: string): void {
    for (const letter of letters) {
      const { node, caret } = this;
      const start = letter === '<' ? caret - 1 : caret;
      const typed = letter === '<' ? '' : letter;
      const text = node.text.slice(0, start) + typed + node.text.slice(caret);
      const write = () => noteWritten(node, this.doc.update('t', { text })!, { start, end: caret });
      this.doc.transact('Typing', write, { coalesce: 'typing' });
      this.caret = start + typed.length;
    }
  }
}

async function studio(text: string, ...names: string[]) {
  const room = new SharedRoom();
  const first = Document.create();
  first.transact('Type', () => first.insert(createText(text, 9, 9, { id: 't' }), first.layers[0].id));
  first.clearHistory();
  const writers: Writer[] = [];
  for (const name of names) {
    const user = { uuid: name, username: name };
    const session = new CollabSession({ transport: room.transportOf(name), room: 'r', user, timers: false });
    if (!writers.length) await session.create(first, 'Minutes');
    const doc = writers.length ? Document.fromJSON(serializeRoomState(await session.join())) : first;
    session.bind(doc);
    writers.push(new Writer(doc, session));
  }
  /** Types while nobody receives the others' changes. */
  const atOnce = async (type: () => void) => {
    room.isAway = true;
    type();
    await new Promise(resolve => setTimeout(resolve));
    room.isAway = false;
    for (const { session } of [...writers, ...writers]) {
      await session.sync();
      await session.flush();
    }
  };
  const texts = () => new Set(writers.map(({ node }) => node.text));
  return { room, writers, atOnce, texts };
}

it.each([
  ['at its end', 'Points of the day', 'day'],
  ['in its middle', 'Points of the day. Next week', 'day.'],
])('three who write in one text %s find their sentences whole', async (_, text, place) => {
  const { room, writers, atOnce, texts } = await studio(text, 'anna', 'ben', 'cleo');
  const sentences = [' we prr<int all of it', '\nBen asks  who pays', ' the hall is too smal<ll for us'];
  for (const writer of writers) writer.goTo(place);
  for (let typed = 0; typed < 40; typed += 3)
    await atOnce(() => {
      for (const [n, writer] of writers.entries()) writer.type(sentences[n].slice(typed, typed + 3));
    });
  const [written, ...others] = texts();
  expect(others).toEqual([]);
  for (const sentence of sentences) expect(written).toContain(sentence.replace(/.</g, ''));
  expect(written).toHaveLength(text.length + sentences.join('').replace(/.</g, '').length);
  // Letters have the same names for everybody.
  for (const { node } of writers) expect(namesOf(node)).toEqual(room.shown.names?.t ?? firstNames(written));
});

it('two who begin one line at the same moment find their words whole', async () => {
  const { writers, atOnce, texts } = await studio('Points:\n', 'anna', 'ben');
  const [anna, ben] = writers;
  for (const writer of writers) writer.goTo('\n');
  const send = ben.session.flush.bind(ben.session);
  // Ben's first word is still unsent when he receives Anna's, which she continues to write.
  ben.session.flush = async () => {};
  await atOnce(() => {
    anna.type('First');
    ben.type('Second');
  });
  await atOnce(() => anna.type(' point'));
  ben.session.flush = send;
  await atOnce(() => ben.type(' point'));
  expect(texts()).toEqual(new Set(['Points:\nFirst pointSecond point']));
});

it('whoever waits behind words that somebody else goes on writing begins behind them', async () => {
  const { writers, atOnce, texts } = await studio('Minutes', 'anna', 'ben');
  const [anna, ben] = writers;
  anna.goTo('Minutes');
  await atOnce(() => anna.type(' of'));
  ben.goTo('of');
  const before = ben.node;
  await atOnce(() => anna.type(' today'));
  // A selection that ends there doesn't grow.
  expect(followCaret(before, ben.node, 'Minutes of'.length, 'end')).toBe('Minutes of'.length);
  await atOnce(() => ben.type(' (Ben)'));
  expect(texts()).toEqual(new Set(['Minutes of today (Ben)']));
});

it('takes back what one has typed oneself, though others have written the same words in it', async () => {
  const { writers, atOnce, texts } = await studio('to be', 'anna', 'ben');
  const [anna, ben] = writers;
  anna.goTo('to be');
  await atOnce(() => anna.type(' or not to be'));
  ben.goTo('or');
  await atOnce(() => ben.type(' to be or'));
  expect(texts()).toEqual(new Set(['to be or to be or not to be']));
  await atOnce(() => anna.doc.undo());
  expect(texts()).toEqual(new Set(['to be to be or']));
  await atOnce(() => anna.doc.redo());
  expect(texts()).toEqual(new Set(['to be or to be or not to be']));
});

it('all looks of a long text stay at their letters', async () => {
  const line = 'The quick brown fox jumps over the lazy dog.';
  const text = Array.from({ length: 201 }, () => line).join('\n');
  const { writers, atOnce, texts } = await studio(text, 'anna', 'ben', 'cleo');
  const [anna, ben, cleo] = writers;
  const half = text.length / 2;
  anna.caret = half;
  cleo.caret = half + 2;
  const bold = (len: number) => ({ len, fontWeight: 700 });
  const centered = Array.from({ length: 201 }, (_, n) => (n === 200 ? { align: 'center' as const } : null));
  await atOnce(() => {
    anna.type('one\ntwo');
    cleo.type('three');
    ben.doc.transact('Bold', () =>
      ben.doc.update('t', { runs: [{ len: half - 1 }, bold(2), { len: half - 1 }] }),
    );
    ben.doc.transact('Center', () => ben.doc.update('t', { paras: centered }));
  });
  const written = [
    text.slice(0, half),
    'one\ntwo',
    text.slice(half, half + 2),
    'three',
    text.slice(half + 2),
  ];
  expect(texts()).toEqual(new Set([written.join('')]));
  for (const { node } of writers) {
    expect(node.runs).toEqual([{ len: half - 1 }, bold(1), { len: 7 }, bold(1), { len: half + 4 }]);
    expect(node.paras?.map(para => para?.align)).toEqual([...Array(201).fill(undefined), 'center']);
  }
});

it('on a slow line, all that is typed while one change is on its way travels as the next one', async () => {
  const { room, writers, texts } = await studio('Minutes', 'anna', 'ben');
  const [anna, ben] = writers;
  const { transport } = anna.session;
  const { call } = transport;
  const arrivals: (() => void)[] = [];
  transport.call = async request => {
    if (request.op === 'commit') await new Promise<void>(resolve => arrivals.push(resolve));
    return call(request);
  };
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const writer of writers) writer.goTo('Minutes');
  for (const word of [' of', ' the', ' day']) {
    anna.type(word);
    ben.type('!');
    await new Promise(resolve => setTimeout(resolve));
    await anna.session.sync();
    vi.setSystemTime(Date.now() + 1000);
  }
  vi.useRealTimers();
  for (; arrivals.length; await new Promise(resolve => setTimeout(resolve))) arrivals.shift()!();
  await ben.session.sync();
  expect(texts()).toEqual(new Set(['Minutes!!! of the day']));
  expect(room.log.filter(({ by }) => by.uuid === 'anna')).toHaveLength(2);
});

it('what is typed in a whole book stays there', async () => {
  const { writers, atOnce, texts } = await studio('Once upon a time. '.repeat(40_000), 'anna', 'ben');
  const [anna, ben] = writers;
  anna.goTo('Once');
  ben.goTo('upon');
  await atOnce(() => {
    anna.type('!');
    ben.type('?');
  });
  expect([...texts()].map(text => text.slice(0, 20))).toEqual(['Once! upon? a time. ']);
});

/** Adds a story in two linked frames, which fits into the first one. */
const addFrames = (doc: Document) =>
  doc.transact('Frames', () => {
    const [layer] = doc.layers;
    doc.insert(createText('Once upon', 9, 9, { id: 'a', threadNext: 'b' }), layer.id);
    doc.insert(createText('', 9, 99, { id: 'b', threadPrev: 'a' }), layer.id);
  });

it('a story goes on in the next frame, and comes back with the first one, with all that was typed meanwhile', async () => {
  const { writers, atOnce } = await studio('', 'anna', 'ben');
  const [anna, ben] = writers;
  const texts = () => writers.map(({ doc }) => ['a', 'b'].map(id => (doc.get(id) as TextNode)?.text));
  const type = (doc: Document, id: string, from: string, to: string) =>
    doc.transact('Typing', () => doc.update(id, { text: (doc.get(id) as TextNode).text.replace(from, to) }));
  await atOnce(() => addFrames(anna.doc));
  // Anna's letters reach the room before Ben's deletion, and he hasn't seen them.
  await atOnce(() => {
    type(anna.doc, 'a', 'upon', 'upon a time');
    ben.doc.transact('Clear', () => {
      healThreads(ben.doc, ['a']);
      ben.doc.remove('a');
    });
  });
  expect(texts()).toEqual([1, 2].map(() => [undefined, 'Once upon a time']));
  await atOnce(() => type(anna.doc, 'b', 'time', 'time there was'));
  await atOnce(() => ben.doc.undo());
  expect(texts()).toEqual([1, 2].map(() => ['Once upon a time there was', '']));
  await atOnce(() => type(anna.doc, 'a', 'was', 'was a king'));
  await atOnce(() => ben.doc.redo());
  expect(texts()).toEqual([1, 2].map(() => [undefined, 'Once upon a time there was a king']));
});

it.each([
  ['arrives before', 0],
  ['arrives after', 1],
])(
  'what somebody types in a frame %s the undo that takes the story out of it stays in the story',
  async (_, first) => {
    const { room, writers, atOnce } = await studio('', 'anna', 'ben');
    const [anna, ben] = writers;
    await atOnce(() => addFrames(anna.doc));
    await atOnce(() =>
      ben.doc.transact('Clear', () => {
        healThreads(ben.doc, ['a']);
        ben.doc.remove('a');
      }),
    );
    room.isAway = true;
    anna.doc.transact('Typing', () => anna.doc.update('b', { text: 'Once upon a time' }));
    ben.doc.undo();
    await new Promise(resolve => setTimeout(resolve));
    room.isAway = false;
    for (const { session } of [writers[first], ...writers, ...writers]) {
      await session.flush();
      await session.sync();
    }
    for (const { doc } of writers)
      expect(['a', 'b'].map(id => (doc.get(id) as TextNode).text)).toEqual(['Once upon a time', '']);
  },
);

it('a frame that somebody takes out of its thread keeps what he writes in it when the first frame is deleted', async () => {
  const { writers, atOnce } = await studio('', 'anna', 'ben');
  const [anna, ben] = writers;
  await atOnce(() => addFrames(anna.doc));
  await atOnce(() => {
    anna.doc.transact('Remove Threading', () => removeThreading(anna.doc, ['b']));
    anna.doc.transact('Typing', () => anna.doc.update('b', { text: 'A page of words' }));
    ben.doc.transact('Clear', () => {
      healThreads(ben.doc, ['a']);
      ben.doc.remove('a');
    });
  });
  for (const { doc } of writers) expect((doc.get('b') as TextNode).text).toContain('A page of words');
});

it('what is replaced in several books at once is replaced in all of them', async () => {
  const { writers, atOnce } = await studio('One note', 'anna', 'ben');
  const [anna, ben] = writers;
  const books = ['b1', 'b2', 'b3'];
  const [cover, story] = [200, 40_000].map(count => 'Lorem ipsum. '.repeat(count));
  const book = `${cover}Once ${story}Once more. ${cover}`;
  await atOnce(() =>
    anna.doc.transact('Books', () => {
      for (const id of books) anna.doc.insert(createText(book, 9, 9, { id }), anna.doc.layers[0].id);
    }),
  );
  await atOnce(() =>
    anna.doc.transact('Replace', () => {
      for (const id of books) anna.doc.update(id, { text: book.replaceAll('Once', 'Twice') });
    }),
  );
  for (const { doc } of [anna, ben])
    expect(books.map(id => (doc.get(id) as TextNode).text.match(/Once|Twice/g))).toEqual(
      books.map(() => ['Twice', 'Twice']),
    );
});
