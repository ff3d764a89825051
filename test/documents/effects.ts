/*
 * Builds pictures in which effects change outlines, pixels, shadows or the mixing of colors. Each
 * entry is a function, so nodes and effects are made anew whenever a picture is asked for. Effects
 * reach a node as its `effects` list, mostly from a helper whose result is spread into the style.
 * The order of the nodes matters, since later ones are drawn over earlier ones and blend with
 * them.
 */
import type { TextNode } from '../../src/core/document/node';
import { ellipseAnchors } from '../../src/core/geometry/shapes';
import { makeEffect } from '../../src/core/live/effect-types';
import type { Gallery } from './gallery';
import {
  BLACK,
  BLUE,
  box,
  disc,
  GREEN,
  gradient,
  group,
  HEIGHT,
  RED,
  shape,
  WIDTH,
  words,
  YELLOW,
} from './parts';

/**
 * Answers an object to spread into a style. Two of these in one style would not add up, since the
 * later `effects` key replaces the earlier one; an object with two effects therefore writes its
 * list out.
 */
const effect = (type: string, params: object = {}) => ({ effects: [makeEffect(type, { ...params })!] });

/** Effects that make other outlines of the drawn ones. */
export const documents: Gallery = {
  'clipped-by-bent-outlines': () => {
    // Ten bars, 3 high and 6 apart, so they cover 57 in height: with `y` 0 the last one runs from
    // 54 to 57. Even ones are blue, odd ones red.
    const stripes = (x: number, y: number) =>
      Array.from({ length: 10 }, (_, i) => box(x, y + i * 6, 80, 3, { fill: i % 2 ? RED : BLUE }));
    const bent = { type: 'warp', style: 'flag', bend: 0.6 };
    const copied = { type: 'transform', moveH: 25, moveV: 4, copies: 1 };
    const line = { stroke: BLACK, strokeWidth: 2, fill: null };
    // The clipping outline is the last child of its group. The first group is bent as a whole, the
    // second has just its letters bent. The yellow box comes before the last group so that the
    // multiplied green has something to blend with.
    return [
      group({ clip: true, effects: [bent] }, ...stripes(5, 0), words('Aa', 10, 45, {}, { fontSize: 44 })),
      group({ clip: true }, ...stripes(95, 0), words('Bb', 100, 45, { effects: [bent] }, { fontSize: 44 })),
      group({ clip: true }, ...stripes(5, 60), disc(35, 85, 18, { ...line, effects: [copied] })),
      box(100, 80, 70, 12, { fill: YELLOW }),
      group(
        { clip: true },
        box(95, 62, 80, 50, { fill: GREEN, blendMode: 'multiply' }),
        disc(120, 85, 18, { ...line, effects: [copied] }),
      ),
    ];
  },

  'bent-stories': () => {
    const story = 'A story goes on in another frame and bends there, too. '.repeat(3);
    const effects = [{ type: 'warp', style: 'flag', bend: 0.3 }];
    // The text is set at the origin and put in place by the transform. Ids are fixed rather than
    // generated because the frames name each other by them.
    const frame = (x: number, id: string, text: string, links: Partial<TextNode>) =>
      words(text, 0, 0, {
        id,
        kind: 'area',
        width: 70,
        height: 60,
        transform: [1, 0, 0, 1, x, 30],
        effects,
        ...links,
      });
    // The link has to be told from both sides: 'first' names 'second' as its next frame, and
    // 'second' names 'first' as its previous one.
    return [
      frame(10, 'first', story, { threadNext: 'second' }),
      frame(100, 'second', '', { threadPrev: 'first' }),
    ];
  },

  'outline-effects': () => [
    box(10, 10, 35, 35, { fill: YELLOW, stroke: RED, ...effect('puckerBloat') }),
    disc(85, 28, 18, { fill: GREEN, ...effect('zigzag') }),
    box(125, 10, 35, 35, { fill: BLUE, ...effect('roundCorners', { radius: 12 }) }),
    group(effect('twist'), box(10, 65, 20, 40, { fill: RED }), box(32, 65, 20, 40, { fill: BLUE })),
    words('Warped', 70, 100, { fill: RED, ...effect('warp') }, { fontSize: 26, fontWeight: 700 }),
    shape(ellipseAnchors(10, 112, 4, 4), { fill: YELLOW }),
  ],
  'paints-on-new-outlines': () => {
    // Half opacity with a wide stroke shows whether fill and stroke fade as one or each on its
    // own.
    const wide = { stroke: BLACK, strokeWidth: 6, opacity: 0.5 };
    const smaller = { scaleH: 0.6, scaleV: 0.6, moveH: 10, seed: 1 };
    return [
      box(10, 10, 45, 40, { fill: gradient('linear'), ...effect('transform', smaller) }),
      disc(90, 32, 20, { fill: gradient('radial'), ...effect('zigzag', { size: 5 }) }),
      box(125, 15, 35, 30, { fill: gradient('linear'), ...wide, ...effect('offsetPath', { offset: 4 }) }),
      box(30, 75, 40, 25, { fill: YELLOW, ...wide, ...effect('cropMarks', { gap: 5, length: 6 }) }),
      disc(130, 87, 18, { fill: GREEN, ...wide, ...effect('scribble', { seed: 1 }) }),
      group(
        { appearance: [{ type: 'stroke', stroke: RED, strokeWidth: 3, dash: [6, 3] }, { type: 'contents' }] },
        words('a', 0, 0, { fill: BLUE, transform: [2, 0, 0, 2, 85, 110] }),
      ),
    ];
  },
  'pixel-effects': () => [
    disc(30, 30, 20, { fill: YELLOW, stroke: RED, ...effect('rasterize') }),
    disc(85, 30, 20, { fill: GREEN, ...effect('rasterize', CHECKED) }),
    box(120, 10, 45, 40, { fill: RED, opacity: 0.7, ...effect('ntscColors') }),
    group(effect('deinterlace'), disc(40, 85, 25, { fill: BLUE }), disc(60, 85, 20, { fill: YELLOW })),
    words('Lines', 100, 100, { fill: BLACK, ...effect('deinterlace', { eliminate: 'even' }) }),
  ],
  'blended-shadows': () => {
    // `params` is spread last, so a caller can replace the blur or opacity given here as well as
    // add a color.
    const glow = (mode: string, params = {}) =>
      effect('outerGlow', { mode, blur: 4, opacity: 0.9, ...params });
    const shadow = { x: 5, y: 5, blur: 4, color: '#e03131', opacity: 0.8 };
    // The blue and yellow halves must come first. On bare white a blend mode such as screen would
    // show nothing, as screening with white gives white.
    return [
      box(0, 0, WIDTH, HEIGHT / 2, { fill: BLUE }),
      box(0, HEIGHT / 2, WIDTH, HEIGHT / 2, { fill: YELLOW }),
      disc(30, 30, 12, { fill: GREEN, ...glow('screen') }),
      disc(75, 30, 12, { fill: GREEN, opacity: 0.5, ...glow('overlay', { color: '#ff8080' }) }),
      group(
        { blendMode: 'multiply', ...effect('dropShadow', { ...shadow, mode: 'difference' }) },
        box(105, 15, 15, 30, { fill: GREEN }),
        box(125, 15, 15, 30, { fill: RED }),
      ),
      words('Aa', 10, 105, { fill: BLUE, ...effect('dropShadow', shadow) }, { fontSize: 36 }),
      group(
        effect('dropShadow', shadow),
        disc(150, 82, 8, { fill: YELLOW }),
        disc(158, 88, 8, { fill: GREEN, blendMode: 'multiply' }),
      ),
      box(60, 62, 25, 10, { fill: GREEN, blendMode: 'multiply', ...effect('dropShadow') }),
      box(80, 75, 30, 30, {
        fill: GREEN,
        effects: [makeEffect('dropShadow', { blur: 0 })!, makeEffect('outerGlow', { mode: 'hue' })!],
      }),
      disc(150, 90, 12, {
        fill: BLUE,
        ...effect('dropShadow', { ...shadow, shadowFrom: 'darkness', darkness: 0.3 }),
      }),
    ];
  },
  // Effects sit on the groups because they work between the children. The discs overlap from x 30
  // to 55, while the boxes of the trap merely touch at x 50.
  mixes: () => [
    group(effect('hardMix'), disc(30, 35, 25, { fill: YELLOW }), disc(55, 35, 25, { fill: BLUE })),
    group(effect('softMix'), disc(120, 35, 25, { fill: YELLOW }), disc(145, 35, 25, { fill: BLUE })),
    group(
      effect('trap', { thickness: 3 }),
      box(10, 75, 40, 35, { fill: YELLOW }),
      box(50, 75, 40, 35, { fill: BLUE }),
    ),
  ],
};

/**
 * Declared after its use, which works because 'pixel-effects' reads it when called and not while
 * the module loads.
 */
const CHECKED = { useDocument: false, resolution: 36, background: 'white', colorModel: 'bitmap', padding: 4 };
