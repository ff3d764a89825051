/*
 * Runs the hyphenation dialogs in a whole app, from the command to the layout of a text on the
 * canvas. Each test starts a command, works in the dialog as a user would, and awaits the command
 * only after pressing OK, since it ends when the dialog closes. A new app is started for each
 * test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing } from '../../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../../test/fixtures/open-app';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { layoutText } from '../../../engines/type/layout/layout';
import { installPreferences } from '../../../preferences/install';
import { ensureTypeDefaults } from '../../../type/attributes/type-targets';
import { installType } from '../../../type/install';
import { installTypography } from '../../install';

let hand: Hand;

beforeEach(async () => {
  // The frame is too narrow for the long word, so the word has to break somewhere.
  const frame = { kind: 'area', width: 60, height: 200 } as const;
  const text = createText('an unhyphenatable', 50, 50, { id: 'text', ...frame });
  hand = await startHand(drawing({ ...text, para: { ...text.para, hyphenate: true } }), app => {
    installPreferences(app);
    installType(app);
    installTypography(app);
  });
});
afterEach(() => hand.close());

function addEntry(entry: string): void {
  const field = topDialog()!.querySelector<HTMLInputElement>('input[placeholder="ty-po-graph-ic"]')!;
  field.value = entry;
  // Setting the value fires no event. Without this one, the Add button would keep its old state
  // and Enter might do nothing.
  field.dispatchEvent(new Event('input'));
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
}

test('a word breaks as the user says, in texts that are there already', async () => {
  const lines = () => {
    const { lines, text } = layoutText(hand.editor.doc.get('text') as TextNode);
    return lines.map(({ start, end }) => text.slice(start, end));
  };
  const closed = hand.app.commands.run('type.hyphenationExceptions');
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('No exceptions for English: USA.'));
  addEntry('two words');
  // The rejected words stay in the field, so the help line still explains what is expected.
  expect(topDialog()!.textContent).toContain('Enter one word');
  addEntry('unhyph~enatable');
  await pressInDialog('OK');
  await closed;
  expect(hand.app.prefs.get('hyphenationExceptions')).toEqual({ 'en-US': ['unhyph-enatable'] });
  // The node was never edited, so the new break comes from the preference alone. Lines are slices
  // of the text itself, hence no hyphen after `unhyph`.
  expect(lines()).toContain('unhyph');
});

test('new type is set in the preferred language', async () => {
  const { app } = hand;
  const closed = app.commands.run('edit.preferences.hyphenation');
  // The dialog can have several selects, so the right one is found by its current value. Throwing
  // makes `waitFor` try again.
  const select = await vi.waitFor(() => {
    const found = [...(topDialog()?.querySelectorAll('select') ?? [])].find(({ value }) => value === 'en-US');
    if (!found) throw new Error('The section is not there yet');
    return found;
  });
  select.value = 'fr-FR';
  select.dispatchEvent(new Event('change'));
  await pressInDialog('OK');
  await closed;
  expect(ensureTypeDefaults(app).char.language).toBe('fr-FR');
  // With `none`, the language set before stays.
  app.prefs.set('defaultLanguage', 'none');
  expect(ensureTypeDefaults(app).char.language).toBe('fr-FR');
});
