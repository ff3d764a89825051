/*
 * Runs the flattener panel and the flatten command in a real browser, through the labels and
 * buttons that users see. Each test gets a new app with an opaque blue rectangle and a
 * half-transparent green one that overlaps it, so both count as affected. The expectations poll,
 * because loading, drawing and delayed updates finish later.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog } from '../../../test/fixtures/open-app';
import { installVectorEffects } from '../../effects/install';
import type { App } from '../../shell/app/app';
import { installOutputCommands } from '../output-commands';
import { installOutputPresets } from '../presets/install';

let app: App;

beforeEach(async () => {
  app = await openApp(app => {
    installVectorEffects(app);
    installOutputCommands(app);
    installOutputPresets(app);
  });
  const paint = (color: string) => ({ fill: { type: 'solid', color } as const });
  // The rectangles share the area from (100, 100) to (300, 200).
  app.addDocument(
    drawing(
      rectPath('a', 0, 0, 300, 200, paint('#0000ff')),
      rectPath('b', 100, 100, 300, 200, { ...paint('#00ff00'), opacity: 0.5 }),
    ),
  );
});
afterEach(() => app.destroy());

const preset = page.getByLabelText('Flattener preset');

test('the panel marks what a preset changes, and says when the artwork has changed since', async () => {
  app.openPanel('flattenerPreview');
  await expect.element(page.getByText('Rasterized Complex Regions: 0 regions.')).toBeVisible();
  await page.getByLabelText('Highlight').selectOptions('All Affected Objects');
  await expect.element(page.getByText('All Affected Objects: 2 objects.')).toBeVisible();
  const canvas = page.getByRole('img', { name: 'Flattener preview' }).element() as HTMLCanvasElement;
  // Reads the color of the pixel at the center and leaves out its alpha.
  const middle = () =>
    [...canvas.getContext('2d')!.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data].slice(0, 3);
  // This is #ff2a2a unmixed: affected paths are redrawn in solid red, without the veil that other
  // kinds of artwork get.
  await expect.poll(middle).toEqual([255, 42, 42]);

  // Without `b` nothing is transparent any more, but the count changes only after the refresh
  // below.
  app.editor!.doc.transact('Delete', () => app.editor!.doc.remove('b'));
  await expect.element(page.getByText('The document changed: Refresh to update.')).toBeVisible();
  await page.getByRole('button', { name: 'Refresh' }).click();
  await expect.element(page.getByText('All Affected Objects: 0 objects.')).toBeVisible();
});

test('other values are a preset of their own once they have a name', async () => {
  app.openPanel('flattenerPreview');
  await page.getByRole('button', { name: 'Show Options' }).click();
  await page.getByLabelText('Clip complex regions').click();
  // The empty value belongs to 'Custom', which any edited field selects.
  await expect.element(preset).toHaveValue('');
  app.dock.openPanelMenu('flattenerPreview', preset.element() as HTMLElement);
  await page.getByText('Save Flattener Preset...').click();
  // Accepts the name that the dialog suggests.
  await pressInDialog('OK');
  await expect.element(preset).toHaveValue('Flattener Preset 1');
  // Clipping is on in 'Medium Resolution', where the panel starts, so the one click turned it off.
  expect(app.prefs.get('flattenerPresets')!['Flattener Preset 1'].clipComplex).toBe(false);
});

test('artwork is flattened as a preset says, which is remembered', async () => {
  app.editor!.select(['a', 'b']);
  // Not awaited yet: the command finishes only after its dialog has been answered, so waiting here
  // would hang.
  const done = app.commands.run('object.flatten');
  await page.getByRole('dialog').getByLabelText('Preset').selectOptions('High Resolution');
  await expect.element(page.getByLabelText('Line art and text resolution (ppi)')).toHaveValue('1200');
  await pressInDialog('OK');
  expect(await done).toBe(true);
  expect(app.prefs.get('flattenTransparency')).toMatchObject({ balance: 100, lineArtPpi: 1200 });
  expect(app.editor!.doc.undoStack.at(-1)!.label).toBe('Flatten Transparency');
});
