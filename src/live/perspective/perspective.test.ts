/*
 * Checks the geometry and document operations behind perspective art without an app or pointer.
 * The live kind is registered once by hand, so that bounds, transforms and releases of a group run
 * through the perspective code. Most tests attach a square to a plane, change the document and
 * compare the visible box of the group with the one before, or the flat box of the art inside it.
 * Hooks that a test plugs in are taken out at its end, because they would otherwise act on the
 * tests after it.
 */
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { duplicateArtboard, moveArtboardBy } from '../../arrangement/artboards/artboard-list';
import { plug, wrap } from '../../base/plug';
import { freeFromPage } from '../../core/bounds/free-from-page';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { ENLARGED } from '../../core/bounds/transform-options';
import { artboardCompanions, artboardCopies } from '../../core/document/artboard-companions';
import type { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { cubicPoint, segmentAt, segmentCount } from '../../core/geometry/curves';
import { translateMatrix } from '../../core/geometry/matrix';
import { ellipseAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import type { Rect } from '../../core/geometry/types';
import { generationHooks } from '../../core/live/generation-count';
import { registerLiveKind } from '../../core/live/live-kinds';
import { clipboardHooks } from '../../editing/operations/clipboard-hooks';
import { copyObjects } from '../../editing/operations/copy-selection';
import { dissolve } from '../../editing/operations/grouping';
import { pasteClipboard } from '../../editing/operations/paste-clipboard';
import { PATTERN_DEFAULTS, patternPaint } from '../../engines/paint/pattern-definitions';
import { attachToPlane } from './attach-to-plane';
import { GRID_ON_CLIPBOARD } from './bring-grid-along';
import { soundPerspective } from './check-perspective';
import { docPerspectiveGrid } from './document-grid';
import { gridOnArtboard, releaseOnArtboard } from './grid-on-artboard';
import { movePerspectivePlane } from './move-plane';
import { generatePerspective, transformAttachment } from './perspective-artwork';
import {
  defaultPerspectiveGrid,
  gridFromSettings,
  normalizePerspectiveGrid,
  PERSPECTIVE_PLANES,
  PERSPECTIVE_TYPES,
  type PerspectivePlane,
  type PerspectiveType,
  settingsFromGrid,
} from './perspective-grid';
import { isPerspectiveAttachment, type PerspectiveAttachment } from './perspective-group';
import { gridPlaneFrame, planeDepthAt, projectPlanePoint, unprojectToPlane } from './plane-frame';
import { projectOutlines } from './project-outlines';
import { releaseWithPerspective, ungroupPerspective } from './release-perspective';
import { storeGrid } from './store-grid';

beforeAll(() =>
  registerLiveKind('perspective', {
    test: isPerspectiveAttachment,
    ownSpace: true,
    dependsOnPlace: true,
    // The artwork is worked out from the grid of the document, so the grid has to be named as
    // something it depends on. Otherwise a changed grid could leave old artwork in place.
    deps: doc => [docPerspectiveGrid(doc)],
    generate: generatePerspective,
    // The remaining arguments describe the change and are passed on as they come.
    transform: (doc, node, ...change) => transformAttachment(doc, node as PerspectiveAttachment, ...change),
    release: (doc, node) => ungroupPerspective(doc, node as PerspectiveAttachment),
  }),
);

/** Square art of 100 points on a plane of a usual grid, with what it was attached as. */
function attached(plane: PerspectivePlane, type: PerspectiveType = 'two', at = [306, 554.4], size = 100) {
  // `at` is the middle of the square, so half the size is taken off to get its corner.
  const doc = drawing(rectPath('art', at[0] - size / 2, at[1] - size / 2, size, size));
  // The grid is stored before attaching, because attaching places the art by the grid it finds in
  // the document.
  const [id] = doc.transact('Attach', () => {
    storeGrid(doc, defaultPerspectiveGrid(type));
    return attachToPlane(doc, ['art'], plane);
  });
  // `id` is the group on the plane. The flat path inside it keeps the id `art`.
  return { doc, id };
}

/**
 * For the group this is the projected box, and for `art` it is the flat one. Several tests compare
 * the two.
 */
const seen = (doc: Document, id: string): Rect => geometricBounds(doc, doc.get(id))!;

/** What a box looks like that lies so far to the right of another. */
function beside({ x, y, w, h }: Rect, dx: number) {
  // The numbers have passed through projections, so they are compared closely and not exactly.
  return { x: expect.closeTo(x + dx), y: expect.closeTo(y), w: expect.closeTo(w), h: expect.closeTo(h) };
}

function middle({ x, y, w, h }: Rect): [number, number] {
  return [x + w / 2, y + h / 2];
}

test('patterns lie on their plane with thousands of tiles, and people hear where these are too many', () => {
  const tell = vi.fn();
  // Taking the place of the hook lets the test count how often people would be told.
  const unplug = wrap(generationHooks, 'exceeded', () => tell);
  const tiles = (scale: number) => {
    const { doc, id } = attached('floor');
    const art = { roots: ['dot'], nodes: [{ ...rectPath('dot', 2, 2, 4, 4), parent: null }] };
    doc.transact('Fill', () => {
      // A tile is 10 by 10 before scaling. At 0.3 it measures 3, and at 0.01 it measures 0.1, so a
      // square of 100 would need 1000 by 1000 tiles.
      doc.updateRoot({ patterns: [{ ...PATTERN_DEFAULTS, id: 'dots', width: 10, height: 10, art }] });
      doc.update('art', { fill: patternPaint('dots', [scale, 0, 0, scale, 0, 0]) });
    });
    return generatePerspective(doc, doc.get(id)!).extra!.size;
  };
  // Array items are evaluated from left to right, so the calls are counted after the tiles have
  // been generated.
  expect([tiles(0.3) > 2000, tell.mock.calls.length]).toEqual([true, 0]);
  // Too many tiles are not cut to a limit: next to nothing extra is generated, and the notice
  // comes once.
  expect([tiles(0.01) < 10, tell.mock.calls.length]).toEqual([true, 1]);
  unplug();
});

describe('the grid', () => {
  test('is made of settings and gives them back', () => {
    const two = defaultPerspectiveGrid();
    expect(two).toMatchObject({
      ox: 306,
      horizon: two.oy - 250,
      extent: { left: 480, height: 360 },
      px: 306,
    });
    // The left vanishing point lies 480 to the left of `px`, as 306 - 480 = -174.
    expect(two.vl).toBeCloseTo(-174);
    expect(defaultPerspectiveGrid('one')).toMatchObject({ vx: 306, dist: 480 });
    for (const type of PERSPECTIVE_TYPES) {
      const settings = { ...settingsFromGrid(defaultPerspectiveGrid(type)), angle: 40, distance: 300 };
      // Settings go into a grid and are read back from it. An angle of 40 and a distance of 300
      // must survive, although the grid holds vanishing points instead.
      const again = settingsFromGrid(gridFromSettings(settings, undefined, defaultPerspectiveGrid(type)));
      expect(again.distance).toBeCloseTo(300);
      if (type !== 'one') expect(again.angle).toBeCloseTo(40);
    }
    // The corner stays, and no wall is seen edge-on.
    const one = gridFromSettings({ type: 'one' }, undefined, two);
    // The corner is taken from the grid given last. If the vanishing point stood right above or
    // below it, the walls would shrink to a line.
    expect([one.ox, Math.abs(one.vx! - one.ox) > 100]).toEqual([306, true]);
    // The cast gets text past the type check. A cell of 0.2 is raised to the smallest allowed, 1.
    expect(gridFromSettings({ cell: 0.2, angle: 0, distance: '300' as never })).toMatchObject({ cell: 1 });
  });

  test('is read soundly whatever a file says, and stays as it was stored', () => {
    // Each value has the right type but is out of bounds: a cell of nothing, vanishing points 1
    // apart and a huge extent.
    const stored = { ...defaultPerspectiveGrid(), cell: 0, vl: 10, vr: 11, extent: { left: 1e99 } };
    const sound = normalizePerspectiveGrid(stored);
    expect(sound).toMatchObject({ cell: 1, extent: { left: 1e6, right: 480, height: 360 } });
    // Vanishing points that close are replaced by a usual pair, 2 * 480 = 960 apart.
    expect(sound.vr! - sound.vl!).toBeCloseTo(960);
    expect(normalizePerspectiveGrid({ type: 'four' })).toEqual(defaultPerspectiveGrid());
    // Wrong sizes stay in the stored object, which is even returned as the same one. They are put
    // right when the grid is read, while a value of the wrong type is dropped.
    expect(soundPerspective(stored)).toBe(stored);
    expect(soundPerspective({ ...stored, oy: 'low', planes: [] })).not.toHaveProperty('oy');
  });
});

describe('a plane', () => {
  test('shows its origin at the ground point, and leads back from the page', () => {
    for (const type of PERSPECTIVE_TYPES)
      for (const plane of PERSPECTIVE_PLANES) {
        const grid = defaultPerspectiveGrid(type);
        const frame = gridPlaneFrame(grid, plane);
        // The ground point belongs to all the planes, so its flat place and its place on the page
        // must be the same for each.
        const at = projectPlanePoint(frame, grid.ox, grid.oy);
        expect([at.x, at.y]).toEqual([expect.closeTo(grid.ox), expect.closeTo(grid.oy)]);
        const back = unprojectToPlane(frame, at.x, at.y)!;
        expect([back.x, back.y]).toEqual([expect.closeTo(grid.ox), expect.closeTo(grid.oy)]);
      }
    // The point lies above the horizon, where the floor is not seen, so there is no place to lead
    // back to.
    expect(unprojectToPlane(gridPlaneFrame(defaultPerspectiveGrid(), 'floor'), 306, 200)).toBeNull();
  });

  test('keeps straight lines, and curves closely', () => {
    const grid = defaultPerspectiveGrid();
    const frame = gridPlaneFrame(grid, 'floor');
    const square = { anchors: roundedRectAnchors(306, 554, 50, 50), closed: true };
    // Perspective keeps lines straight, so a square needs no more than its four corners.
    expect(projectOutlines(frame, [square])[0].anchors).toHaveLength(4);
    // The circle has a radius of 300 about (306, 554), and the loop below measures against these
    // numbers.
    const circle = { anchors: ellipseAnchors(306 - 300, 554 - 300, 600, 600), closed: true };
    const [{ anchors }] = projectOutlines(frame, [circle]);
    let worst = 0;
    for (let i = 0; i < segmentCount(anchors, true); i++) {
      // The middle of each segment is measured, since a fitted curve strays between its anchors
      // and not at them. It is led back to the plane, where its distance from the centre should
      // still be 300.
      const on = cubicPoint(segmentAt(anchors, i), 0.5);
      const flat = unprojectToPlane(frame, on.x, on.y)!;
      worst = Math.max(worst, Math.abs(Math.hypot(flat.x - 306, flat.y - 554) - 300));
    }
    // That allows a thousandth of the radius.
    expect(worst).toBeLessThan(0.3);
  });

  test('shows of what reaches behind the eye only the part before it', () => {
    const frame = gridPlaneFrame(defaultPerspectiveGrid(), 'right');
    // The wall runs from -2000 to 1000 and passes the eye on the way. Dividing by a negative depth
    // would throw its far corners to the opposite side of the page.
    const wall = { anchors: roundedRectAnchors(-2000, 500, 3000, 54), closed: true };
    const [{ anchors }] = projectOutlines(frame, [wall]);
    // Cutting at the eye replaces two corners by two others, so four remain.
    expect(anchors).toHaveLength(4);
    // The wall goes on to the lower left, and no corner is mirrored to the upper one.
    expect(Math.min(...anchors.map(({ y }) => y))).toBeGreaterThan(300);
    const line = { anchors: [...roundedRectAnchors(-2000, 500, 3000, 54)].slice(0, 2), closed: false };
    // An open line has to be cut as well, and must stay one piece.
    expect(projectOutlines(frame, [line])).toHaveLength(1);
    // A negative depth marks what is behind the eye, which confirms that the outlines above really
    // cross it.
    expect(planeDepthAt(frame, -2000, 500)).toBeLessThan(0);
  });
});

describe('art on a plane', () => {
  test('stays where it is seen when it is attached, near the horizon and near the eye', () => {
    // The cast relies on the order of the returned fields, first the document and then the id.
    const wall = seen(...(Object.values(attached('right')) as [Document, string]));
    // With no decimals asked for, a difference of less than 0.5 passes.
    expect([wall.w, wall.h]).toEqual([expect.closeTo(70.7, 0), expect.closeTo(136.8, 0)]);
    for (const type of ['one', 'two'] as const)
      for (const size of [100, 400])
        for (const y of [340, 430, 700]) {
          // At y = 340 a square of 400 would reach from 140 to 540 and so past the horizon. The
          // middle of what is seen must still be within 10 of where it was.
          const { doc, id } = attached('floor', type, [306, y], size);
          const [x1, y1] = middle(seen(doc, id));
          expect(Math.hypot(x1 - 306, y1 - y)).toBeLessThan(10);
        }
  });

  test('keeps the width of its strokes', () => {
    const doc = drawing(
      rectPath('art', 200, 320, 40, 40, { stroke: { type: 'solid', color: '#000000' }, strokeWidth: 2 }),
    );
    const [id] = doc.transact('Attach', () => attachToPlane(doc, ['art'], 'floor'));
    const before = seen(doc, id).h;
    // Releasing turns the projected look into a plain path, so its stroke width shows what the
    // attached art was drawn with.
    const [drawn] = doc.transact('Release', () => releaseWithPerspective(doc, [id]));
    const path = doc.get(drawn) as PathNode;
    expect(path.type).toBe('path');
    expect(path.strokeWidth).toBeCloseTo(2, 1);
    expect(seen(doc, drawn).h).toBeCloseTo(before);
  });

  test('follows the page in its plane and comes back by undo', () => {
    const { doc, id } = attached('floor');
    const flat = seen(doc, 'art').w;
    const before = seen(doc, id);
    // Up on the page means away from the eye on the floor. The flat width stays and the visible
    // one falls below half.
    doc.transact('Move', () => transformNodes(doc, [id], translateMatrix(0, -150)));
    expect(seen(doc, 'art').w).toBeCloseTo(flat);
    expect(seen(doc, id).w).toBeLessThan(before.w / 2);
    doc.undo();
    expect(seen(doc, id)).toEqual(before);
  });

  test('stays in its place when its plane passes the eye', () => {
    // A poster behind the corner, on the wall of a corridor.
    const { doc, id } = attached('right', 'one', [400, 480], 40);
    const group = doc.get(id) as PerspectiveAttachment;
    const depth = () => {
      // Plane, offset and grid are read anew at each call, as both moves below change them.
      const { plane, offset } = (doc.get(id) as PerspectiveAttachment).live;
      const frame = gridPlaneFrame(docPerspectiveGrid(doc), plane, offset, group.live);
      return planeDepthAt(frame, ...middle(seen(doc, 'art')));
    };
    const before = depth();
    expect(before).toBeGreaterThan(1.2);
    // The plane is moved together with its art. A place fixed in flat coordinates could end up
    // behind the eye, so the depth has to be carried over.
    doc.transact('Move', () => movePerspectivePlane(doc, 'right', 260, true));
    expect(depth()).toBeCloseTo(before);
    doc.transact('Move', () =>
      storeGrid(doc, { ...docPerspectiveGrid(doc), vx: docPerspectiveGrid(doc).vx! - 300 }),
    );
    expect(depth()).toBeCloseTo(before);
  });

  test('brings its grid to a document without one, and looks the same in all others', () => {
    const { doc, id } = attached('right');
    const before = seen(doc, id);
    // A fresh copy is made for each paste, so the last one is taken after the grid was changed.
    const copy = () => copyObjects(new Editor(doc, new Preferences()), [id]);
    const paste = (into: Document) => {
      const editor = new Editor(into, new Preferences());
      pasteClipboard(editor, 'front', copy());
      // Pasting selects what it put in, which is how the new node is found.
      return into.get([...editor.selection][0])!;
    };
    const hook = plug(clipboardHooks, GRID_ON_CLIPBOARD);
    const empty = drawing();
    // An empty document takes over the grid, so the group can stay on its plane.
    expect(paste(empty)).toMatchObject({ live: { plane: 'right' } });
    expect(docPerspectiveGrid(empty)).toEqual(docPerspectiveGrid(doc));
    const other = drawing();
    other.transact('Grid', () => storeGrid(other, defaultPerspectiveGrid('one')));
    const released = paste(other);
    // This document has a grid of another type, on which the art would look different. It arrives
    // as plain artwork with the same box.
    expect(released.live).toBeUndefined();
    expect(seen(other, released.id)).toEqual(before);
    // Back in its own document it follows what was done to the grid.
    doc.transact('Grid', () => storeGrid(doc, defaultPerspectiveGrid('one')));
    expect(paste(doc).live).not.toHaveProperty('grid');
    hook();
  });

  test('looks the same in a symbol, wherever that is shown', () => {
    const { doc, id } = attached('right');
    const before = seen(doc, id);
    // The group gets a grid of its own here, so the new grid of the page set next no longer
    // affects it.
    doc.transact('Symbol', () => freeFromPage(doc, [id]));
    doc.transact('Grid', () => storeGrid(doc, defaultPerspectiveGrid('one')));
    expect(seen(doc, id)).toEqual(beside(before, 0));
    // The matrix doubles the size and then shifts by 30, so x = 100 would land at 230.
    doc.transact('Show', () => transformNodes(doc, [id], [2, 0, 0, 2, 30, 0], ENLARGED));
    const { x, y, w, h } = before;
    expect(seen(doc, id)).toEqual(beside({ x: 2 * x, y: 2 * y, w: 2 * w, h: 2 * h }, 30));
    expect(isPerspectiveAttachment(doc.get(id))).toBe(true);
    // Put on a plane of the page, it goes by that again.
    doc.transact('Attach', () => attachToPlane(doc, [id], 'right'));
    expect(doc.get(id)!.live).not.toHaveProperty('grid');
  });

  test('goes with the artboard that the grid stands on, and becomes plain on a copy of it', () => {
    const { doc, id } = attached('left');
    const before = seen(doc, id);
    // Each hook covers one case: the first takes the grid along with its artboard, and the second
    // releases art on the copy.
    const hooks = [plug(artboardCompanions, gridOnArtboard), plug(artboardCopies, releaseOnArtboard)];
    doc.transact('Move', () => moveArtboardBy(doc, 0, 700, 0, { withArtwork: true, artwork: [id] }));
    expect(seen(doc, id)).toEqual(beside(before, 700));
    const { artwork } = doc.transact('Copy', () =>
      duplicateArtboard(doc, 0, 700, 0, { withArtwork: true, artwork: [id] }),
    );
    expect(doc.get(artwork[0])!.live).toBeUndefined();
    // The copy stands 700 beyond the artboard, which was itself moved by 700 before.
    expect(seen(doc, artwork[0])).toEqual(beside(before, 1400));
    for (const end of hooks) end();
  });

  test('is ungrouped into groups on the same plane', () => {
    const doc = drawing(rectPath('a', 200, 300, 40, 40), rectPath('b', 260, 300, 40, 40));
    doc.transact('Attach', () => {
      const [first, second] = attachToPlane(doc, ['a', 'b'], 'left');
      // Attaching gives each object a group of its own, so a group of two is put together by hand
      // and the emptied one removed.
      doc.move('b', first);
      doc.remove(second);
      const parts = dissolve(doc, [first]);
      expect(parts.map(id => doc.get(id)!.children)).toEqual([['a'], ['b']]);
      expect(parts.every(id => isPerspectiveAttachment(doc.get(id)))).toBe(true);
      // A group that holds a single object cannot be split further. It is left as it is, not taken
      // off its plane.
      expect(dissolve(doc, parts)).toEqual([]);
      expect(parts.every(id => doc.has(id))).toBe(true);
    });
  });
});
