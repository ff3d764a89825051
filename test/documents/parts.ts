/*
 * Holds the page size, the colors and the small builders from which the gallery's pages are put
 * together. `box` and `disc` turn simple measures into anchors and hand them to `shape`, which
 * makes the path. `group` returns a nested list instead of a finished tree, so groups can stand
 * inside of each other.
 */
import { createGroup, createPath, createText } from '../../src/core/document/create-node';
import type { GroupNode, Node, PathNode, TextNode } from '../../src/core/document/node';
import { CHAR_DEFAULTS } from '../../src/core/document/node-defaults';
import type { GradientPaint, Paint } from '../../src/core/document/paint-types';
import { ellipseAnchors, roundedRectAnchors } from '../../src/core/geometry/shapes';
import type { Anchor } from '../../src/core/geometry/types';
import type { NestedNodes } from '../fixtures/drawing';

/** The size in points of every document of the gallery. */
export const WIDTH = 180;
export const HEIGHT = 120;

export const solid = (color: string, opacity?: number): Paint => ({ type: 'solid', color, opacity });
/**
 * These paints are single objects that the pages share, so nothing may change them in place.
 */
export const RED = solid('#e03131');
export const BLUE = solid('#1c7ed6');
export const GREEN = solid('#2f9e44');
export const YELLOW = solid('#ffd43b');
export const BLACK = solid('#000000');

/**
 * Paths start without a stroke; whoever wants one gives it in `extra`.
 */
export const shape = (anchors: Anchor[], extra: Partial<PathNode> = {}, closed = true) =>
  createPath(anchors, closed, { stroke: null }, extra);

export const box = (x: number, y: number, w: number, h: number, extra: Partial<PathNode> = {}) =>
  shape(roundedRectAnchors(x, y, w, h), extra);

/**
 * Takes the center, where ellipses want the top left corner: disc(30, 20, 14) asks for an ellipse
 * at (16, 6) that is 28 wide and high.
 */
export const disc = (x: number, y: number, r: number, extra: Partial<PathNode> = {}) =>
  shape(ellipseAnchors(x - r, y - r, 2 * r, 2 * r), extra);

/**
 * The group must come first, since its place in the list marks it as the parent of what follows.
 * Its own list of children stays empty here.
 */
export const group = (extra: Partial<GroupNode>, ...nodes: (Node | NestedNodes)[]): NestedNodes => [
  createGroup([], extra),
  ...nodes,
];

export const words = (text: string, x: number, y: number, extra: Partial<TextNode> = {}, char = {}) =>
  createText(text, x, y, { char: { ...CHAR_DEFAULTS, fontSize: 20, ...char }, ...extra });

/**
 * `extra` is not merged in depth: given `stops` replace all three.
 */
export const gradient = (type: 'linear' | 'radial', extra: object = {}): GradientPaint => ({
  type,
  angle: 0,
  stops: [
    { offset: 0, color: '#ffd43b' },
    { offset: 0.6, color: '#e03131', midpoint: 0.3 },
    { offset: 1, color: '#1c3d8f', opacity: 0.5 },
  ],
  ...extra,
});
