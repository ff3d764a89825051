import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { type Hand, startHand } from '../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { plug } from '../base/plug';
import { createGroup, createLayer, createText } from '../core/document/create-node';
import type { LayerNode, Node } from '../core/document/node';
import { clearings } from '../tools/commands/clearings';
import { installType } from '../type/install';
import type { TypeTool } from '../type/tools/type-tool';
import { installLayerCommands } from './install';
import type { LayersPanel } from './layers-panel';
import { pickedLayers, targetLayers } from './picked-layers';

const shape = (id: string, name = '') => rectPath(id, 0, 0, 10, 10, { name });

let hand: Hand;
let panel: LayersPanel;

/** Layer "layer" with a and the group (b, c), below the layers "mid" and "top". */
beforeEach(async () => {
  const doc = drawing(shape('a'), [createGroup([], { id: 'group' }), shape('b'), shape('c', 'Star')]);
  doc.transact('Layers', () => {
    for (const [id, name] of [
      ['mid', 'Middle'],
      ['top', 'Top'],
    ] as const)
      doc.insert({ ...createLayer(name), id } as Node, 'root');
  });
  doc.clearHistory();
  hand = await startHand(doc);
  installLayerCommands(hand.app);
  hand.app.openPanel('layers');
  panel = hand.app.dock.panels.get('layers') as LayersPanel;
});
afterEach(() => hand.close());

const ids = () => [...panel.el.querySelectorAll<HTMLElement>('.layer-row')].map(row => row.dataset.id);
const row = (id: string) => panel.el.querySelector<HTMLElement>(`#lrow-${id}`)!;
const part = (id: string, name: string) => row(id).querySelector<HTMLElement>(`.row-${name}`)!;
const click = (target: HTMLElement, keys: MouseEventInit = {}) =>
  target.dispatchEvent(new MouseEvent('click', { bubbles: true, ...keys }));
const doubleClick = (target: HTMLElement) =>
  target.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
const flags = (flag: 'hidden' | 'locked' | 'outline') =>
  (hand.editor.doc.layers as LayerNode[]).filter(layer => layer[flag]).map(layer => layer.id);

test('opens around what is selected, and lets the row be closed again', () => {
  expect(ids()).toEqual(['top', 'mid', 'layer']);
  hand.editor.select(['b']);
  panel.update();
  expect(ids()).toEqual(['top', 'mid', 'layer', 'group', 'c', 'b', 'a']);
  expect(part('layer', 'target').dataset.mark).toBe('half');
  expect(part('b', 'target').dataset.mark).toBe('full');
  click(part('group', 'twisty'));
  panel.update();
  expect(ids()).toEqual(['top', 'mid', 'layer', 'group', 'a']);
  // Also before the panel has followed the selection.
  hand.editor.select(['c']);
  click(part('layer', 'twisty'));
  panel.update();
  expect(ids()).toEqual(['top', 'mid', 'layer']);
});

test('a search shows matches with all that holds them, and then the old rows', () => {
  const search = panel.el.querySelector('input')!;
  const type = (text: string) => {
    search.value = text;
    search.dispatchEvent(new Event('input'));
  };
  type(' STAR ');
  expect(ids()).toEqual(['layer', 'group', 'c']);
  type('nowhere');
  expect(panel.el.textContent).toContain('Nothing has this name.');
  type('');
  expect(ids()).toEqual(['top', 'mid', 'layer']);
});

test('the eye hides, with Alt the others, with Mod it shows outlines', () => {
  const { editor, steps } = hand;
  editor.select(['a']);
  click(part('top', 'eye'), { altKey: true });
  expect(flags('hidden')).toEqual(['layer', 'mid']);
  expect(editor.hasSelection()).toBe(false);
  click(part('top', 'eye'), { altKey: true });
  expect(flags('hidden')).toEqual([]);
  click(part('mid', 'eye'), { ctrlKey: true });
  expect(flags('outline')).toEqual(['mid']);
  click(part('mid', 'eye'));
  click(part('mid', 'eye'), { ctrlKey: true });
  expect([flags('hidden'), flags('outline')]).toEqual([[], ['mid']]);
  expect(steps()).toEqual(['Hide', 'Hide', 'Outline Layer', 'Hide', 'Show']);
});

test('layers are picked for commands, objects are selected unless they are locked', () => {
  const { editor } = hand;
  click(row('top'));
  click(row('top'), { ctrlKey: true });
  expect(targetLayers(editor)).toEqual(['top']);
  click(row('layer'), { shiftKey: true });
  expect([...pickedLayers(editor)].sort()).toEqual(['layer', 'mid', 'top']);
  expect(editor.activeLayerId).toBe('layer');

  click(part('layer', 'twisty'));
  editor.doc.transact('Lock', () => editor.doc.update('a', { locked: true }));
  click(row('a'));
  expect(editor.hasSelection()).toBe(false);
  click(row('group'));
  expect([...editor.selection]).toEqual(['group']);
  click(part('layer', 'target'));
  expect([...editor.selection]).toEqual(['group']);
  expect(editor.layerTarget).toEqual({ id: 'layer', version: editor.selection.version });
});

test('Shift selects all objects between two rows', () => {
  const { editor } = hand;
  const ids = ['one', 'two', 'three', 'four'];
  editor.doc.transact('Draw', () => {
    for (const id of ids) editor.doc.insert(rectPath(id, 0, 0, 9, 9, { locked: id === 'three' }), 'top');
  });
  panel.setOpen('top', true);
  click(row('one'));
  click(row('four'), { shiftKey: true });
  expect([...editor.selection].sort()).toEqual(['four', 'one', 'two']);
  click(row('two'));
  click(row('one'), { shiftKey: true });
  expect([...editor.selection].sort()).toEqual(['one', 'two']);
});

test('whoever selects an object here has left the text', async () => {
  const { app, editor } = hand;
  installType(app);
  editor.doc.transact('Type', () => editor.doc.insert(createText('abc', 0, 50, { id: 'text' }), 'layer'));
  app.setTool('type');
  (app.tool as TypeTool).editText('text');
  await vi.waitFor(() => expect(editor.textEdit?.id).toBe('text'));
  panel.setOpen('layer', true);
  click(row('a'));
  expect([editor.textEdit, [...editor.selection]]).toEqual([null, ['a']]);
});

test('a name is edited in its row, through updates, until Enter, Escape or a press elsewhere', async () => {
  const { doc } = hand.editor;
  const field = () => row('mid').querySelector('input');
  doubleClick(part('mid', 'name'));
  await userEvent.keyboard('Paper');
  doc.transact('Else', () => doc.update('a', { name: 'A' }));
  panel.update();
  expect(field()?.value).toBe('Paper');
  await userEvent.keyboard('{Enter}');
  expect(doc.get('mid')!.name).toBe('Paper');
  expect(document.activeElement).toBe(hand.app.canvasHost);

  const tree = panel.el.querySelector<HTMLElement>('[role=tree]')!;
  tree.focus();
  await userEvent.keyboard('{F2}');
  expect(field()).toBeNull();
  expect(row('top').querySelector('input')).not.toBeNull();
  await userEvent.keyboard('X{Escape}');
  expect([doc.get('top')!.name, document.activeElement]).toEqual(['Top', tree]);
});

test('the keyboard walks through the tree', async () => {
  panel.el.querySelector<HTMLElement>('[role=tree]')!.focus();
  const focused = () => panel.el.querySelector('.focused')?.id;
  await userEvent.keyboard('{End}{ArrowRight}{ArrowRight}{ArrowRight}{ArrowDown}');
  expect([focused(), panel.rows.at(panel.focusIndex)?.id]).toEqual(['lrow-c', 'c']);
  await userEvent.keyboard('{Enter}');
  expect([...hand.editor.selection]).toEqual(['c']);
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}{ }');
  expect(hand.editor.doc.get('group')!.hidden).toBe(true);
  expect(ids()).not.toContain('c');
});

test('locating scrolls to a row that is far away', async () => {
  const { editor } = hand;
  editor.doc.transact('Many', () => {
    for (let i = 0; i < 3000; i++) editor.doc.insert(shape(`s${i}`), 'mid');
  });
  expect(panel.locate('s40')).toBe(true);
  expect(ids().length).toBeLessThan(60);
  const { top, bottom } = row('s40').getBoundingClientRect();
  const view = panel.el.querySelector('.layer-viewport')!.getBoundingClientRect();
  expect(top > view.top && bottom < view.bottom).toBe(true);
  expect(panel.locate('nobody')).toBe(false);
});

test('thumbnails follow the drawing, also after undo', async () => {
  const { doc } = hand.editor;
  hand.editor.select(['a']);
  panel.update();
  const picture = () => part('a', 'thumb').querySelector('img')?.src;
  const first = await vi.waitUntil(picture);
  doc.transact('Fill', () => doc.update('a', { fill: { type: 'solid', color: '#ff0000' } }));
  panel.update();
  await vi.waitUntil(() => picture() !== first);
  doc.undo();
  panel.update();
  await vi.waitUntil(() => picture() === first);
});

test('Layer Options: a template is locked and not printed', async () => {
  doubleClick(row('mid'));
  const form = await vi.waitUntil(topDialog);
  const check = [...form.querySelectorAll('label')].find(label => label.textContent === 'Template')!;
  check.click();
  await pressInDialog('OK');
  await vi.waitUntil(() => hand.steps().length);
  expect(hand.editor.doc.get('mid')).toMatchObject({
    template: true,
    locked: true,
    print: false,
    dimImages: 0,
  });
});

test('buttons add layers and keep the last one', async () => {
  const { editor } = hand;
  click(row('mid'));
  for (const name of ['Layer', 'Sublayer'])
    click(panel.el.querySelector(`[aria-label="Create New ${name}"]`)!);
  const { doc } = editor;
  expect(doc.layers.map(layer => layer.name)).toEqual(['Layer 1', 'Middle', 'Layer 4', 'Top']);
  expect(doc.get(editor.activeLayerId!)).toMatchObject({ name: 'Layer 5', parent: doc.layers[2].id });
  for (let i = 0; i < 5; i++) {
    editor.activeLayerId = doc.layers[0].id;
    panel.deleteSelected();
  }
  expect(doc.layers).toHaveLength(1);
  expect(hand.app.toastHost.textContent).toContain('A document needs at least one layer.');
});

test('a layer is clipped with all that its sublayers hold, and one object can’t clip anything, which is said', () => {
  const { editor } = hand;
  const { doc } = editor;
  const button = panel.el.querySelector<HTMLElement>('[aria-label="Make/Release Clipping Mask"]')!;
  editor.select(['a']);
  click(button);
  expect(hand.app.toastHost.textContent).toContain('A clipping mask needs at least two objects');
  doc.transact('Draw', () => {
    doc.insert(shape('m'), 'mid');
    doc.insert({ ...createLayer('In'), id: 'in' }, 'mid');
    doc.insert(shape('n'), 'in');
  });
  editor.clearSelection();
  editor.activeLayerId = 'mid';
  click(button);
  expect(doc.parentOf('m')).toMatchObject({ type: 'group', clip: true, children: ['m', 'n'] });
});

test('Delete takes all picked layers, or the selected object when that was clicked last', async () => {
  const { editor } = hand;
  const { doc } = editor;
  // Points that are still selected are not meant, either.
  const clearPoints = vi.fn(() => true);
  const unplug = plug(clearings, { of: 'points', clear: clearPoints });
  editor.select(['a']);
  click(row('top'));
  click(row('mid'), { ctrlKey: true });
  // The keys are the canvas's again by then.
  await hand.app.commands.run('edit.clear');
  expect([doc.layers.map(({ id }) => id), doc.has('a')]).toEqual([['layer'], true]);
  expect(clearPoints).not.toHaveBeenCalled();
  unplug();
  doc.undo();
  click(row('top'));
  editor.select(['a']);
  panel.deleteSelected();
  expect([doc.layers.length, doc.has('a')]).toEqual([3, false]);
});

test('the last layer stays however often Delete is pressed, and no object goes in its place', async () => {
  const { doc } = hand.editor;
  doc.transact('Delete', () => doc.removeAll(['mid', 'top']));
  hand.editor.select(['a']);
  panel.update();
  click(row('layer'));
  for (const _ of 'ab') await hand.app.commands.run('edit.clear');
  expect([doc.layers.length, doc.has('a')]).toEqual([1, true]);
});

test.each([
  ['an arrow key', () => userEvent.keyboard('{ArrowRight}')],
  [
    'a color from a panel',
    () => hand.editor.doc.transact('Fill', () => hand.editor.doc.update('a', { opacity: 0.5 })),
  ],
])('after %s Delete takes the selected object again, and not the clicked layer', async (_, goOn) => {
  const { editor, app } = hand;
  editor.select(['a']);
  click(row('mid'));
  app.canvasHost.focus();
  await goOn();
  await userEvent.keyboard('{Delete}');
  expect([editor.doc.layers.length, editor.doc.has('a')]).toEqual([3, false]);
});

test('the menu names what it acts on', () => {
  const { app, editor } = hand;
  const label = (id: string) => app.commands.label(id);
  editor.doc.transact('Name', () => editor.doc.update('a', { name: 'A name that is thirty characters' }));
  click(row('mid'));
  expect(label('layers.duplicate')).toBe('Duplicate "Middle"');
  editor.select(['a']);
  expect(label('layers.options')).toBe('Options for "A name that is thirty …...');
});

test('pasted objects return to the layers that they came from', async () => {
  const { app, editor } = hand;
  app.prefs.set('pasteRemembersLayers', true);
  editor.select(['a']);
  await app.commands.run('edit.copy');
  editor.activeLayerId = 'top';
  await app.commands.run('edit.paste');
  expect(editor.doc.layerOf([...editor.selection][0])!.id).toBe('layer');
  const appearance = [{ type: 'stroke' as const, stroke: { type: 'solid' as const, color: '#ff0000' } }];
  editor.doc.transact('Style', () => editor.doc.update('layer', { appearance, opacity: 0.5 }));
  await app.commands.run('edit.copy');
  editor.doc.transact('Rename', () => editor.doc.update('layer', { name: 'Other' }));
  await app.commands.run('edit.paste');
  const made = { name: 'Layer 1', children: [...editor.selection], appearance, opacity: 0.5 };
  expect(editor.doc.layers.at(-1)).toMatchObject(made);
});

test('pasted objects look as they did in their layers, also from a sublayer and into the empty layer of a new document', async () => {
  const { app, editor } = hand;
  const { doc } = editor;
  app.prefs.set('pasteRemembersLayers', true);
  doc.transact('Style', () => {
    doc.update('top', { opacity: 0.5 });
    doc.moveAll(['layer'], 'top');
  });
  editor.select(['a']);
  await app.commands.run('edit.copy');
  doc.transact('Rename', () => {
    doc.update('layer', { name: 'Other' });
    doc.update('mid', { name: 'Layer 1' });
    doc.removeAll(doc.get('mid')!.children!);
  });
  await app.commands.run('edit.paste');
  expect(doc.get('mid')).toMatchObject({ children: [...editor.selection], opacity: 0.5 });
  doc.undo();
  expect(doc.get('mid')!.opacity).not.toBe(0.5);
});
