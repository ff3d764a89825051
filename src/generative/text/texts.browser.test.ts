/*
 * Drives proofreading, translation and frame fitting in a browser against a scripted chat service,
 * then checks the document, its undo state and the messages on the page. Before each test a new
 * hand gets two texts, a short one with two runs and a long one in a small frame, and the short
 * one is selected. A test first scripts the answers, then starts a command, confirms its dialog if
 * there is one, and only then awaits the result. The last test needs no service and checks the
 * comparing and dividing of texts directly.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog } from '../../../test/fixtures/open-app';
import { platformWith, scriptedService } from '../../../test/fixtures/scripted-service';
import { createText } from '../../core/document/create-node';
import type { TextNode } from '../../core/document/node';
import { installType } from '../../type/install';
import { installGenerative } from '../install';
import { fitTextToFrame } from './fit-text';
import { proofreadText } from './proofread';
import { sendablePieces } from './text-prompts';
import { translateText } from './translate';
import { wordDiff } from './word-diff';

let hand: Hand;
/**
 * Looks the node up at each call, so an assertion sees the text as it is after the command and not
 * an earlier node.
 */
const text = (id = 'text') => hand.editor.doc.get(id) as TextNode;
/**
 * Takes the passage between the triple quotes that end a prompt, so that a scripted answer can be
 * derived from the text sent. The `s` flag lets it span several lines.
 */
const sent = (prompt: string) => /"""(.*)"""$/s.exec(prompt)![1];

beforeEach(async () => {
  const styled = createText('Big hedline\nsmal body , here', 50, 50, {
    id: 'text',
    runs: [{ len: 12, fontSize: 36 }, { len: 17 }],
  });
  // 80 words make 399 characters, far more than the frame of 100 by 60 holds, which gives the
  // fitting test something to shorten.
  const frame = createText('word '.repeat(80).trim(), 50, 100, {
    id: 'frame',
    kind: 'area',
    width: 100,
    height: 60,
  });
  hand = await startHand(drawing(styled, frame), app => {
    installType(app);
    installGenerative(app);
  });
  hand.app.user = { username: 'ada' };
  hand.editor.select(['text']);
});
afterEach(() => hand.close());

/**
 * Replaces the scripted service of the app, so a test can call it again to change the answers
 * midway. The returned list is the service's own record of requests, which a test can count or
 * empty.
 */
function answering(chat: (prompt: string) => unknown) {
  const service = scriptedService({ chat });
  hand.app.cirrane = platformWith(service);
  return service.asked;
}

it('corrections change only the words that were wrong, as one step', async () => {
  // The JSON comes inside a Markdown code fence, so this also covers unwrapping an answer before
  // it is parsed.
  answering(() => ({ text: '```json\n{"text": "Big headline\\nsmall body, here", "changes": []}\n```' }));
  // The promise isn't awaited yet, because the command finishes only after the button in its
  // dialog has been pressed.
  const done = proofreadText(hand.app);
  await pressInDialog('Apply Corrections');
  expect(await done).toBe(true);
  expect(text().text).toBe('Big headline\nsmall body, here');
  // "Big hedline" and its line break take 12 characters. The added letter makes the first run 13
  // long, and it keeps its size of 36.
  expect(text().runs!.map(({ len, fontSize }) => [len, fontSize])).toEqual([
    [13, 36],
    [16, undefined],
  ]);
  hand.editor.doc.undo();
  expect(text().text).toBe('Big hedline\nsmal body , here');
  // An answer equal to the text leaves nothing to correct, so the command returns false and no
  // dialog has to be confirmed.
  answering(prompt => JSON.stringify({ text: sent(prompt) }));
  expect(await proofreadText(hand.app)).toBe(false);
});

it('translations keep the look of each paragraph, and all of a long text', async () => {
  const translate = async () => {
    const done = translateText(hand.app);
    await pressInDialog('Translate');
    return done;
  };
  const asked = answering(prompt => sent(prompt).toUpperCase());
  expect(await translate()).toBe(true);
  expect([text().text, text().runs![0].len]).toEqual(['BIG HEDLINE\nSMAL BODY , HERE', 12]);
  // The 300 lines come to more than 12,000 characters, so that the text has to be sent in several
  // requests.
  const long = Array.from({ length: 300 }, (_, i) => `line ${i} of a very long text that goes on`).join('\n');
  hand.editor.doc.transact('Edit', () => hand.editor.doc.update('text', { text: long, runs: undefined }));
  // Forgets the requests of the first translation, so that the count below covers the long text
  // alone.
  asked.length = 0;
  expect(await translate()).toBe(true);
  expect(text().text).toBe(long.toUpperCase());
  expect(asked.length).toBeGreaterThan(1);
});

it('one refusal among several texts keeps what has come', async () => {
  hand.editor.select(['text', 'frame']);
  const refused = Object.assign(new Error('That is private.'), { code: 'moderation_flagged' });
  answering(prompt => (sent(prompt).startsWith('word') ? refused : sent(prompt).toUpperCase()));
  const done = translateText(hand.app);
  await pressInDialog('Translate');
  expect(await done).toBe(true);
  expect([text().text, text('frame').text.slice(0, 4)]).toEqual(['BIG HEDLINE\nSMAL BODY , HERE', 'word']);
  expect(document.body.textContent).toContain('1 text stays as it is. That is private.');
});

it('a late answer leaves alone what somebody has changed meanwhile', async () => {
  const { doc } = hand.editor;
  answering(() => {
    // The edit happens while the request is being answered, so the text no longer equals the copy
    // taken when the command started.
    doc.transact('By somebody else', () => doc.update('text', { text: 'New words', runs: undefined }));
    return 'Alte Worte';
  });
  const done = translateText(hand.app);
  await pressInDialog('Translate');
  expect(await done).toBe(false);
  expect(text().text).toBe('New words');
  expect(document.body.textContent).toContain('changed meanwhile');
});

it('texts are shortened until they fit their frames', async () => {
  hand.editor.select(['frame']);
  // Records the length that each prompt asks for. The first answer, of about 300 characters, is
  // still too long, so a second and smaller request must follow.
  const lengths: number[] = [];
  const asked = answering(prompt => {
    lengths.push(Number(/about (\d+) characters/.exec(prompt)![1]));
    return lengths.length < 2 ? 'long '.repeat(60) : 'short text';
  });
  expect(await fitTextToFrame(hand.app)).toBe(true);
  expect([asked.length, text('frame').text, lengths[1] < lengths[0]]).toEqual([2, 'short text', true]);
  const { doc } = hand.editor;
  // The answer is the same in both cases. Its quotation marks stay only where the original text
  // was a quotation itself.
  for (const [before, after] of [
    [`“${'word '.repeat(80)}”`, '“short words”'],
    ['word '.repeat(80), 'short words'],
  ]) {
    doc.transact('Quote', () => doc.update('frame', { text: before }));
    answering(() => '“short words”');
    await fitTextToFrame(hand.app);
    expect(text('frame').text).toBe(after);
  }
  doc.transact('Edit', () => doc.update('frame', { text: 'x'.repeat(7000) }));
  await expect(fitTextToFrame(hand.app)).rejects.toThrow('more than 6,000 characters');
});

it('a nonsensical answer changes nothing', async () => {
  answering(() => 'I cannot do that.');
  await expect(proofreadText(hand.app)).rejects.toThrow('unexpected form');
  expect(hand.editor.doc.canUndo).toBe(false);
  await vi.waitFor(() => expect(document.querySelector('.busy-notice')).toBeNull());
});

it('compares and divides texts', () => {
  expect(wordDiff('the cat sat', 'the dog sat').map(({ type, text }) => `${type}:${text}`)).toEqual([
    'same:the ',
    'del:cat',
    'ins:dog',
    'same: sat',
  ]);
  // The text has 31, 200 and 120 UTF-16 units in its three parts. The first piece must end at the
  // line break although 50 units would reach further, and no piece may end between the two halves
  // of an emoji.
  const long = `${'a'.repeat(30)}\n${'b c. '.repeat(40)}${'😀'.repeat(60)}`;
  const pieces = sendablePieces(long, 50);
  expect(pieces.join('')).toBe(long);
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThanOrEqual(50);
  expect(pieces[0]).toBe(`${'a'.repeat(30)}\n`);
  expect(pieces.some(piece => /[\ud800-\udbff]$/.test(piece))).toBe(false);
});
