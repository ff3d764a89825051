import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { plug } from '../../base/plug';
import { createGroup } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import type {
  FreeformPaint,
  GradientPaint,
  GradientStop,
  RadialPaint,
} from '../../core/document/paint-types';
import { paintStyleHooks } from '../../editing/operations/paint-style-hooks';
import { addAppearanceItem } from '../../effects/appearance/edit-appearance';
import { APPEARANCE_ITEM } from '../../effects/appearance/paint-routing';
import { gradientStopState, lastPlainGradient, selectedStop } from '../focus/gradient-stop-state';
import { installPaintPanels } from '../install';

const stop = (offset: number, color: string, more: Partial<GradientStop> = {}) => ({
  offset,
  color,
  ...more,
});
const [WHITE, RED, BLACK] = [stop(0, '#ffffff'), stop(0.5, '#ff0000'), stop(1, '#000000')];
/** Runs from (100, 150) to (300, 150); its stops stand 13 pixels below. */
const linear = (...stops: GradientStop[]): GradientPaint => ({ type: 'linear', angle: 0, stops });
const radial: RadialPaint = {
  type: 'radial',
  angle: 0,
  stops: [WHITE, BLACK],
  x1: 200,
  y1: 150,
  x2: 260,
  y2: 150,
};

let hand: Hand;

beforeEach(async () => {
  hand = await startHand(
    drawing(
      rectPath('a', 100, 100, 200, 100, { fill: linear(WHITE, BLACK) }),
      rectPath('b', 400, 100, 100, 100, { fill: { type: 'solid', color: '#00ff00' } }),
    ),
    installPaintPanels,
  );
  hand.app.setTool('gradient');
  hand.editor.select(['a']);
  gradientStopState.setStop(0);
  gradientStopState.lastGradient = null;
});
afterEach(() => hand.close());

const fillOf = <P = GradientPaint>(id = 'a') => (hand.editor.doc.get(id) as PathNode).fill as P;
const give = (fill: PathNode['fill']) =>
  hand.editor.doc.transact('Give', () => hand.editor.doc.update('a', { fill }));
const offsets = () => fillOf().stops.map(({ offset }) => offset);

describe('the bar', () => {
  test('a click adds a stop where the gradient has that color, and Alt copies one', () => {
    hand.click([150, 150]);
    expect(fillOf().stops[1]).toEqual({ offset: 0.25, color: '#bfbfbf', opacity: 1 });
    hand.click([150, 163], { alt: true });
    expect(offsets()).toEqual([0, 0.25, 1]);
    hand.drag(
      [
        [150, 163],
        [260, 165],
      ],
      { alt: true },
    );
    expect([offsets(), gradientStopState.stop]).toEqual([[0, 0.25, 0.8, 1], 2]);
    expect(hand.steps()).toEqual(['Add Gradient Stop', 'Duplicate Gradient Stop']);
  });

  test('a stop that is dragged away goes, unless the gradient needs it or it comes back', () => {
    give(linear(WHITE, RED, BLACK));
    hand.press([200, 163]);
    hand.move([200, 240]);
    expect(offsets()).toEqual([0, 1]);
    hand.move([240, 170]);
    expect(offsets()).toEqual([0, 0.7, 1]);
    hand.move([240, 240]);
    hand.release([240, 240]);
    expect([offsets(), selectedStop(fillOf().stops)]).toEqual([[0, 1], 0]);
    hand.drag([
      [100, 163],
      [150, 300],
    ]);
    expect(offsets()).toEqual([0.25, 1]);
  });

  test('Delete takes off the stop that was pressed last, and never the object instead of one', () => {
    give(linear(WHITE, RED, BLACK));
    hand.click([200, 163]);
    expect([hand.key('Delete'), hand.key('Delete'), offsets()]).toEqual([true, true, [0, 1]]);
    expect(hand.steps()).toEqual(['Give', 'Delete Gradient Stop']);
    // The next object gets the gradient as it has become.
    expect(lastPlainGradient(hand.editor).stops).toHaveLength(2);
    hand.drag([
      [200, 150],
      [250, 152],
    ]);
    expect(hand.key('Delete')).toBe(true);
    hand.click([250, 190]);
    expect(hand.key('Delete')).toBe(false);
    // A new direction leaves the hand at the stops, too.
    hand.drag([
      [250, 190],
      [120, 120],
    ]);
    expect([hand.key('Delete'), fillOf().x2]).toEqual([true, 120]);
    // Whoever selects more than that means the objects.
    hand.editor.select(['a', 'b']);
    expect(hand.key('Delete')).toBe(false);
  });

  test('midpoint, ends and rotation change what they stand for, counted from the press', () => {
    hand.drag([
      [200, 150],
      [250, 152],
    ]);
    expect(fillOf().stops[0].midpoint).toBeCloseTo(0.75);
    hand.drag(
      [
        [300, 150],
        [200, 210],
      ],
      { shift: true },
    );
    expect(fillOf().angle).toBe(-45);
    hand.drag([
      [100, 150],
      [90, 140],
    ]);
    expect(fillOf()).toMatchObject({ x1: 90, y1: 140 });
    expect(hand.steps()).toEqual(['Gradient Midpoint', 'Gradient', 'Move Gradient']);
  });

  test('Escape takes a drag back and leaves no step', () => {
    const before = fillOf();
    hand.press([100, 163]);
    hand.move([180, 163]);
    hand.key('Escape');
    hand.release([180, 163]);
    expect([fillOf(), hand.steps()]).toEqual([before, []]);
  });
});

describe('a radial gradient', () => {
  beforeEach(() => give(radial));

  test('gets a focal point with Alt, which stays inside the ring', () => {
    hand.click([200, 150], { alt: true });
    expect(fillOf()).not.toHaveProperty('focal');
    hand.drag(
      [
        [200, 150],
        [400, 150],
      ],
      { alt: true },
    );
    expect(fillOf<RadialPaint>().focal).toEqual([0.98, 0]);
  });

  test('becomes an ellipse and turns on its ring', () => {
    hand.drag([
      [200, 210],
      [205, 180],
    ]);
    expect(fillOf<RadialPaint>().aspect).toBeCloseTo(0.5);
    hand.drag([
      [140, 150],
      [200, 90],
    ]);
    expect(fillOf().angle).toBeCloseTo(-90);
  });
});

test('a press gives an object the last gradient and a drag its direction, as two steps', () => {
  hand.drag([
    [410, 110],
    [480, 110],
    [490, 180],
  ]);
  expect([...hand.editor.selection]).toEqual(['b']);
  expect(fillOf('b')).toMatchObject({ type: 'linear', x1: 410, y1: 110, x2: 490, y2: 180 });
  expect(hand.steps()).toEqual(['Apply Gradient', 'Gradient']);
  hand.editor.select(['a', 'b']);
  hand.drag([
    [20, 20],
    [60, 20],
  ]);
  expect([fillOf('a').x2, fillOf('b').x2]).toEqual([60, 60]);
});

test('a press reaches only what is isolated', () => {
  const { editor } = hand;
  editor.doc.transact('Group', () => {
    editor.doc.insert(createGroup([], { id: 'group' }), 'layer');
    editor.doc.moveAll(['a'], 'group');
  });
  editor.isolation = 'group';
  hand.click([450, 150]);
  expect([fillOf('b'), hand.steps()]).toEqual([{ type: 'solid', color: '#00ff00' }, ['Group']]);
});

test('parts of a group that were picked are painted by themselves', () => {
  const { editor } = hand;
  editor.doc.transact('Group', () => {
    editor.doc.insert(createGroup([], { id: 'group' }), 'layer');
    editor.doc.moveAll(['a', 'b'], 'group');
  });
  editor.select(['b']);
  hand.drag([
    [410, 110],
    [490, 190],
  ]);
  expect([[...editor.selection], fillOf('b').type]).toEqual([['b'], 'linear']);
  const before = fillOf('b');
  hand.drag([
    [110, 140],
    [110, 190],
  ]);
  expect([[...editor.selection], fillOf('b')]).toEqual([['a'], before]);
});

test('a further fill that was chosen is edited instead of the one beneath it', () => {
  hand.app.own(plug(paintStyleHooks, APPEARANCE_ITEM));
  hand.editor.select(['b']);
  const index = addAppearanceItem(hand.editor, 'fill')!;
  hand.drag([
    [410, 110],
    [490, 190],
  ]);
  const { fill, appearance } = hand.editor.doc.get('b') as PathNode;
  expect([fill!.type, appearance![index].fill]).toEqual([
    'solid',
    expect.objectContaining({ x1: 410, x2: 490 }),
  ]);
});

test('a gradient that came from a stroke is edited on a fill as any other', () => {
  give({ ...linear(WHITE, BLACK), strokeApply: 'along' });
  hand.click([150, 150]);
  expect(offsets()).toEqual([0, 0.25, 1]);
});

test('an edited color comes off its swatch', () => {
  give(linear(stop(0, '#ffffff', { swatchId: 'brand', cmyk: { c: 0, m: 0, y: 0, k: 0 } }), BLACK));
  hand.doubleClick([100, 163]);
  const hex = document.querySelector<HTMLInputElement>('.popover [aria-label="Stop 1 color hex value"]')!;
  hex.value = '123456';
  hex.dispatchEvent(new Event('change'));
  expect(fillOf().stops[0]).toEqual({ offset: 0, color: '#123456' });
  // What stays open shows what an undo has brought back.
  hand.editor.doc.undo();
  expect(hex.value).toBe('FFFFFF');
});

describe('a freeform gradient', () => {
  const freeform: FreeformPaint = {
    type: 'freeform',
    mode: 'lines',
    points: [
      { x: 0.25, y: 0.5, color: '#ff0000' },
      { x: 0.75, y: 0.5, color: '#0000ff' },
    ],
    lines: [[0, 1]],
  };
  beforeEach(() => give(freeform));
  const points = () => fillOf<FreeformPaint>().points;

  test('takes points on its lines, after the selected one, or alone', () => {
    hand.click([200, 150]);
    hand.click([200, 190]);
    hand.click([280, 110], { shift: true });
    expect(fillOf<FreeformPaint>().lines).toEqual([
      [0, 2, 1],
      [2, 3],
    ]);
    expect(points()[2]).toMatchObject({ x: 0.5, color: '#800080' });
    for (let left = 4; left > 0; left--) {
      expect(hand.key('Delete')).toBe(true);
      expect(points()).toHaveLength(left);
    }
    expect(hand.key('Delete')).toBe(true);
  });

  test('moves points within the object; a mere click on one leaves no step', () => {
    hand.click([150, 150]);
    expect(hand.steps()).toEqual(['Give']);
    hand.drag([
      [150, 150],
      [120, 400],
    ]);
    expect(points()[0]).toMatchObject({ x: expect.closeTo(0.1), y: 1 });
  });
});
