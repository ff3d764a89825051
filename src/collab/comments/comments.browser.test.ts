/*
 * Runs the comments in a real page, against an app that is started anew for each test with one
 * rectangle, 'logo', whose corner is at 100, 200 and whose size is 200 by 100. The tests act
 * through the controller, the document or real input, then check the controller's answers and the
 * elements on the page. Comments by others are written directly into the document, which is how
 * they get past the controller's own author.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import { applyCommentOps, newThreadOps } from '../../engines/sharing/comment-operations';
import type { DocumentComments } from '../../engines/sharing/records';
import type { App } from '../../shell/app/app';
import { installCollaboration } from '../install';
import type { CommentsController } from './comments-controller';

let hand: Hand;
let app: App;
let editor: Editor;
let comments: CommentsController;

beforeEach(async () => {
  hand = await startHand(drawing(rectPath('logo', 100, 200, 200, 100)), installCollaboration);
  ({ app, editor } = hand);
  comments = app.comments!;
});
afterEach(() => hand.close());

/**
 * The panel is loaded on demand, so its fields appear some time after the request. Throwing makes
 * waitFor try again until the field is there.
 */
const field = (label: string) =>
  vi.waitFor(() => {
    const found = document.querySelector<HTMLTextAreaElement>(`textarea[aria-label="${label}"]`);
    if (!found) throw new Error(`No field "${label}"`);
    return found;
  });

/** Adds a comment by another participant. */
function hearFromBen(text: string): void {
  const ben = { id: 'ben', name: 'Ben' };
  // The ids are built from the text, so 'mine?' gives the thread 'tmine?', and a text can be used
  // only once per document.
  const ops = newThreadOps(`t${text}`, `m${text}`, ben, text, { x: 0, y: 0 });
  const changed = applyCommentOps(editor.doc.comments as DocumentComments | null, ops);
  editor.doc.setComments(changed, { remote: true });
}

it('a pin goes along with its object, and stays where it was when that is deleted', () => {
  // The anchor stores the offset from the object's corner: 250 - 100 = 150 and 250 - 200 = 50.
  const id = comments.addThread('Right half', comments.anchorAt(250, 250, 'logo'))!;
  const pin = () => {
    const { x, y } = comments.pin(comments.thread(id)!);
    return [x, y].map(Math.round);
  };
  expect(pin()).toEqual([250, 250]);
  const { doc } = editor;
  const { anchors, ...small } = rectPath('logo', 0, 0, 20, 10);
  doc.transact('Move', () => doc.update('logo', { ...small, anchors }));
  // The corner is now at 0, 0, so the offset of 150, 50 is also the position. It isn't scaled,
  // although the object has shrunk to 20 by 10.
  expect(pin()).toEqual([150, 50]);
  // Exports delete objects from copies of the document.
  const written = doc.comments;
  // No editor shows this copy, so keepPlaces() returns early. The check with toBe proves that the
  // comments weren't even replaced by an equal record.
  const copy = drawing(rectPath('logo', 0, 0, 20, 10));
  copy.transact('Delete', () => copy.remove('logo'));
  expect(doc.comments).toBe(written);
  doc.transact('Delete', () => doc.remove('logo'));
  // The anchor was created with 250, 250 as its own position. keepPlaces() has overwritten that
  // with 150, 50 on deletion, so the pin doesn't jump back.
  expect(pin()).toEqual([150, 50]);
});

it('lists what the filter lets through under lasting numbers, and what was just opened or written', () => {
  const [first, second] = ['one', 'two'].map(text => comments.addThread(text, { x: 1, y: 1 })!);
  const numbers = () => comments.listed().map(({ number }) => number);
  comments.resolve(first);
  expect(numbers()).toEqual([2]);
  comments.setFilter('resolved');
  expect(numbers()).toEqual([1]);
  // The new thread is open and would be hidden by 'resolved', so addThread() switches to 'open'.
  // That leaves out the resolved thread 1 and lists 2 and 3.
  comments.addThread('three', { x: 1, y: 1 });
  expect([comments.filter, numbers()]).toEqual(['open', [2, 3]]);
  // Thread 1 is resolved and hidden by 'open', so open() switches to 'all'.
  comments.open(first);
  expect([comments.filter, numbers()]).toEqual(['all', [1, 2, 3]]);
  // This becomes thread 4, but it stays out of the list under "Mine" until the user has replied to
  // it.
  hearFromBen('mine?');
  comments.setFilter('all', true);
  expect(numbers()).toEqual([1, 2, 3]);
  const reply = comments.reply('tmine?', 'yes')!;
  expect(numbers()).toEqual([1, 2, 3, 4]);
  // Ben's message remains, so the thread does too, but a deleted reply no longer counts as the
  // user's.
  comments.remove('tmine?', reply);
  // This was the thread's only message, so the thread goes as well. 'three' moves up from 3 to 2,
  // and Ben's thread, now 3, is filtered out, which leaves 1 and 2.
  comments.remove(second, Object.keys(comments.thread(second)!.messages)[0]);
  expect(comments.threads().map(({ id }) => id)).not.toContain(second);
  expect(numbers()).toEqual([1, 2]);
});

it('goes on with what was begun in a document, and never in another one', async () => {
  const other = comments.addThread('Another', { x: 5, y: 5 })!;
  comments.startDraft({ x: 10, y: 10 });
  await userEvent.type(await field('New comment'), 'For this client');
  app.addDocument(Document.create());
  expect(document.querySelector('textarea[aria-label="New comment"]')).toBeNull();
  comments.startDraft({ x: 10, y: 10 });
  expect((await field('New comment')).value).toBe('');
  app.activate(editor);
  // Opening a thread drops a draft without text. This one has text, so it must still be there.
  comments.open(other);
  expect((await field('New comment')).value).toBe('For this client');
});

it('leaves the field in which somebody writes in the page while others comment', async () => {
  const id = comments.addThread('Mine', { x: 1, y: 1 })!;
  comments.open(id);
  const reply = await field('Reply to comment 1');
  reply.focus();
  await userEvent.type(reply, 'Half a wo');
  const left = vi.fn();
  // Added after the typing, so it hears only what the arriving comments cause. Replacing the field
  // and focusing it again would also count as a failure.
  reply.addEventListener('blur', left);
  hearFromBen('a');
  hearFromBen('b');
  // Proves that the list was really redrawn, without which the next check would mean little.
  expect(document.querySelectorAll('.comment-thread')).toHaveLength(3);
  expect([document.activeElement, reply.value, left.mock.calls]).toEqual([reply, 'Half a wo', []]);
});

it('takes no more than a comment may hold, and says so', async () => {
  comments.startDraft({ x: 1, y: 1 });
  const draft = await field('New comment');
  draft.value = 'x'.repeat(2500);
  draft.focus();
  draft.select();
  await userEvent.copy();
  // An empty selection at the start makes the paste add to the text instead of replacing it: 2500
  // + 2500 would be 5000, which is cut to 4000.
  draft.setSelectionRange(0, 0);
  await userEvent.paste();
  expect(draft.value).toHaveLength(4000);
  expect(draft.closest('.comment-composer')!.textContent).toContain('The rest was left out.');
});

it('a press on a pin opens its thread, whatever tool is in hand', async () => {
  comments.addThread('Corner', comments.anchorAt(300, 200, 'logo'));
  comments.addThread('Middle', comments.anchorAt(200, 250, 'logo'));
  const press = ([x, y]: [number, number]) => {
    const { left, top } = app.canvasHost.getBoundingClientRect();
    const at = { clientX: left + x, clientY: top + y, pointerId: 1, isPrimary: true, pointerType: 'mouse' };
    const event = new PointerEvent('pointerdown', { ...at, button: 0, bubbles: true, cancelable: true });
    // The tool's handler is replaced, so the press has no effect there and only shows whether it
    // got through. A press that a pin takes never reaches it.
    const heard = vi.spyOn(hand.app.tool!, 'onPointerDown').mockImplementation(() => {});
    app.canvasHost.dispatchEvent(event);
    app.canvasHost.dispatchEvent(new PointerEvent('pointerup', { ...at, bubbles: true }));
    const toTool = heard.mock.calls.length > 0;
    heard.mockRestore();
    return toTool ? 'tool' : 'pin';
  };
  editor.select(['logo']);
  // The first two presses are 6 and 11 points to the right of and above their anchors, which is on
  // the pins. The third is exactly on the anchor of 'Middle', and goes to the tool.
  expect([press([306, 194]), press([211, 239]), press([200, 250])]).toEqual(['pin', 'pin', 'tool']);
});
