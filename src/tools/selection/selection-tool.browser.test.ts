/*
 * Plays clicks, drags and keys on a small drawing and checks what the selection tool makes of
 * them. The simulated hand takes points in document coordinates and gives access to the editor,
 * the app and the names of the recorded steps. A new hand is started before each test and closed
 * after it, so a test may move or insert objects freely. Results are read from the selection, the
 * bounds of nodes and the step names.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createGroup, createPath } from '../../core/document/create-node';
import { lineAnchors } from '../../core/geometry/shapes';
import { canvasWidgets } from './canvas-widgets';

let hand: Hand;

// `a` covers x 100 to 200 and y 100 to 150, `b` x 300 to 350 and y 100 to 150. The group `g` holds
// two squares that start at y 300. The point [150, 125], pressed in many tests, is the middle of
// `a`.
beforeEach(async () => {
  hand = await startHand(
    drawing(rectPath('a', 100, 100, 100, 50), rectPath('b', 300, 100, 50, 50), [
      createGroup([], { id: 'g' }),
      rectPath('g1', 100, 300, 50, 50),
      rectPath('g2', 200, 300, 50, 50),
    ]),
  );
  // Round displacements, undisturbed by what is near.
  hand.editor.setViewOption('alignmentGuides', false);
  hand.editor.setViewOption('snapToPoint', false);
});
afterEach(() => hand.close());

const selected = () => [...hand.editor.selection];
const box = (id = 'a') => hand.editor.nodeBounds(id);

describe('selecting', () => {
  test('a click selects, a Shift click adds and takes away, a click beside clears', () => {
    hand.click([150, 125]);
    expect(selected()).toEqual(['a']);
    // This point lies in `g1`, but outside isolation a click selects the group around it.
    hand.click([125, 325], { shift: true });
    expect(selected()).toEqual(['a', 'g']);
    hand.click([150, 125], { shift: true });
    expect(selected()).toEqual(['g']);
    hand.click([500, 500]);
    expect(selected()).toEqual([]);
  });

  test.each(['selection', 'free-transform'])(
    'whoever takes the tool %s has whole objects, and no longer some of their anchors',
    tool => {
      const { editor } = hand;
      // Leaves an entry in `editor.anchors`, which has to be gone once the tool is active while
      // `a` stays selected.
      editor.selectAnchors('a', [0]);
      hand.app.setTool(tool);
      expect([selected(), editor.anchors.size]).toEqual([['a'], 0]);
    },
  );

  test('Undo selects whole objects, too', () => {
    const { editor } = hand;
    editor.selectAnchors('a', [0]);
    // The step is recorded while a single anchor is selected and undone under the selection tool,
    // so undoing must not bring the partial selection back.
    editor.doc.transact('Edit', () => editor.doc.update('a', { opacity: 0.5 }));
    hand.app.setTool('selection');
    editor.doc.undo();
    expect([selected(), editor.anchors.size]).toEqual([['a'], 0]);
  });

  test('a marquee selects what it touches; with Shift each object changes sides', () => {
    // The rectangle reaches only 10 units into `b`, from x 300 to 310. Touching is enough; nothing
    // has to be enclosed.
    hand.drag([
      [80, 80],
      [310, 110],
    ]);
    expect(selected()).toEqual(['a', 'b']);
    // Meets `b` but not `g`, whose right edge is at x 250. `b` was selected and drops out, while
    // `a` stays untouched.
    hand.drag(
      [
        [280, 80],
        [400, 400],
      ],
      { shift: true },
    );
    expect(selected()).toEqual(['a']);
    // Touches both `g1` and `g2`. They stand for the same group, which must change sides once, not
    // twice.
    hand.drag(
      [
        [80, 280],
        [210, 310],
      ],
      { shift: true },
    );
    expect(selected()).toEqual(['a', 'g']);
  });

  test('Mod clicks go down a pile and start again on top', () => {
    const { doc } = hand.editor;
    doc.transact('Pile', () => {
      // Both rectangles are inserted above `a` and cover it exactly, so the pile from the top is
      // `top`, `middle`, `a`.
      for (const id of ['middle', 'top']) doc.insert(rectPath(id, 100, 100, 100, 50), 'layer');
    });
    const picked = [0, 1, 2, 3].map(() => {
      hand.click([150, 125], { mod: true });
      return selected()[0];
    });
    // Nothing is selected at first, so the first click takes the top. After `a`, the lowest, the
    // fourth click wraps around.
    expect(picked).toEqual(['top', 'middle', 'a', 'top']);
  });

  test('in an isolated group only its objects are in reach, and a double click beside leaves it', async () => {
    hand.doubleClick([125, 325]);
    // The hover is expected to name `g1` without another pointer move, because the double click
    // refreshes it after isolating.
    expect([hand.editor.isolation, hand.editor.hover]).toEqual(['g', 'g1']);
    hand.click([150, 125]);
    expect(selected()).toEqual([]);
    // The rectangle spans all of the artwork, yet `a` and `b` are out of reach during isolation.
    hand.drag([
      [50, 50],
      [400, 400],
    ]);
    expect(selected()).toEqual(['g1', 'g2']);
    hand.doubleClick([500, 500]);
    expect(hand.editor.isolation).toBeNull();
  });
});

describe('moving', () => {
  test('takes an unselected object along at once, but only after three pixels', () => {
    // Two pixels are still a click and leave no step; the next drag covers three and moves `a` by
    // the full distance, from x 100 to 103.
    hand.drag([
      [150, 125],
      [152, 125],
    ]);
    expect(box()).toMatchObject({ x: 100, y: 100 });
    expect(hand.steps()).toEqual([]);
    hand.drag([
      [150, 125],
      [153, 125],
    ]);
    expect(box()).toMatchObject({ x: 103, y: 100 });
    expect(hand.steps()).toEqual(['Move']);
  });

  test('an object falls with the anchor by which it is picked up onto another one', () => {
    const { editor } = hand;
    // The common setup turns snapping off, so tests about it turn it on again.
    editor.setViewOption('snapToPoint', true);
    editor.setViewOption('alignmentGuides', true);
    // The press is one unit from the corner [100, 100] of `a`. The pointer travels by 203 and -3,
    // which alone would give [303, 97]; snapping pulls the corner onto that of `b` at [300, 100].
    hand.drag([
      [101, 101],
      [304, 98],
    ]);
    expect(box()).toMatchObject({ x: 300, y: 100 });
    // Of several lines that end there, the nearest end counts, whichever lies on top.
    const end = createPath(lineAnchors(103, 302, 103, 340), false, { fill: null });
    editor.doc.transact('Line', () => editor.doc.insert(end, 'g'));
    // Presses exactly on the corner of `g1`, while the end of the new line is about 3.6 units away
    // at [103, 302]. If the line's end led the move, `g1` would come to rest at another place.
    hand.drag([
      [100, 300],
      [302, 101],
    ]);
    expect(box('g1')).toMatchObject({ x: 300, y: 100 });
  });

  test('an object that is picked up by its middle falls with it onto another one', () => {
    const { editor } = hand;
    editor.setViewOption('snapToPoint', true);
    editor.setViewOption('alignmentGuides', true);
    // `b` has its middle at [325, 125], one unit from the press. The move carries it to [226,
    // 323], from where it snaps to the middle of `g2` at [225, 325].
    hand.drag([
      [326, 126],
      [227, 324],
    ]);
    expect(box('b')).toMatchObject({ x: 200, y: 300 });
    // Small ones are laid edge to edge.
    const [left, right] = [400, 460].map(x => rectPath(`at${x}`, x, 200, 10, 10));
    editor.doc.transact('Tiles', () => [left, right].map(tile => editor.doc.insert(tile, 'layer')));
    // The pointer travels 51 units to the left, which would put the tile at x 409, overlapping the
    // other by one. It settles at 410, where the left tile ends.
    hand.drag([
      [465, 205],
      [414, 205],
    ]);
    expect(box('at460')).toMatchObject({ x: 410, y: 200 });
    // A group has a middle of its own, whatever it is drawn of.
    const parts = [rectPath('half', 400, 400, 40, 50), rectPath('other', 440, 400, 40, 50)];
    editor.doc.transact('Tree', () => {
      editor.doc.insert(createGroup([], { id: 'tree' }), 'layer');
      for (const part of parts) editor.doc.insert(part, 'tree');
    });
    // The two halves meet at x 440, so the group's middle is [440, 425]. It ends at [300, 100],
    // which is 40 to the right of and 25 below the expected corner.
    hand.drag([
      [441, 426],
      [302, 99],
    ]);
    expect(box('tree')).toMatchObject({ x: 260, y: 75 });
  });

  test('a Shift drag keeps the selection and one of eight directions', () => {
    hand.click([150, 125]);
    hand.click([325, 125], { shift: true });
    // The pointer moves by 50 and 5; Shift reduces that to 50 and 0. Both objects move, and the
    // Shift press doesn't deselect `a`, since that happens only on a click without movement.
    hand.drag(
      [
        [150, 125],
        [200, 130],
      ],
      { shift: true },
    );
    expect(selected()).toEqual(['a', 'b']);
    expect(box()).toEqual({ x: 150, y: 100, w: 100, h: 50 });
    expect(box('b')).toEqual({ x: 350, y: 100, w: 50, h: 50 });
  });

  test('Alt turns a move into a copy and back while it lasts', () => {
    hand.press([150, 125]);
    hand.move([150, 225]);
    // Pressing Alt in mid-drag returns the original to y 100 and adds a fourth child to the layer,
    // the copy. Without Alt, the next move removes it again.
    hand.move([150, 225], { alt: true });
    expect(box()).toMatchObject({ y: 100 });
    expect(hand.editor.doc.get('layer')?.children).toHaveLength(4);
    hand.move([150, 225]);
    expect(hand.editor.doc.get('layer')?.children).toHaveLength(3);
    hand.move([150, 225], { alt: true });
    hand.release([150, 225], { alt: true });
    // Switching back and forth leaves one step, named after the state at release.
    expect(hand.steps()).toEqual(['Duplicate']);
    const [copy] = selected();
    expect(copy).not.toBe('a');
    expect(box(copy)).toEqual({ x: 100, y: 200, w: 100, h: 50 });
    // Repeats the duplication with its distance of 100, so the next copy lies at y 300.
    void hand.app.commands.run('object.transformAgain');
    expect(box(selected()[0])).toMatchObject({ y: 300 });
  });

  test('Escape puts everything back', () => {
    const before = hand.editor.doc.get('a');
    hand.press([150, 125], { alt: true });
    hand.move([250, 225], { alt: true });
    expect(hand.key('Escape')).toBe(true);
    hand.release([250, 225]);
    // `toBe` asks for the same node object as before the drag, not merely equal values.
    expect(hand.editor.doc.get('a')).toBe(before);
    expect(hand.editor.doc.get('layer')?.children).toEqual(['a', 'b', 'g']);
    expect([selected(), hand.steps(), hand.editor.doc.tx]).toEqual([['a'], [], null]);
  });

  test('a viewer is told that the document can’t change', () => {
    const notify = vi.spyOn(hand.app, 'notify');
    hand.editor.doc.readOnly = true;
    // Two moves follow the press, but the message must appear once for the whole drag.
    hand.drag([
      [150, 125],
      [200, 200],
      [220, 220],
    ]);
    expect(box()).toMatchObject({ x: 100, y: 100 });
    expect(notify).toHaveBeenCalledOnce();
  });
});

describe('the frame', () => {
  beforeEach(() => hand.click([150, 125]));

  // Each row gives the press, the release, the keys and the resulting box of `a`. In proportion,
  // the width doubles and the height follows, although the pointer went down by only 10. A side
  // ignores movement along itself. With Alt both sides move by 20, so 100 becomes 140. Dragging
  // the right side past the left one to x 50 leaves a width of 50. The last row keeps the offset
  // of the press: 10 units of travel give 110, not 113.
  test.each([
    ['a corner, freely', [200, 150], [250, 200], {}, { x: 100, y: 100, w: 150, h: 100 }],
    ['a corner, in proportion', [200, 150], [300, 160], { shift: true }, { x: 100, y: 100, w: 200, h: 100 }],
    ['a side', [200, 125], [220, 300], {}, { x: 100, y: 100, w: 120, h: 50 }],
    ['a side about the middle', [200, 125], [220, 125], { alt: true }, { x: 80, y: 100, w: 140, h: 50 }],
    ['a side beyond the other', [200, 125], [50, 125], {}, { x: 50, y: 100, w: 50, h: 50 }],
    ['taken three pixels beside it', [203, 153], [213, 153], {}, { x: 100, y: 100, w: 110, h: 50 }],
  ] as const)('scales by %s', (_name, from, to, keys, expected) => {
    hand.drag([from, to], keys);
    const { x, y, w, h } = box()!;
    // Rounds to six decimals so that floating-point noise from scaling doesn't fail the
    // comparison.
    expect([x, y, w, h].map(value => Math.round(value * 1e6) / 1e6)).toEqual(Object.values(expected));
    expect(hand.steps()).toEqual(['Scale']);
  });

  test('a click in the zone that turns selects what lies there, or nothing', () => {
    hand.click([325, 125]);
    // This point is 10 units left of and 8 above the corner of `b`, in the rotation zone but over
    // no object. The press starts a rotation, and without movement it counts as a click on empty
    // canvas.
    hand.click([290, 92]);
    expect(selected()).toEqual([]);
    hand.click([205, 305]);
    expect(selected()).toEqual(['g']);
    hand.click([195, 160]);
    expect(selected()).toEqual([]);
    expect(hand.steps()).toEqual([]);
  });

  test('turns outside a corner and scales along the turned sides', () => {
    // Around the middle [150, 125] the pointer turns by about 68 degrees, which Shift brings to
    // 90. Width and height of the box therefore change places about the same middle.
    hand.drag(
      [
        [208, 158],
        [142, 183],
      ],
      { shift: true },
    );
    expect(hand.steps()).toEqual(['Rotate']);
    expect(box()).toMatchObject({ x: 125, y: 75, w: 50, h: 100 });
    // Pulls the lower side, now 50 units wide, down by 100. The height doubles while the top stays
    // at y 75, and the frame keeps its angle.
    hand.drag([
      [150, 175],
      [150, 275],
    ]);
    expect(box()).toMatchObject({ x: 125, y: 75, h: 200 });
    expect(hand.editor.selectionFrame()?.angle).toBe(90);
  });

  test('a small one leaves only its corners, and its middle to the finger that moves it', () => {
    // At this zoom `a` measures only 20 by 10 pixels. The middle of its upper side then shows the
    // move cursor instead of a side handle.
    hand.editor.view.set({ zoom: 0.2 });
    expect(hand.app.tool).toHaveProperty('boxPartAt');
    hand.hover([150, 100]);
    expect(hand.app.tool?.cursor).toBe('var(--cursor-move)');
    hand.hover([200, 150]);
    expect(hand.app.tool?.cursor).toBe('nwse-resize');
  });

  test.each([2, 4, 7])('an object of %i pixels is moved by its middle, and scaled by a corner', size => {
    hand.editor.view.set({ zoom: size / 50 });
    hand.editor.select(['b']);
    // The length of one screen pixel in document units: 12.5 for a size of 4, where the zoom is
    // 0.08.
    const pixel = 50 / size;
    hand.drag([
      [325 + pixel, 125],
      [325 + 11 * pixel, 125],
    ]);
    expect(box('b')).toMatchObject({ w: 50, h: 50 });
    // Reads the box again, because the move has just changed its position. The next press lies two
    // pixels outside the lower right corner.
    const { x, y } = box('b')!;
    hand.drag([
      [x + 50 + 2 * pixel, y + 50 + 2 * pixel],
      [x + 150, y + 150],
    ]);
    expect(hand.steps()).toEqual(['Move', 'Scale']);
  });

  test('a straight line shrinks in proportion too', () => {
    const { doc } = hand.editor;
    doc.transact('Line', () =>
      doc.insert(createPath(lineAnchors(400, 300, 400, 400), false, {}, { id: 'l' }), 'layer'),
    );
    hand.editor.select(['l']);
    // The line has no width, so the proportion can come only from its height, which is halved from
    // 100 to 50.
    hand.drag(
      [
        [400, 400],
        [400, 350],
      ],
      { shift: true },
    );
    expect(box('l')).toEqual({ x: 400, y: 300, w: 0, h: 50 });
  });

  test('a press without a move leaves no step', () => {
    // Presses the corner handle, which opens a change for scaling. Without movement it must end
    // with no step and no open transaction.
    hand.click([200, 150]);
    expect([hand.steps(), hand.editor.doc.tx]).toEqual([[], null]);
  });
});

test('widgets come before the artwork; one that fails is passed over', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const calls: string[] = [];
  const drag = { move: () => calls.push('move'), end: () => calls.push('end'), cancel: () => {} };
  // Throws at each hit test. The test expects a warning and that `knob` is found all the same.
  const broken = {
    hit: () => {
      throw new Error('broken');
    },
  };
  const knob = { hit: () => ({ id: 'knob', cursor: 'grab', begin: () => drag }) };
  canvasWidgets.add(knob).add(broken);
  hand.hover([150, 125]);
  expect([hand.editor.widgetHover, hand.app.tool?.cursor]).toEqual(['knob', 'grab']);
  hand.drag([
    [150, 125],
    [180, 125],
  ]);
  expect(calls).toEqual(['move', 'end']);
  // The press was over `a`, so an empty selection shows that the widget kept it from the artwork.
  expect(selected()).toEqual([]);
  expect(warn).toHaveBeenCalled();
  // `canvasWidgets` is shared by the whole module, and `knob` claims every point; left in place,
  // it would catch the presses of later tests.
  canvasWidgets.delete(knob);
  canvasWidgets.delete(broken);
  warn.mockRestore();
});
