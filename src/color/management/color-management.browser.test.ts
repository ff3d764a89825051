import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import type { Document } from '../../core/document/document';
import type { PathNode, RootRecord } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { clipboardStore } from '../../editing/operations/clipboard-hooks';
import { colorConverter } from '../../engines/paint/color';
import { writeTiff } from '../../engines/pictures/write-tiff';
import { decodeBesidePage } from '../../io/pictures/decode-beside-page';
import { colorSliders } from '../../paint/color/color-sliders';
import type { App } from '../../shell/app/app';
import { installViewAndWindow } from '../../shell/workspace/install';
import { editingCommands } from '../../tools/commands/editing-commands';
import { installColorManagement, installPastePolicy } from '../install';
import { initColorManagement } from './color-engine';
import { DEFAULT_COLOR_SETTINGS } from './color-settings';

let app: App;
beforeEach(async () => {
  app = await openApp(each => {
    each.commands.register(editingCommands());
    installPastePolicy(each);
    installViewAndWindow(each);
    installColorManagement(each);
  });
});
afterEach(() => {
  for (const dialog of document.querySelectorAll('dialog')) dialog.remove();
  clipboardStore.data = null;
  app.destroy();
});

const ask = (settings: object) =>
  app.prefs.set('colorSettings', { ...DEFAULT_COLOR_SETTINGS, askOpen: true, askPaste: true, ...settings });

/** An orange spot ink next to a blue of process inks. */
function artwork(root: Partial<RootRecord> = {}): Document {
  const paint = { type: 'solid', color: '#ff6600' } as const;
  const doc = drawing(
    rectPath('spot', 0, 0, 200, 400, { fill: { ...paint, swatchId: 'ink' } }),
    rectPath('blue', 200, 0, 200, 400, { fill: { type: 'solid', color: '#2040ff' } }),
  );
  const swatches = [{ id: 'ink', name: 'Warm', paint, spot: true, global: true } as const];
  doc.nodes.set('root', { ...doc.root, swatches: [...swatches], ...root });
  return doc;
}

const colorAt = (editor: Editor, x: number, y: number) => {
  const { actx } = app.views.get(editor)!;
  const at = editor.view.toScreen(x, y);
  const [r, g, b] = actx.getImageData(at.x * editor.view.dpr, at.y * editor.view.dpr, 1, 1).data;
  return [r, g, b].join();
};
const shown = (editor: Editor) => [colorAt(editor, 100, 200), colorAt(editor, 300, 200)];

test('a proof shows what files print of soft black, and of light on black', async () => {
  const black = { fill: { type: 'solid', color: '#000000' } } as const;
  const doc = drawing(
    rectPath('soft', 0, 0, 200, 400, { ...black, opacity: 0.4 }),
    rectPath('black', 200, 0, 200, 400, black),
    rectPath('light', 200, 0, 200, 400, { fill: { type: 'solid', color: '#4d4d4d' }, blendMode: 'screen' }),
  );
  doc.nodes.set('root', { ...doc.root, colorMode: 'CMYK' });
  const editor = app.addDocument(doc);
  await vi.waitFor(() => expect(shown(editor)).toEqual(['153,153,153', '77,77,77']));
  await app.commands.run('view.proofColors');
  // 40% black ink on the document's press.
  await vi.waitFor(() => expect(colorAt(editor, 100, 200)).toBe('175,174,174'));
  const [light] = colorAt(editor, 300, 200).split(',').map(Number);
  expect(Math.abs(light - 77)).toBeLessThan(4);
});

test('grays of a document that is older than the profiles become as dark as these say', () => {
  const doc = drawing();
  const paint = { type: 'solid', color: '#4d4d4d', mode: 'cmyk', cmyk: { c: 0, m: 0, y: 0, k: 70 } } as const;
  doc.nodes.set('root', { ...doc.root, colorMode: 'CMYK', swatches: [{ id: 'gray', name: 'Gray', paint }] });
  app.addDocument(doc);
  initColorManagement(app);
  expect(doc.root.swatches).toMatchObject([{ paint: { color: '#6a6869', cmyk: { k: 70 } } }]);
  expect(doc.canUndo).toBe(false);
});

test('plates are shown one by one, a proof is dull, and without them all is as before', async () => {
  const editor = app.addDocument(artwork());
  const plain = ['255,102,0', '32,64,255'];
  await vi.waitFor(() => expect(shown(editor)).toEqual(plain));
  app.openPanel('separations');
  const press = async (name: string, altKey = false) => {
    const button = await vi.waitFor(() => {
      const found = document.querySelector<HTMLElement>(`[aria-label="${name}"]`);
      if (!found) throw new Error(`No ${name}`);
      return found;
    });
    button.dispatchEvent(new MouseEvent('click', { altKey, bubbles: true }));
  };
  await press('Hide Warm plate');
  await vi.waitFor(() => expect(shown(editor)[0]).toBe('255,255,255'));
  expect(shown(editor)[1]).not.toBe('255,255,255');
  await press('Show Warm plate', true);
  await vi.waitFor(() => expect(shown(editor).join(' ')).toMatch(/^255,\d+,0 255,255,255$/));
  // Simulates the preview of a color slider for many objects.
  editor.setRepaint({ ids: new Set(['spot']), change: () => ({ type: 'solid', color: '#0000ff' }) });
  await vi.waitFor(() => expect(shown(editor)[0]).toBe('255,255,255'));
  editor.setRepaint(null);
  editor.setViewOption('separations', { on: false });
  await vi.waitFor(() => expect(shown(editor)).toEqual(plain));

  await app.commands.run('view.proofColors');
  await vi.waitFor(() => expect(shown(editor)[1]).toMatch(/,1\d\d$/));
  expect(app.views.get(editor)!.art.style.filter).toBe('');
  await app.commands.run('view.proofColors');
  await vi.waitFor(() => expect(shown(editor)).toEqual(plain));
});

test('the ink under a pointer that rests is told anew when the artwork changes', async () => {
  const editor = app.addDocument(
    drawing(rectPath('a', 0, 0, 400, 400, { fill: { type: 'solid', color: '#ffffff' } })),
  );
  app.openPanel('separations');
  editor.setViewOption('separations', { on: true });
  const yellow = () => document.querySelector('[data-plate="y"] output')?.textContent;
  await vi.waitFor(() => expect(yellow()).toBe(''));
  app.setPointerStatus?.({ x: 200, y: 200 } as ToolEvent);
  await vi.waitFor(() => expect(yellow()).toBe('0%'));
  editor.doc.transact('Paint', () => editor.doc.update('a', { fill: { type: 'solid', color: '#ffff00' } }));
  await vi.waitFor(() => expect(Number.parseInt(yellow()!, 10)).toBeGreaterThan(80));
});

test('panels follow when the working spaces change', async () => {
  const editor = app.addDocument(artwork());
  app.openPanel('separations');
  editor.setViewOption('separations', { on: true });
  await vi.waitFor(() => expect(shown(editor)[1]).not.toBe('32,64,255'));
  const [, printed] = shown(editor);
  const press = () => document.querySelector('.plates-profile')?.textContent;
  await vi.waitFor(() => expect(press()).toContain('Coated Web Press'));
  const sliders = colorSliders({ mode: 'cmyk' });
  const inksOf = (color: string) => {
    sliders.setColor({ color });
    return sliders.values.map(Math.round);
  };
  const coated = inksOf('#2040ff');
  ask({ cmyk: 'newsprint' });
  await vi.waitFor(() => expect(press()).toBe('Profile: Newsprint (240% ink). Ink limit 240%.'));
  expect(inksOf('#2040ff')).not.toEqual(coated);
  await vi.waitFor(() => expect(shown(editor)[1]).not.toBe(printed));
});

test('black ink shows on the black plate alone', async () => {
  const black = { type: 'solid', color: '#231f20', cmyk: { c: 0, m: 0, y: 0, k: 100 } } as const;
  const doc = artwork();
  doc.transact('Fill', () => doc.update('blue', { fill: black }));
  const editor = app.addDocument(doc);
  const options = { on: true, single: true, usedOnly: false };
  for (const [plate, expected] of Object.entries({ c: '255,255,255', m: '255,255,255', k: '0,0,0' })) {
    const hidden = ['c', 'm', 'y', 'k', 'ink'].filter(id => id !== plate);
    editor.setViewOption('separations', { ...options, hidden });
    await vi.waitFor(() => expect(shown(editor)).toEqual(['255,255,255', expected]));
  }
  editor.setViewOption('separations', { ...options, hidden: [] });
  const { inkReadout } = await import('../separations/ink-readout');
  const read = () => {
    const { c, m, y, k } = inkReadout(app, editor, 300, 200);
    return [c, m, y, k];
  };
  expect(read()).toEqual([0, 0, 0, 100]);
  // Half of a converted color has half of its inks, regardless of how the canvas blends.
  doc.transact('Fill', () => doc.update('blue', { fill: { type: 'solid', color: '#2040ff' } }));
  const whole = read();
  doc.transact('Opacity', () => doc.update('blue', { opacity: 0.5 }));
  for (const [i, amount] of read().entries()) expect(Math.abs(amount - whole[i] / 2)).toBeLessThan(1);
  doc.transact('Fill', () => doc.update('blue', { opacity: 1, fill: black }));
  editor.setViewOption('separations', { on: false });
  await vi.waitFor(() => expect(shown(editor)).toEqual(['255,102,0', '35,31,32']));
});

test('the user decides about opened and pasted colors of other profiles', async () => {
  ask({ askMissing: true });
  const file = { kind: 'import', format: 'native', name: 'Poster' } as const;
  const opened = app.addDocument(artwork({ colorProfile: 'p3' }), { file });
  await vi.waitFor(() =>
    expect(topDialog()?.textContent).toContain('Profile Mismatch“Poster” uses Display P3'),
  );
  await pressInDialog('OK');
  await vi.waitFor(() => expect(topDialog()).toBeUndefined());
  expect([opened.doc.root.colorProfile, opened.doc.dirty]).toEqual(['p3', false]);
  opened.select(['blue']);
  await app.commands.run('edit.copy');

  const { doc } = app.newDocument();
  const before = doc.nodes.size;
  const canceled = app.commands.run('edit.pasteInPlace');
  await pressInDialog('Cancel');
  expect([await canceled, doc.nodes.size]).toEqual([false, before]);
  const pasted = app.commands.run('edit.pasteInPlace');
  await pressInDialog('OK');
  await pasted;
  const [id] = app.editor!.selection;
  expect((doc.get(id) as PathNode).fill).not.toMatchObject({ color: '#2040ff' });

  app.addDocument(artwork({ colorProfile: 'icc:0123' }), { file });
  await vi.waitFor(() =>
    expect(topDialog()?.textContent).toContain('names a RGB profile that is not available'),
  );
  topDialog()!.querySelector<HTMLInputElement>('[value="assign"]')!.click();
  await pressInDialog('OK');
  await vi.waitFor(() => expect(app.editor!.doc.root.colorProfile).toBe('srgb'));
});

test('a picture in printing inks looks as it did when it was written', async () => {
  const sky = [120, 160, 200, 255];
  const data = new Uint8ClampedArray([...sky, ...sky]);
  await vi.waitFor(() => expect(colorConverter.inkTable).toBeDefined());
  const tiff = await writeTiff({ width: 2, height: 1, data }, { mode: 'cmyk' });
  const { bytes } = (await decodeBesidePage(tiff, () => {}))!;
  const picture = await createImageBitmap(new Blob([bytes], { type: 'image/png' }));
  const context = document.createElement('canvas').getContext('2d')!;
  context.drawImage(picture, 0, 0);
  context.getImageData(0, 0, 1, 1).data.forEach((value, i) => {
    expect(Math.abs(value - sky[i])).toBeLessThan(6);
  });
});

test('OK in Spot Colors writes what was changed there, and nothing else', async () => {
  const { doc } = app.addDocument(artwork());
  const { root } = doc;
  let done = app.commands.run('color.spotColors');
  await pressInDialog('OK');
  await done;
  expect([doc.root, doc.undoStack]).toEqual([root, []]);
  done = app.commands.run('color.spotColors');
  await vi.waitFor(() => topDialog()!.querySelector<HTMLInputElement>('[value=cmyk]')!.click());
  await pressInDialog('OK');
  await done;
  expect(doc.root).toEqual({ ...root, spotColors: { definition: 'cmyk' } });
});
