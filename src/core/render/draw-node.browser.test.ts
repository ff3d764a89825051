/*
 * Checks drawing by reading pixels back from a canvas of 100 by 100 in a browser. A fresh context
 * is made before each test and shared through a variable: `draw` resets it and draws the layers,
 * then `pixel` and similar helpers read what is left on it. Documents come from nested nodes,
 * where an array holds a container followed by its children. Tests that compare two pictures use
 * the same canvas for both, so they have to copy or measure the first before drawing the second.
 */
import scriptUrl from '@fontsource/dancing-script/files/dancing-script-latin-400-normal.woff2?url';
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { drawing, type NestedNodes, rectPath } from '../../../test/fixtures/drawing';
import { resetTextCaches } from '../../engines/type/layout/hooks';
import {
  createCompound,
  createGroup,
  createImage,
  createLayer,
  createPath,
  createText,
} from '../document/create-node';
import type { Document } from '../document/document';
import type { Effect, Node, PathNode } from '../document/node';
import { CHAR_DEFAULTS } from '../document/node-defaults';
import type { Paint } from '../document/paint-types';
import { makeAnchor } from '../geometry/curves';
import { ellipseAnchors } from '../geometry/shapes';
import { registerLiveKind } from '../live/live-kinds';
import { drawLayers, drawNode } from './draw-node';
import type { DrawOptions } from './draw-options';
import { offscreenLayerPool } from './offscreen-layers';
import { registerRasterEffect } from './raster-effects';
import { tracedPath } from './trace-path';

const RED: Paint = { type: 'solid', color: '#ff0000' };
const BLUE: Paint = { type: 'solid', color: '#0000ff' };

let context: CanvasRenderingContext2D;

beforeEach(() => {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = 100;
  context = canvas.getContext('2d')!;
});

afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * The reset clears pixels, transform and styles, so a sample shows the last drawing alone. Options
 * come after the default view, so passing `viewRect: undefined` removes the limit.
 */
function draw(doc: Document, options: DrawOptions = {}): void {
  context.reset();
  drawLayers(context, doc, { viewRect: { x: 0, y: 0, w: 100, h: 100 }, ...options });
}

const pixel = (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data];

test('a line without a length is a dot where its ends are round', () => {
  // Both anchors share one place, so the cap alone can give the stroke an area: a disc of radius
  // 10, a square of side 20, or nothing for `butt`.
  const dot = (x: number, strokeCap: CanvasLineCap) =>
    createPath([makeAnchor(x, 50), makeAnchor(x, 50)], false, {
      fill: null,
      stroke: RED,
      strokeWidth: 20,
      strokeCap,
    });
  draw(drawing(dot(20, 'round'), dot(50, 'butt'), dot(80, 'square')));
  // The pixel at (28, 58) lies about 12 from the center of the round dot, beyond its radius of 10.
  // The square cap, which reaches 10 along both axes, covers the pixel with the same offset at
  // (88, 58).
  expect([pixel(28, 50)[3], pixel(28, 58)[3]]).toEqual([255, 0]);
  expect([pixel(50, 50)[3], pixel(88, 58)[3]]).toEqual([0, 255]);
});

test('text too small to be read is drawn as bars of its colors where a screen shows it, and nowhere else', () => {
  const [black, red] = ['set in small letters '.repeat(4), 'and in red '.repeat(8)];
  // The transform shrinks letters of 10 points to 1 pixel and puts the tab stop of 600 at x = 60,
  // which leaves a gap between the black and the red text.
  const node = createText(`${black}\t${red}`, 0, 40, {
    char: { ...CHAR_DEFAULTS, fontSize: 10 },
    runs: [{ len: black.length + 1 }, { len: red.length, fill: RED }],
    para: { ...createText('', 0, 0).para, tabs: [{ pos: 600 }] },
    transform: [0.1, 0, 0, 0.1, 0, 0],
  });
  const fillText = vi.spyOn(context, 'fillText');
  draw(drawing(node));
  expect(fillText).toHaveBeenCalled();
  // Forgets the calls of the first drawing, so that the next check concerns the bars alone.
  fillText.mockClear();
  draw(drawing(node), { textAsBars: true });
  expect(fillText).not.toHaveBeenCalled();
  // Searches a strip ten pixels high, so the exact rows of the bars don't matter. Black and empty
  // pixels both have a red value of 0, so coverage is read from the alpha channel.
  const strongest = (x: number, w: number) => {
    const { data } = context.getImageData(x, 0, w, 10);
    const [reds, covers] = [0, 3].map(channel => data.filter((_, i) => i % 4 === channel));
    return { red: Math.max(...reds), isCovered: covers.some(Boolean) };
  };
  expect(strongest(0, 30)).toEqual({ red: 0, isCovered: true });
  expect(strongest(52, 7)).toEqual({ red: 0, isCovered: false });
  expect(strongest(61, 20)).toEqual({ red: 255, isCovered: true });
});

// `most` is the alpha difference allowed at the worst pixel. It halves with the opacity of the
// layer, from 80 to 40. In strict drawing and in a translucent color no difference is allowed, as
// overlapping pieces would show there as darker spots.
test.each([
  // Single pixels at the edge of the line may be slightly darker where two pieces meet.
  { name: 'on the screen', paint: 1, layer: 1, most: 80 },
  { name: 'on a transparent layer', paint: 1, layer: 0.5, most: 40 },
  { name: 'in a file', paint: 1, layer: 1, most: 0, strict: true },
  { name: 'in a transparent color', paint: 0.5, layer: 1, most: 0 },
])('a long line that crosses itself looks as if it were drawn in one go $name', each => {
  const { paint, layer, most, strict } = each;
  // The two angles advance at different rates, so the curve crosses itself many times. It stays
  // between 10 and 90 on both axes, which keeps the stroke away from the edges of the canvas.
  const anchors = Array.from({ length: 3000 }, (_, i) =>
    makeAnchor(50 + 40 * Math.sin(i / 40), 50 + 40 * Math.cos(i / 57)),
  );
  const stroke: Paint = { type: 'solid', color: '#ff0000', opacity: paint };
  const line = createPath(anchors, false, {
    fill: null,
    stroke,
    strokeWidth: 5,
    strokeCap: 'round',
    strokeJoin: 'round',
  });
  const doc = drawing(line);
  doc.transact('Fade', () => doc.update(doc.layers[0].id, { opacity: layer }));
  draw(doc, { strict });
  const drawn = context.getImageData(0, 0, 100, 100).data;
  // The pixels in `drawn` are a copy, so the canvas is free for the reference: one native stroke
  // of the whole path, with the opacities of paint and layer multiplied into a single alpha.
  context.reset();
  Object.assign(context, { lineWidth: 5, lineCap: 'round', lineJoin: 'round', strokeStyle: '#f00' });
  context.globalAlpha = paint * layer;
  context.stroke(tracedPath([line]));
  const whole = context.getImageData(0, 0, 100, 100).data;
  // Two blank pictures would also have a difference of 0, so make sure that there is something to
  // compare.
  expect(whole.some(value => value > 100)).toBe(true);
  // Compares alpha alone. Colors of nearly transparent pixels are imprecise when read back, since
  // the canvas stores them multiplied by their alpha.
  const difference = Math.max(...drawn.map((value, i) => (i % 4 === 3 ? Math.abs(value - whole[i]) : 0)));
  expect(difference).toBeLessThanOrEqual(most);
});

describe('a damaged node is left out of the screen and stops an export', () => {
  const blur = (extra: object): Effect[] => [{ type: 'blur', radius: 1, ...extra }];
  registerRasterEffect('throwing', () => {
    throw new Error('Broken effect');
  });
  // Throws after a `save` without its `restore`, with the origin moved to (500, 500) and a clip of
  // one unit. If any of that stayed in force, the good rectangle drawn next would be missing.
  registerLiveKind('throwing', {
    test: node => node.name === 'throwing',
    generate: () => ({ items: [rectPath('made', 10, 10, 30, 30)] }),
    draw(target) {
      target.save();
      target.translate(500, 500);
      target.beginPath();
      target.rect(0, 0, 1, 1);
      target.clip();
      throw new Error('Broken drawing');
    },
    bounds: 'source',
  });
  const box = (extra: object) =>
    rectPath('bad', 10, 10, 30, 30, { fill: BLUE, ...extra } as Partial<PathNode>);
  // Nodes are made by functions, so that an error while building one fails its own case instead of
  // the whole group of tests.
  const cases: [string, () => Node][] = [
    ['a path without anchors', () => box({ anchors: undefined })],
    ['coordinates that are no numbers', () => box({ anchors: [{ x: Number.NaN, y: 0 }] })],
    ['a color that can’t be read', () => box({ fill: { type: 'solid', color: 'reddish' } })],
    [
      'such a color in a gradient',
      () => box({ fill: { type: 'linear', angle: 0, stops: [{ offset: 0, color: '?' }] } }),
    ],
    ['the same on a layer of its own', () => box({ fill: { type: 'solid', color: '?' }, effects: blur({}) })],
    ['text without a place', () => createText('Bad', 10, 30, { transform: undefined, fill: BLUE })],
    ['an image with a broken place', () => createImage('photo', 30, 30, 5 as never)],
    ['a feature’s own drawing', () => box({ name: 'throwing' })],
  ];
  test.each(cases)('%s', (_name, bad) => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const release = vi.spyOn(offscreenLayerPool, 'release');
    const acquire = vi.spyOn(offscreenLayerPool, 'acquire');
    const doc = drawing(bad(), rectPath('good', 50, 50, 30, 30, { fill: RED }));
    draw(doc);
    // Draws a second time because the warning must not repeat with each frame. The counts below
    // cover both drawings.
    draw(doc);
    expect(pixel(65, 65)).toEqual([255, 0, 0, 255]);
    expect(pixel(20, 20)[3]).toBe(0);
    expect(warn).toHaveBeenCalledTimes(1);
    // Every layer taken from the pool has to go back, even if the drawing on it was broken off by
    // an error.
    expect(release).toHaveBeenCalledTimes(acquire.mock.calls.length);
    expect(() => draw(doc, { strict: true })).toThrow();
    // Repeats the export without a view, so that the failure can't depend on whether the box of
    // the bad node meets the view.
    expect(() => draw(doc, { strict: true, viewRect: undefined })).toThrow();
    // `draw` resets the context at its start, so this shows the state that the last failed drawing
    // left behind.
    expect(context.getTransform().isIdentity).toBe(true);
  });

  test('a raster effect that fails leaves its object without that effect', () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const doc = drawing(box({ effects: [{ type: 'throwing' }] }));
    draw(doc);
    draw(doc);
    // Unlike the nodes above, this one stays visible. Its blue fill is drawn as if it had no
    // effect.
    expect(pixel(20, 20)).toEqual([0, 0, 255, 255]);
    expect(warn).toHaveBeenCalledTimes(1);
    expect(() => draw(doc, { strict: true })).toThrow('Broken effect');
  });
});

test('what is drawn follows changes of the document', () => {
  const doc = drawing(
    [createGroup([], { id: 'g' }), rectPath('a', 0, 0, 10, 10, { fill: RED })],
    [createCompound([], { fill: RED, stroke: null }, { id: 'c' }), rectPath('part', 40, 0, 10, 10)],
  );
  const colored = (x: number, y: number) => pixel(x, y)[3] > 0;
  draw(doc);
  expect([colored(5, 5), colored(45, 5)]).toEqual([true, true]);
  const { anchors } = rectPath('', 70, 70, 10, 10);
  // The edits build on each other, so their order matters: 'b' is inserted into the group and then
  // moved out of it, which is why it survives the removal of 'g'. A drawing follows each edit, so
  // anything remembered from an earlier drawing has to be renewed.
  const states: [edit: () => unknown, x: number, y: number, shown: boolean][] = [
    [() => doc.update('a', { anchors }), 75, 75, true],
    [() => doc.update('g', { hidden: true }), 75, 75, false],
    [() => doc.update('g', { hidden: false }), 75, 75, true],
    [() => doc.update('part', { anchors }), 45, 5, false],
    [() => doc.insert(rectPath('b', 20, 20, 10, 10, { fill: BLUE }), 'g', 0), 25, 25, true],
    [() => doc.move('b', 'layer'), 25, 25, true],
    [() => doc.remove('g'), 25, 25, true],
    [() => doc.remove('b'), 25, 25, false],
  ];
  for (const [edit, x, y, shown] of states) {
    doc.transact('Edit', edit);
    draw(doc);
    expect(colored(x, y)).toBe(shown);
  }
  // Goes back one edit at a time and draws each state. At the end both original squares are back
  // in place and the spot at (75, 75) is empty.
  while (doc.undo()) draw(doc);
  expect([colored(5, 5), colored(45, 5), colored(75, 75)]).toEqual([true, true, false]);
});

test('filters, skipped nodes and layers decide what is drawn', () => {
  const doc = drawing(rectPath('a', 0, 0, 10, 10, { fill: RED }), [
    createGroup([], { id: 'g' }),
    rectPath('b', 20, 0, 10, 10, { fill: RED }),
    rectPath('c', 40, 0, 10, 10, { fill: RED }),
  ]);
  // Lists the squares that have any color at their center, at x = 5, 25 and 45.
  const shown = (options: DrawOptions) => {
    draw(doc, options);
    return ['a', 'b', 'c'].filter((_, i) => pixel(5 + 20 * i, 5)[3]).join('');
  };
  expect(shown({})).toBe('abc');
  expect(shown({ skip: new Set(['b']) })).toBe('ac');
  expect(shown({ skip: new Set(['g']) })).toBe('a');
  expect(shown({ leafFilter: id => id === 'c' })).toBe('c');
  // The view begins at x = 30, exactly where 'b' ends. A box that touches the view counts as
  // inside, and 'b' is drawn whole, so its center at x = 25 has color although it lies outside the
  // view.
  expect(shown({ viewRect: { x: 30, y: 0, w: 5, h: 5 } })).toBe('b');
  expect(shown({ layerFilter: () => false })).toBe('');
  doc.transact('Hide', () => doc.update('layer', { outline: true } as object));
  // A fully transparent outline color turns outline mode into missing pixels, which is how the
  // test can tell the modes apart.
  expect(shown({ layerModes: true, outlineColor: '#00000000' })).toBe('');
  // Without `layerModes`, as in exports, the layer is drawn normally.
  expect(shown({})).toBe('abc');
  doc.transact('Sublayer', () => {
    doc.update('layer', { outline: false });
    doc.insert({ ...createLayer('Inner'), id: 'inner', outline: true, template: true }, 'layer');
    doc.move('b', 'inner');
  });
  // The outer layer is back to normal, so the mode of the inner layer affects just 'b'. The layer
  // filter below has to reach nested layers in the same way.
  expect(shown({ layerModes: true, outlineColor: '#00000000' })).toBe('ac');
  expect(shown({ layerFilter: layer => !layer.template })).toBe('ac');
});

test('a group that blurs its content takes in what lies just outside the view', () => {
  // The rectangle ends at x = 0, where the view begins, so any color at x = 2 comes from the blur.
  // If the content were cut to the view first, nothing would be left to spread.
  const wide = rectPath('a', -60, 0, 60, 100, { fill: RED });
  const doc = drawing([createGroup([], { id: 'g', effects: [{ type: 'blur', radius: 10 }] }), wide]);
  draw(doc);
  expect(pixel(2, 50)[3]).toBeGreaterThan(60);
});

test('effects take in what lies outside the bitmap, however large they are drawn', () => {
  const effects: [Effect, shownAs: (alphaOrRed: number[]) => boolean][] = [
    [{ type: 'dropShadow', x: 15, blur: 0, opacity: 1 }, ([, , , alpha]) => alpha === 255],
    [{ type: 'innerGlow', blur: 5, color: '#000000', opacity: 1, mode: 'normal' }, ([red]) => red > 250],
    [{ type: 'feather', radius: 5 }, ([, , , alpha]) => alpha > 250],
  ];
  for (const [effect, isRight] of effects) {
    // The shape with the shadow ends at x = -5, and its shadow, shifted by 15, ends at 10. The
    // view from 0 to 5 thus shows the shadow without the shape. The other shapes reach from -100
    // to 100, so a glow or fade in view could only come from a false edge where a layer was cut.
    const right = effect.type === 'dropShadow' ? -5 : 100;
    const doc = drawing(rectPath('a', -100, -100, 100 + right, 300, { fill: RED, effects: [effect] }));
    context.reset();
    // The canvas shows 5 by 5 units at this scale, and the shadow's offset of 15 units becomes 300
    // pixels, three times the width of the bitmap.
    context.scale(20, 20);
    drawLayers(context, doc, { viewRect: { x: 0, y: 0, w: 5, h: 5 }, scale: 20 });
    // The type is part of the comparison so that a failure names the effect.
    expect([effect.type, isRight(pixel(2, 50))]).toEqual([effect.type, true]);
  }
});

test('feathered edges begin with nothing and end with all, also on what is translucent', () => {
  for (const opacity of [1, 0.4]) {
    const fill = { ...RED, opacity };
    draw(drawing(rectPath('a', 20, 0, 80, 100, { fill, effects: [{ type: 'feather', radius: 6 }] })));
    // Dividing by the alpha of the full fill, 102 for an opacity of 0.4, lets the same limits
    // serve both opacities. The samples lie at the edge, one radius of 6 further in, and deep
    // inside.
    const shares = [20, 26, 50].map(x => pixel(x, 50)[3] / (255 * opacity));
    expect([shares[0] < 0.1, shares[1] > 0.6 && shares[1] < 0.8, shares[2] > 0.97]).toEqual([
      true,
      true,
      true,
    ]);
  }
});

describe('nothing is cut off where artwork reaches beyond its measured box', () => {
  // The handles coincide with their anchors, so the sides are straight and meet at a very sharp
  // angle at (50, 62). A mitered join there extends about 30 beyond the anchor, far more than half
  // the stroke width of 4.
  const sharp = [
    { x: 20, y: 66 },
    { x: 50, y: 62 },
    { x: 20, y: 58 },
  ].map(({ x, y }) => ({ x, y, ix: x, iy: y, ox: x, oy: y }));
  const tip = createPath(sharp, false, { fill: null, stroke: RED, strokeWidth: 8 });
  const script = createText('fjQ', 30, 60, {
    char: { ...CHAR_DEFAULTS, fontFamily: 'Dancing Script', fontSize: 40 },
    fill: RED,
  });
  const edged = rectPath('', 30, 30, 40, 40, { fill: null, stroke: RED, strokeWidth: 20 });
  const shadow: Effect[] = [{ type: 'dropShadow', x: 30, blur: 0, opacity: 1, color: '#ff0000' }];
  const clip = createGroup([], { clip: true });
  // In the clip groups the last child is the one that clips.
  const cases: [string, NestedNodes][] = [
    ['a pointed stroke', [createGroup(), tip]],
    ['letters with swashes', [createGroup(), script]],
    ['the stroke of a clipping path', [clip, rectPath('', 0, 0, 100, 100, { fill: BLUE }), edged]],
    [
      'the shadow of a clip group',
      [{ ...clip, effects: shadow }, rectPath('', 0, 0, 60, 60, { fill: BLUE }), edged],
    ],
    ['what letters clip', [clip, rectPath('', 0, 0, 100, 100, { fill: RED }), script]],
  ];

  beforeAll(async () => {
    document.fonts.add(await new FontFace('Dancing Script', `url(${scriptUrl})`).load());
    // Layouts measured with a fallback font would not fit the loaded one, so drop them before
    // drawing.
    resetTextCaches();
  });

  /** Returns the columns and rows of the outermost colored pixels. */
  const extent = () => {
    const { data } = context.getImageData(0, 0, 100, 100);
    // The index of a pixel gives its place: 250 is column 50 in row 2. Alphas up to 20 are
    // ignored, so faint smoothing doesn't widen the result.
    const places = Array.from({ length: 10_000 }, (_, i) => i).filter(i => data[4 * i + 3] > 20);
    const [columns, rows] = [places.map(i => i % 100), places.map(i => Math.floor(i / 100))];
    return [Math.min(...columns), Math.max(...columns), Math.min(...rows), Math.max(...rows)];
  };

  test.each(cases)('%s', (_name, [group, ...inner]) => {
    draw(drawing([group, ...inner]), { viewRect: undefined });
    const whole = extent();
    // Letters that clip a larger red area must show the same extent as the letters drawn by
    // themselves.
    if (_name === 'what letters clip') {
      draw(drawing(script), { viewRect: undefined });
      expect(whole).toEqual(extent());
    }
    draw(drawing([{ ...(group as Node), isolate: true } as Node, ...inner]));
    expect(extent()).toEqual(whole);
    const [, right, top, bottom] = whole;
    // A view one pixel wide at the outermost column. If the box used to skip nodes were smaller
    // than what is painted, the artwork would vanish here.
    const edge = { x: right, y: top, w: 1, h: bottom - top };
    draw(drawing([group, ...inner]), { viewRect: edge });
    expect(extent()[1]).toBe(right);
  });
});

test('an outer stroke joins the fill without a line and stays outside where the outline overlaps itself', () => {
  const outer = { stroke: RED, strokeWidth: 10, strokeAlign: 'outside' } as const;
  for (const opacity of [1, 0.5]) {
    const paint = { type: 'solid', color: '#ff0000', opacity } as const;
    const disc = createPath(ellipseAnchors(20, 20, 61, 61), true, { ...outer, fill: paint, stroke: paint });
    draw(drawing(disc));
    const { data } = context.getImageData(0, 0, 100, 100);
    // Collects the alphas within 38 of the center. That takes in the seam between fill and stroke
    // at a radius of 30.5, but not the smoothed outer edge at 40.5. A gap or a thin line at the
    // seam would lower the minimum.
    const alphas = data.filter((_, i) => {
      const [x, y] = [(i >> 2) % 100, Math.floor(i / 400)];
      return i % 4 === 3 && Math.hypot(x - 50, y - 50) < 38;
    });
    expect(Math.min(...alphas)).toBeGreaterThan(255 * opacity - 5);
  }
  // One outline runs around two squares that share the area from 40 to 60. By the even-odd rule
  // this area would count as outside and receive stroke, so its center has to stay empty.
  const twice = rectPath('', 20, 20, 40, 40).anchors.concat(rectPath('', 40, 40, 40, 40).anchors);
  draw(drawing(createPath(twice, true, { ...outer, fill: null })));
  expect([pixel(15, 30)[3], pixel(50, 50)[3]]).toEqual([255, 0]);
});

test('outlines that together clip a group leave no hole where they overlap', () => {
  const clip = rectPath('a', 0, 0, 60, 60);
  // Takes the anchors of the first outline in reverse, so both cover the same square. Traced into
  // one path with the nonzero rule, the opposite directions would add up to 1 - 1 = 0 and leave a
  // hole.
  const against = { ...rectPath('b', 20, 20, 60, 60), anchors: clip.anchors.toReversed() };
  const doc = drawing([
    createGroup([], { id: 'g', clip: true }),
    rectPath('art', 0, 0, 100, 100, { fill: RED }),
    [createGroup([], { id: 'clip' }), clip, against],
  ]);
  draw(doc);
  expect([pixel(30, 30)[3], pixel(90, 90)[3]]).toEqual([255, 0]);
});

test('smoothed edges in a knockout group let nothing through from below it', () => {
  // An edge at 20.5 covers the pixels of column 20 by half. The knockout may remove the outer
  // square there only as far as the inner one covers it, or the alpha would drop below 255.
  const inner = rectPath('inner', 20.5, 20.5, 40, 40, { fill: RED, stroke: null });
  const outer = rectPath('outer', 0, 0, 90, 90, { fill: RED, stroke: null });
  draw(drawing([createGroup([], { knockout: true }), outer, inner]));
  expect(pixel(20, 40)).toEqual([255, 0, 0, 255]);
});

test('overprinting inks are simulated on request', () => {
  const doc = drawing(
    rectPath('a', 0, 0, 20, 20, { fill: RED }),
    rectPath('b', 0, 0, 20, 20, { fill: BLUE, overprintFill: true }),
  );
  draw(doc);
  expect(pixel(5, 5)).toEqual([0, 0, 255, 255]);
  draw(doc, { overprint: true });
  // Red and blue have no channel in common, so the two inks together leave black.
  expect(pixel(5, 5)).toEqual([0, 0, 0, 255]);
  // An overprinting black outline must not change the fill of its own object.
  const black = {
    stroke: { type: 'solid', color: '#000000' },
    strokeWidth: 4,
    overprintStroke: true,
  } as const;
  // Clearing `overprintFill` leaves the outline as the only ink of 'b' that overprints.
  doc.transact('Stroke', () => doc.update('b', { ...black, overprintFill: undefined }));
  draw(doc, { overprint: true });
  expect([pixel(10, 10), pixel(1, 10)]).toEqual([
    [0, 0, 255, 255],
    [0, 0, 0, 255],
  ]);
  // Nor must it mix with its own shadow.
  doc.transact('Shadow', () => doc.update('b', { effects: [{ type: 'dropShadow', x: 2, y: 2, blur: 0 }] }));
  draw(doc, { overprint: true });
  expect(pixel(10, 10)).toEqual([0, 0, 255, 255]);
});

test.each(['the text', 'each letter'])('lines of %s that lie on each other overprint as one', owner => {
  const line = { stroke: { type: 'solid', color: '#808080' } as Paint, strokeWidth: 24 };
  // The stroke belongs either to the text or to its runs. The node's own stroke is null in the
  // second case, so the lines aren't drawn from both.
  const own = owner === 'the text' ? {} : line;
  const text = createText('II', 40, 60, {
    char: { ...CHAR_DEFAULTS, fontSize: 40 },
    // The runs are drawn separately.
    runs: [own, { ...own, baselineShift: 1 }].map(run => ({ len: 1, ...run })),
    ...(owner === 'the text' ? line : { stroke: null }),
    fill: null,
    overprintStroke: true,
  });
  draw(drawing(rectPath('paper', 0, 0, 100, 100, { fill: { type: 'solid', color: '#ffffff' } }), text), {
    overprint: true,
  });
  const { data } = context.getImageData(0, 0, 100, 100);
  // The gray #808080 is 128. Multiplied with itself where the two letters overlap, it would darken
  // to about 64.
  expect(data.reduce((darkest, value) => Math.min(darkest, value), 255)).toBe(128);
});

test('on the canvas no line is too thin to be seen, whatever it is drawn by', () => {
  const line = { fill: null, stroke: BLUE, strokeWidth: 0.001 };
  // The left edge of the first square runs through the middle of pixel 10, and the inner stroke of
  // the second falls into pixel 50. Both lines can therefore be sampled in a single column.
  const doc = drawing(
    rectPath('plain', 10.5, 10, 20, 20, line),
    rectPath('inside', 50, 10, 20, 20, { ...line, strokeAlign: 'inside' }),
  );
  const seen = () => [pixel(10, 20)[3], pixel(50, 20)[3]];
  draw(doc);
  expect(Math.max(...seen())).toBeLessThan(5);
  draw(doc, { thinnest: 0.4 });
  expect(Math.min(...seen())).toBeGreaterThan(60);
  // The minimum line width also applies to scaled artwork.
  context.scale(0.5, 0.5);
  // Calls `drawNode` directly because `draw` would reset the scale. The left edge moves from 10.5
  // to 5.25, into a pixel that the previous drawing left empty.
  drawNode(context, doc, doc.get('plain'), { thinnest: 0.4, scale: 0.5 });
  expect(pixel(5, 10)[3]).toBeGreaterThan(60);
});

test('text without smooth edges is made of whole pixels', () => {
  const text = createText('Sharp', 5, 60, { antialias: 'none' });
  const doc = drawing({ ...text, char: { ...text.char, fontSize: 30 } });
  const alphas = () => {
    const { data } = context.getImageData(0, 0, 100, 100);
    return new Set(data.filter((_, i) => i % 4 === 3));
  };
  draw(doc);
  // Smoothed edges have alphas between 0 and 255. The text's own setting takes effect once
  // `textHints` is on.
  expect(alphas().size).toBeGreaterThan(2);
  draw(doc, { textHints: true });
  expect([...alphas()].sort()).toEqual([0, 255]);
});

test('drawing leaves the context as it was', () => {
  const doc = drawing(rectPath('a', 0, 0, 20, 20, { fill: RED, stroke: BLUE, strokeWidth: 7, opacity: 0.5 }));
  context.fillStyle = '#123456';
  context.globalAlpha = 0.5;
  context.lineWidth = 3;
  // `draw` would reset the styles set above, so the node is drawn directly.
  drawNode(context, doc, doc.get('a'));
  expect([context.fillStyle, context.globalAlpha, context.lineWidth]).toEqual(['#123456', 0.5, 3]);
  // The context's alpha multiplies with the node's opacity: 255 · 0.5 · 0.5 is 63.75, which rounds
  // to 64.
  expect(pixel(10, 10)[3]).toBe(64);
});
