/*
 * Checks that SpellingWalk keeps its place while the text changes, first through its own
 * replacements and then through remote writes. The dictionary holds just "a" and "fox", so the
 * other words are issues.
 */
import { beforeAll, expect, test } from 'vitest';
import { drawing } from '../../../../test/fixtures/drawing';
import { createText } from '../../../core/document/create-node';
import type { Node } from '../../../core/document/node';
import { Preferences } from '../../../core/document/preferences';
import type { Editor } from '../../../core/editor/editor';
import { dictionarySource, loadSpellDictionary } from '../../../engines/type/spelling/dictionaries';
import type { App } from '../../../shell/app/app';
import { documentTexts } from '../texts/document-texts';
import { SpellingWalk } from './spelling-walk';

beforeAll(async () => {
  dictionarySource.read = async file => (file.endsWith('.dic') ? 'a\nfox' : '');
  await loadSpellDictionary('en-US');
});

/**
 * The stub editor has only a document and an emit that does nothing.
 */
function startWalk(text: string) {
  const doc = drawing(createText(text, 0, 0, { id: 'a' }));
  const editor = { doc, emit() {} } as unknown as Editor;
  const walk = new SpellingWalk({ prefs: new Preferences(null), editor } as unknown as App, editor);
  walk.start(documentTexts(doc));
  return { doc, walk };
}

test('no word is passed over when earlier ones become shorter', () => {
  const { walk } = startWalk('foxxxxxxx a foxxxxxxx qq a');
  walk.next();
  walk.ignore();
  expect(walk.next()?.issue.start).toBe(12);
  // The first word was ignored but is replaced too. The second ended at 21, and two replacements
  // from 9 to 3 letters move that to 21 - 12 = 9, so "qq" at 10 is still ahead.
  walk.changeAll('fox');
  expect(walk.next()?.issue).toMatchObject({ word: 'qq', start: 10 });
  expect(walk.changes).toBe(2);
});

test('words are changed and passed where they stand by then, while others write in the text', () => {
  const { doc, walk } = startWalk('foxx a foxy qq');
  // Replaces the whole text as a collaborator's write would.
  const write = (text: string) => doc.applyRemote(new Map([['a', { ...doc.get('a')!, text } as Node]]));
  walk.next();
  write('a fox a foxx a foxy qq');
  walk.change('fox');
  expect(doc.get('a')).toHaveProperty('text', 'a fox a fox a foxy qq');
  expect(walk.next()?.issue.word).toBe('foxy');
  walk.ignore();
  write('a a fox a fox a foxy qq');
  expect(walk.next()?.issue.word).toBe('qq');
  write('a a fox a fox a foxy');
  // "qq" is gone by now, so this changes nothing, and the ignored "foxy" isn't reported again.
  walk.change('a');
  expect(walk.next()).toBeNull();
});
