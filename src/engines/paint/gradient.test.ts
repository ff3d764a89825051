/*
 * Checks gradients by worked numbers, from the color at an offset, through placement on an object,
 * to edits and refitting for another object. Expected colors and coordinates are mostly literals,
 * so a changed formula shows up as a changed number. The stops and the box declared at the top are
 * shared, and tests vary them by spreading into new objects. One test temporarily replaces a
 * method of the shared color converter and has to end that before others run. Where `toBe`
 * compares paints or styles, the same object must come back, not an equal copy.
 */
import { describe, expect, it } from 'vitest';
import { wrap } from '../../base/plug';
import type { FreeformPaint, GradientPaint, GradientStop } from '../../core/document/paint-types';
import type { Rect } from '../../core/geometry/types';
import { hexOfInks } from './chosen-color';
import { colorConverter, hexToRgb } from './color';
import { fittingPaint, fittingStyle } from './fitting-paint';
import {
  absoluteGradient,
  expandedGradientStops,
  gradientColorAt,
  gradientGeometry,
  radialFocalOffset,
  shownGradientStops,
  transformGradientGeometry,
} from './gradient';
import {
  addStop,
  convertGradientType,
  DEFAULT_GRADIENT,
  gradientAngle,
  moveStop,
  normalizeGradientAngle,
  recolored,
  removeStop,
  reverseGradient,
  setGradientAngle,
  setGradientVector,
  updateStop,
} from './gradient-edits';

/**
 * `extra` is spread last, so it can replace the angle of 0 or add a vector.
 */
const linear = (stops: GradientStop[], extra: Partial<GradientPaint> = {}) =>
  ({ type: 'linear', angle: 0, stops, ...extra }) as GradientPaint;
const red = { offset: 0, color: '#ff0000' };
const blue = { offset: 1, color: '#0000ff' };
/**
 * Its center is (110, 70), from which the positions expected below follow.
 */
const box: Rect = { x: 10, y: 20, w: 200, h: 100 };

describe('colors', () => {
  it('are half-way where the midpoint lies', () => {
    // The midpoint becomes an exponent: log 0.5 / log 0.25 = 0.5, and 0.25 ** 0.5 = 0.5, so both
    // colors have equal shares.
    expect(gradientColorAt([{ ...red, midpoint: 0.25 }, blue], 0.25)).toEqual({
      color: '#800080',
      opacity: 1,
    });
    // The stops are given in reverse, so this also needs the lookup to sort them.
    expect(gradientColorAt([blue, red], 0)).toEqual({ color: '#ff0000', opacity: 1 });
    expect(gradientColorAt([], 0.5)).toEqual({ color: '#000000', opacity: 1 });
  });

  it('change at once between two stops in one place, where the earlier one counts', () => {
    // At 0.5 the search stops at the first stop that isn't before the offset, which is the red
    // one. Just after it, both neighbors are blue.
    const stops = [red, { ...red, offset: 0.5 }, { ...blue, offset: 0.5 }, blue];
    expect(gradientColorAt(stops, 0.5).color).toBe('#ff0000');
    expect(gradientColorAt(stops, 0.5001).color).toBe('#0000ff');
  });

  it('get further stops only where the way between two is bent', () => {
    expect(expandedGradientStops([red, blue])).toHaveLength(2);
    const bent = expandedGradientStops([{ ...red, midpoint: 0.3 }, blue]);
    // The first stop, 11 samples at twelfths of the way, and the last stop. Index 6 is therefore
    // at 6/12 = 0.5.
    expect(bent).toHaveLength(13);
    expect(bent[6]).toMatchObject({
      offset: 0.5,
      color: gradientColorAt([{ ...red, midpoint: 0.3 }, blue], 0.5).color,
    });
  });
});

describe('colors of inks', () => {
  const black = { offset: 0, color: '#000000', cmyk: { c: 0, m: 0, y: 0, k: 100 } };
  const yellow = { offset: 1, color: '#ffff00', cmyk: { c: 0, m: 0, y: 100, k: 0 } };

  it('mix as on paper, for which screens need further stops', () => {
    const half = hexOfInks({ c: 0, m: 0, y: 50, k: 50 });
    expect(half).not.toBe('#808000');
    expect(gradientColorAt([black, yellow], 0.5).color).toBe(half);
    // Black without `cmyk` counts as 100% black ink, because the other stop has inks.
    expect(gradientColorAt([{ offset: 0, color: '#000000' }, yellow], 0.5).color).toBe(half);
    expect(shownGradientStops([black, yellow]).find(({ offset }) => offset === 0.5)?.color).toBe(half);
    // Only bent transitions are expanded here, whereas the variant for screens above also samples
    // mixed inks.
    expect(expandedGradientStops([black, yellow])).toHaveLength(2);
    expect(shownGradientStops([red, blue])).toHaveLength(2);
  });

  it('leave no edge beside full black, which is darker on screens than its ink', () => {
    // Lifts the darkest ink from 0 to 35, while the black stop itself stays #000000. Unless that
    // difference is interpolated too, the first sample would jump by more than 35.
    const end = wrap(colorConverter, 'toRgb', toRgb => ink => {
      const { r, g, b } = toRgb(ink);
      return { r: 35 + 0.86 * r, g: 35 + 0.86 * g, b: 35 + 0.86 * b };
    });
    const white = { offset: 1, color: '#ffffff', cmyk: { c: 0, m: 0, y: 0, k: 0 } };
    const lights = shownGradientStops([black, white]).map(({ color }) => hexToRgb(color).r);
    // Ends the replacement before the expectation, since a failure there would skip it.
    end();
    const steps = lights.slice(1).map((light, i) => light - lights[i]);
    // This can hold only if the smallest step is positive, so it also proves that the lights keep
    // rising.
    expect(Math.max(...steps)).toBeLessThan(1.2 * Math.min(...steps));
  });
});

describe('place', () => {
  // The half length is (|u| * w + |v| * h) / 2 for a linear gradient: 100 to the right, 50
  // upwards. A radial one takes half of the longer side as its radius.
  it.each([
    ['to the right', linear([red, blue]), { x1: 10, y1: 70, x2: 210, y2: 70, r: 200 }],
    ['upwards', linear([red, blue], { angle: 90 }), { x1: 110, y1: 120, x2: 110, y2: 20, r: 100 }],
    [
      'from the center',
      { ...linear([red, blue]), type: 'radial' },
      { x1: 110, y1: 70, x2: 210, y2: 70, r: 100 },
    ],
  ] as [string, GradientPaint, object][])('fits the object: %s', (_, paint, geometry) => {
    expect(gradientGeometry(paint, box)).toEqual(geometry);
  });

  it('becomes a vector in the direction of the angle', () => {
    const radial: GradientPaint = { type: 'radial', angle: 90, stops: [red, blue] };
    // The fitted geometry of a radial gradient ends on the right whatever its angle. The vector is
    // built from the angle instead: 70 - 100 = -30.
    expect(absoluteGradient(radial, box)).toMatchObject({ x1: 110, y1: 70, x2: 110, y2: -30 });
  });

  it('is found again in the space of a scaled object', () => {
    // The start maps back to (0 - 10) / 2 = -5, and the length halves from 20 to 10.
    const geometry = { x1: 0, y1: 0, x2: 20, y2: 0, r: 20 };
    expect(transformGradientGeometry(geometry, [2, 0, 0, 2, 10, 0])).toEqual({
      x1: -5,
      y1: 0,
      x2: 5,
      y2: 0,
      r: 10,
    });
  });

  it('lies straight across a text whose letters are stretched', () => {
    // The end becomes (8, 4), not (5, 10), where the inverse matrix alone would put it. Both
    // points compared first then give 40.
    const { x1, y1, x2, y2 } = transformGradientGeometry(
      { x1: 0, y1: 0, x2: 10, y2: 10, r: 14 },
      [2, 0, 0, 1, 0, 0],
    );
    // What is as far along the gradient in the document has one color: (0, 10) there is (0, 10), and (10, 0) is (5, 0).
    const along = (x: number, y: number) => (x - x1) * (x2 - x1) + (y - y1) * (y2 - y1);
    expect(along(5, 0)).toBeCloseTo(along(0, 10));
    // (5, 10) is the old end in the text's space. Both sides give 80, so the last color is still
    // reached there.
    expect(along(5, 10)).toBeCloseTo(along(x2, y2));
  });

  it('has its focal point along and across the main axis', () => {
    const radial: GradientPaint = {
      type: 'radial',
      angle: 90,
      stops: [red, blue],
      focal: [0.5, 0.25],
      aspect: 2,
    };
    // The radius is 100 and the axis (0, -100). Half of it gives y = -50, and a quarter of the
    // perpendicular, doubled by `aspect`, gives x = 50.
    const geometry = gradientGeometry(radial, box);
    expect(radialFocalOffset(radial, geometry)).toEqual({ x: 50, y: -50, r: 0 });
    expect(radialFocalOffset({ ...radial, focal: undefined, focalRadius: 0.1 }, geometry)).toEqual({
      x: 0,
      y: 0,
      r: 10,
    });
  });
});

describe('edits', () => {
  it('add, move and remove stops and follow them', () => {
    const two = linear([
      { offset: 0, color: '#ffffff', midpoint: 0.25 },
      { offset: 1, color: '#000000' },
    ]);
    // The new stop takes the color already shown there, which is the half-way gray because of the
    // midpoint.
    const added = addStop(two, 0.25);
    expect(added).toMatchObject({ index: 1, paint: { stops: [{}, { offset: 0.25, color: '#808080' }, {}] } });
    // The offset is limited to 1, and the new stop goes after the one already there.
    expect(addStop(two, 1.3)).toMatchObject({
      index: 2,
      paint: { stops: [{}, {}, { offset: 1, color: '#000000' }] },
    });
    // Two stops are the minimum, so nothing is removed and the same paint comes back.
    expect(removeStop(two, 0)).toBe(two);
    // The comparison includes the first stop's midpoint of 0.25, which has to survive adding and
    // removing.
    expect(removeStop(added.paint, 1).stops).toEqual(two.stops);
    const three = linear([red, { ...red, offset: 0.5 }, blue]);
    const moved = moveStop(three, 0, 0.9);
    // The moved stop passes the one at 0.5, so callers need its new index to keep hold of it.
    expect(moved.index).toBe(1);
    expect(moved.paint.stops.map(stop => stop.offset)).toEqual([0.5, 0.9, 1]);
  });

  it('give up the ink values of a color that is replaced, and only then', () => {
    const inked = { ...red, cmyk: { c: 0, m: 100, y: 100, k: 0 }, mode: 'cmyk' as const };
    expect(updateStop(linear([inked, blue]), 0, { color: '#00ff00' }).stops[0]).toEqual({
      offset: 0,
      color: '#00ff00',
    });
    expect(updateStop(linear([inked, blue]), 0, { opacity: 0.5 }).stops[0]).toEqual({
      ...inked,
      opacity: 0.5,
    });
    const cmyk = { c: 100, m: 0, y: 0, k: 0 };
    // Inks that come with the new color replace the old ones instead of being dropped.
    expect(recolored(inked, { color: '#00aaee', cmyk, mode: 'cmyk' })).toMatchObject({ cmyk, mode: 'cmyk' });
  });

  it('mirror midpoints when reversed', () => {
    // A midpoint belongs to the stop that begins a transition, so it passes from red to blue as 1
    // - 0.3.
    const stops = reverseGradient(linear([{ ...red, midpoint: 0.3 }, blue])).stops;
    expect(stops).toEqual([
      { ...blue, offset: 0, midpoint: 0.7 },
      { ...red, offset: 1 },
    ]);
  });

  it('turn a vector about its middle', () => {
    // The middle (5, 0) and the length of 10 stay. Since y grows downwards, 90° points to a
    // smaller y.
    const turned = setGradientAngle(linear([red, blue], { x1: 0, y1: 0, x2: 10, y2: 0 }), 90);
    expect(turned).toMatchObject({ angle: 90, x1: 5, y1: 5, x2: 5, y2: -5 });
    expect(gradientAngle(turned)).toBe(90);
    // Without a vector, only the angle changes, and 450° is reduced to 90°.
    expect(setGradientAngle(linear([red, blue]), 450)).toEqual(linear([red, blue], { angle: 90 }));
    expect(setGradientVector(linear([red, blue]), 0, 0, -1, 0).angle).toBe(180);
  });

  // Angles lie above -180 and up to 180, rounded to three decimals.
  it.each([
    [-180, 180],
    [540, 180],
    [-190, 170],
    [12.34567, 12.346],
  ])('normalize %d° to %d°', (given, angle) => {
    expect(normalizeGradientAngle(given)).toBe(angle);
  });

  it('convert freeform gradients and back', () => {
    const point = { x: 0.5, y: 0.5, color: '#123456' };
    const colors = (points: (typeof point)[]) =>
      (
        convertGradientType({ type: 'freeform', mode: 'points', points }, 'linear') as GradientPaint
      ).stops.map(({ offset, color }) => [offset, color]);
    // A gradient needs two stops, so a single point supplies both, and no points give black.
    expect(colors([point])).toEqual([
      [0, '#123456'],
      [1, '#123456'],
    ]);
    expect(colors([])).toEqual([
      [0, '#000000'],
      [1, '#000000'],
    ]);
    expect(convertGradientType(DEFAULT_GRADIENT, 'freeform')).toMatchObject({
      points: [
        { x: 0, y: 0.5, color: '#ffffff' },
        { x: 1, y: 0.5, color: '#000000' },
      ],
    });
  });
});

describe('for other objects', () => {
  const fade: GradientPaint = { type: 'linear', angle: 0, stops: [] };

  it('gradients fit, in the direction that they had', () => {
    // The vector points down, which is -90° counterclockwise. It is then dropped, so that the
    // gradient fits its new object.
    expect(fittingPaint({ ...fade, x1: 50, y1: 0, x2: 50, y2: 90 })).toEqual({ ...fade, angle: -90 });
    const points = [{ x: 0.25, y: 0, color: '#ff0000' }];
    // The frame maps x to 9 - 9x, so 0.25 lands at 6.75 of 9, which is 0.75 once the frame is
    // gone.
    const mirrored: FreeformPaint = { type: 'freeform', mode: 'points', points, frame: [-9, 0, 0, 9, 9, 0] };
    expect(fittingPaint(mirrored)).toEqual({
      type: 'freeform',
      mode: 'points',
      points: [{ ...points[0], x: 0.75 }],
    });
  });

  it('a style that fits anyway stays the same record', () => {
    const style = { fill: fade, appearance: [{ type: 'fill' as const, fill: fade }] };
    expect(fittingStyle(style)).toBe(style);
    const placed = { ...fade, x1: 0, y1: 0, x2: 9, y2: 0 };
    expect(fittingStyle({ appearance: [{ type: 'fill' as const, fill: placed }] })).toEqual({
      appearance: [{ type: 'fill', fill: fade }],
    });
  });
});
