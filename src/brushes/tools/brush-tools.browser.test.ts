/*
 * Drives the Width tool and the Paintbrush in a running app with simulated pointer and key input,
 * and checks the document and its undo steps. Each test gets a new drawing with two horizontal
 * lines and closes the app afterwards. Expected widths are multiples of half the stroke width: at
 * a stroke width of 4, a side 5 points away from the path has the value 5 / 2 = 2.5.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import { ellipseAnchors, lineAnchors } from '../../core/geometry/shapes';
import { setCurrentBrush } from '../brush-state';
import { installBrushes } from '../install';

/**
 * Runs from x 100 to x 300, so x 200 is at position 0.5.
 */
const line = (id: string, y: number, strokeWidth = 4) =>
  createPath(lineAnchors(100, y, 300, y), false, { fill: null, strokeWidth }, { id });

let hand: Hand;
beforeEach(async () => {
  hand = await startHand(drawing(line('line', 100), line('other', 200, 20)), installBrushes);
});
afterEach(() => hand.close());

/**
 * Looks the node up on each call, so that checks see the document after the latest edit.
 */
const node = (id = 'line') => hand.editor.doc.get(id) as PathNode;
/**
 * Gives position, left and right width of each point, or undefined while the line has no profile.
 */
const widths = () => node().widthProfile?.map(({ t, l, r }) => [t, l, r]);

describe('the Width tool', () => {
  beforeEach(() => hand.app.setTool('width'));

  test('pulls a stroke wide on both sides, or on one', () => {
    // A click without a drag leaves neither a width point nor an undo step.
    hand.click([200, 101]);
    expect([hand.steps(), widths()]).toEqual([[], undefined]);
    // The pointer ends 5 points above the line, which makes that side 5 / 2 = 2.5. The other side
    // grows by the same 1.5 from 1. The ends keep their width of 1.
    hand.drag([
      [200, 99],
      [200, 95],
    ]);
    expect(widths()).toEqual([
      [0, 1, 1],
      [0.5, 2.5, 2.5],
      [1, 1, 1],
    ]);
    // Starts at the handle of the lower side, 2.5 * 2 = 5 points from the line. With Alt, only
    // this side follows the pointer, to 10 / 2 = 5.
    hand.drag(
      [
        [200, 105],
        [200, 110],
      ],
      { alt: true },
    );
    expect(widths()![1]).toEqual([0.5, 2.5, 5]);
    expect(hand.steps()).toEqual(['Width Point', 'Width Point']);
  });

  test('moves points between their neighbors, copies and deletes them', () => {
    hand.drag([
      [200, 99],
      [200, 90],
    ]);
    // Drags the center this time, which moves the point to (150 - 100) / 200 = 0.25.
    hand.drag([
      [200, 100],
      [150, 100],
    ]);
    expect(widths()![1][0]).toBe(0.25);
    // With touch input, width points can be dragged without being shown first.
    hand.app.setTool('selection');
    hand.app.setTool('width');
    // Alt leaves the original at 0.25 and moves a copy. The pointer goes far past the line, but
    // the copy stops at its neighbor, so two points share position 1.
    hand.drag(
      [
        [150, 100],
        [400, 100],
      ],
      { alt: true },
    );
    expect(widths()!.map(([t]) => t)).toEqual([0, 0.25, 1, 1]);
    hand.editor.doc.undo();
    // The click selects the point, so the command deletes it and not the line. Only the two ends
    // of width 1 remain, and such a uniform profile is not kept.
    hand.click([150, 100]);
    void hand.app.commands.run('edit.clear');
    expect([widths(), hand.steps().at(-1)]).toEqual([undefined, 'Delete Width Point']);
    expect(node()).toBeDefined();
    // Escape cancels the drag, and the release that follows must not store the width after all.
    hand.press([200, 99]);
    hand.move([200, 80]);
    hand.key('Escape');
    hand.release([200, 80]);
    expect(widths()).toBeUndefined();
  });

  test('keeps a closed path as wide at its end as at its start', () => {
    const ring = createPath(ellipseAnchors(400, 100, 100, 100), true, { strokeWidth: 4 }, { id: 'ring' });
    hand.editor.doc.transact('Ring', () => hand.editor.doc.insert(ring, 'layer'));
    const profile = () => node('ring').widthProfile!.map(({ l }) => l);
    const [{ x, y }] = ring.anchors;
    // Moves the start of the ring away from its center at (450, 150). At a radius of 50, a factor
    // of 1.2 is 10 points outside, which makes a width of 10 / 2 = 5.
    const outwards = (far: number) => [450 + (x - 450) * far, 150 + (y - 150) * far] as const;
    hand.drag([outwards(1), outwards(1.2)]);
    expect(profile()).toEqual([5, 5]);
    hand.editor.doc.undo();
    // Pulls at the place opposite the start, halfway around, so the shared start and end keep
    // their width of 1.
    hand.drag([
      [450 - (x - 450), 150 - (y - 150)],
      [450 - (x - 450) * 1.2, 150 - (y - 150) * 1.2],
    ]);
    expect(profile()).toEqual([1, 5, 1]);
    // A factor of 1.04 is 2 points outside, just where the side handle of a point of width 1 lies.
    hand.drag([outwards(1.04), outwards(1.2)]);
    expect(profile()).toEqual([5, 5, 5]);
  });

  test('asks for exact widths', async () => {
    hand.doubleClick([200, 100]);
    await vi.waitFor(() => expect(topDialog()).toBeDefined());
    const field = (label: string) =>
      [...topDialog()!.querySelectorAll('label')].find(each => each.textContent === label)!
        .control as HTMLInputElement;
    const enter = (label: string, value: string) => {
      field(label).value = value;
      field(label).dispatchEvent(new Event('input', { bubbles: true }));
    };
    // The sides are linked, so the second field and the total follow. The stroke shows the new
    // width before the dialog is confirmed.
    enter('Side 1', '5');
    expect([field('Side 2').value, field('Total Width').value, widths()![1]]).toEqual([
      '5 pt',
      '10 pt',
      [0.5, 2.5, 2.5],
    ]);
    // OK refuses a negative width and leaves the dialog open for another try.
    enter('Side 1', '-1');
    await pressInDialog('OK');
    expect(topDialog()!.textContent).toContain('Enter widths of 0 or more.');
    // The total is split evenly into 4 and 4, which are stored as 4 / 2 = 2. All the entries
    // together leave one undo step.
    enter('Total Width', '8');
    await pressInDialog('OK');
    await vi.waitFor(() => expect(hand.steps()).toEqual(['Add Width Point']));
    expect(widths()![1]).toEqual([0.5, 2, 2]);
    hand.doubleClick([200, 100]);
    await pressInDialog('Cancel');
    await vi.waitFor(() => expect(topDialog()).toBeFalsy());
    // The tool ignores the key, and the Clear command handles it.
    expect(hand.key('Delete')).toBe(false);
    void hand.app.commands.run('edit.clear');
    expect(hand.steps().at(-1)).toBe('Delete Width Point');
  });
});

describe('the Paintbrush', () => {
  beforeEach(() => {
    hand.app.setTool('paintbrush');
    setCurrentBrush(hand.app, 'lib.cal.pressure-pen');
  });
  const drawn = () => hand.editor.doc.children('layer').at(-1) as PathNode;

  test('keeps how hard a pen was pressed, and nothing of a mouse', () => {
    // Uses x as the time as well, so the pen moves at a constant speed.
    const samples = (x: number, pressure: number) => [{ x, y: 300, pressure, time: x }];
    const at = (x: number, pressure: number) => ({
      ...hand.at([x, 300], { pointerType: 'pen' }),
      samples: samples(x, pressure),
    });
    const tool = hand.app.tool!;
    tool.onPointerDown(at(100, 0));
    // The pressure rises evenly from 0 at x 100 to 1 at x 200.
    for (let i = 1; i <= 10; i++) tool.onPointerMove(at(100 + 10 * i, i / 10));
    tool.onPointerUp(at(200, 1));
    const { brush, brushPressure } = drawn();
    expect(brush).toEqual({ id: 'lib.cal.pressure-pen', seed: expect.any(Number) });
    // The 12 pointer events become 24 samples, from the start without pressure to the end at full
    // pressure.
    expect([brushPressure!.length, brushPressure![0], brushPressure![23]]).toEqual([24, [0, 0], [1, 1]]);
    hand.editor.clearSelection();
    hand.drag([
      [100, 350],
      [150, 360],
      [200, 350],
    ]);
    expect(drawn()).toMatchObject({ brush: { id: 'lib.cal.pressure-pen' }, fill: null });
    expect(drawn().brushPressure).toBeUndefined();
    // Both strokes used the brush, but the document holds it just once.
    expect(hand.editor.doc.root.brushes!.filter(({ id }) => id === 'lib.cal.pressure-pen')).toHaveLength(1);
  });

  test.each([3, 6, 10])('keeps every line of a hatching, %i points apart', gap => {
    const { length } = hand.editor.doc.children('layer');
    for (const k of [0, 1, 2, 3, 4, 5]) {
      // The shift takes the values 0, 5, 3, 1, 6 and 4, so neighboring lines start close together
      // but not level. None of them may redraw or continue another.
      const [x, shift] = [500 + gap * k, (5 * k) % 7];
      hand.drag([
        [x, 300 + shift],
        [x + 2, 380],
        [x, 460 - shift],
      ]);
    }
    expect(hand.editor.doc.children('layer')).toHaveLength(length + 6);
  });

  test('redraws a part of a selected path, unless it is told not to', () => {
    hand.editor.select(['line']);
    const stroke = [
      [150, 105],
      [200, 150],
      [250, 100],
    ] as const;
    // Starts 5 points from the line and returns to it at x 250, so only the stretch between is
    // replaced and both ends stay.
    hand.drag(stroke);
    expect([hand.steps(), node().anchors[0].x, node().anchors.at(-1)!.x]).toEqual([['Paintbrush'], 100, 300]);
    expect(node().anchors.length).toBeGreaterThan(3);
    hand.app.tool!.settings!().set('editSelected', false);
    const count = hand.editor.doc.children('layer').length;
    hand.drag(stroke);
    expect(hand.editor.doc.children('layer')).toHaveLength(count + 1);
    hand.app.tool!.settings!().set('brush', '');
    hand.editor.clearSelection();
    hand.drag(stroke);
    expect(drawn()).toMatchObject({ strokeCap: 'round', strokeJoin: 'round' });
    expect(drawn().brush).toBeUndefined();
  });
});
