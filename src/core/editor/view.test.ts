/*
 * These tests pin down the arithmetic between document points and screen pixels under zoom, pan
 * and rotation. Each builds a fresh view, so no state passes between tests. Exact matches are used
 * where the view must not drift, `closeTo` where a turn leaves rounding errors.
 */
import { describe, expect, it } from 'vitest';
import { View } from './view';

/**
 * `values` is spread last, so a test can replace the 200 by 100 canvas.
 */
const viewOf = (values: Parameters<View['set']>[0] = {}) => {
  const view = new View();
  view.set({ width: 200, height: 100, ...values });
  return view;
};

// A zoom within rounding of a step counts as that step: 0.6668 goes down to 0.5, not to 0.6667. At
// either limit the zoom stays.
describe('the view', () => {
  it.each([
    [1, 1, 1.5],
    [1, -1, 0.6667],
    [0.6668, 1, 1],
    [0.6668, -1, 0.5],
    [640, 1, 640],
    [0.0313, -1, 0.0313],
  ])('steps from zoom %d in direction %d to %d', (zoom, direction, next) => {
    const view = viewOf({ zoom });
    view.stepZoom(direction);
    expect(view.zoom).toBe(next);
  });

  it('keeps its zoom in range and ignores what is no number', () => {
    const view = viewOf({ zoom: 1000 });
    expect(view.zoom).toBe(640);
    // The NaN is dropped on its own; the zoom in the same call still applies.
    view.set({ zoom: 0.001, panX: Number.NaN });
    expect([view.zoom, view.panX]).toEqual([0.0313, 0]);
  });

  it('maps there and back, clockwise when turned', () => {
    const view = viewOf({ zoom: 2, panX: 30, panY: 40, rotation: 90 });
    // (1, 0) scales to (2, 0), turns to (0, 2) as y points down, then the pan gives (30, 42).
    expect(view.toScreen(1, 0)).toEqual({ x: 30, y: 42 });
    const doc = view.toDoc(30, 42);
    expect([doc.x, doc.y]).toEqual([expect.closeTo(1), expect.closeTo(0)]);
  });

  it('zooms about a point and turns about its center', () => {
    const view = viewOf({ zoom: 1, panX: 13, panY: -7, rotation: 30 });
    const before = view.toDoc(50, 60);
    view.zoomAt(3, 50, 60);
    const after = view.toDoc(50, 60);
    expect([after.x, after.y]).toEqual([expect.closeTo(before.x), expect.closeTo(before.y)]);
    const { center } = view;
    // The angle is absolute: -90 from 30 gives 270, not 300.
    view.rotateView(-90);
    expect([view.rotation, view.center]).toEqual([270, center]);
  });

  it('fits a rectangle unrotated, however small the canvas', () => {
    const view = viewOf({ rotation: 45 });
    // A rectangle without width leaves the view as it was.
    view.fit({ x: 100, y: 100, w: 0, h: 50 });
    expect(view.rotation).toBe(45);
    // The margin counts on both sides: (200 - 80) / 60 and (100 - 80) / 10 both give 2.
    view.fit({ x: 100, y: 100, w: 60, h: 10 }, 40);
    expect(view.snapshot()).toEqual({ zoom: 2, rotation: 0, panX: -160, panY: -160 });
    view.set({ width: 80, height: 60 });
    view.fit({ x: 0, y: 0, w: 10, h: 10 });
    expect(view.zoom).toBe(0.1);
  });

  it('has whole points on whole device pixels at actual size', () => {
    const view = viewOf({ width: 333, height: 121, dpr: 2, panX: 0.3 });
    view.fit({ x: 0, y: 0, w: 50, h: 50 });
    view.zoomTo(1);
    for (const each of Object.values(view.toScreen(100, 400))) expect(each * 2).toBe(Math.round(each * 2));
  });

  it('keeps what it was fitted to in the middle, in windows of all sizes', () => {
    const view = viewOf({ width: 333, height: 121 });
    view.fit({ x: 0, y: 0, w: 595.28, h: 841.89 });
    for (let width = 334; width < 500; width++) {
      const { center } = view;
      view.set({ width });
      view.centerOn(center.x, center.y);
      // Odd widths step in, even ones out, so the zoom never runs off to a limit.
      view.stepZoom(width % 2 || -1);
    }
    expect(view.center).toEqual({ x: 297.64, y: 420.945 });
  });

  it('sees the rectangle around its turned canvas', () => {
    const rect = viewOf({ rotation: 45 }).visibleRect(10);
    // The margin of 10 widens the canvas to 220 by 120 before the turn.
    expect(rect.w).toBeCloseTo((220 + 120) / Math.SQRT2);
  });
});
