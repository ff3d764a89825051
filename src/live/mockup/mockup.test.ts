/*
 * Checks artwork placed in perspective on a photo, from plain geometry up to whole documents. The
 * quad, light and surface tests feed small synthetic data to the functions, so their expected
 * numbers can be worked out by hand. The mockup tests build a document, change it inside
 * transactions and then look the nodes up again by id. The envelope and mockup kinds are
 * registered when the module loads, and the artwork modules are awaited before the first test.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { artworkReady } from '../../base/artwork-modules';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { createImage } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { expandLiveNode } from '../../core/live/expand-live';
import { registerEnvelopes } from '../envelope/envelope-kind';
import { setEnvelopeMesh } from '../envelope/envelope-operations';
import { registerMockups } from './install';
import { applyMockupLighting, type LightMap, lightMapOf } from './light-map';
import {
  makeMockup,
  releaseMockup,
  setMockupArtPaint,
  setMockupFit,
  setMockupLighting,
  setMockupQuad,
} from './mockup-operations';
import {
  effectiveMockupFit,
  isMockup,
  lightingEffectOf,
  type MockupNode,
  mockupParts,
  mockupQuad,
} from './mockup-records';
import {
  applyHomography,
  isConvexQuad,
  orderQuadCorners,
  perspectiveMesh,
  type Quad,
  squareToQuad,
} from './quad';
import { detectSurfaceQuad } from './surface/detect-surface-quad';

registerEnvelopes();
registerMockups();
beforeAll(artworkReady);

/**
 * The cast skips any check, so folded or flat corner lists can be passed where a `Quad` is
 * expected.
 */
const quad = (...places: readonly (readonly [number, number])[]) =>
  places.map(([x, y]) => ({ x, y })) as unknown as Quad;
/**
 * No two sides are parallel, so `squareToQuad` has to compute nonzero `g` and `h`.
 */
const tilted = quad([100, 100], [300, 130], [280, 260], [120, 300]);

test('a quad is the unit square in perspective, and only one that goes round without folding will do', () => {
  const square = squareToQuad(tilted)!;
  const corners = [applyHomography(square, 0, 0), applyHomography(square, 1, 0)];
  corners.push(applyHomography(square, 1, 1), applyHomography(square, 0, 1));
  for (const [k, { x, y }] of corners.entries())
    expect([x, y]).toEqual([expect.closeTo(tilted[k].x), expect.closeTo(tilted[k].y)]);
  // A parallelogram: 0 - 10 + 14 - 4 and 0 - 2 + 8 - 6 are both 0, so there is no tilt and one
  // cell is exact.
  expect(perspectiveMesh(quad([0, 0], [10, 2], [14, 8], [4, 6]))!.cols).toBe(1);
  // Here `h` is 1.5, which asks for 4 + 12 * 1.5 = 22 divisions and is clamped to 12.
  expect(perspectiveMesh(quad([0, 0], [100, 0], [70, 50], [30, 50]))!.cols).toBeGreaterThan(4);
  // In order: sides that cross, three corners on a line, a repeated corner, and a dent at the
  // third corner.
  for (const bad of [
    quad([0, 0], [10, 0], [0, 10], [10, 10]),
    quad([0, 0], [5, 0], [10, 0], [0, 10]),
    quad([0, 0], [0, 0], [10, 0], [0, 10]),
    quad([0, 0], [10, 0], [2, 2], [0, 10]),
  ])
    expect(isConvexQuad(bad)).toBe(false);
  // However the corners of a photo were turned or mirrored, the art on them stands upright.
  expect(orderQuadCorners([tilted[2], tilted[1], tilted[0], tilted[3]])).toEqual(tilted);
});

describe('a mockup', () => {
  // Puts the photo after the art in the drawing, covering 50 to 450 by 50 to 350. The first value
  // of each `rectPath` doubles as the id given to `makeMockup`.
  const start = (...art: Parameters<typeof rectPath>[]) => {
    const photo = createImage('photo', 400, 300, [1, 0, 0, 1, 50, 50], { id: 'photo' });
    const doc = drawing(...art.map(values => rectPath(...values)), photo);
    const editor = new Editor(doc, new Preferences(null));
    const id = doc.transact('Make', () =>
      makeMockup(
        editor,
        'photo',
        art.map(([name]) => name),
      ),
    )!;
    return { doc, id };
  };
  const mockupOf = (doc: Document, id: string) => doc.get(id) as MockupNode;

  test('holds the photo below the art, which stays in place over it and else comes to its middle', () => {
    const { doc, id } = start(['a', 100, 100, 80, 40]);
    const { photo, art } = mockupParts(doc, doc.get(id)!);
    expect(doc.get(id)!.children).toEqual([photo!.id, art!.id]);
    // Index 2 is the bottom right corner: 100 + 80 and 100 + 40, so the art hasn't moved.
    expect(mockupQuad(doc, doc.get(id)!)![2]).toEqual({ x: 180, y: 140 });
    // This art lies wholly outside the photo. It ends centered on the photo's middle (250, 200),
    // and its height of 300 becomes 150, half that of the photo.
    const far = start(['a', 900, 0, 100, 300]);
    expect(geometricBounds(far.doc, mockupParts(far.doc, far.doc.get(far.id)!).art)).toEqual({
      x: expect.closeTo(225),
      y: expect.closeTo(125),
      w: expect.closeTo(50),
      h: expect.closeTo(150),
    });
  });

  test('follows four corners until its mesh is bent, and again when it is told to', () => {
    const { doc, id } = start(['a', 100, 100, 80, 40]);
    const fold = quad([0, 0], [10, 0], [0, 10], [10, 10]);
    doc.transact('Move', () => {
      // The sides of `fold` cross. The refusal is reported as false, not thrown, and the same
      // transaction can still apply a good quad.
      expect(setMockupQuad(doc, id, fold)).toBe(false);
      expect(setMockupQuad(doc, id, tilted)).toBe(true);
    });
    expect(effectiveMockupFit(doc, mockupOf(doc, id))).toBe('perspective');
    const { art } = mockupParts(doc, doc.get(id)!);
    const { mesh } = art!.live;
    // `with` and the spread copy what they change, so the stored mesh stays as it is until the
    // transaction. A shift of 5 is far beyond the slack of `isPerspectiveMesh`, about 0.028 for
    // corners spread over 200 by 200.
    const points = mesh!.points.with(7, { ...mesh!.points[7], x: mesh!.points[7].x + 5 });
    doc.transact('Bend', () => setEnvelopeMesh(doc, art!.id, { ...mesh!, points }));
    // Nothing has set the fit to 'mesh' here; bending the envelope alone changes the answer.
    expect(effectiveMockupFit(doc, mockupOf(doc, id))).toBe('mesh');
    doc.transact('Fit', () => setMockupFit(doc, id, 'perspective'));
    expect(effectiveMockupFit(doc, mockupOf(doc, id))).toBe('perspective');
    doc.transact('Fit', () => setMockupFit(doc, id, 'mesh'));
    expect(mockupParts(doc, doc.get(id)!).art!.live.mesh).toMatchObject({ rows: 4, cols: 4 });
  });

  test('gives back what it was made of, or becomes a plain group that keeps its light', () => {
    const { doc, id } = start(['a', 100, 100, 80, 40], ['b', 120, 100, 80, 40]);
    // The strength of 3 is limited to 1 below, while the displacement of 2 is kept.
    doc.transact('Light', () => setMockupLighting(doc, id, { strength: 3, displace: 2 }));
    expect(lightingEffectOf(mockupParts(doc, doc.get(id)!).art)).toMatchObject({ strength: 1, displace: 2 });
    // The photo comes first although `start` put it above the art, because the mockup holds it at
    // the bottom.
    const freed = doc.transact('Release', () => releaseMockup(doc, id));
    expect([freed, doc.get('layer')!.children]).toEqual([
      ['photo', 'a', 'b'],
      ['photo', 'a', 'b'],
    ]);
    // Takes back only the release. The lighting was its own transaction, so the mockup that is
    // expanded next still has it.
    doc.undo();
    doc.transact('Expand', () => expandLiveNode(doc, id));
    const group = doc.get(id)!;
    const [, art] = group.children!.map(child => doc.get(child)!);
    // The art must lose its `live` data too, otherwise the group would still contain a live
    // envelope.
    expect([isMockup(group), group.name, art.live]).toEqual([false, 'Mockup', undefined]);
    expect(lightingEffectOf(art)).toMatchObject({ strength: 1, displace: 2 });
  });

  test('gives back a single object without the light and the blend mode of the mockup', () => {
    const { doc, id } = start(['a', 100, 100, 80, 40]);
    // Both calls share one transaction, so the release has to act on paint that was set just
    // before it.
    doc.transact('Release', () => {
      setMockupArtPaint(doc, id, { opacity: 0.5, blendMode: 'multiply' });
      releaseMockup(doc, id);
    });
    expect(doc.get('a')).toMatchObject({ effects: [], opacity: 1, blendMode: 'normal' });
  });
});

test('shade darkens art, light lifts it without clipping, and folds shift it', () => {
  const map: LightMap = { width: 2, height: 1, light: Float32Array.of(0.25, 1) };
  const light = (data: number[], more = {}) => {
    const pixels = Uint8ClampedArray.from(data);
    const wide = { map, toMap: [1, 0, 0, 1, 0, 0] as const, level: 0.5, strength: 1, displace: 0, ...more };
    applyMockupLighting(pixels, pixels.length / 4, 1, wide as never);
    return [...pixels];
  };
  // Light 0.25 against level 0.5 halves the first pixel, so 128 becomes 64. Light 1 is twice the
  // level and halves the distance to white instead: 128 becomes 192 and 0 becomes 128, where plain
  // doubling would clip 128 to 255. Alpha stays the same.
  expect(light([128, 0, 255, 255, 128, 0, 255, 128])).toEqual([64, 0, 128, 255, 192, 128, 255, 128]);
  // The map is two pixels wide, so the third pixel lies outside it and keeps its 7.
  expect(light([9, 9, 9, 0, 8, 8, 8, 255, 7, 7, 7, 255])[8]).toBe(7);
  // A gray label keeps half of its brightness where the photo's paper does.
  const paper = lightMapOf({ width: 1, height: 1, data: Uint8ClampedArray.of(128, 128, 128, 255) });
  // The tolerance is 0.05. In linear light this gray would be about 0.22 and fail.
  expect(paper.light[0]).toBeCloseTo(0.5, 1);
  // Strength 0 switches the shading off, so only the shift is tested. Both pixels start opaque;
  // the first turns transparent because its color is now fetched from beyond the edge.
  const shifted = light([0, 0, 0, 255, 200, 200, 200, 255], { displace: 4, strength: 0, level: 0.75 });
  expect(shifted[3]).toBe(0);
});

test('the flat surface under a place is found with what is printed on it, and nothing where it has no corners', () => {
  const [width, height] = [640, 480];
  const scene = (isSurface: (x: number, y: number) => boolean) => {
    // Filling with 255 makes the image opaque, as the loop writes only three channels.
    const data = new Uint8ClampedArray(4 * width * height).fill(255);
    for (let i = 0; i < width * height; i++) {
      const [x, y] = [i % width, Math.floor(i / width)];
      const logo = Math.hypot(x - 330, y - 250) < 30;
      // The surface fades slowly from left to right, which the search must tolerate. The dark logo
      // is a hole that must be filled.
      const tone = !isSurface(x, y) ? 60 : logo ? 20 : 210 - x / 12;
      data.set([tone, tone, tone - 10], 4 * i);
    }
    return { width, height, data };
  };
  // The slanted edges give the corners expected below: at x = 200 they are 120 + 20 and 400 - 20,
  // at x = 480 they are 168 and 352.
  const sign = scene((x, y) => x > 200 && x < 480 && y > 120 + x / 10 && y < 400 - x / 10);
  // Detection may return the corners in either direction, so they are sorted before comparing. The
  // search runs at half size, so the tolerance of 8 is 4 searched pixels.
  const found = orderQuadCorners(detectSurfaceQuad(sign, 250, 200)!.corners);
  for (const [k, [x, y]] of [
    [200, 140],
    [480, 168],
    [480, 352],
    [200, 380],
  ].entries())
    expect(Math.hypot(found[k].x - x, found[k].y - y)).toBeLessThan(8);
  // The background touches the whole border, so the sign counts as a hole and is filled. The
  // region then covers the entire image, above the limit of 0.97.
  expect(detectSurfaceQuad(sign, 10, 10)).toBeNull();
  // An ellipse with one end cut off. Even the largest quad inside it leaves out too much of the
  // round part to reach a coverage of 0.8.
  expect(
    detectSurfaceQuad(
      scene((x, y) => Math.hypot(x - 320, 3 * (y - 240)) < 200 && x > y),
      250,
      240,
    ),
  ).toBeNull();
});
