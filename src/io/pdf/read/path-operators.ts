import { hasOutHandle } from '../../../core/geometry/curves';
import type { Subpath } from '../../../core/geometry/types';
import { closeSubpath } from './current-path';
import { emitMeshes, fillMeshes } from './draw-shadings';
import { type ContentRun, num, type OperatorTable } from './operators';
import { outlineNodes, paintStyle } from './paint-styles';

/** The length given to a dot, since paths without any extent aren't drawn. */
const DOT = 0.01;
const ROUND = 1;

/** Operators that build and paint paths. */
export const PATH_OPERATORS: OperatorTable = {
  m: ({ it, gs }, args) => it.path.moveTo(gs.ctm, num(args, 0), num(args, 1)),
  l: ({ it, gs }, args) => it.path.lineTo(gs.ctm, num(args, 0), num(args, 1)),
  c({ it, gs }, args) {
    it.path.curveTo(
      gs.ctm,
      [num(args, 0), num(args, 1)],
      num(args, 2),
      num(args, 3),
      num(args, 4),
      num(args, 5),
    );
  },
  v: ({ it, gs }, args) =>
    it.path.curveTo(gs.ctm, null, num(args, 0), num(args, 1), num(args, 2), num(args, 3)),
  y({ it, gs }, args) {
    const [x, y] = [num(args, 2), num(args, 3)];
    it.path.curveTo(gs.ctm, [num(args, 0), num(args, 1)], x, y, x, y);
  },
  h: ({ it }) => it.path.close(),
  re({ it, gs }, args) {
    it.path.rectangle(gs.ctm, num(args, 0), num(args, 1), num(args, 2), num(args, 3));
  },
  W(run) {
    run.pendingClip = 'nonzero';
  },
  'W*'(run) {
    run.pendingClip = 'evenodd';
  },
  n: run => paint(run),
  S: run => paint(run, { strokes: true }),
  s: run => paint(run, { strokes: true, closes: true }),
  f: run => paint(run, { fills: true }),
  F: run => paint(run, { fills: true }),
  'f*': run => paint(run, { fills: true, evenOdd: true }),
  B: run => paint(run, { fills: true, strokes: true }),
  'B*': run => paint(run, { fills: true, strokes: true, evenOdd: true }),
  b: run => paint(run, { fills: true, strokes: true, closes: true }),
  'b*': run => paint(run, { fills: true, strokes: true, evenOdd: true, closes: true }),
};

interface Painting {
  fills?: boolean;
  strokes?: boolean;
  evenOdd?: boolean;
  closes?: boolean;
}

/** Paints the current path, applies a pending clip, and starts a new path. */
function paint(run: ContentRun, { closes, ...painting }: Painting = {}): void {
  const { it, gs, pendingClip } = run;
  if (closes) it.path.close();
  const subpaths = it.path.take();
  // Filling closes subpaths implicitly.
  if (painting.fills && !painting.strokes) subpaths.forEach(closeSubpath);
  run.pendingClip = null;
  // Ignore a clip without a path, as other programs do. It would hide everything after it.
  const clips = pendingClip && subpaths.length > 0;
  const outlines = clips ? subpaths.map(({ anchors }) => ({ anchors: [...anchors], closed: true })) : [];
  const paints = painting.fills || painting.strokes;
  if (run.marks.at(-1)?.isPaper) it.isOnPaper = true;
  else if (paints) paintPath(run, subpaths, painting);
  if (clips)
    gs.wraps = [...gs.wraps, { type: 'clip', subpaths: outlines, evenOdd: pendingClip === 'evenodd' }];
}

/** Paints outlines. Returns the id of the node, or null if there are none or several. */
export function paintPath(
  run: ContentRun,
  subpaths: readonly Subpath[],
  { fills = false, strokes = false, evenOdd = false }: Painting,
): string | null {
  const { it, gs, context } = run;
  const shown = subpaths.filter(subpath => subpath.anchors.length > 1 || (strokes && gs.cap === ROUND));
  if (!shown.length) return null;
  it.flushText();
  const meshes = fills ? fillMeshes(it, gs) : null;
  if (meshes) {
    const closed = shown.map(({ anchors }) => ({ anchors, closed: true }));
    emitMeshes(it, meshes, gs, [...gs.wraps, { type: 'clip', subpaths: closed, evenOdd }]);
    if (strokes) paintPath(run, subpaths, { strokes });
    return null;
  }
  if (strokes && gs.cap) for (const subpath of shown) stretchDot(subpath);
  const style = paintStyle(it, gs, context, { fills, strokes });
  if (!style) return null;
  const [node, ...parts] = outlineNodes(shown, evenOdd, style);
  for (const part of parts) it.out.add(part);
  it.emit(node, gs);
  return node.id;
}

/** Gives a line without length a tiny one, so that its caps show. */
function stretchDot(subpath: Subpath): void {
  const [first, ...others] = subpath.anchors;
  if (hasOutHandle(first) || others.some(({ x, y }) => x !== first.x || y !== first.y)) return;
  const x = first.x + DOT;
  subpath.anchors = [first, { ...first, x, ix: x, ox: x }];
  if (subpath.closed) closeSubpath(subpath);
}
