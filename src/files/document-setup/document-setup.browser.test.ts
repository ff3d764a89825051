/*
 * Drives the Document Setup dialog through its fields and buttons, then checks the document and
 * its undo stack. Each test gets a fresh app with the dialog already open on a 72 x 144 pt
 * document, and the app is destroyed afterwards.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import type { App } from '../../shell/app/app';
import { installFiles } from '../install';

let app: App;

beforeEach(async () => {
  app = await openApp(installFiles);
  app.newDocument({ width: 72, height: 144, artboards: 2, units: 'pt' });
  // Not awaited: the dialog's code loads on demand, so the wait for its title below tells when the
  // fields exist.
  void app.commands.run('file.documentSetup');
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Document Setup'));
});
afterEach(() => app.destroy());

const field = (label: string) => topDialog()!.querySelector<HTMLInputElement>(`[aria-label="${label}"]`)!;
/**
 * Setting `value` from code fires no event, so the event is dispatched by hand.
 */
function enter(label: string, text: string, event = 'input'): void {
  field(label).value = text;
  field(label).dispatchEvent(new Event(event, { bubbles: true }));
}
const shown = (...labels: string[]) => labels.map(label => field(label).value);
const steps = () => app.editor!.doc.undoStack.map(({ label }) => label);

it('shows what is set in another unit, and leaves what nobody changed', async () => {
  enter('Units', 'in', 'change');
  enter('Artboard', '1', 'change');
  expect(shown('Width', 'Height', 'Top')).toEqual(['1 in', '2 in', '0 in']);
  enter('Units', 'pt', 'change');
  await pressInDialog('OK');
  await vi.waitFor(() => expect(topDialog()).toBeUndefined());
  expect(steps()).toEqual([]);
});

it('stays open with a message until the values are right, and applies them in one step', async () => {
  enter('Top', '2 in');
  enter('Small caps size', '58,5 %');
  enter('Grid Colors', 'dark', 'change');
  // Changing one color of a pair turns the preset into `custom`, while color 1 keeps the `#999999`
  // of "Dark".
  enter('Grid color 2', '#123456');
  await pressInDialog('OK');
  expect(topDialog()!.querySelector('.form-error')!.textContent).toBe('Bleed must be between 0 and 72 pt.');
  expect([document.activeElement, shown('Right')]).toEqual([field('Top'), ['2 in']]);
  // A number without a unit counts as points here, and Right follows Top again.
  enter('Top', '9');
  await pressInDialog('OK');
  await vi.waitFor(() => expect(steps()).toEqual(['Document Setup']));
  expect(app.editor!.doc.root).toMatchObject({
    bleed: { top: 9, right: 9 },
    typeOptions: { smallCaps: 58.5 },
    transparencyGrid: { preset: 'custom', color1: '#999999', color2: '#123456' },
  });
});
