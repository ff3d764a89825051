import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { SolidPaint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { addColorGroup, addSwatch, swatchesOf, swatchGroupsOf } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { installPaintPanels } from '../install';
import { invertColors, saturateDialog } from './edit-colors';
import { openRecolorDialog } from './recolor-dialog';

const solid = (color: string, more: Partial<SolidPaint> = {}): SolidPaint => ({
  type: 'solid',
  color,
  ...more,
});
let app: App;
let editor: Editor;

beforeEach(async () => {
  app = await openApp(installPaintPanels);
});
afterEach(() => app.destroy());

function open(doc: Document): void {
  editor = app.addDocument(doc);
  editor.select(doc.get('layer')!.children!);
}
const fill = (id: string) => (editor.doc.get(id)!.fill as SolidPaint).color;
const steps = () => editor.doc.undoStack.map(({ label }) => label);
const control = <E extends HTMLElement = HTMLInputElement>(label: string): Promise<E> =>
  vi.waitFor(() => {
    const found =
      topDialog()!.querySelector<E>(`[aria-label="${label}"]`) ??
      [...topDialog()!.querySelectorAll('label')]
        .find(each => each.textContent === label)
        ?.querySelector('input') ??
      document.getElementById(
        [...topDialog()!.querySelectorAll('label')].find(each => each.textContent === label)!.htmlFor,
      );
    return found as E;
  });
async function enter(label: string, value: string): Promise<void> {
  const field = await control(label);
  field.value = value;
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
}

describe('recoloring the selection', () => {
  beforeEach(() =>
    open(
      drawing(
        rectPath('red', 0, 0, 10, 10, { fill: solid('#ff0000') }),
        rectPath('blue', 20, 0, 10, 10, { fill: solid('#0000ff') }),
        rectPath('black', 40, 0, 10, 10, { fill: solid('#000000') }),
      ),
    ),
  );

  test('shows each choice at once and makes one step of all', async () => {
    const closed = openRecolorDialog(app, { map: new Map([['#FF0000', '#00ff00']]) });
    await vi.waitFor(() => expect(fill('red')).toBe('#00ff00'));
    expect((await control('New color for #FF0000')).value).toBe('#00ff00');
    (await control('Black')).click();
    await enter('Set new colors from', 'harmony:complementary');
    await enter('Hue Shift', '120');
    await vi.waitFor(() =>
      expect([fill('red'), fill('blue'), fill('black')]).toEqual(['#00ff00', '#ff00ff', '#000000']),
    );
    expect((await control('New color for #000000')).disabled).toBe(true);
    (await control('Preview')).click();
    await vi.waitFor(() => expect(fill('red')).toBe('#ff0000'));
    await pressInDialog('OK');
    expect([await closed, fill('red'), steps()]).toEqual([true, '#00ff00', ['Recolor']]);
  });

  test('dialogs leave spot inks for which no color is chosen, and Invert changes all', async () => {
    const { doc } = editor;
    doc.transact('Cut lines', () => {
      addSwatch(doc, { id: 'cut', name: 'Cut', paint: solid('#0000ff'), spot: true });
      doc.update('blue', { fill: solid('#0000ff', { swatchId: 'cut' }) });
      doc.update('black', { fill: solid('#0000ff') });
    });
    const inks = async (closed: Promise<boolean>, ...entries: [string, string][]) => {
      for (const entry of entries) await enter(...entry);
      await pressInDialog('OK');
      await closed;
      const found = [fill('red'), fill('black'), doc.get('blue')!.fill];
      doc.undo();
      return found;
    };
    const cut = solid('#0000ff', { swatchId: 'cut' });
    expect(await inks(openRecolorDialog(app), ['Hue Shift', '120'])).toEqual(['#00ff00', '#ff0000', cut]);
    expect(await inks(openRecolorDialog(app), ['Set new colors from', 'reduce:1'])).toContainEqual(cut);
    expect(await inks(saturateDialog(app), ['Intensity', '-100'])).toEqual(['#4c4c4c', '#1d1d1d', cut]);
    const process = await inks(openRecolorDialog(app), ['New color for #0000FF', '#ffff00']);
    expect(process).toEqual(['#ff0000', '#ffff00', cut]);
    const spot = await inks(openRecolorDialog(app), ['New color for spot ink #0000FF', '#ffff00']);
    expect(spot).toEqual(['#ff0000', '#0000ff', solid('#ffff00')]);
    invertColors(app);
    expect([fill('black'), doc.get('blue')!.fill]).toEqual(['#ffff00', solid('#ffff00')]);
  });

  test('leaves everything as it was when it is canceled', async () => {
    const closed = openRecolorDialog(app);
    await enter('New color for #0000FF', '#ffff00');
    await vi.waitFor(() => expect(fill('blue')).toBe('#ffff00'));
    await pressInDialog('Cancel');
    expect([await closed, fill('blue'), editor.doc.tx, steps()]).toEqual([false, '#0000ff', null, []]);
  });
});

test('a large selection is seen in new colors before the document has them', async () => {
  const many = Array.from({ length: 1100 }, (_, i) =>
    rectPath(`p${i}`, i % 50, i % 30, 90, 90, { fill: solid('#ff0000') }),
  );
  // A group that is drawn as a whole takes its colors from the document.
  const faded = createGroup([], { id: 'faded', opacity: 0.5 });
  open(drawing(...many, [faded, rectPath('inner', 300, 0, 90, 90, { fill: solid('#ff0000') })]));
  const canvas = app.views.get(editor)!;
  editor.viewOptions = { ...editor.viewOptions, edges: false };
  const pixel = (x: number, y: number): number[] => {
    canvas.renderNow();
    const at = editor.view.toScreen(x, y);
    const { dpr } = editor.view;
    return [...canvas.actx.getImageData(at.x * dpr, at.y * dpr, 1, 1).data].slice(0, 3);
  };
  const closed = openRecolorDialog(app, { map: new Map([['#ff0000', '#0000ff']]) });
  await vi.waitFor(() => expect(pixel(60, 50)).toEqual([0, 0, 255]));
  expect(pixel(350, 50)[2]).toBe(255);
  expect([fill('p0'), fill('inner')]).toEqual(['#ff0000', '#0000ff']);
  await pressInDialog('OK');
  await closed;
  expect([fill('p0'), steps(), pixel(60, 50)]).toEqual(['#0000ff', ['Recolor'], [0, 0, 255]]);
});

test('a color group takes what follows it along, and the rest of the artwork if that is wanted', async () => {
  const doc = drawing();
  const green = solid('#00ff00', { mode: 'cmyk', cmyk: { c: 80, m: 0, y: 100, k: 0 } });
  const group = doc.transact('Group', () => {
    doc.updateRoot({ swatches: [] });
    const id = addColorGroup(doc, 'Sea');
    addSwatch(doc, { id: 'deep', name: 'Deep', paint: solid('#0000ff'), global: true, group: id });
    addSwatch(doc, { id: 'sky', name: 'Sky', paint: green, group: id });
    return id;
  });
  doc.clearHistory();
  for (const [id, paint] of [
    ['linked', solid('#8080ff', { swatchId: 'deep', tint: 0.5 })],
    ['loose', solid('#0000ff')],
  ] as const)
    doc.nodes.set(id, { ...rectPath(id, 0, 0, 9, 9, { fill: paint }), parent: 'layer' });
  doc.nodes.set('layer', { ...doc.get('layer')!, children: ['linked', 'loose'] } as never);
  open(doc);

  const edit = async (...boxes: string[]) => {
    const closed = openRecolorDialog(app, { group });
    await enter('New color for #0000FF', '#ff0000');
    for (const box of boxes) (await control(box)).click();
    await pressInDialog('OK');
    return closed;
  };
  await edit('Save as a New Color Group');
  expect(swatchGroupsOf(doc).map(({ name }) => name)).toEqual(['Sea', 'Sea copy']);
  expect(swatchesOf(doc).map(({ name }) => name)).toEqual(['Deep', 'Sky', 'R=255 G=0 B=0', 'Sky']);
  expect(swatchesOf(doc).at(-1)!.paint).toEqual(green);
  expect(fill('linked')).toBe('#8080ff');
  await edit('Recolor Art');
  expect(doc.get('linked')!.fill).toEqual(solid('#ff8080', { swatchId: 'deep', tint: 0.5 }));
  expect([fill('loose'), steps()]).toEqual(['#ff0000', ['Edit Color Group', 'Edit Color Group']]);
});
