import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { createPath } from '../core/document/create-node';
import type { PathNode } from '../core/document/node';
import type { GradientPaint, Paint, SolidPaint } from '../core/document/paint-types';
import type { Editor } from '../core/editor/editor';
import { makeAnchor } from '../core/geometry/curves';
import { setPaintKind } from '../editing/operations/apply-paint';
import { gradientAngle } from '../engines/paint/gradient-edits';
import { addSwatch, updateSwatch } from '../engines/paint/swatches';
import type { App } from '../shell/app/app';
import { gradientStopState } from './focus/gradient-stop-state';
import { recentColorsOf } from './focus/recent-colors';
import { installPaintPanels } from './install';
import { editSwatch } from './swatches/edit-swatch';

const solid = (color: string): SolidPaint => ({ type: 'solid', color });
const gradient: GradientPaint = {
  type: 'linear',
  angle: 0,
  stops: [
    { offset: 0, color: '#ffffff', opacity: 1 },
    { offset: 0.5, color: '#ff0000', opacity: 1, swatchId: 'brand' },
    { offset: 1, color: '#000000', opacity: 1 },
  ],
};

let app: App;
let editor: Editor;

beforeEach(async () => {
  Element.prototype.setPointerCapture = () => {};
  app = await openApp(installPaintPanels);
  const line = createPath([makeAnchor(0, 0), makeAnchor(90, 0)], false, { strokeWidth: 2 }, { id: 'line' });
  editor = app.addDocument(
    drawing(
      rectPath('a', 0, 0, 100, 50, { fill: solid('#102030') }),
      rectPath('b', 200, 0, 100, 50, { fill: gradient }),
      line,
    ),
  );
  gradientStopState.setStop(0);
  gradientStopState.lastGradient = null;
});
afterEach(() => {
  vi.useRealTimers();
  app.destroy();
});

/** Selects objects and shows a panel. */
function work(on: string[], panel: string): void {
  editor.select(on);
  app.openPanel(panel);
}
const labeled = <E extends HTMLElement = HTMLInputElement>(label: string): E =>
  document.querySelector<E>(`.panel-flyout [aria-label="${label}"], .popover [aria-label="${label}"]`)!;
function enter(label: string, text: string): void {
  const field = labeled(label);
  field.focus();
  field.value = text;
  field.dispatchEvent(new Event('change', { bubbles: true }));
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
}
const pointer = (target: Element, type: string, clientX = 0, clientY = 0, more: PointerEventInit = {}) =>
  target.dispatchEvent(
    new PointerEvent(type, { clientX, clientY, buttons: 1, bubbles: true, cancelable: true, ...more }),
  );
const node = (id: string) => editor.doc.get(id) as PathNode;
const steps = () => editor.doc.undoStack.map(({ label }) => label);

describe('the Color panel', () => {
  test('a drag is one undo step and one recent color, however long it rests', () => {
    vi.useFakeTimers({ toFake: ['Date', 'setTimeout'] });
    work(['a'], 'color');
    const slider = labeled('Color R');
    pointer(slider, 'pointerdown');
    for (const value of ['40', '80', '255']) {
      slider.value = value;
      slider.dispatchEvent(new Event('input'));
      vi.advanceTimersByTime(2000);
    }
    expect(node('a').fill).toEqual(solid('#ff2030'));
    pointer(slider, 'pointerup');
    expect([steps(), recentColorsOf(app)]).toEqual([['Fill Color'], ['#ff2030']]);
    vi.advanceTimersByTime(1000);
    expect(app.prefs.get('recentColors')).toEqual(['#ff2030']);
  });

  test('over many objects a drag is seen at once and stored on release', () => {
    const { doc } = editor;
    const many = Array.from({ length: 1200 }, (_, i) =>
      rectPath(`m${i}`, 0, i, 9, 9, { fill: solid('#102030') }),
    );
    doc.transact('Many', () =>
      doc.insertAll(
        many.map(path => ({ node: path, descendants: [] })),
        'layer',
      ),
    );
    work([...many.map(({ id }) => id), 'b'], 'color');
    const slider = labeled('Color R');
    pointer(slider, 'pointerdown');
    for (const value of ['40', '255']) {
      slider.value = value;
      slider.dispatchEvent(new Event('input'));
    }
    app.dock.update();
    const shown = labeled('Hexadecimal color').value.toLowerCase();
    expect([node('m7').fill, doc.canUndo]).toEqual([solid('#102030'), false]);
    pointer(slider, 'pointerup');
    expect([node('m7').fill, node('b').fill]).toEqual([solid(`#${shown}`), solid(`#${shown}`)]);
    expect([editor.repaint, steps()]).toEqual([null, ['Many', 'Fill Color']]);
  });

  test('several paints show no color but take one, even the one that the sliders stand at', () => {
    editor.lastSolid = { fill: { color: '#00ff00' } };
    work(['a', 'b'], 'color');
    const hex = labeled('Hexadecimal color');
    expect([hex.value, hex.placeholder]).toEqual(['', 'Mixed']);
    enter('Hexadecimal color', '0f0');
    expect([node('a').fill, node('b').fill]).toEqual([solid('#00ff00'), solid('#00ff00')]);
    enter('Hexadecimal color', 'ff00');
    expect(hex.value).toBe('00FF00');
  });

  test('a typed channel holds for each of several colors, and for no paint even where its slider stands', async () => {
    editor.lastSolid = { fill: { color: '#00ff00' } };
    work(['a', 'b'], 'color');
    const green = () => labeled('Color G value').value;
    expect(green()).toBe('');
    enter('Color G value', '255');
    expect([node('a').fill, (node('b').fill as GradientPaint).stops[0], green()]).toEqual([
      solid('#10ff30'),
      gradient.stops[0],
      '255',
    ]);
    setPaintKind(editor, 'none');
    await vi.waitFor(() => expect(document.querySelector('.panel-color .color-sliders.idle')).not.toBeNull());
    enter('Color G value', '255');
    expect(node('a').fill).toEqual(solid('#00ff00'));
  });

  test('arrow keys change a channel of each of several colors', () => {
    editor.doc.transact('Fill', () => editor.doc.update('line', { fill: null }));
    work(['a', 'b', 'line'], 'color');
    for (const _ of [1, 2])
      labeled('Color R value').dispatchEvent(
        new KeyboardEvent('keydown', { key: 'ArrowDown', shiftKey: true, bubbles: true }),
      );
    expect([node('a').fill, node('line').fill]).toEqual([solid('#002030'), null]);
    expect((node('b').fill as GradientPaint).stops.map(({ color }) => color)).toEqual([
      '#ebffff',
      '#ff0000',
      '#000000',
    ]);
    expect(steps()).toEqual(['Fill', 'Fill Color']);
  });

  test('Enter takes the color that is only suggested, and leaves one that is there with its swatch', async () => {
    const linked = { ...solid('#102030'), swatchId: 'brand' };
    editor.doc.transact('Paints', () => {
      editor.doc.update('a', { fill: linked });
      editor.doc.update('line', { fill: null });
    });
    work(['line'], 'color');
    const hex = labeled('Hexadecimal color');
    const suggested = hex.value;
    enter('Hexadecimal color', suggested);
    expect(node('line').fill).toEqual(solid(`#${suggested.toLowerCase()}`));
    editor.select(['a']);
    await vi.waitFor(() => expect(hex.value).toBe('102030'));
    enter('Hexadecimal color', '102030');
    expect(node('a').fill).toEqual(linked);
  });

  test('typed inks stay with the color until it is changed in another model', async () => {
    app.prefs.set('colorPanelMode', 'cmyk');
    work(['a'], 'color');
    const inks = () => ['C', 'M', 'Y', 'K'].map(ink => labeled(`Color ${ink} value`).value).join();
    const mix = () => {
      enter('Color M value', '0');
      enter('Color Y value', '0');
      enter('Color K value', '100');
      // Beneath black no screen color tells it.
      enter('Color C value', '50');
    };
    mix();
    const rich = { color: '#000000', mode: 'cmyk', cmyk: { c: 50, m: 0, y: 0, k: 100 } };
    expect(node('a').fill).toEqual({ type: 'solid', ...rich });
    editor.select(['b']);
    await vi.waitFor(() => expect(inks()).toBe('0,0,0,0'));
    mix();
    expect((node('b').fill as GradientPaint).stops[0]).toEqual({ offset: 0, opacity: 1, ...rich });
    editor.select(['a']);
    await vi.waitFor(() => expect(inks()).toBe('50,0,0,100'));
    app.prefs.set('colorPanelMode', 'rgb');
    expect(node('a').fill).toMatchObject(rich);
    enter('Color R value', '1');
    expect(node('a').fill).toEqual(solid('#010000'));
  });

  test('inks are typed from field to field, and are there again after no paint and among the recent colors', async () => {
    app.prefs.set('colorPanelMode', 'cmyk');
    work(['a'], 'color');
    labeled('Color C value').focus();
    await userEvent.keyboard('60{Tab}40{Tab}0{Tab}100{Enter}');
    const mixed = { type: 'solid', mode: 'cmyk', cmyk: { c: 60, m: 40, y: 0, k: 100 } };
    expect(node('a').fill).toMatchObject(mixed);
    setPaintKind(editor, 'none');
    setPaintKind(editor, 'color');
    expect(node('a').fill).toMatchObject(mixed);
    enter('Hexadecimal color', 'ffffff');
    const recent = () => document.querySelectorAll<HTMLElement>('.panel-color button.color-cell')[1];
    await vi.waitFor(() => expect(recent().dataset.tip).not.toBe('#FFFFFF'));
    recent().click();
    expect(node('a').fill).toMatchObject(mixed);
  });

  test('a press on the spectrum picks the color there', () => {
    work(['a'], 'color');
    const spectrum = document.querySelector<HTMLElement>('.panel-color .color-spectrum')!;
    const { left, top, width, height } = spectrum.getBoundingClientRect();
    pointer(spectrum, 'pointerdown', left + width / 2, top + height / 2);
    pointer(spectrum, 'pointerup');
    expect(node('a').fill).toEqual(solid('#00ffff'));
  });

  test('in a gradient it edits the selected stop, which leaves its swatch', () => {
    gradientStopState.setStop(1);
    work(['b'], 'color');
    expect(document.querySelector('.panel-color .panel-note')!.textContent).toBe(
      'Editing gradient stop 2 of 3',
    );
    enter('Hexadecimal color', '00ff00');
    expect((node('b').fill as GradientPaint).stops[1]).toEqual({ offset: 0.5, color: '#00ff00', opacity: 1 });
  });

  test('a color made global follows its swatch, tinted', async () => {
    work(['a'], 'color');
    app.dock.openPanelMenu('color', app.root);
    const entry = [...document.querySelectorAll<HTMLElement>('.menu-item')].find(each =>
      each.textContent.includes('Create New Swatch'),
    )!;
    entry.click();
    const type = await vi.waitFor(
      () => topDialog()!.querySelector<HTMLSelectElement>('[aria-label="Color Type"]')!,
    );
    type.value = 'global';
    type.dispatchEvent(new Event('change'));
    await pressInDialog('OK');
    await vi.waitFor(() => expect(labeled('Tint value').value).toBe('100'));
    expect(editor.style.fill).toEqual(node('a').fill);
    enter('Tint value', '50%');
    const { id } = editor.doc.root.swatches.at(-1)!;
    expect(node('a').fill).toEqual({ ...solid('#889098'), swatchId: id, tint: 0.5 });
    // A click on the swatch that it has already.
    app.openPanel('swatches');
    document.querySelector<HTMLElement>(`.panel-swatches [data-id="${id}"]`)!.click();
    expect(node('a').fill).toMatchObject({ tint: 0.5 });
    editor.doc.transact('Edit', () => updateSwatch(editor.doc, id, { paint: solid('#000000') }));
    expect(node('a').fill).toMatchObject({ color: '#808080' });
    expect(editor.style.fill).toEqual(node('a').fill);
  });
});

test('the keys lead through a list of arrowheads that a click has opened', async () => {
  work(['line'], 'stroke');
  await page.getByRole('button', { name: 'Start arrowhead' }).click();
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  expect(node('line').arrowStart?.shape).toBe('triangle');
});

describe('the Gradient panel', () => {
  const stops = () => (node('b').fill as GradientPaint).stops;
  const handles = () => [...document.querySelectorAll<HTMLElement>('.panel-gradient .gradient-stop')];

  test('stops are dragged past each other, taken off and moved by keys, each as one step', () => {
    work(['b'], 'gradient');
    const { left, width, top } = document.querySelector('.gradient-bar')!.getBoundingClientRect();
    const at = (share: number) => left + share * width;
    pointer(handles()[0], 'pointerdown', at(0), top);
    pointer(handles()[0], 'pointermove', at(0.3), top);
    pointer(handles()[0], 'pointermove', at(0.7), top);
    pointer(handles()[0], 'pointerup', at(0.7), top);
    expect(stops().map(({ offset, color }) => [Math.round(offset * 10), color])).toEqual([
      [5, '#ff0000'],
      [7, '#ffffff'],
      [10, '#000000'],
    ]);
    expect(document.activeElement).toBe(handles()[1]);
    document.activeElement!.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'ArrowRight', shiftKey: true, bubbles: true }),
    );
    expect(stops()[1].offset).toBeCloseTo(0.8);
    pointer(handles()[0], 'pointerdown', at(0.5), top);
    pointer(handles()[0], 'pointermove', at(0.4), top);
    pointer(handles()[0], 'pointermove', at(0.5), top + 40);
    pointer(handles()[0], 'pointerup', at(0.5), top + 40);
    expect([stops().length, steps()]).toEqual([2, ['Edit Gradient', 'Edit Gradient', 'Edit Gradient']]);
  });

  test('several gradients are each changed by themselves, and other fills stay until all get one', () => {
    const other = { ...gradient, stops: [gradient.stops[0], { offset: 1, color: '#00ff00', opacity: 1 }] };
    editor.doc.transact('Fill', () => editor.doc.update('a', { fill: other }));
    const plain = node('line').fill;
    work(['a', 'b', 'line'], 'gradient');
    labeled<HTMLElement>('Reverse Gradient').click();
    expect(node('line').fill).toEqual(plain);
    labeled<HTMLElement>('Radial Gradient').click();
    const look = (id: string) => [node(id).fill!.type, (node(id).fill as GradientPaint).stops[0].color];
    expect([look('a'), look('b'), node('line').fill!.type]).toEqual([
      ['radial', '#00ff00'],
      ['radial', '#000000'],
      'radial',
    ]);
    expect(steps()).toEqual(['Fill', 'Reverse Gradient', 'Gradient Type']);
    editor.doc.transact('Fill', () => editor.doc.update('b', { fill: solid('#0000ff') }));
    // The gradient on show is the one used last, with this very angle.
    editor.lastGradient = { ...gradient, angle: 30 };
    enter('Angle', '30');
    expect([gradientAngle(node('a').fill as GradientPaint), node('b').fill]).toEqual([30, solid('#0000ff')]);
  });

  test('a number typed for several gradients changes the same stop in each, and only where they have it', () => {
    const radial = { ...gradient, type: 'radial', stops: gradient.stops.toSpliced(1, 1) } as GradientPaint;
    editor.doc.transact('Fill', () => editor.doc.update('a', { fill: radial }));
    work(['a', 'b'], 'gradient');
    const look = (id: string) =>
      (node(id).fill as GradientPaint).stops.map(({ color, offset }) => `${color} ${offset}`);
    enter('Aspect ratio', '50');
    expect([node('a').fill, node('b').fill]).toEqual([{ ...radial, aspect: 0.5 }, gradient]);
    enter('Location', '75');
    expect([look('a'), look('b')]).toEqual([
      ['#ffffff 0.75', '#000000 1'],
      ['#ff0000 0.5', '#ffffff 0.75', '#000000 1'],
    ]);
    labeled<HTMLElement>('Delete Stop').click();
    expect(look('b')).toHaveLength(2);
  });

  test('Delete on a midpoint or on one of the last two stops never takes the object', () => {
    work(['b'], 'gradient');
    const deleteAt = (target: Element) =>
      target.dispatchEvent(new KeyboardEvent('keydown', { key: 'Delete', bubbles: true, cancelable: true }));
    deleteAt(document.querySelector('.panel-gradient .gradient-midpoint')!);
    expect(stops()).toHaveLength(2);
    deleteAt(document.querySelector('.panel-gradient .gradient-midpoint')!);
    deleteAt(handles()[0]);
    expect([stops().length, steps()]).toEqual([2, ['Edit Gradient']]);
  });

  test('offers the last gradient to other objects, fitted to them', () => {
    gradientStopState.lastGradient = { ...gradient, x1: 900, y1: 900, x2: 999, y2: 900 };
    work(['a'], 'gradient');
    expect(document.querySelector('.panel-gradient')!.classList).toContain('not-applied');
    labeled('Apply gradient').click();
    expect([node('a').fill, steps()]).toEqual([gradient, ['Apply Gradient']]);
    expect(editor.lastGradient).toEqual(gradient);
  });

  test('a typed location takes the selected stop along', () => {
    work(['b'], 'gradient');
    const location = [...document.querySelectorAll<HTMLInputElement>('.panel-gradient .number-text')].find(
      field => field.getAttribute('aria-label') === 'Location',
    )!;
    location.focus();
    location.value = '75';
    location.blur();
    expect([stops()[1].color, gradientStopState.stop]).toEqual(['#ffffff', 1]);
  });

  test('the open color of a stop follows undo and redo', () => {
    work(['b'], 'gradient');
    labeled('Stop color').click();
    enter('Stop 1 Color hex value', '00ff00');
    const shown = () => labeled('Stop 1 Color hex value').value;
    editor.doc.undo();
    expect([stops()[0].color, shown()]).toEqual(['#ffffff', 'FFFFFF']);
    editor.doc.redo();
    expect([stops()[0].color, shown()]).toEqual(['#00ff00', '00FF00']);
  });
});

test('a global color is seen on its artwork while it is mixed, and stored by OK alone', async () => {
  const { doc } = editor;
  const brand: SolidPaint = { ...solid('#ff0000'), swatchId: 'brand' };
  doc.nodes.set('root', {
    ...doc.root,
    swatches: [{ id: 'brand', name: 'Brand', paint: solid('#ff0000'), global: true }],
  });
  doc.nodes.set('a', { ...node('a'), fill: brand });
  const mix = async (button: string) => {
    const closed = editSwatch(app, 'brand');
    const hex = await vi.waitFor(
      () => topDialog()!.querySelector<HTMLInputElement>('[aria-label="Hexadecimal color"]')!,
    );
    hex.value = '00ff00';
    hex.dispatchEvent(new Event('change', { bubbles: true }));
    await expect.poll(() => node('a').fill).toMatchObject({ color: '#00ff00' });
    await pressInDialog(button);
    await closed;
    return [(node('a').fill as SolidPaint).color, doc.tx, steps()];
  };
  expect(await mix('Cancel')).toEqual(['#ff0000', null, []]);
  expect(await mix('OK')).toEqual(['#00ff00', null, ['Swatch Options']]);
});

test('a swatch keeps the color that a collaborator mixes while its options are open', async () => {
  const { doc } = editor;
  doc.nodes.set('root', { ...doc.root, swatches: [{ id: 's', name: 'Red', paint: solid('#ff0000') }] });
  const closed = editSwatch(app, 's');
  const name = await vi.waitFor(() => topDialog()!.querySelector<HTMLInputElement>('.swatch-name')!);
  doc.applyRemote(
    new Map([['root', { ...doc.root, swatches: [{ id: 's', name: 'Red', paint: solid('#00ff00') }] }]]),
  );
  name.value = 'Brand';
  await pressInDialog('OK');
  await closed;
  expect(doc.root.swatches).toEqual([{ id: 's', name: 'Brand', paint: solid('#00ff00') }]);
});

test('swatches move when they are dropped, not when a finger scrolls their list', () => {
  work(['a'], 'swatches');
  const option = (name: string) => labeled<HTMLElement>(name);
  const drag = (end: string): void => {
    const { x, y } = option('Gray 10%').getBoundingClientRect();
    pointer(option('Red'), 'pointerdown', x + 99, y);
    pointer(option('Red'), 'pointermove', x + 5, y + 5);
    pointer(option('Red'), end, x + 5, y + 5);
    option('Red').click();
  };
  drag('pointercancel');
  expect(steps()).toEqual([]);
  drag('pointerup');
  expect(steps()).toEqual(['Move Swatches']);
  expect(editor.doc.root.swatches.slice(0, 3).map(({ name }) => name)).toEqual(['White', 'Red', 'Gray 10%']);
});

describe('the Stroke panel', () => {
  test('dashes end at the first field that says no length', () => {
    work(['line'], 'stroke');
    const toggle = document.querySelector<HTMLInputElement>('.dash-toggle input')!;
    toggle.click();
    expect(node('line')).toMatchObject({ dash: [12], dashAlign: 'corners' });
    enter('dash 1', '0');
    enter('gap 1', '4');
    expect(node('line').dash).toEqual([0, 4]);
    enter('dash 1', '12');
    enter('gap 2', '7');
    expect([node('line').dash, labeled('gap 2').value]).toEqual([[12, 4], '']);
    enter('dash 1', '0');
    enter('gap 1', '0');
    expect(node('line').dash).toEqual([0, 4]);
  });

  test('a second arrowhead takes scale and place of the first', () => {
    work(['line'], 'stroke');
    const choose = (end: string, shape: string): void => {
      labeled(`${end} arrowhead`).click();
      const options = [...document.querySelectorAll<HTMLElement>('.arrowhead-option')];
      options.find(option => option.textContent === shape)!.click();
    };
    choose('Start', 'Circle');
    enter('Start scale', '150');
    labeled('Place arrow tip at end of path').click();
    choose('End', 'Barbed Arrow');
    labeled('Swap start and end arrowheads').click();
    expect(node('line')).toMatchObject({
      arrowStart: { shape: 'barbed', scale: 150, align: 'end' },
      arrowEnd: { shape: 'circle', scale: 150, align: 'end' },
    });
  });

  test('lines whose arrowheads differ keep their own, resized and swapped', async () => {
    editor.doc.transact('Arrows', () =>
      editor.doc.update('line', { arrowEnd: { shape: 'circle', scale: 100, align: 'beyond' } }),
    );
    work(['line', 'a'], 'stroke');
    enter('End scale', '150');
    labeled('Place arrow tip at end of path').click();
    labeled('Swap start and end arrowheads').click();
    expect(node('line')).toMatchObject({
      arrowStart: { shape: 'circle', scale: 150, align: 'end' },
      arrowEnd: null,
    });
    editor.doc.transact('Arrows', () =>
      editor.doc.update('a', { arrowStart: { shape: 'triangle', scale: 80, align: 'end' } }),
    );
    await vi.waitFor(() => expect(labeled('Start scale').placeholder).toBe('Mixed'));
    enter('Start scale', '100');
    expect(['line', 'a'].map(id => node(id).arrowStart)).toMatchObject([
      { shape: 'circle', scale: 100 },
      { shape: 'triangle', scale: 100 },
    ]);
  });

  test('lines become dashed beside others that keep their patterns', () => {
    editor.doc.transact('Dashes', () => editor.doc.update('line', { dash: [3, 1] }));
    work(['line', 'a'], 'stroke');
    const box = document.querySelector<HTMLInputElement>('.dash-toggle input')!;
    const dashes = () => ['line', 'a'].map(id => node(id).dash);
    box.click();
    expect([dashes(), box.checked]).toEqual([[[3, 1], [12]], true]);
    enter('dash 1', '5');
    expect(dashes()).toEqual([[5], [5]]);
  });
});

describe('the Color Picker', () => {
  const pick = async (hex: string): Promise<void> => {
    const field = await vi.waitFor(() => topDialog()!.querySelector<HTMLInputElement>('.hex-value')!);
    field.value = hex;
    field.dispatchEvent(new Event('change'));
  };

  test('recolors the selected stop of a gradient', async () => {
    editor.select(['b']);
    app.openColorPicker!('fill');
    await pick('abc');
    await pressInDialog('OK');
    await vi.waitFor(() => expect((node('b').fill as GradientPaint).stops[0].color).toBe('#aabbcc'));
  });

  test('gives a plain color in place of a freeform gradient', async () => {
    const free: Paint = { type: 'freeform', mode: 'points', points: [{ x: 0, y: 0, color: '#aabbcc' }] };
    editor.doc.transact('Free', () => editor.doc.update('a', { fill: free }));
    editor.select(['a']);
    app.openColorPicker!('fill');
    await vi.waitFor(() => expect(topDialog()).toBeDefined());
    await pressInDialog('OK');
    await vi.waitFor(() => expect(node('a').fill).toEqual(solid('#aabbcc')));
  });

  test('hands on the inks that were typed, also when it is opened again', async () => {
    editor.select(['a']);
    const ink = (name: string) =>
      vi.waitFor(() => topDialog()!.querySelector<HTMLInputElement>(`[aria-label="${name}"]`)!);
    app.openColorPicker!('fill');
    for (const [name, value] of Object.entries({ C: '50', M: '0', Y: '0', K: '100' })) {
      const field = await ink(name);
      field.value = value;
      field.dispatchEvent(new Event('change'));
    }
    await pressInDialog('OK');
    await vi.waitFor(() => expect(node('a').fill).toMatchObject({ cmyk: { c: 50, m: 0, y: 0, k: 100 } }));
    app.openColorPicker!('fill');
    expect((await ink('C')).value).toBe('50');
    await pressInDialog('Cancel');
  });

  test('links to a global swatch that is chosen in it, and so does the color when it is chosen again', async () => {
    const brand = editor.doc.transact('Brand', () =>
      addSwatch(editor.doc, { name: 'Brand', paint: solid('#aa0000'), global: true }),
    );
    editor.select(['a']);
    app.openColorPicker!('fill');
    (await vi.waitFor(() => topDialog()!.querySelector<HTMLElement>('[aria-label="Brand"]')!)).click();
    await pressInDialog('OK');
    const linked = { ...solid('#aa0000'), swatchId: brand };
    await vi.waitFor(() => expect(node('a').fill).toEqual(linked));
    work(['b'], 'color');
    gradientStopState.setStop(0);
    labeled('Recent color #AA0000').click();
    expect((node('b').fill as GradientPaint).stops[0]).toMatchObject({ color: '#aa0000', swatchId: brand });
  });

  test('keeps a tint of a swatch when it is left with the same color', async () => {
    const tinted = { ...solid('#ccd5dd'), swatchId: 'sw', tint: 0.25 };
    editor.doc.transact('Tint', () => editor.doc.update('a', { fill: tinted }));
    editor.select(['a']);
    app.openColorPicker!('fill');
    await vi.waitFor(() => expect(topDialog()).toBeDefined());
    await pressInDialog('OK');
    await vi.waitFor(() => expect(topDialog()).toBeUndefined());
    expect(node('a').fill).toEqual(tinted);
  });

  test('leaves another document alone that was opened meanwhile', async () => {
    editor.select(['a']);
    app.openColorPicker!('fill');
    await pick('abc');
    const other = app.newDocument();
    await pressInDialog('OK');
    await vi.waitFor(() => expect(topDialog()).toBeUndefined());
    expect([node('a').fill, other.style.fill]).toEqual([solid('#102030'), solid('#ffffff')]);
  });
});
