import { afterEach, beforeEach, expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createText } from '../../core/document/create-node';
import type { TextNode } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import { installType } from '../install';

let hand: Hand;

const frame = createText('words in a frame', 50, 150, { id: 'frame', kind: 'area', width: 100, height: 80 });
const line = createText('words on a line', 0, 0, {
  id: 'line',
  kind: 'path',
  pathAnchors: [makeAnchor(25, 25), makeAnchor(100, 25), makeAnchor(150, 25)],
  transform: [2, 0, 0, 2, 0, 0],
});

beforeEach(async () => {
  hand = await startHand(drawing(line, frame), installType);
  hand.app.setTool('direct-selection');
});
afterEach(() => hand.close());

const text = (id: string) => hand.editor.doc.get(id) as TextNode;
const places = (id: string) => (text(id).pathAnchors ?? text(id).areaPath)?.map(({ x, y }) => [x, y]);

test('Direct Selection edits the curve beneath type where it is seen, also with keys', () => {
  hand.editor.selectAnchors('line', [1]);
  hand.drag([
    [200, 50],
    [210, 60],
    [220, 90],
  ]);
  expect(places('line')).toEqual([
    [25, 25],
    [110, 45],
    [150, 25],
  ]);
  hand.app.commands.run('edit.clear');
  expect(places('line')).toHaveLength(2);
  expect(text('line').text).toBe('words on a line');
});

test('a frame takes the shape that its corners give it, and is a plain one where that is a rectangle', () => {
  hand.editor.selectAnchors('frame', [1]);
  const corner = [
    [150, 150],
    [160, 140],
    [170, 130],
  ] as const;
  hand.drag([...corner]);
  expect(places('frame')?.[1]).toEqual([170, 130]);
  expect(text('frame')).toMatchObject({ x: 50, y: 130, width: 120, height: 100 });
  hand.drag([...corner].reverse());
  expect(text('frame')).toMatchObject({ x: 50, y: 150, width: 100, height: 80 });
  expect(text('frame').areaPath).toBeUndefined();
});
