import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { catchDownloads } from '../../../test/fixtures/downloads';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { drawPdf } from '../../../test/fixtures/pdf-renderer';
import { installIO } from '../../io/install';
import type { App } from '../../shell/app/app';
import { closeOpenDialogs } from '../../shell/ui/dialogs';
import { installOutputCommands } from '../output-commands';
import { installOutputPresets } from '../presets/install';

let app: App;
let files: Map<string, Blob>;

beforeEach(async () => {
  app = await openApp(app => {
    installIO(app);
    installOutputCommands(app);
    installOutputPresets(app);
  });
  files = catchDownloads();
});
afterEach(async () => {
  await closeOpenDialogs();
  vi.restoreAllMocks();
  app.destroy();
});

const inDialog = () => page.elementLocator(topDialog()!);
const field = (label: string) => inDialog().getByLabelText(label, { exact: true });
const tab = (name: string) => userEvent.click(inDialog().getByRole('tab', { name }));
const errorText = () => topDialog()?.querySelector('[role=alert]')?.textContent;
const titled = (title: string) =>
  vi.waitFor(() => expect(topDialog()?.querySelector('.dialog-title')?.textContent).toBe(title));

/**
 * Starts the export of a square. Resolves when the options are shown, with a promise for the end of the
 * export.
 */
async function exportSquare(color = '#ff0000'): Promise<{ done: Promise<unknown> }> {
  app.addDocument(drawing(rectPath('a', 0, 0, 100, 100, { fill: { type: 'solid', color } })));
  app.prefs.set('io.exportAs', { format: 'pdf', useArtboards: false, range: 'all', dest: 'device' });
  const done = app.commands.run('file.exportAs');
  await pressInDialog('Export');
  await titled('PDF Options');
  return { done };
}

test('a file is protected by a password that nothing remembers', async () => {
  const { done } = await exportSquare();
  await tab('Security');
  await userEvent.click(field('Require a password to open the document'));
  await tab('General');
  await pressInDialog('Export PDF');
  await vi.waitFor(() =>
    expect(errorText()).toBe('Enter the password to open the document, or turn the password off.'),
  );
  expect(document.activeElement).toBe(field('Document open password').element());
  await userEvent.keyboard('secret');
  await userEvent.selectOptions(field('PDF preset'), 'Small File');
  expect(field('Document open password')).toHaveValue('secret');
  await userEvent.click(field('Require a password to open the document'));
  expect(field('PDF preset')).toHaveValue('');
  await pressInDialog('Export PDF');
  await done;
  const bytes = new Uint8Array(await [...files.values()][0].arrayBuffer());
  await expect(drawPdf(bytes, 1)).rejects.toThrow('password');
  const { data, width } = await drawPdf(bytes, 1, 'secret');
  expect([...data.slice(4 * (50 * width + 50)).slice(0, 3)]).toEqual([255, 0, 0]);
  expect(app.prefs.get('io.opts.pdf')).toMatchObject({
    requireOpen: true,
    openPassword: '',
    jpegQuality: 0.5,
  });
});

test('a standard decides what can still be chosen, and its files keep the rules', async () => {
  const notify = vi.spyOn(app, 'notify');
  const { done } = await exportSquare();
  await userEvent.selectOptions(field('Standard'), 'PDF/X-4');
  const versions = field('Compatibility').element() as HTMLSelectElement;
  expect([...versions.options].map(({ value }) => value)).toEqual(['1.6', '1.7']);
  await userEvent.selectOptions(field('Standard'), 'PDF/X-1a:2001');
  expect(versions.disabled && versions.selectedOptions[0].label).toBe('PDF 1.3');
  await tab('Output');
  const destinations = field('Destination').element() as HTMLSelectElement;
  expect(field('Color conversion')).toBeDisabled();
  expect([...destinations.options].every(({ value }) => value.startsWith('cmyk:'))).toBe(true);
  await tab('Advanced');
  expect(field('Flatten transparency')).toBeChecked();
  await tab('Security');
  expect(field('Restrict editing and printing')).toBeDisabled();
  await pressInDialog('Export PDF');
  await done;
  const text = await [...files.values()][0].text();
  expect(text).toContain('PDF/X-1a:2001');
  expect(notify.mock.calls.flat().join()).not.toContain('compliant');
});

test.each([
  ['#000000', true],
  ['#ff0000', false],
])('whether a press mixes the black of %s is told before', async (color, warns) => {
  const { done } = await exportSquare(color);
  await userEvent.selectOptions(field('Standard'), 'PDF/X-1a:2001');
  expect(topDialog()!.textContent.includes('in all four inks')).toBe(warns);
  await pressInDialog('Cancel');
  await done;
});

test('presets are made in the same dialog', async () => {
  const run = app.commands.run('edit.pdfPresets');
  await titled('PDF Presets');
  await userEvent.click(inDialog().getByRole('button', { name: 'New…' }));
  await titled('PDF Preset Options (New)');
  await userEvent.fill(field('Preset name'), 'Small File');
  await pressInDialog('OK');
  expect(errorText()).toBe('A preset named "Small File" already exists.');
  await userEvent.fill(field('Preset name'), 'Mine');
  await tab('Compression');
  await userEvent.fill(field('Downsample to (ppi)'), '600');
  await pressInDialog('OK');
  await titled('PDF Presets');
  await pressInDialog('OK');
  await run;
  expect(app.prefs.get('pdfPresets')!.Mine).toMatchObject({ downsamplePpi: 600, downsampleAbove: 600 });
});
