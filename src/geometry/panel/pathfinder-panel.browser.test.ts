import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog } from '../../../test/fixtures/open-app';
import { createCompound, createGroup, createText } from '../../core/document/create-node';
import type { Editor } from '../../core/editor/editor';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import type { App } from '../../shell/app/app';
import { installGeometryFeatures } from '../install';

const solid = (color: string) => ({ type: 'solid', color }) as const;
const square = (id: string, x: number, color: string) => rectPath(id, x, 0, 40, 40, { fill: solid(color) });

let app: App;
let editor: Editor;

beforeEach(async () => {
  app = await openApp(installGeometryFeatures);
  const compound = createCompound([], {}, { id: 'both' });
  editor = app.addDocument(
    drawing(square('white', 0, '#ffffff'), square('black', 40, '#000000'), square('red', 60, '#ff0000'), [
      compound,
      square('c', 200, '#ffffff'),
      square('d', 220, '#ffffff'),
    ]),
  );
  app.openPanel('pathfinder');
});
afterEach(() => app.destroy());

const panel = () => document.querySelector<HTMLElement>('.panel-pathfinder')!;
const button = (label: string) =>
  [...panel().querySelectorAll<HTMLButtonElement>('button')].find(
    each => each.ariaLabel === label || each.textContent === label,
  )!;
const status = () => panel().querySelector('.pathfinder-status')!.textContent;
const usable = () =>
  [...panel().querySelectorAll<HTMLButtonElement>('[data-kind]')].flatMap(each =>
    each.ariaDisabled === 'true' ? [] : each.ariaLabel,
  );
const topId = () => editor.topSelection()[0];
const steps = () => editor.doc.undoStack.map(({ label }) => label);

test('the buttons follow the selection and run their operations', async () => {
  editor.select(['white']);
  await vi.waitFor(() => expect([usable(), button('Repeat').disabled]).toEqual([[], true]));
  editor.select(['both']);
  await vi.waitFor(() => expect(usable()).toEqual(['Unite', 'Divide', 'Outline']));
  editor.select(['white', 'black', 'red']);
  await vi.waitFor(() => expect([usable().length, status()]).toEqual([10, '3 paths selected']));
  button('Trim').click();
  await vi.waitFor(() => expect(steps()).toEqual(['Trim']));
  expect(editor.doc.children(topId()).map(({ type }) => type)).toEqual(['path', 'path', 'path']);
  editor.select(['both']);
  await vi.waitFor(() => expect(button('Repeat Trim').disabled).toBe(true));
  await app.commands.run('pathfinder.unite');
  expect(editor.doc.get(topId())).toMatchObject({ type: 'path', anchors: { length: 4 } });
});

test('with Alt a Shape Mode makes a compound shape, and shows and changes how it combines', async () => {
  editor.select(['black', 'red']);
  const altClick = (label: string) => button(label).dispatchEvent(new MouseEvent('click', { altKey: true }));
  altClick('Minus Front');
  await vi.waitFor(() => expect(status()).toBe('Compound shape: Minus Front'));
  expect(button('Minus Front').ariaPressed).toBe('true');
  altClick('Unite');
  await vi.waitFor(() => expect(status()).toBe('Compound shape: Unite'));
  // A click on what all members make together means the one that lies there.
  expect([50, 90].map(x => hitTestDocument(editor.doc, x, 20, 1)?.id)).toEqual(['black', 'red']);
  altClick('Exclude');
  await vi.waitFor(() => expect(status()).toBe('Compound shape: Exclude'));
  button('Expand').click();
  await vi.waitFor(() =>
    expect(steps()).toEqual([
      'Make Compound Shape',
      'Compound Shape Mode',
      'Compound Shape Mode',
      'Expand Compound Shape',
    ]),
  );
  expect(editor.doc.get(topId())).toMatchObject({ type: 'compound', children: { length: 2 } });
});

test('a plain click changes how a compound shape of texts combines them', async () => {
  const word = createText('O', 0, 0, { id: 'word' });
  editor.doc.transact('Type', () => editor.doc.insert(word, editor.doc.layers[0].id));
  editor.select(['white', 'word']);
  await app.commands.run('pathfinder.makeCompoundShape', { kind: 'exclude' });
  await vi.waitFor(() => expect(status()).toBe('Compound shape: Exclude'));
  button('Intersect').click();
  await vi.waitFor(() => expect(status()).toBe('Compound shape: Intersect'));
});

test('arrow keys lead through a row of buttons', () => {
  const press = (key: string) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  button('Divide').focus();
  press('End');
  expect(document.activeElement).toBe(button('Minus Back'));
  press('ArrowRight');
  expect([document.activeElement, button('Divide').tabIndex, button('Trim').tabIndex]).toEqual([
    button('Divide'),
    0,
    -1,
  ]);
});

test('Trap lays strips over the borders, or says that there are none', async () => {
  const notify = vi.spyOn(app, 'notify');
  editor.select(['white', 'black']);
  const trapped = app.commands.run('pathfinder.trap');
  await pressInDialog('OK');
  expect(await trapped).toBe(true);
  const traps = editor.doc.get(topId())!;
  expect(traps).toMatchObject({ name: 'Traps', children: { length: 1 } });
  expect(editor.doc.children(traps.id)[0]).toMatchObject({
    fill: solid('#ffffff'),
    stroke: null,
    overprintFill: true,
  });
  editor.select(['white', 'red']);
  const apart = app.commands.run('pathfinder.trap');
  await pressInDialog('OK');
  expect([await apart, notify.mock.lastCall?.[0]]).toEqual([
    false,
    'The selected objects do not meet, so there is nothing to trap.',
  ]);
});

test('Trap lays no strips into a clip group, which would cut them off', async () => {
  const clipped = [
    createGroup([], { id: 'clip', clip: true }),
    square('a', 200, '#ff0000'),
    square('b', 220, ''),
  ];
  const squares = [square('white', 0, '#ffffff'), square('black', 40, '#000000')];
  editor = app.addDocument(drawing(...squares, clipped));
  editor.select(['white', 'black', 'clip']);
  const trapped = app.commands.run('pathfinder.trap');
  await pressInDialog('OK');
  expect(await trapped).toBe(true);
  expect(editor.doc.get(topId())).toMatchObject({ name: 'Traps', parent: 'layer', children: { length: 1 } });
});
