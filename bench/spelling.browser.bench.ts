import { it } from 'vitest';
import { nextTask } from '../src/base/time-slices';
import { createText } from '../src/core/document/create-node';
import type { TextNode } from '../src/core/document/node';
import { loadSpellDictionary } from '../src/engines/type/spelling/dictionaries';
import { installType } from '../src/type/install';
import { installTypography } from '../src/typography/install';
import { IssueCache } from '../src/typography/proofing/spelling/issue-cache';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { bestTime, onThisMachine, report } from './measure';

const WORDS = 50_000;
const A_PARAGRAPH = 100;

/** Creates a text of dictionary words with hardly any repeated ones. Every twentieth word is misspelled. */
function longText(words: readonly string[]): string {
  const step = Math.max(1, Math.floor(words.length / WORDS));
  return Array.from({ length: WORDS }, (_, i) => {
    const word = words[(i * step) % words.length];
    const end = i % A_PARAGRAPH === A_PARAGRAPH - 1 ? '\n' : ' ';
    return (i % 20 ? word : `${word}xq`) + end;
  }).join('');
}

it('checks a long text', async () => {
  const dictionary = await loadSpellDictionary('en-US');
  const text = createText(longText([...dictionary.words.keys()]), 0, 0, { id: 'text' });
  const hand = await startHand(drawing(text), app => {
    installType(app);
    installTypography(app);
  });
  const { editor } = hand;
  const cache = IssueCache.of(editor);
  const node = () => editor.doc.get('text') as TextNode;

  // Lays out the text first, which takes a second and isn't part of spell checking.
  hand.app.views.get(editor)!.renderNow();
  await nextTask();
  const slices: number[] = [];
  let checking = true;
  const watch = (async () => {
    const { port1, port2 } = new MessageChannel();
    for (let last = performance.now(); checking; ) {
      await new Promise(resolve => {
        port1.onmessage = resolve;
        port2.postMessage(null);
      });
      const now = performance.now();
      if (now - last > 1) slices.push(now - last);
      last = now;
    }
  })();
  const start = performance.now();
  const found = new Promise<void>(resolve => {
    editor.on('overlay', () => cache.spellingIssuesOf(node()).length && resolve());
  });
  cache.refresh();
  cache.spellingIssuesOf(node());
  await found;
  const whole = performance.now() - start;
  checking = false;
  await watch;
  slices.sort((a, b) => a - b);

  let typed = 0;
  const key = await bestTime(() => {
    editor.doc.transact('Typing', () =>
      editor.doc.update('text', { text: `${node().text.slice(0, 900)}${typed++}${node().text.slice(900)}` }),
    );
    const before = performance.now();
    cache.refresh();
    cache.spellingIssuesOf(node());
    return performance.now() - before;
  });
  hand.close();
  report(`Spelling of ${WORDS} words`, [
    { name: 'the first check', ms: whole, baseline: onThisMachine(2000), bound: 1 },
    {
      name: 'a slice of it, the median',
      ms: slices[slices.length >> 1],
      baseline: onThisMachine(8),
      bound: 1,
    },
    { name: 'the longest, with what else the page does', ms: slices.at(-1)!, baseline: onThisMachine(8) },
    { name: 'after a key press, with the edit', ms: key, baseline: onThisMachine(8), bound: 1 },
  ]);
});
