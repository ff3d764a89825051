import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog } from '../../../test/fixtures/open-app';
import { createText } from '../../core/document/create-node';
import type { PathNode, TextNode } from '../../core/document/node';
import type { SolidPaint } from '../../core/document/paint-types';
import { applyStyleToSelection, swapFillStroke } from '../../editing/operations/apply-paint';
import { changeEach } from '../../editing/operations/change-each';
import { applyGraphicStyle } from '../../effects/styles/apply-graphic-style';
import { installType } from '../install';
import { storyFrames } from './story-frames';

let hand: Hand;

const frame = (id: string, x: number, text: string, extra: Partial<TextNode> = {}) =>
  createText(text, x, 50, { id, kind: 'area', width: 100, height: 40, ...extra });

beforeEach(async () => {
  hand = await startHand(
    drawing(
      frame('a', 50, 'word '.repeat(60)),
      frame('b', 200, 'another story'),
      rectPath('shape', 350, 50, 100, 40),
    ),
    installType,
  );
  hand.app.setTool('selection');
  hand.editor.select(['a']);
});
afterEach(() => hand.close());

const OUT = [150, 90] as const;
const IN = [50, 50] as const;
const text = (id: string) => hand.editor.doc.get(id) as TextNode;
const thread = (id = 'a') => storyFrames(hand.editor.doc, text(id)).map(each => each.id);
const selected = () => [...hand.editor.selection];

test('text from a port flows on in a new frame, as large as its own or as it is dragged', () => {
  hand.click(OUT);
  expect(hand.app.toolId).toBe('thread-link');
  hand.click([300, 200]);
  const [, second] = thread();
  expect(text(second)).toMatchObject({ x: 300, y: 200, width: 100, height: 40, threadPrev: 'a' });
  expect([hand.app.toolId, selected()]).toEqual(['selection', [second]]);

  hand.click([400, 240]);
  hand.drag([
    [100, 200],
    [120, 230],
    [220, 300],
  ]);
  const [, , third] = thread();
  expect(text(third)).toMatchObject({ x: 100, y: 200, width: 120, height: 100 });
  expect(hand.steps()).toEqual(['Thread Text', 'Thread Text']);

  // Without a port, the tool leads on from the selected frame.
  hand.editor.select(['b']);
  hand.app.setTool('thread-link');
  hand.click([300, 300]);
  expect(thread('b')).toHaveLength(2);
});

test('a color given to any frame is that of the whole story, in one step', () => {
  hand.click(OUT);
  hand.click([300, 200]);
  const fills = () => thread().map(id => (text(id).fill as SolidPaint).color);
  applyStyleToSelection(hand.editor, { fill: { type: 'solid', color: '#cc0000' } }, 'Fill');
  expect(fills()).toEqual(['#cc0000', '#cc0000']);
  hand.editor.select(['a']);
  swapFillStroke(hand.editor);
  expect(thread().map(id => text(id).fill)).toEqual([null, null]);
  expect(hand.steps()).toEqual(['Thread Text', 'Fill', 'Swap Fill and Stroke']);
  hand.editor.doc.undo();
  hand.editor.doc.undo();
  expect(fills()).toEqual(['#000000', '#000000']);

  hand.editor.select([thread()[1]]);
  hand.app.setTool('eyedropper');
  hand.click([360, 60]);
  const { fill } = hand.editor.doc.get('shape') as PathNode;
  expect(thread().map(id => text(id).fill)).toEqual([fill, fill]);
  hand.editor.doc.undo();
  hand.editor.setStyle({ fill: { type: 'solid', color: '#00cc00' } });
  hand.click([310, 205], { alt: true });
  expect(fills()).toEqual(['#00cc00', '#00cc00']);
  hand.editor.doc.undo();
  expect(fills()).toEqual(['#000000', '#000000']);

  hand.editor.select([thread()[1]]);
  applyGraphicStyle(hand.editor, { fill: { type: 'solid', color: '#0000cc' }, stroke: fill, strokeWidth: 2 });
  expect(fills()).toEqual(['#0000cc', '#0000cc']);
  changeEach(hand.editor, 'strokeWeight', { by: 1 }, 'Stroke Weight');
  expect(thread().map(id => text(id).strokeWidth)).toEqual([3, 3]);
});

test('a click on a frame or closed path threads it, before the text where the in port was pressed', () => {
  hand.click(IN);
  hand.click([202, 60]);
  expect([thread(), text('b').text.slice(0, 18)]).toEqual([['b', 'a'], 'another story\nword']);
  hand.editor.select(['a']);
  hand.click(OUT);
  hand.click([400, 70]);
  expect(thread()).toHaveLength(3);
  const { x, width, areaPath } = text(thread()[2]);
  expect([x, width, areaPath]).toEqual([350, 100, undefined]);
  expect(hand.editor.doc.has('shape')).toBe(false);
});

test('Escape or the port itself lets go of the text; with Shift, or without edges, ports are not there', () => {
  for (const leave of [() => hand.key('Escape'), () => hand.click(OUT)]) {
    hand.click(OUT);
    leave();
    expect([hand.app.toolId, selected()]).toEqual(['selection', ['a']]);
  }
  hand.click(OUT, { shift: true });
  hand.editor.setViewOption('edges', false);
  hand.click(OUT);
  expect(hand.app.toolId).toBe('selection');
  hand.editor.setViewOption('edges', true);
  hand.app.setTool('direct-selection');
  hand.editor.select(['a']);
  hand.click(OUT);
  expect(hand.app.toolId).toBe('thread-link');
  expect(hand.steps()).toEqual([]);
});

test('a drag from a port scales the frame whose corner lies under it', () => {
  hand.drag([OUT, [160, 100], [170, 110]]);
  expect(text('a')).toMatchObject({ x: 50, width: 120, height: 60 });
  expect([hand.app.toolId, hand.steps()]).toEqual(['selection', ['Scale']]);
});

test('commands thread what is selected, take it apart, and a double click breaks it', async () => {
  const run = (id: string) => hand.app.commands.run(id);
  hand.editor.select(['a', 'b', 'shape']);
  await run('type.thread.create');
  const [, , last] = thread();
  expect(thread()).toEqual(['a', 'b', last]);
  hand.editor.select(['b']);
  hand.click([300, 90]);
  hand.click([300, 90]);
  await vi.waitFor(() => expect([thread(), thread(last)]).toEqual([['a', 'b'], [last]]));
  expect(text('a').text + text(last).text).toBe(`${'word '.repeat(60)}\nanother story`);
  await run('type.thread.remove');
  await vi.waitFor(() => expect(thread()).toEqual(['a']));
  expect(text('b').text).toMatch(/^word /);
  expect(hand.steps()).toEqual(['Thread Text', 'Break Thread', 'Remove Threading']);
});

test('Text Wrap Options shows on the artwork what it does, and is one step', async () => {
  hand.editor.select(['shape', 'b']);
  const dialog = hand.app.commands.run('textWrap.options');
  await vi.waitFor(() => expect(text('b').textWrap).toEqual({ offset: 6, invert: false }));
  await pressInDialog('Cancel');
  await dialog;
  expect(text('b').textWrap).toBeUndefined();
  await hand.app.commands.run('textWrap.make');
  expect(hand.editor.doc.get('shape')?.textWrap).toEqual({ offset: 6, invert: false });
  await hand.app.commands.run('textWrap.release');
  expect([hand.editor.doc.get('shape')?.textWrap, hand.steps()]).toEqual([
    undefined,
    ['Make Text Wrap', 'Release Text Wrap'],
  ]);
});
