import { createCompound, createPath } from '../../../core/document/create-node';
import type { Node, NodePatch, StyleFields } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import { crossesItself } from '../../../core/geometry/crossing-outlines';
import type { Subpath } from '../../../core/geometry/types';
import { readDashes } from '../../../engines/paint/dash-alignment';
import { HAIRLINE } from '../../import-tree/hairline';
import type { PdfContentInterpreter } from './content-interpreter';
import type { PdfGraphicsState, StateColor } from './graphics-state';
import type { RunContext } from './operators';
import { patternPaint } from './patterns';

const WHITE = { type: 'solid', color: '#ffffff' } as const;

type PaintStyle = Partial<StyleFields> & Pick<NodePatch, 'overprintFill' | 'overprintStroke'>;

/** Returns the paint for a color; null if it paints nothing. */
export function paintOf(
  it: PdfContentInterpreter,
  color: StateColor,
  alpha: number,
  gs: PdfGraphicsState,
): Paint | null {
  const { space, comps, pattern } = color;
  if (pattern) return patternPaint(it, pattern, alpha, gs.forceWhite);
  if (gs.forceWhite) return alpha < 1 ? { ...WHITE, opacity: alpha } : WHITE;
  return space.none ? null : it.colors.solid(space, comps, alpha);
}

/** The fill, stroke and opacity of an object. */
export interface Paints {
  fill: Paint | null;
  stroke: Paint | null;
  opacity: number;
}

/**
 * Returns the paints of an object; null if nothing shows. Opacity goes to the whole object, where users see
 * it and keep it when they change colors. Only if fill and stroke differ in opacity does each paint have its
 * own.
 */
export function paintsOf(
  it: PdfContentInterpreter,
  gs: PdfGraphicsState,
  { fills, strokes }: { fills: boolean; strokes: boolean },
  isCutOut = false,
): Paints | null {
  const { ca, CA } = gs;
  // Pattern tiles have no opacity of their own, and knockout works on whole objects only.
  const isTile = ({ pattern }: StateColor) => !!pattern && 'raw' in pattern.pattern;
  const isWhole = !(fills && strokes) || ca === CA || isCutOut || isTile(gs.fill) || isTile(gs.stroke);
  const opacity = isWhole ? (fills ? ca : CA) : 1;
  const share = opacity > 0 ? 1 / opacity : 1;
  const fill = fills ? paintOf(it, gs.fill, Math.min(1, ca * share), gs) : null;
  const stroke = strokes ? paintOf(it, gs.stroke, Math.min(1, CA * share), gs) : null;
  return fill || stroke ? { fill, stroke, opacity } : null;
}

/** Returns the style of a path or outlined text; null if nothing shows. */
export function paintStyle(
  it: PdfContentInterpreter,
  gs: PdfGraphicsState,
  { knockout }: RunContext,
  { fills, strokes }: { fills: boolean; strokes: boolean },
): PaintStyle | null {
  const paints = paintsOf(it, gs, { fills, strokes }, knockout);
  if (!paints) return null;
  const { fill, stroke, opacity } = paints;
  const { bm, overprintFill, overprintStroke } = gs;
  const style: PaintStyle = strokes ? strokeStyle(gs) : { strokeWidth: 1 };
  style.fill = fill;
  style.stroke = stroke;
  style.blendMode = bm;
  if (opacity < 1) style.opacity = opacity;
  if (overprintFill && fill) style.overprintFill = true;
  if (overprintStroke && stroke) style.overprintStroke = true;
  return style;
}

const CAPS = ['butt', 'round', 'square'] as const;
const JOINS = ['miter', 'round', 'bevel'] as const;

/** Returns the stroke attributes in document points. */
export function strokeStyle(gs: PdfGraphicsState): Partial<StyleFields> {
  const { ctm, lw, cap, join, miter, dash, dashPhase } = gs;
  const scale = Math.sqrt(Math.abs(ctm[0] * ctm[3] - ctm[1] * ctm[2])) || 1;
  return {
    // Rounded, since rotated pages cause tiny differences between equal strokes.
    strokeWidth: lw > 0 ? Number((lw * scale).toPrecision(9)) : HAIRLINE,
    strokeCap: CAPS[cap] ?? 'butt',
    strokeJoin: JOINS[join] ?? 'miter',
    miterLimit: miter || 10,
    dash: dash.some(length => length > 0) ? readDashes(dash.map(length => length * scale)) : [],
    dashOffset: dashPhase * scale,
  };
}

/** Converts outlines to a path, or to a compound path followed by its parts. */
export function outlineNodes(
  subpaths: readonly Subpath[],
  evenOdd: boolean,
  style: PaintStyle,
  name = '',
): [Node, ...Node[]] {
  const [only, ...others] = subpaths;
  // Only compound paths have a fill rule.
  const isPath = !others.length && !(evenOdd && style.fill && crossesItself(only.anchors));
  if (isPath) return [createPath(only.anchors, only.closed, style, { name })];
  const parts = subpaths.map(({ anchors, closed }) =>
    createPath(anchors, closed, { fill: null, stroke: null }),
  );
  const ids = parts.map(({ id }) => id);
  return [createCompound(ids, style, { name, fillRule: evenOdd ? 'evenodd' : 'nonzero' }), ...parts];
}
