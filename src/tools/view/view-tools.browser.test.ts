/*
 * Checks the zoom, view rotation and eyedropper tools with pointer input on a small drawing that
 * is set up again for each test. The view tools are judged by zoom, rotation and the document
 * point in the middle of the canvas. The eyedropper is judged by the look of the objects, the
 * current style and the undo steps.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createText } from '../../core/document/create-node';
import type { TextNode } from '../../core/document/node';
import { scaleMatrix } from '../../core/geometry/matrix';

let hand: Hand;

const color = (value: string) => ({ type: 'solid', color: value }) as const;

// The two characters of the text form separate runs, and only the second has a fill of its own, so
// a click can tell them apart.
beforeEach(async () => {
  const text = createText('AB', 100, 300, {
    id: 'text',
    runs: [{ len: 1 }, { len: 1, fill: color('#00ff00') }],
  });
  hand = await startHand(
    drawing(
      rectPath('red', 100, 100, 100, 100, {
        fill: color('#ff0000'),
        stroke: color('#0000ff'),
        strokeWidth: 5,
        opacity: 0.5,
      }),
      rectPath('b', 300, 100, 50, 50, { appearance: [{ type: 'stroke', stroke: color('#123456') }] }),
      rectPath('c', 400, 100, 50, 50),
      { ...text, char: { ...text.char, fontSize: 60 } },
    ),
  );
});
afterEach(() => hand.close());

const node = (id: string) => hand.editor.doc.get(id)!;

test('a small drag with the Zoom tool is a click; a large one shows its area, a double click the actual size', () => {
  const { view } = hand.editor;
  hand.app.setTool('zoom');
  // The drag is 5 wide but only 3 high. Both must exceed 4 to count as an area, so it zooms one
  // step like a click.
  hand.drag([
    [100, 100],
    [105, 103],
  ]);
  expect(view.zoom).toBe(1.5);
  // With Alt even a large drag is a click that zooms out, here from 1.5 back to 1.
  hand.drag(
    [
      [100, 100],
      [200, 200],
    ],
    { alt: true },
  );
  expect(view.zoom).toBe(1);
  hand.drag([
    [100, 100],
    [200, 200],
  ]);
  const { x, y } = view.toDoc(view.width / 2, view.height / 2);
  expect([Math.round(x), Math.round(y), view.zoom]).toEqual([
    150,
    150,
    Math.min(view.width, view.height) / 100,
  ]);
  hand.doubleClick([100, 100]);
  expect(view.zoom).toBe(1);
});

test('the canvas turns about its middle, with Shift in steps of 15 degrees', () => {
  const { view } = hand.editor;
  const middle = view.toDoc(view.width / 2, view.height / 2);
  hand.app.setTool('rotate-view');
  const tool = hand.app.tool!;
  const event = hand.at([0, 0]);
  const [cx, cy] = [view.width / 2, view.height / 2];
  tool.onPointerDown({ ...event, sx: cx + 100, sy: cy });
  // The pointer sweeps atan(55 / 100), about 28.8 degrees, which Shift rounds to 30.
  tool.onPointerMove({ ...event, sx: cx + 100, sy: cy + 55, shift: true });
  tool.onPointerUp(event);
  expect(view.rotation).toBe(30);
  const after = view.toDoc(view.width / 2, view.height / 2);
  expect([after.x, after.y]).toEqual([expect.closeTo(middle.x), expect.closeTo(middle.y)]);
  hand.doubleClick([0, 0]);
  expect(view.rotation).toBe(0);
});

test('the Eyedropper gives one look to all that is selected, in one step', () => {
  const before = hand.editor.style;
  hand.editor.select(['red', 'b', 'c']);
  hand.app.setTool('eyedropper');
  hand.click([150, 150]);
  for (const id of ['b', 'c'])
    expect(node(id)).toMatchObject({ fill: color('#ff0000'), strokeWidth: 5, opacity: 0.5 });
  expect(node('b').appearance).toBeUndefined();
  expect(hand.editor.style.fill).toEqual(color('#ff0000'));
  expect(hand.steps()).toEqual(['Eyedropper']);
  // Undo also has to bring back the current style, which the eyedropper changed along with the
  // objects.
  hand.editor.doc.undo();
  expect(hand.editor.style).toEqual(before);
});

test('with a group switched off its values stay, and the stack of fills and strokes with them', () => {
  hand.app.prefs.set('eyedropperGroups', { stroke: false });
  hand.editor.select(['b']);
  hand.app.setTool('eyedropper');
  hand.click([150, 150]);
  // The new fill arrives, but the stroke and the appearance stack of 'b' remain because the stroke
  // group is off.
  expect(node('b')).toMatchObject({ fill: color('#ff0000'), stroke: null, appearance: [{ type: 'stroke' }] });
});

test('with Alt the current look goes to what was clicked; from text it takes the character under the pointer', () => {
  hand.editor.setStyle({ fill: color('#abcdef') });
  hand.app.setTool('eyedropper');
  hand.click([425, 125], { alt: true });
  expect(node('c').fill).toEqual(color('#abcdef'));
  const { x, w } = hand.editor.nodeBounds('text')!;
  // Three quarters of the width lies in the second character, which is green.
  hand.click([x + w * 0.75, 280]);
  expect(hand.editor.style).toMatchObject({ fill: color('#00ff00'), char: { fontSize: 60 } });
  const { doc } = hand.editor;
  // Its matrix halves the text, so a stored size of 120 is needed to look like 60.
  const halved = createText('C', 900, 900, { id: 'halved', transform: scaleMatrix(0.5) });
  doc.transact('Type', () => doc.insert(halved, 'layer'));
  hand.editor.select(['halved']);
  hand.click([x + w * 0.25, 280]);
  expect(hand.editor.style.fill).toEqual(color('#000000'));
  // It looks as large as the text that it was taken from.
  expect((node('halved') as TextNode).char.fontSize).toBe(120);
});
