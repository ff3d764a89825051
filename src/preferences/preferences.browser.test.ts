import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawing } from '../../test/fixtures/drawing';
import { type Hand, startHand } from '../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { applyPreferencesToPage } from './apply-preferences';
import { openPreferences } from './preferences-dialog';

let hand: Hand;
beforeEach(async () => {
  hand = await startHand(drawing());
});
afterEach(() => {
  document.documentElement.removeAttribute('style');
  hand.close();
});

const open = (section?: string) => {
  const closed = openPreferences(hand.app, { section });
  return { closed, dialog: topDialog()! };
};
const field = (dialog: HTMLElement, label: string) => {
  const caption = [...dialog.querySelectorAll('label')].find(each => each.textContent === label)!;
  return (caption.control ?? caption.querySelector('input')) as HTMLInputElement;
};
function enter(dialog: HTMLElement, label: string, text: string): void {
  const input = field(dialog, label);
  input.value = text;
  input.dispatchEvent(new Event('input', { bubbles: true }));
}
const shown = (dialog: HTMLElement) =>
  [...dialog.querySelectorAll<HTMLElement>('.preference-panel')]
    .filter(panel => !panel.hidden)
    .map(panel => panel.ariaLabel);

test('values are stored on OK, lengths in points, and reach document and windows in one step', async () => {
  const { app, editor, steps } = hand;
  const { closed, dialog } = open('general');
  enter(dialog, 'Keyboard Increment', '2 mm');
  enter(dialog, 'Number of Recent Files', '7.6');
  enter(dialog, 'Gridline every', '36');
  field(dialog, 'Disable Auto Add/Delete').click();
  field(dialog, 'Grids In Back').click();
  expect(app.prefs.get('keyboardIncrement')).toBe(1);
  await pressInDialog('OK');
  expect(await closed).toBe(true);
  expect(app.prefs.get('keyboardIncrement')).toBeCloseTo((2 * 72) / 25.4, 9);
  expect([app.prefs.get('recentFilesMax'), app.prefs.get('autoAddDelete')]).toEqual([8, false]);
  expect(editor.doc.root.grid).toEqual({ spacing: 36, subdivisions: 8 });
  expect(editor.viewOptions.gridInFront).toBe(true);
  expect(steps()).toEqual(['Preferences']);
});

test('a view-only document keeps its grid, everything else is applied', async () => {
  const { app, editor } = hand;
  editor.doc.readOnly = true;
  const { closed, dialog } = open('guides');
  enter(dialog, 'Gridline every', '36');
  await userEvent.selectOptions(dialog.querySelector('#preferences-guides select')!, 'green');
  await pressInDialog('OK');
  await closed;
  expect(editor.doc.root.grid.spacing).toBe(72);
  expect([app.prefs.get('gridSpacing'), app.prefs.get('guideColor')]).toEqual([36, 'green']);
  expect(document.documentElement.style.getPropertyValue('--guide-color')).toBe('#30c26b');
});

test('a wrong value is shown with its range, wherever it stands', async () => {
  const { closed, dialog } = open('selection');
  enter(dialog, 'Tolerance (px)', '9');
  dialog.querySelector<HTMLElement>('[aria-controls="preferences-ui"]')!.click();
  await pressInDialog('OK');
  expect(dialog.querySelector('.form-error')!.textContent).toBe(
    'Enter a valid value for Tolerance (px) (1 to 8).',
  );
  expect(shown(dialog)).toEqual(['Selection & Anchor Display']);
  expect(document.activeElement).toBe(field(dialog, 'Tolerance (px)'));
  await pressInDialog('Cancel');
  expect(await closed).toBe(false);
  expect(hand.app.prefs.get('selectionTolerance')).toBe(3);
});

test('a search shows matching lines of all sections', async () => {
  hand.app.menuSources.set('recentFonts', () => []);
  const { closed, dialog } = open('files');
  const search = dialog.querySelector<HTMLInputElement>('input[type=search]')!;
  await userEvent.fill(search, 'recent f');
  expect(shown(dialog)).toEqual(['Type', 'File Handling']);
  const isHidden = (label: string) => !!field(dialog, label).closest('[hidden]');
  expect(['Number of Recent Files', 'Interval (minutes)'].map(isHidden)).toEqual([false, true]);
  await userEvent.fill(search, 'no such thing');
  expect(shown(dialog)).toEqual([]);
  await userEvent.fill(search, '');
  expect(shown(dialog)).toEqual(['File Handling']);
  await pressInDialog('Cancel');
  await closed;
});

test('brightness is tried out at once and taken back by Cancel; colors can be custom', async () => {
  const { prefs } = hand.app;
  prefs.set('theme', 'light');
  prefs.set('guideColor', '#123456');
  const { closed, dialog } = open('guides');
  const color = dialog.querySelector<HTMLInputElement>('#preferences-guides input[type=color]')!;
  expect([color.value, color.hidden]).toEqual(['#123456', false]);
  dialog.querySelector<HTMLElement>('[aria-label="Dark"]')!.click();
  expect(document.documentElement.dataset.brightness).toBe('dark');
  await pressInDialog('Cancel');
  await closed;
  expect([document.documentElement.dataset.brightness, prefs.get('theme')]).toEqual(['light', 'light']);
});

test('a reset asks first and then restores the defaults', async () => {
  const { prefs } = hand.app;
  prefs.set('undoLevels', 50);
  prefs.set('scaleStrokes', true);
  applyPreferencesToPage(hand.app);
  expect(hand.editor.doc.historyLimit).toBe(50);
  const { closed } = open();
  await pressInDialog('Reset Preferences');
  await vi.waitUntil(() => topDialog()?.textContent?.includes('Restore all'));
  await pressInDialog('Reset');
  expect(await closed).toBe(true);
  expect([prefs.get('undoLevels'), prefs.get('scaleStrokes'), hand.editor.doc.historyLimit]).toEqual([
    200,
    false,
    200,
  ]);
});
