import { pointsBounds, transformRectBounds } from '../../../core/bounds/rects';
import { applyMatrix, invertMatrix } from '../../../core/geometry/matrix';
import type { Anchor, Point } from '../../../core/geometry/types';
import { LoopFrame } from '../frames';
import { ANCHOR, copySubpaths, NO_OUTLINES, rectangle } from '../graphics-state';
import type { PostScriptInterpreter } from '../interpreter';
import { strokePath } from '../line-areas';
import { type PsAction, PsError, type PsObject, type PsOperators } from '../objects';

/** Returns the pen position in user space. */
export function userPoint({ gs }: PostScriptInterpreter, operator = ''): Point {
  const { point } = gs.path;
  if (!point) throw new PsError('nocurrentpoint', operator);
  return applyMatrix(invertMatrix(gs.ctm), point.x, point.y);
}

function lineTo(ps: PostScriptInterpreter, x: number, y: number): void {
  const { path, ctm } = ps.gs;
  if (!path.point) throw new PsError('nocurrentpoint', 'lineto');
  ps.allocate(ANCHOR);
  path.lineTo(ctm, x, y);
}

/**
 * Draws a line to the start of an arc, unless the pen is there already. A line without length would add a
 * point.
 */
function joinTo(ps: PostScriptInterpreter, x: number, y: number): void {
  const pen = userPoint(ps);
  if (Math.hypot(pen.x - x, pen.y - y) > 1e-6) lineTo(ps, x, y);
}

type Curve = [x1: number, y1: number, x2: number, y2: number, x3: number, y3: number];

function curveTo(ps: PostScriptInterpreter, [x1, y1, x2, y2, x3, y3]: Curve): void {
  const { path, ctm } = ps.gs;
  if (!path.point) throw new PsError('nocurrentpoint', 'curveto');
  ps.allocate(ANCHOR);
  path.curveTo(ctm, [x1, y1], x2, y2, x3, y3);
}

/** Creates an operator whose operands are relative to the pen position. */
const relative =
  (count: number, draw: (ps: PostScriptInterpreter, values: number[]) => void): PsAction =>
  ps => {
    const values = ps.nums(count);
    const { x, y } = userPoint(ps);
    draw(
      ps,
      values.map((value, i) => value + (i % 2 ? y : x)),
    );
  };

const radians = (angle: number) => (angle * Math.PI) / 180;

/** Creates an operator that draws an arc. More than two turns are reduced, since they look the same. */
const arc =
  (isClockwise: boolean): PsAction =>
  ps => {
    const [x, y, r, from, to] = ps.nums(5);
    if (![x, y, r, from, to].every(Number.isFinite)) throw new PsError('rangecheck', 'arc');
    let sweep = to - from;
    if (isClockwise ? sweep > 0 : sweep < 0)
      sweep -= 360 * (isClockwise ? Math.ceil(sweep / 360) : Math.floor(sweep / 360));
    if (Math.abs(sweep) > 720) sweep = (sweep % 360) + 360 * Math.sign(sweep);
    const parts = Math.max(1, Math.ceil(Math.abs(sweep) / 90 - 1e-9));
    const step = radians(sweep / parts);
    const k = r * (4 / 3) * Math.tan(step / 4);
    let angle = radians(from);
    const start = { x: x + r * Math.cos(angle), y: y + r * Math.sin(angle) };
    if (ps.gs.path.point) joinTo(ps, start.x, start.y);
    else ps.gs.path.moveTo(ps.gs.ctm, start.x, start.y);
    for (let i = 0; i < parts; i++) {
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
      angle = radians(from) + step * (i + 1);
      const [cosEnd, sinEnd] = [Math.cos(angle), Math.sin(angle)];
      curveTo(ps, [
        x + r * cos - k * sin,
        y + r * sin + k * cos,
        x + r * cosEnd + k * sinEnd,
        y + r * sinEnd - k * cosEnd,
        x + r * cosEnd,
        y + r * sinEnd,
      ]);
    }
  };

/** Rounds a corner, and returns where the rounding starts and ends. */
function roundCorner(ps: PostScriptInterpreter): number[] {
  const [x1, y1, x2, y2, r] = ps.nums(5);
  const before = userPoint(ps, 'arct');
  const [ax, ay, bx, by] = [before.x - x1, before.y - y1, x2 - x1, y2 - y1];
  const [a, b] = [Math.hypot(ax, ay), Math.hypot(bx, by)];
  if (!a || !b || !r || Math.abs(ax * by - ay * bx) < 1e-9) {
    lineTo(ps, x1, y1);
    return [x1, y1, x1, y1];
  }
  const angle = Math.acos(Math.max(-1, Math.min(1, (ax * bx + ay * by) / (a * b))));
  const distance = r / Math.tan(angle / 2);
  const [sx, sy] = [x1 + (distance * ax) / a, y1 + (distance * ay) / a];
  const [ex, ey] = [x1 + (distance * bx) / b, y1 + (distance * by) / b];
  const k = r * (4 / 3) * Math.tan((Math.PI - angle) / 4);
  joinTo(ps, sx, sy);
  curveTo(ps, [sx - (k * ax) / a, sy - (k * ay) / a, ex - (k * bx) / b, ey - (k * by) / b, ex, ey]);
  return [sx, sy, ex, ey];
}

function pathBox(ps: PostScriptInterpreter): void {
  const { path, ctm } = ps.gs;
  const back = invertMatrix(ctm);
  const points = path.subpaths.flatMap(({ anchors }) =>
    anchors.flatMap(({ x, y, ix, iy, ox, oy }) => [
      applyMatrix(back, x, y),
      applyMatrix(back, ix, iy),
      applyMatrix(back, ox, oy),
    ]),
  );
  if (!points.length) throw new PsError('nocurrentpoint', 'pathbbox');
  ps.charge(points.length);
  const { x, y, w, h } = pointsBounds(points);
  for (const value of [x, y, x + w, y + h]) ps.push(value);
}

/** Calls four procedures with the parts of the path. */
function forEachPart(ps: PostScriptInterpreter): void {
  if (ps.gs.path.texts.some(({ hasOutlines }) => !hasOutlines)) ps.warn(NO_OUTLINES);
  const [close, curve, line, move] = [ps.pop(), ps.pop(), ps.pop(), ps.pop()];
  const back = invertMatrix(ps.gs.ctm);
  const steps: { body: PsObject; points: Point[] }[] = [];
  const straight = (from: Anchor, to: Anchor) =>
    from.ox === from.x && from.oy === from.y && to.ix === to.x && to.iy === to.y;
  const segment = (from: Anchor, to: Anchor) =>
    straight(from, to)
      ? { body: line, points: [to] }
      : { body: curve, points: [{ x: from.ox, y: from.oy }, { x: to.ix, y: to.iy }, to] };
  for (const { anchors, closed } of ps.gs.path.subpaths) {
    steps.push({ body: move, points: [anchors[0]] });
    for (let i = 1; i < anchors.length; i++) steps.push(segment(anchors[i - 1], anchors[i]));
    if (!closed) continue;
    const last = anchors[anchors.length - 1];
    if (!straight(last, anchors[0])) steps.push(segment(last, anchors[0]));
    steps.push({ body: close, points: [] });
  }
  ps.allocate(100 * steps.length);
  let at = 0;
  ps.enter(
    new LoopFrame(() => {
      const step = steps[at++];
      for (const { x, y } of step?.points ?? []) {
        const user = applyMatrix(back, x, y);
        ps.push(user.x);
        ps.push(user.y);
      }
      return step?.body;
    }),
  );
}

const keepPath = () => {};

export const PATH_OPERATORS: PsOperators = {
  newpath: ({ gs }) => void gs.path.take(),
  currentpoint(ps) {
    const { x, y } = userPoint(ps);
    ps.push(x);
    ps.push(y);
  },
  moveto(ps) {
    const y = ps.num();
    ps.gs.path.moveTo(ps.gs.ctm, ps.num(), y);
  },
  rmoveto: relative(2, ({ gs }, [x, y]) => gs.path.moveTo(gs.ctm, x, y)),
  lineto(ps) {
    const y = ps.num();
    lineTo(ps, ps.num(), y);
  },
  rlineto: relative(2, (ps, [x, y]) => lineTo(ps, x, y)),
  curveto: ps => curveTo(ps, ps.nums(6) as Curve),
  rcurveto: relative(6, (ps, values) => curveTo(ps, values as Curve)),
  closepath: ({ gs }) => gs.path.close(),
  arc: arc(false),
  arcn: arc(true),
  arct: ps => void roundCorner(ps),
  arcto(ps) {
    for (const value of roundCorner(ps)) ps.push(value);
  },
  flattenpath: keepPath,
  reversepath: keepPath,
  strokepath: strokePath,
  clippath(ps) {
    const { gs } = ps;
    gs.path.take();
    gs.path.subpaths = gs.clipPath
      ? copySubpaths(gs.clipPath)
      : [rectangle(transformRectBounds(ps.bbox, ps.base))];
    ps.charge(gs.path.subpaths.length);
  },
  pathbbox: pathBox,
  pathforall: forEachPart,
};
