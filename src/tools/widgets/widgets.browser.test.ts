/*
 * Drives both installers with a simulated pointer and checks the resulting document, undo steps
 * and feedback. Each test starts from a fresh drawing with three live shapes and one plain path.
 * Positions are written as coordinates, so they depend on that drawing, on a zoom of 1, and on
 * widgets lying about 14 pixels inside a sharp corner or 12 pixels outside an ellipse or polygon.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog } from '../../../test/fixtures/open-app';
import { createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import { liveShapeOutline } from '../../core/geometry/shapes';
import type { LiveShape, RectShape } from '../../core/geometry/types';
import { overlayPainters, type ThemeColors } from '../../core/render/canvas-hooks';
import { clearMovedPicture, showMovedPicture } from '../../editing/gestures/moved-picture';
import { cornerWidgetTargets } from './corner-targets';
import { installCornerWidgets, installShapeWidgets } from './install';

let hand: Hand;

/**
 * Keeps the shape on the node beside its outline, so that tests can read radii, sides and angles
 * from it. The path 'plain' has no such shape.
 */
const live = (id: string, shape: LiveShape) => createPath(liveShapeOutline(shape)!, true, {}, { id, shape });

beforeEach(async () => {
  const doc = drawing(
    live('rect', { kind: 'rect', cx: 100, cy: 100, w: 100, h: 60, radii: [0, 0, 0, 0] }),
    live('polygon', { kind: 'polygon', cx: 300, cy: 100, r: 50, sides: 6 }),
    live('ellipse', { kind: 'ellipse', cx: 100, cy: 250, w: 100, h: 100 }),
    rectPath('plain', 400, 200, 80, 80),
  );
  hand = await startHand(doc, app => {
    installCornerWidgets(app);
    installShapeWidgets(app);
  });
});
afterEach(() => hand.close());

/**
 * Looks the node up at each call, so that an assertion sees the state after the latest edit.
 */
const node = (id: string) => hand.editor.doc.get(id) as PathNode;
const shape = <S extends LiveShape>(id: string) => node(id).shape as S;
/** A place so many screen pixels into the lower right from a corner, on the line that halves it. */
const into = (x: number, y: number, pixels: number) =>
  [x + pixels * Math.SQRT1_2, y + pixels * Math.SQRT1_2] as const;

describe('corner widgets', () => {
  test('a drag rounds all corners of a rectangle, as far as it has room', () => {
    hand.editor.select(['rect']);
    hand.press(into(50, 70, 14));
    // The middle of an arc of radius 20 lies that much deeper in the corner.
    hand.move(into(50, 70, 14 + 20 * (Math.SQRT2 - 1)));
    // The pointer went 20 * 0.414 = 8.28 inwards, and dragCorner divides that by 1 / sin(45°) - 1
    // = 0.414.
    expect(hand.editor.feedback?.text).toBe('Radius: 20 pt');
    expect(shape<RectShape>('rect').radii).toEqual(Array(4).fill(expect.closeTo(20)));
    // Far more than fits: the pointer asks for a radius of about 239, but half the height of 60
    // allows 30.
    hand.move([140, 140]);
    hand.release([140, 140]);
    expect(shape<RectShape>('rect').radii).toEqual([30, 30, 30, 30]);
    expect(cornerWidgetTargets(hand.app)[0].limited).toBe(true);
    // Both moves share one transaction, hence one step, and the release clears the feedback.
    expect([hand.steps(), hand.editor.feedback]).toEqual([['Round Corners'], null]);
  });

  test('none are left behind while a picture shows the rectangle somewhere else', () => {
    const { editor } = hand;
    const context = document.createElement('canvas').getContext('2d')!;
    // drawCornerWidgets calls arc twice for each target, so the calls tell whether widgets were
    // painted. The count is cleared before each round.
    const arcs = vi.spyOn(context, 'arc');
    const drawn = () => {
      arcs.mockClear();
      for (const paint of overlayPainters) paint(context, editor, {} as ThemeColors);
      return arcs.mock.calls.length > 0;
    };
    editor.select(['rect']);
    expect(drawn()).toBe(true);
    const moving = new Map([['rect', node('rect')]]);
    showMovedPicture(editor, moving, [1, 0, 0, 1, 9, 9]);
    expect(drawn()).toBe(false);
    // Painting again after this shows that only the moved picture held the widgets back, not a
    // lost selection.
    clearMovedPicture(editor, moving);
    expect(drawn()).toBe(true);
  });

  test('Alt-click leads through the corner types', () => {
    hand.editor.select(['rect']);
    // The radius is 0 and stays so, which is why the widget can be clicked at the same place each
    // time.
    const click = () => hand.click(into(50, 70, 14), { alt: true });
    click();
    expect(shape<RectShape>('rect').cornerTypes).toEqual(Array(4).fill('inverted'));
    click();
    click();
    // The third click wraps around to the initial type, which the shape stores as no cornerTypes
    // at all.
    expect(shape<RectShape>('rect').cornerTypes).toBeUndefined();
    expect(hand.steps()).toEqual(Array(3).fill('Corner Type'));
  });

  test('with the Direct Selection tool only the selected anchors are rounded', () => {
    hand.app.setTool('direct-selection');
    hand.editor.selectAnchors('plain', [0, 1]);
    hand.drag([into(400, 200, 14), into(400, 200, 14 + 10 * (Math.SQRT2 - 1))]);
    // Corners of a plain path are stored on its anchors, not in radii of a shape. The pointer
    // moves 10 * 0.414 = 4.14 inwards for a radius of 10.
    const corner = { r: expect.closeTo(10), type: 'round' };
    expect(node('plain').anchors.map(anchor => anchor.corner)).toEqual([
      corner,
      corner,
      undefined,
      undefined,
    ]);
  });

  test('the dialog shows what it does, and takes it back', async () => {
    hand.editor.select(['polygon']);
    // Read once for both rounds. This works because the cancelled first round puts the corner, and
    // with it the widget, back.
    const [{ x, y, bisector }] = cornerWidgetTargets(hand.app);
    const widget = [x + 14 * bisector.x, y + 14 * bisector.y] as const;
    for (const [button, r] of [
      ['Cancel', undefined],
      ['OK', 12],
    ] as const) {
      hand.doubleClick(widget);
      await vi.waitFor(() => expect(document.querySelector('dialog')).not.toBeNull());
      // The radius is the only field that isn't a radio group, so the first text input is the
      // right one. Setting its value fires no event, so the change is dispatched by hand.
      const field = document.querySelector<HTMLInputElement>('dialog input[type="text"]')!;
      field.value = '12';
      field.dispatchEvent(new Event('change', { bubbles: true }));
      // Waits for the preview before any button is pressed. The check after the button looks at
      // the last anchor instead, which shows that the other corners follow too.
      await vi.waitFor(() => expect(node('polygon').anchors[0].corner?.r).toBe(12));
      await pressInDialog(button);
      await vi.waitFor(() => expect(node('polygon').anchors[5].corner?.r).toBe(r));
    }
    // One step for two rounds: the cancelled one leaves nothing in the history.
    await vi.waitFor(() => expect(hand.steps()).toEqual(['Corners']));
    expect(shape('polygon').kind).toBe('polygon');
  });

  test('a small object can be moved by its middle all the same', () => {
    const { doc } = hand.editor;
    const small: RectShape = { kind: 'rect', cx: 515, cy: 115, w: 30, h: 30 };
    doc.transact('Add', () => doc.insert(live('small', small), 'layer'));
    hand.editor.select(['small']);
    // The box runs from 500 to 530 and is below 48 pixels, so its exact center belongs to the
    // object and the drag moves it by 40.
    hand.drag([
      [515, 115],
      [555, 115],
    ]);
    expect(hand.steps()).toEqual(['Add', 'Move']);
    // The corner is now at 540, 100. A press 12 pixels into it lies 6.5 from the center on both
    // axes, outside the middle zone of 5, and so reaches the widget.
    hand.drag([into(540, 100, 12), into(540, 100, 16)]);
    expect(hand.steps()).toEqual(['Add', 'Move', 'Round Corners']);
  });

  test('what lies beneath one is added to the selection with Shift', () => {
    const { doc } = hand.editor;
    doc.transact('Add', () => doc.insert(rectPath('number', 405, 205, 10, 10), 'layer'));
    hand.editor.select(['plain']);
    // This point is about 409.9, 209.9: on the widget of 'plain', but also inside 'number'. With
    // Shift, cornerHandleAt returns null and the click goes through to the object.
    hand.click(into(400, 200, 14), { shift: true });
    expect([...hand.editor.selection]).toEqual(['plain', 'number']);
  });

  test('small, many and locked corners have none', () => {
    const count = () => cornerWidgetTargets(hand.app).length;
    hand.editor.select(['rect']);
    expect(count()).toBe(4);
    // The rectangle measures only 30 by 18 pixels on screen now. The zoom has to be reset before
    // the next counts.
    hand.editor.view.set({ zoom: 0.3 });
    expect(count()).toBe(0);
    hand.editor.view.set({ zoom: 1 });
    const { doc } = hand.editor;
    // Of these 17 squares, 16 have 64 corners and still get widgets; all 17 would have 68 and get
    // none.
    const ids = Array.from({ length: 17 }, (_, i) => `r${i}`);
    doc.transact('Add', () => ids.map(id => doc.insert(rectPath(id, 0, 0, 50, 50), 'layer')));
    hand.editor.select(ids.slice(1));
    expect(count()).toBe(64);
    hand.editor.select(ids);
    expect(count()).toBe(0);
  });
});

describe('shape widgets', () => {
  test('the handle of an ellipse opens a pie, whose ends then move and turn together', () => {
    hand.editor.select(['ellipse']);
    // A full ellipse has only the start widget, at 0 degrees: the rim at 150 plus 12 pixels.
    // Dropped straight above the center, it moves the start to 90 while the end stays at 0.
    hand.drag([
      [162, 250],
      [100, 190],
    ]);
    expect(shape('ellipse')).toMatchObject({ pieStart: 90, pieEnd: 0 });
    hand.drag(
      [
        [100, 188],
        [162, 200],
      ],
      { shift: true },
    );
    // The pointer is at about 38.9 degrees, which Shift rounds to the nearest multiple of 15.
    expect(shape('ellipse')).toMatchObject({ pieStart: 45, pieEnd: 0 });
    hand.drag(
      [
        [162, 250],
        [100, 312],
      ],
      { alt: true },
    );
    // The end widget turns from 0 to 270, and Alt adds the same 270 to the start: 45 + 270 = 315.
    expect(shape('ellipse')).toMatchObject({ pieStart: 315, pieEnd: 270 });
    expect(hand.steps()).toEqual(Array(3).fill('Pie Angle'));
  });

  test('the way up gives a polygon more sides, up to 20', () => {
    hand.editor.select(['polygon']);
    const [a, b] = node('polygon').anchors;
    // The middle of the first edge, moved 12 pixels outwards. In this hexagon, that direction is
    // 30 degrees off the vertical, which gives 6 across and 10.4 up.
    const from = [(a.x + b.x) / 2 + 6, (a.y + b.y) / 2 - 12 * Math.cos(Math.PI / 6)] as const;
    const up = (way: number) => [from[0], from[1] - way] as const;
    hand.press(from);
    const sides = [4, 21, 600, -600, 0].map(way => {
      hand.move(up(way));
      return (shape('polygon') as { sides: number }).sides;
    });
    // Each 10 pixels count as one side, rounded: 4 adds none and 21 adds two. The long ways stop
    // at 20 and 3, and the way back to 0 restores 6.
    expect(sides).toEqual([6, 8, 20, 3, 6]);
    hand.release(up(0));
    // The transaction was opened, but ends with the sides it began with, and no undo step remains.
    expect(hand.steps()).toEqual([]);
  });
});
