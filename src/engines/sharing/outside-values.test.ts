import { describe, expect, it } from 'vitest';
import { sanitizePresence } from './presence';
import type { DocumentComments } from './records';
import { parseShareLink, shareLink } from './share-link';
import { soundComments } from './sound-comments';

const PAGE = 'http://127.0.0.1:4680/?draft#key=old';

describe('a link to a shared drawing', () => {
  it('leads to the same place wherever it is opened', () => {
    const place = { room: 'd1_x-2', invite: 'ab12' };
    const link = shareLink(place, PAGE);
    expect(link).toBe('http://127.0.0.1:4680/?draft#server=127.0.0.1%3A4680&doc=d1_x-2&invite=ab12');
    expect(parseShareLink(link, PAGE)).toEqual(place);
    expect(parseShareLink('#server=127.0.0.1:4680&doc=a', PAGE)).toEqual({ room: 'a' });
  });

  it.each([
    'http://127.0.0.1:4680/',
    '#server=127.0.0.1:4680&doc=a.b',
    '#server=127.0.0.1:4681&doc=a',
    '#server=thief.example&doc=a',
    '#doc=a',
    'http://',
  ])('is not %s', link => expect(parseShareLink(link, PAGE)).toBeNull());
});

it('presence keeps what can be shown of it', () => {
  const selection = ['a', 5, 'b c', ...Array.from({ length: 200 }, (_, i) => `n${i}`)];
  const given = {
    cursor: { x: 1, y: 2, name: 'x' },
    view: { x: 1 },
    following: 's1',
    commenting: 1,
    selection,
  };
  const shown = sanitizePresence(given);
  expect(shown).toEqual({ cursor: { x: 1, y: 2 }, following: 's1', selection: expect.any(Array) });
  expect(shown.selection).toHaveLength(100);
  expect(sanitizePresence(null)).toEqual({});
});

it('comments of a file keep what can be shown of them', () => {
  const author = { id: 'local', name: 'You' };
  const message = { id: 'm', author, text: 'Larger!', created: 2 };
  const thread = {
    id: 't',
    created: 1,
    author,
    anchor: { x: 1, y: 2 },
    resolved: false,
    messages: { m: message },
  };
  const comments = { threads: { t: thread }, seen: 5 } as DocumentComments;
  expect(soundComments(comments)).toBe(comments);
  const bad = {
    seen: 5,
    threads: {
      t: { ...thread, messages: { m: message, n: { ...message, id: 'n', text: { html: '' } }, o: null } },
      u: { ...thread, id: 'u', anchor: { x: 'left' } },
      v: { ...thread, id: 'other' },
      w: 7,
    },
  };
  expect(soundComments(bad)).toEqual(comments);
  expect([soundComments([]), soundComments({ threads: [] })]).toEqual([null, { threads: {} }]);
});
