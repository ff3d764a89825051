/*
 * Drives the dimension tool with clicks, drags, keys and dialogs, and reads the results back from
 * the document. `start` fills the shared `hand`, which the helpers read, so it has to run first in
 * a test. The expected texts follow from its drawing: a square `a` from (100, 100) to (200, 200),
 * and a circle of radius 50 around (350, 150).
 */
import { afterEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { createPath } from '../../core/document/create-node';
import { ellipseAnchors } from '../../core/geometry/shapes';
import { generatedTexts } from '../../type/generated-texts';
import { createDimension } from './create-dimension';
import { type DimensionNode, isDimension } from './dimension-record';
import { dimensionSection } from './dimension-section';
import { dimensionGeometry } from './held-points';
import { installDimensions } from './install';

let hand: Hand;
afterEach(() => hand.close());

/**
 * Both preferences are set outright, so a test begins with empty options and just the tool choices
 * it passes.
 */
async function start(choices = {}) {
  const circle = createPath(ellipseAnchors(300, 100, 100, 100), true, {}, { id: 'c' });
  hand = await startHand(drawing(rectPath('a', 100, 100, 100, 100), circle), installDimensions);
  hand.app.prefs.set('dimensionOptions', {});
  hand.app.prefs.set('dimensionTool', choices);
  hand.app.setTool('dimension');
  return hand;
}

/**
 * Read anew on each call. The tests take the order of the node map for the order in which
 * dimensions were made.
 */
const dimensions = () => [...hand.editor.doc.nodes.values()].filter(isDimension);
const text = (node: DimensionNode) => dimensionGeometry(hand.editor.doc, node).text;

test('two clicks and a place measure a length, in one step and with the document free in between', async () => {
  const { click, hover, editor, steps, key, drag } = await start();
  click([100, 100]);
  hover([150, 100]);
  click([200, 100]);
  hover([150, 80]);
  // With two points chosen, the dimension exists only as feedback: no transaction is open that
  // would keep other edits out.
  expect(editor.doc.tx).toBeNull();
  expect(dimensions()).toHaveLength(0);
  click([150, 70]);
  expect(steps()).toEqual(['Linear Dimension']);
  const [made] = dimensions();
  // The place lies above two level points, hence `horizontal`. The first click hit a corner of the
  // square, so that point is held by `a`, and `of` carries the dimension's own id.
  expect(made).toMatchObject({
    orient: 'horizontal',
    at: { x: 150, y: 70 },
    attach: { of: made.id, p1: { id: 'a' } },
  });
  expect(text(made)).toBe('100.00 pt');

  // Undo gives up what is only begun, and nothing before it.
  click([200, 100]);
  click([200, 200]);
  // Two points are chosen by now but nothing is in the document, so undo must drop them and leave
  // the finished step. The hover afterwards shows that no preview comes back.
  await hand.app.commands.run('edit.undo');
  hover([230, 150]);
  expect([steps(), editor.feedback]).toEqual([['Linear Dimension'], null]);

  // Drawn by a drag, and given up.
  drag([
    [100, 200],
    [150, 230],
    [200, 250],
  ]);
  // Escape returns true because the drag left something begun that it could give up.
  expect(key('Escape')).toBe(true);
  expect(dimensions()).toHaveLength(1);
});

test('a dimension follows an object that was locked when it was measured', async () => {
  const { click, editor } = await start();
  editor.doc.transact('Lock', () => editor.doc.update('a', { locked: true }));
  for (const place of [
    [100, 200],
    [200, 200],
    [150, 230],
  ] as const)
    click(place);
  // The lower right corner goes from x = 200 to x = 260, so a held dimension has to read 160.
  const { anchors } = rectPath('a', 100, 100, 160, 100);
  editor.doc.transact('Widen', () => editor.doc.update('a', { anchors, locked: false }));
  expect(dimensions().map(text)).toEqual(['160.00 pt']);
});

test('a circle is measured by its edge, an angle by its corner and arms', async () => {
  const { click, app } = await start({ kind: 'radial' });
  click([400, 150]);
  click([430, 150]);
  expect(dimensions().map(text)).toEqual(['R50.00 pt']);
  // The kind is changed while the tool stays active, and the next click already has to go by it.
  // An angle takes its corner first, then a point on each arm, then the place of its arc.
  app.prefs.set('dimensionTool', { kind: 'angular' });
  for (const place of [
    [100, 200],
    [200, 200],
    [100, 100],
    [140, 160],
  ] as const)
    click(place);
  expect(text(dimensions()[1])).toBe('90.00°');
});

test('options change only what was changed in them, and the scale stays with its drawing', async () => {
  const { click, app, editor } = await start();
  for (const y of [60, 40])
    for (const place of [
      [100, 100],
      [200, 100],
      [150, y],
    ] as const)
      click(place);
  const [first, second] = dimensions();
  const scale = { on: true, paper: 1, paperUnit: 'mm', real: 50, realUnit: 'mm' };
  // Gives the second dimension a scale and prefix that the first lacks, so that a dialog writing
  // back all its fields would be noticed.
  editor.doc.transact('Style', () =>
    editor.doc.update(second.id, { dim: { ...second.dim, scale, prefix: '~' } } as object),
  );
  editor.select([first.id, second.id]);
  // Not awaited, since the test itself has to answer the dialog.
  void app.commands.run('dimension.options');
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Dimension Options'));
  const field = [...topDialog()!.querySelectorAll('label')].find(each => each.textContent === 'Size (pt)')!;
  const input = document.getElementById(field.htmlFor) as HTMLInputElement;
  input.value = '14';
  // Setting `value` from a script fires no events, so those that typing would cause are sent by
  // hand.
  for (const type of ['input', 'change', 'blur']) input.dispatchEvent(new Event(type, { bubbles: true }));
  pressInDialog('OK');
  await vi.waitFor(() => expect(dimensions().map(({ dim }) => dim.fontSize)).toEqual([14, 14]));
  // The step of the dialog has to be over before the test opens a transaction of its own below.
  await vi.waitFor(() => expect(editor.doc.tx).toBeNull());
  expect(dimensions().map(({ dim }) => [dim.prefix, dim.scale!.on])).toEqual([
    ['', false],
    ['~', true],
  ]);
  // Only the changed field becomes a default for later dimensions; the scale of the second one
  // doesn't get in.
  expect(app.prefs.get('dimensionOptions')).toEqual({ fontSize: 14 });

  editor.doc.transact('Style', () =>
    editor.doc.update(second.id, { dim: { ...dimensions()[1].dim, fontSize: 20 } } as object),
  );
  const size = dimensionSection(app).el.querySelector<HTMLInputElement>('.number-text')!;
  size.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp' }));
  // The arrow key adds 0.5 to the size of each dimension, 14 to 14.5 and 20 to 20.5, rather than
  // giving both the same size.
  expect(dimensions().map(({ dim }) => dim.fontSize)).toEqual([14.5, 20.5]);
});

test('points, line and label are dragged, by the tool and by Direct Selection', async () => {
  const { click, drag, app, editor, steps, key, press, move } = await start();
  for (const place of [
    [100, 100],
    [200, 100],
    [150, 60],
  ] as const)
    click(place);
  const made = () => dimensions()[0];
  const layout = () => dimensionGeometry(editor.doc, made());

  // The line, then the label along it.
  drag([
    [110, 60],
    [110, 50],
    [110, 40],
  ]);
  expect(layout().effective.at.y).toBe(40);
  const { label } = layout();
  // The pointer also strays 3 points across the line; what counts is the shift of 20 along it.
  drag([
    [label.x, label.y],
    [label.x - 20, label.y + 3],
  ]);
  expect(layout().label.x).toBeCloseTo(label.x - 20);

  // A point that is dragged away lets go of the square; the other one still follows it.
  app.setTool('direct-selection');
  drag([
    [200, 100],
    [210, 100],
    [260, 230],
  ]);
  // The dimension still measures horizontally after the drag, so its text is 260 − 100 = 160 and
  // ignores the difference in height.
  expect(made()).toMatchObject({ p2: { x: 260, y: 230 }, attach: { p1: { id: 'a' } } });
  expect(made().attach).not.toHaveProperty('p2');
  expect(text(made())).toBe('160.00 pt');
  expect(steps()).toEqual(['Linear Dimension', 'Edit Dimension', 'Edit Dimension', 'Edit Dimension']);

  // Given up on the way.
  app.setTool('dimension');
  // Pressed but not released: the text already reads 280 − 100 = 180 during the drag, and Escape
  // has to take back both the change and the open transaction.
  press([260, 230]);
  move([280, 250]);
  expect(text(made())).toBe('180.00 pt');
  expect(key('Escape')).toBe(true);
  expect([text(made()), editor.doc.tx]).toEqual(['160.00 pt', null]);

  // A click on a point measures on from there.
  click([260, 230]);
  // The click before this one didn't move, so it began a new dimension at that point instead of
  // dragging it. From y = 230 to y = 330 makes 100.
  click([260, 330]);
  click([300, 280]);
  expect(dimensions().map(text)).toEqual(['160.00 pt', '100.00 pt']);
});

test('a scale that was chosen before the first dimension holds for the document', async () => {
  const { click, app, editor } = await start();
  const input = (name: string) => {
    const label = [...topDialog()!.querySelectorAll('label')].find(each => each.textContent === name)!;
    return label.control as HTMLInputElement;
  };
  const openOptions = async () => {
    void app.commands.run('dimension.toolOptions');
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Dimension Tool Options'));
  };
  const chooseLength = async (length: string) => {
    input('Real length').value = length;
    input('Real length').dispatchEvent(new Event('input', { bubbles: true }));
    // Has to be read before OK, which removes the dialog.
    const sample = topDialog()!.querySelector('.dim-sample')!.ariaLabel;
    pressInDialog('OK');
    await vi.waitFor(() => expect(topDialog()).toBeUndefined());
    return sample;
  };
  await openOptions();
  expect(input('Real length').disabled).toBe(true);
  input('Use a drawing scale').click();
  expect(input('Real length').disabled).toBe(false);
  // With 2 ft for 72 points, as the dimension below confirms, the sample of 5 ft stands for 180
  // points.
  expect(await chooseLength('2')).toBe('Sample: 5.00 ft');
  for (const place of [
    [100, 100],
    [172, 100],
    [150, 60],
  ] as const)
    click(place);
  expect(dimensions().map(text)).toEqual(['2.00 ft']);

  // An overview on another page has a scale of its own.
  const { doc } = hand.editor;
  const [page] = doc.artboards;
  // Also 72 points long, but with 10 ft to them, so the two pages differ in scale.
  const overview = createDimension(
    'linear',
    { p1: { x: 5000, y: 0 }, p2: { x: 5072, y: 0 } },
    { dim: { scale: { ...dimensions()[0].dim.scale!, real: 10 } } },
  );
  doc.transact('Overview', () => {
    doc.updateRoot({ artboards: [page, { ...page, id: 'overview', x: 5000 }] });
    doc.insert(overview, doc.root.children[0]);
  });
  for (const place of [
    [100, 200],
    [172, 200],
    [150, 260],
  ] as const)
    click(place);
  // The third one, drawn on the first page, takes the 2 ft of that page although the newest
  // dimension before it has 10.
  expect(dimensions().map(text)).toEqual(['2.00 ft', '10.00 ft', '2.00 ft']);

  // What is chosen holds for the next one, on whichever page that is drawn.
  editor.clearSelection();
  // Nothing may be selected here, so that the choice is meant for the next dimension.
  await openOptions();
  await chooseLength('5');
  editor.setActiveArtboard(1);
  for (const place of [
    [5000, 200],
    [5072, 200],
    [5050, 260],
  ] as const)
    click(place);
  // The page already has a dimension with 10 ft, yet the length just chosen in the dialog goes
  // first.
  expect(dimensions().map(text).at(-1)).toBe('5.00 ft');
});

test('the first picture waits for the font of its figures', async () => {
  await start();
  const place = { p1: { x: 0, y: 0 }, p2: { x: 90, y: 0 } };
  const dim = { fontFamily: 'Lora' };
  // This drawing is apart from the one in the app; awaiting its texts must give the figures in the
  // font asked for.
  const doc = drawing(createDimension('linear', place, { at: { x: 45, y: 20 }, dim }));
  expect(await generatedTexts(doc)).toMatchObject([{ text: '90.00 pt', char: { fontFamily: 'Lora' } }]);
});
