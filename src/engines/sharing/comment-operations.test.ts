import { expect, it } from 'vitest';
import { applyCommentOps } from './comment-operations';
import type { CommentOp, DocumentComments } from './records';

const author = { id: 'ann', name: 'ann' };
const thread = { created: 1, author, anchor: { x: 0, y: 0 }, resolved: false };
const message = (text: string) => ({ author, text, created: 1 });

it('changes of comments make the same, sent together or one by one', () => {
  const ops: CommentOp[] = [
    { t: 'one', create: thread },
    { t: 'one', m: 'a', create: message('Larger') },
    { t: 'one', m: 'a', create: message('Twice') },
    { t: 'one', m: 'a', set: { text: 'Larger!' } },
    { t: 'gone', m: 'a', set: { text: 'Nowhere' } },
    { t: 'one', set: { resolved: true } },
    { t: 'one', m: 'b', create: message('Done') },
    { t: 'two', create: thread },
    { t: 'two', m: 'a', create: message('Secret') },
    { t: 'two', set: { deleted: true } },
  ];
  const together = applyCommentOps(null, ops);
  expect(together).toEqual(
    ops.reduce((comments: DocumentComments | null, op) => applyCommentOps(comments, [op]), null),
  );
  expect(together).toMatchObject({
    threads: {
      one: { resolved: true, messages: { a: { text: 'Larger!' }, b: { text: 'Done' } } },
      two: { deleted: true, messages: {} },
    },
  });
  expect(applyCommentOps(together, [ops[0], ops[1], ops[4]])).toBe(together);
});
