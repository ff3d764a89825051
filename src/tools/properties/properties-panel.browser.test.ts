import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createGroup, createImage, createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import { liveShapeOutline } from '../../core/geometry/shapes';
import type { LiveShape } from '../../core/geometry/types';
import { addSwatch, updateSwatch } from '../../engines/paint/swatches';
import { extraSections } from '../../shell/panels/properties-section';
import type { PropertiesPanel } from './properties-panel';

let hand: Hand;
let panel: PropertiesPanel;

const live = (id: string, shape: LiveShape) =>
  createPath(liveShapeOutline(shape)!, shape.kind !== 'line', {}, { id, shape });
const rect = (id: string, more = {}) => live(id, { kind: 'rect', cx: 50, cy: 50, w: 40, h: 20, ...more });

async function show(...nodes: Parameters<typeof drawing>): Promise<void> {
  hand = await startHand(drawing(...nodes));
  panel = hand.app.dock.panels.get('properties') as PropertiesPanel;
  panel.update();
}
function select(...ids: string[]): void {
  hand.editor.select(ids);
  panel.update();
}
afterEach(() => {
  hand.close();
  extraSections.length = 0;
});

const visible = (selector: string) =>
  [...panel.el.querySelectorAll<HTMLElement>(selector)].filter(el => !el.closest('[hidden]'));
const titles = () => visible('.section-title').map(el => el.textContent);
const kind = () => panel.el.querySelector('.selection-kind')!.textContent;
const actions = () => visible('.quick-actions button').map(el => el.textContent);
const control = <E extends HTMLElement = HTMLInputElement>(label: string) =>
  visible(`[aria-label="${label}"]`)[0] as E;
const value = (label: string) => control(label)?.value;
const shape = (id = 'a') => (hand.editor.doc.get(id) as PathNode).shape;
async function enter(label: string, text: string): Promise<void> {
  await userEvent.fill(control(label), text);
  await userEvent.keyboard('{Enter}');
  control(label).blur();
  panel.update();
}
const press = (text: string) => {
  visible('button')
    .find(button => button.textContent === text)!
    .click();
  panel.update();
};

test('without a document there is only a note', async () => {
  await show(rect('a'));
  await hand.app.closeDocument(hand.editor, { force: true });
  panel.update();
  expect(visible(':scope > *').map(el => el.textContent)).toEqual([
    'Open or create a document to see its properties.',
  ]);
});

test('shows the document while nothing is selected, and changes it step by step', async () => {
  await show(rect('a'));
  expect(kind()).toBe('No Selection');
  expect(titles()).toEqual([
    'Document',
    'Rulers & Grids',
    'Guides',
    'Snap Options',
    'Preferences',
    'Quick Actions',
  ]);
  const units = control<HTMLSelectElement>('Units');
  units.value = 'mm';
  units.dispatchEvent(new Event('change'));
  expect(hand.editor.doc.root.units).toBe('mm');
  expect(hand.steps()).toEqual(['Change Units']);
  control('Show Grid').click();
  panel.update();
  expect(control('Show Grid').ariaPressed).toBe('true');
});

test('names and offers what fits the selection', async () => {
  await show(
    rect('a'),
    rect('b'),
    live('c', { kind: 'ellipse', cx: 0, cy: 0, w: 5, h: 5 }),
    [createGroup([], { id: 'group' }), rectPath('d', 0, 0, 5, 5)],
    createImage('none', 10, 10, undefined, { id: 'image' }),
  );
  select('a', 'b');
  expect([kind(), titles()]).toEqual(['Rectangle', ['Transform', 'Appearance', 'Align', 'Quick Actions']]);
  expect(control('Horizontal Distribute Space').disabled).toBe(true);
  // The panel of effects is installed after this one was built.
  expect(control('Add New Effect')).toBeTruthy();
  select('a', 'b', 'c');
  expect([kind(), control('Horizontal Distribute Space').disabled]).toEqual(['Mixed Objects', false]);
  expect(actions()).toEqual(['Group', 'Make Clipping Mask', 'Lock', 'Arrange']);
  select('group');
  expect(actions()).toEqual(['Ungroup', 'Isolate Group', 'Lock', 'Arrange']);
  select('image');
  expect([kind(), actions()]).toEqual(['Image', ['Lock', 'Arrange']]);
});

test('the sections of features stand between the others; a tool takes the place of the document', async () => {
  let applies = false;
  extraSections.push({
    id: 'tool',
    title: 'Tool',
    build: () => ({ el: document.createElement('p'), refresh() {} }),
    when: () => applies,
    toolSection: true,
    noSelection: true,
  });
  await show(rect('a'));
  expect(titles()).not.toContain('Tool');
  applies = true;
  panel.update();
  expect(titles()).toEqual(['Appearance', 'Tool']);
  expect(visible('.properties-head button')).toHaveLength(1);
});

test('changes the look of the selection, mixed values included', async () => {
  await show(rect('a'), rect('b', { w: 60 }));
  hand.editor.doc.transact('Width', () => hand.editor.doc.update('b', { strokeWidth: 4 }));
  select('a', 'b');
  expect([value('Stroke weight'), control('Stroke weight').placeholder]).toEqual(['', 'Mixed']);
  await enter('Stroke weight', '2');
  await enter('Opacity', '50');
  expect(hand.editor.doc.get('b')).toMatchObject({ strokeWidth: 2, opacity: 0.5 });
  expect(hand.steps().slice(1)).toEqual(['Stroke Weight', 'Opacity']);
});

test('an open fill goes with the document after an undo', async () => {
  await show(rect('a'));
  const { doc } = hand.editor;
  const fill = (color: string) =>
    doc.transact('Fill', () => doc.update('a', { fill: { type: 'solid', color } }));
  fill('#112233');
  select('a');
  control('Fill color').click();
  const hex = document.querySelector<HTMLInputElement>('.popover [aria-label="Fill hex value"]')!;
  fill('#445566');
  expect(hex.value).toBe('445566');
  doc.undo();
  expect(hex.value).toBe('112233');
});

test('what is chosen among the swatches follows those that are global, as a spot ink does', async () => {
  await show(rect('a'));
  const { doc } = hand.editor;
  const color = { type: 'solid', color: '#d4af37' } as const;
  const [, brand, foil] = doc.transact('Inks', () => [
    addSwatch(doc, { name: 'Plain', paint: color }),
    addSwatch(doc, { name: 'Brand', paint: color, global: true }),
    addSwatch(doc, { name: 'Foil', paint: color, spot: true }),
  ]);
  select('a');
  control('Fill color').click();
  const choose = (name: string) =>
    document.querySelector<HTMLElement>(`.popover [role=option][aria-label="${name}"]`)!.click();
  choose('Foil');
  expect(doc.get('a')!.fill).toEqual({ ...color, swatchId: foil });
  panel.update();
  const marked = document.querySelectorAll<HTMLElement>('.popover [role=option][aria-selected=true]');
  expect([...marked].map(option => option.ariaLabel)).toEqual(['Foil']);
  expect(control('Fill color').getAttribute('aria-description')).toBe('Foil');
  choose('Plain');
  expect(doc.get('a')!.fill).toEqual(color);
  choose('Brand');
  expect(doc.get('a')!.fill).toEqual({ ...color, swatchId: brand });
  doc.transact('Edit', () => updateSwatch(doc, brand, { paint: { type: 'solid', color: '#00ff00' } }));
  expect(doc.get('a')!.fill).toMatchObject({ color: '#00ff00' });
});

test('a color typed for what has none is taken, whatever the field says before', async () => {
  const linked = { type: 'solid', color: '#112233', swatchId: 's' } as const;
  await show(rectPath('a', 0, 0, 9, 9, { fill: null }), rectPath('b', 0, 0, 9, 9, { fill: linked }));
  const { doc } = hand.editor;
  const type = async (id: string) => {
    select(id);
    control('Fill color').click();
    const hex = document.querySelector<HTMLInputElement>('.popover [aria-label="Fill hex value"]')!;
    hex.select();
    await userEvent.keyboard(`${hex.value}{Enter}`);
    return hex.value;
  };
  const suggested = await type('a');
  expect(doc.get('a')).toMatchObject({ fill: { type: 'solid', color: `#${suggested.toLowerCase()}` } });
  await type('b');
  expect(doc.get('b')).toMatchObject({ fill: linked });
});

test('in a view-only document a field says why nothing changes', async () => {
  await show(rect('a'));
  select('a');
  hand.editor.doc.readOnly = true;
  await enter('Stroke weight', '5');
  expect(hand.app.toastHost.textContent).toContain('This document is view only.');
  expect(value('Stroke weight')).toBe('1 pt');
});

test('a rectangle: size, angle and corners, together or each for itself', async () => {
  await show(rect('a', { radii: [4, 4, 4, 8] }));
  select('a');
  expect(titles()).toContain('Rectangle Properties');
  expect(['Top left', 'Bottom left'].map(name => value(`${name} corner radius`))).toEqual(['4 pt', '8 pt']);
  control('Link corner radius values').click();
  await enter('Corner radius', '6');
  expect(shape()).toMatchObject({ radii: [6, 6, 6, 6] });
  await enter('Corner radius', '12');
  expect([value('Corner radius'), shape()]).toMatchObject(['12 pt', { radii: [12, 12, 12, 12] }]);
  await enter('Shape width', '0');
  expect(shape()).toMatchObject({ w: 0.01 });
  await enter('Shape angle', '30');
  expect([shape(), hand.editor.doc.get('a')!.frameAngle]).toMatchObject([{ angle: 330 }, -30]);
  const type = control<HTMLSelectElement>('Corner type');
  for (const choice of ['chamfer', 'round']) {
    type.value = choice;
    type.dispatchEvent(new Event('change'));
    expect('cornerTypes' in shape()!).toBe(choice === 'chamfer');
  }
  const run = vi.spyOn(hand.app.commands, 'run');
  press('Expand Shape');
  expect(run).toHaveBeenCalledWith('shape.expand');
});

test('an ellipse opens to a pie and closes again', async () => {
  await show(live('a', { kind: 'ellipse', cx: 0, cy: 0, w: 50, h: 50 }));
  select('a');
  await enter('Pie end', '-90');
  expect(shape()).toMatchObject({ pieStart: 0, pieEnd: 270 });
  press('Invert Pie');
  expect([value('Pie start'), value('Pie end')]).toEqual(['270°', '0°']);
  press('Close Pie');
  expect(shape()).toEqual({ kind: 'ellipse', cx: 0, cy: 0, w: 50, h: 50 });
  expect(visible('button').map(button => button.textContent)).not.toContain('Invert Pie');
});

test('polygons and stars count in whole numbers and round all corners alike', async () => {
  await show(live('a', { kind: 'polygon', cx: 0, cy: 0, r: 50, sides: 6 }));
  select('a');
  expect(value('Side length')).toBe('50 pt');
  await enter('Sides', '2.6');
  expect([shape(), value('Sides')]).toMatchObject([{ sides: 3 }, '3']);
  await enter('Corner radius', '5');
  await enter('Sides', '4');
  const corners = () => (hand.editor.doc.get('a') as PathNode).anchors.map(anchor => anchor.corner?.r);
  expect(corners()).toEqual([5, 5, 5, 5]);
  await enter('Corner radius', '100');
  expect([corners()[0], value('Corner radius')]).toEqual([100, '100 pt']);
  await enter('Corner radius', '0');
  expect(corners()).toEqual([undefined, undefined, undefined, undefined]);
  expect(hand.steps()).toEqual([
    'Change Shape',
    'Round Corners',
    'Change Shape',
    'Round Corners',
    'Round Corners',
  ]);
});

test('a line keeps its start while its length and direction change', async () => {
  await show(live('a', { kind: 'line', x1: 10, y1: 10, x2: 40, y2: 50 }));
  select('a');
  expect(value('Length')).toBe('50 pt');
  await enter('Angle', '90');
  await enter('Length', '20');
  const { x1, y1, x2, y2 } = shape() as Extract<LiveShape, { kind: 'line' }>;
  expect([x1, y1, Math.round(x2 * 1e6) / 1e6, Math.round(y2 * 1e6) / 1e6]).toEqual([10, 10, 10, -10]);
});

test('each drag of a caption is one undo step', async () => {
  await show(rect('a'));
  select('a');
  const caption = control('Shape width').previousElementSibling as HTMLElement;
  caption.setPointerCapture = () => {};
  const move = (type: string, clientX: number) =>
    caption.dispatchEvent(new PointerEvent(type, { clientX, pointerId: 1, buttons: 1, bubbles: true }));
  for (const ends of [40, 20]) {
    move('pointerdown', 0);
    for (const x of [10, 30, ends]) move('pointermove', x);
    move('pointerup', ends);
  }
  expect([shape(), hand.steps()]).toMatchObject([{ w: 70 }, ['Change Shape', 'Change Shape']]);
});
