/*
 * Checks transforms made in three ways: directly with a TransformSession, by dragging with the
 * tools, and through the dialogs. A new drawing is set up before each test, with the rectangle 'a'
 * and a clipped group beside it. The tests then compare bounds and the names of the undo steps. A
 * session takes one matrix after another, each measured from the start and replacing the one
 * before, until it is committed or canceled.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createGroup } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import { rotateMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { copyInPlace } from '../../editing/gestures/copy-in-place';
import { measuredFrame } from '../../editing/gestures/measured-frame';
import { TransformSession } from '../../editing/gestures/transform-session';

let hand: Hand;

// The group's last child, 'mask', is its clipping path, so the group measures 50 by 50 although
// 'art' is larger.
beforeEach(async () => {
  hand = await startHand(
    drawing(rectPath('a', 100, 100, 100, 50), [
      createGroup([], { id: 'clip', clip: true }),
      rectPath('art', 300, 100, 100, 100),
      rectPath('mask', 320, 120, 50, 50),
    ]),
  );
});
// An open dialog would outlive its test in the shared page, and the next wait for a dialog would
// find it at once.
afterEach(() => {
  for (const dialog of document.querySelectorAll('dialog')) dialog.close();
  hand.close();
});

/**
 * Rotations leave tiny rounding errors, so bounds are rounded to six decimals to allow exact
 * comparison.
 */
const box = (id = 'a') => {
  const { x, y, w, h } = hand.editor.nodeBounds(id)!;
  return [x, y, w, h].map(value => Math.round(value * 1e6) / 1e6);
};

/** Dialogs are loaded when they are first opened. */
const dialogShown = () => vi.waitFor(() => expect(document.querySelector('dialog')).not.toBeNull());

describe('a transform by hand', () => {
  test('of many objects changes the document only at its end, unless a container would look different', () => {
    const { doc } = hand.editor;
    const many = Array.from({ length: 401 }, (_, i) => rectPath(`m${i}`, i, 0, 10, 10));
    doc.transact('Add', () => many.forEach(node => void doc.insert(node, 'layer')));
    hand.editor.select(many.map(({ id }) => id));
    const session = new TransformSession(hand.editor, 'Move');
    // Until the commit, the move exists only in the drag preview, so the bounds of 'm0' still
    // start at 0.
    session.apply([1, 0, 0, 1, 0, 50]);
    expect(hand.editor.dragPreview?.ids.size).toBe(401);
    expect(box('m0')).toEqual([0, 0, 10, 10]);
    session.commit();
    expect(hand.editor.dragPreview).toBeNull();
    expect(box('m400')).toEqual([400, 50, 10, 10]);

    // A layer with opacity blends its content as a whole, so here the session writes to the
    // document at once and has no preview. 'm0' was already moved to 50 and is now at 100.
    doc.transact('Fade', () => doc.update('layer', { opacity: 0.5 }));
    const faded = new TransformSession(hand.editor, 'Move');
    faded.apply([1, 0, 0, 1, 0, 50]);
    expect([hand.editor.dragPreview, box('m0')]).toEqual([null, [0, 100, 10, 10]]);
    faded.cancel();
  });

  test('of many objects is measured on its way as at its end', () => {
    const { editor } = hand;
    // Lays out 21 rows of 21 squares: the remainder gives the column, 20 apart, and i minus the
    // remainder gives the row, 21 apart.
    const many = Array.from({ length: 441 }, (_, i) =>
      rectPath(`m${i}`, (i % 21) * 20, i - (i % 21), 10, 10),
    );
    editor.doc.transact('Add', () => many.forEach(node => void editor.doc.insert(node, 'layer')));
    editor.select(many.map(({ id }) => id));
    const measured = () => Object.values(measuredFrame(editor)!).map(value => Math.round(value * 1e6) / 1e6);
    // A move, a stretch with a vertical flip, and a rotation, which is the case where the frame
    // could differ most from a box around the moved corners.
    for (const matrix of [[1, 0, 0, 1, 7, 50], [2, 0, 0, -0.5, 9, 0], rotateMatrix(30, 50, 80)] as Matrix[]) {
      const before = measured();
      const session = new TransformSession(editor, 'Transform');
      session.apply(matrix);
      const shown = measured();
      session.commit();
      expect(shown).not.toEqual(before);
      expect(measured()).toEqual(shown);
    }
  });

  test('never writes what is no number', () => {
    hand.editor.select(['a']);
    const session = new TransformSession(hand.editor, 'Scale');
    session.apply([2, 0, 0, 2, 0, 0]);
    // Matrices with NaN or infinity are passed over, so the commit uses the last valid one and the
    // rectangle stays doubled.
    session.apply([Number.NaN, 0, 0, 1, 0, 0]);
    session.apply([Number.POSITIVE_INFINITY, 0, 0, 1, 0, 0]);
    session.commit();
    expect(box()).toEqual([200, 200, 200, 100]);
    expect(hand.editor.lastTransform?.matrix).toEqual([2, 0, 0, 2, 0, 0]);
  });

  test('that ends where it began is no step and leaves Redo', () => {
    const { editor } = hand;
    const { doc } = editor;
    // The renaming is saved and then undone, so only Redo can bring the document back to its saved
    // state. A step recorded by one of the transforms below would discard that Redo.
    doc.transact('Name', () => doc.update('a', { name: 'A' }));
    doc.markSaved();
    doc.undo();
    editor.select(['a', 'clip']);
    const session = new TransformSession(editor, 'Rotate');
    // Just over a full turn differs from no turn only by rounding, which must still count as no
    // change.
    for (const angle of [30, 360 + 1e-12]) session.apply(rotateMatrix(angle, 7, 7));
    session.commit();
    hand.app.setTool('selection');
    // Both drags return to the point of the press, after passing over other places on the way.
    for (const over of [
      [300, 250],
      [400, 300],
    ] as const)
      hand.drag([[110, 110], over, [110, 110]]);
    expect([hand.steps(), doc.canRedo, editor.lastTransform, editor.topSelection()]).toEqual([
      [],
      true,
      null,
      ['a', 'clip'],
    ]);
    doc.redo();
    expect(doc.dirty).toBe(false);
  });

  test('a copy of a clipping path never takes over the clipping', () => {
    const { doc } = hand.editor;
    const [copy] = doc.transact('Copy', () => copyInPlace(hand.editor, ['mask']));
    // The last child does the clipping, so the copy has to go below 'mask' and not on top of it.
    expect(doc.get('clip')?.children).toEqual(['art', copy, 'mask']);
  });
});

describe('the tools with a reference point', () => {
  beforeEach(() => hand.editor.select(['a']));

  test('rotate about the point that a click has set, whatever shortcuts are pressed meanwhile', () => {
    hand.app.setTool('rotate');
    hand.click([100, 100]);
    expect(hand.app.tool).toMatchObject({ origin: { x: 100, y: 100 } });
    hand.tapMod();
    // A quarter turn clockwise about (100, 100) takes the corner (200, 150) to (50, 200), which
    // gives a box 50 wide and 100 high.
    hand.drag([
      [200, 100],
      [100, 200],
    ]);
    expect(box()).toEqual([50, 100, 50, 100]);
    expect(hand.steps()).toEqual(['Rotate']);
  });

  // The center is (150, 125). Scaling takes the press offset (50, 25) to (100, 50), so both
  // factors are 2. The shear moves 25 at an arm of 25, so the top edge goes 25 left and the bottom
  // edge 25 right. The reflection ends on a vertical axis, which maps the rectangle onto itself.
  test.each([
    [
      'reflect',
      [
        [150, 200],
        [151, 125.01],
        [150, 300],
      ],
      { shift: true },
      [100, 100, 100, 50],
    ],
    [
      'scale',
      [
        [200, 150],
        [250, 175],
      ],
      {},
      [50, 75, 200, 100],
    ],
    [
      'shear',
      [
        [150, 150],
        [175, 150],
      ],
      {},
      [75, 100, 150, 50],
    ],
  ] as const)('%s about the center', (tool, places, keys, expected) => {
    hand.app.setTool(tool);
    hand.drag(places, keys);
    expect(box()).toEqual(expected);
  });

  test('change only the points that are selected, so that a shape can taper', () => {
    const { editor } = hand;
    editor.selectAnchors('a', [0, 1]);
    hand.app.setTool('scale');
    // The two upper anchors shrink about x = 150 by 25 / 50, from 100 and 200 to 125 and 175. The
    // pointer stays at one height, so y keeps its factor of 1.
    hand.drag([
      [200, 125],
      [175, 125],
    ]);
    const { anchors } = editor.doc.get('a') as PathNode;
    expect(anchors.map(({ x }) => x)).toEqual([125, 175, 200, 100]);
    expect(hand.steps()).toEqual(['Scale']);
  });

  test('ask for exact values about the point that an Alt click is near', async () => {
    hand.app.setTool('rotate');
    // The press is one unit off the corner in both directions and snaps to it. A turn about (101,
    // 99) itself would put the box at x = 102 instead of 100.
    hand.press([101, 99], { alt: true });
    await dialogShown();
    const input = document.querySelector<HTMLInputElement>('dialog .form-number')!;
    expect(document.querySelector('dialog .dialog-title')?.textContent).toBe('Rotate');
    input.value = '90';
    input.dispatchEvent(new Event('input', { bubbles: true }));
    document.querySelector<HTMLButtonElement>('dialog .primary')!.click();
    await vi.waitFor(() => expect(hand.steps()).toEqual(['Rotate']));
    expect(box()).toEqual([100, 0, 50, 100]);
  });
});

describe('the dialogs', () => {
  const open = async (kind: string) => {
    void hand.app.commands.run(`object.transform.${kind}`);
    await dialogShown();
  };
  const field = (label: string) =>
    [...document.querySelectorAll('dialog label')].find(each => each.textContent === label)!;
  // Setting a value from a script fires no event, so the input event that the dialog listens for
  // is sent by hand.
  const type = (label: string, value: string) => {
    const input = document.getElementById(field(label).getAttribute('for')!) as HTMLInputElement;
    input.value = value;
    input.dispatchEvent(new Event('input', { bubbles: true }));
    return input;
  };
  const shown = (label: string) =>
    (document.getElementById(field(label).getAttribute('for')!) as HTMLInputElement).value;
  const button = (label: string) =>
    [...document.querySelectorAll<HTMLButtonElement>('dialog button')].find(
      each => each.textContent === label,
    )!;

  beforeEach(() => hand.editor.select(['a']));

  test('Move keeps offsets and direction in step, previews, and leaves nothing when canceled', async () => {
    await open('move');
    // Angles run counterclockwise while y grows downward, so 10 at 90 degrees is a vertical offset
    // of -10.
    type('Distance', '10');
    type('Angle', '90');
    expect([shown('Horizontal'), shown('Vertical')]).toEqual(['0 pt', '-10 pt']);
    field('Preview').querySelector('input')!.click();
    expect(box()).toEqual([100, 90, 100, 50]);
    button('Cancel').click();
    // The preview holds a transaction open, and the bounds are back to their old values only once
    // it is gone.
    await vi.waitFor(() => expect(hand.editor.doc.tx).toBeNull());
    expect([box(), hand.steps()]).toEqual([[100, 100, 100, 50], []]);
  });

  test('objects are transformed again after patterns were alone', async () => {
    const objects = () => field('Transform Objects').querySelector('input')!;
    await open('scale');
    // Turning objects off applies to this one use. If it were remembered, the next scale would
    // seem to do nothing.
    objects().click();
    button('OK').click();
    await vi.waitFor(() => expect(document.querySelector('dialog')).toBeNull());
    await open('scale');
    expect(objects().checked).toBe(true);
  });

  test('Copy transforms a copy in one step', async () => {
    await open('move');
    type('Horizontal', '30');
    button('Copy').click();
    await vi.waitFor(() => expect(hand.steps()).toEqual(['Move']));
    // The layer now holds 'a', its copy and the group. The original stays in place while the
    // selection passes to the copy.
    expect(hand.editor.doc.get('layer')?.children).toHaveLength(3);
    expect(box()).toEqual([100, 100, 100, 50]);
    expect(box([...hand.editor.selection][0])).toEqual([130, 100, 100, 50]);
    await open('move');
    expect(shown('Horizontal')).toBe('30 pt');
  });

  test('Transform Each gives every object the size in its own frame', async () => {
    hand.editor.select(['a', 'clip']);
    await open('each');
    document.querySelector<HTMLInputElement>('dialog input[value="absolute"]')!.click();
    type('Width', '20');
    type('Height', '40');
    button('OK').click();
    await vi.waitFor(() => expect(hand.steps()).toEqual(['Transform Each']));
    // Each object keeps its own center: (150, 125) for 'a' and (345, 145) for the group, which is
    // the center of its clipping path and not of 'art'.
    expect([box('a'), box('clip')]).toEqual([
      [140, 105, 20, 40],
      [335, 125, 20, 40],
    ]);
  });
});
