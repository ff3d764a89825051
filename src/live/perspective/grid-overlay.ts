import { clamp } from '../../base/numbers';
import { formatLength } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import { hexToRgb } from '../../engines/paint/color';
import { type Camera, LEAST_DEPTH, perspectiveCamera, planeWorldPoint, projectGridPoint } from './camera';
import { docPerspectiveGrid } from './document-grid';
import type { PerspectiveGrid, PerspectivePlane } from './perspective-grid';
import { activePlane, perspectiveViewState } from './view-state';

/** The maximum number of grid lines in each direction, and of ruler ticks. */
const MOST_STEPS = 2000;
/** Skips lines whose ends are both within this many pixels of the previous line. */
const CROWDED = 2;
const LABEL_DISTANCE = 22;

/** Draws the horizon, vanishing lines, planes and rulers of a visible grid. */
export function drawPerspectiveGrid(context: CanvasRenderingContext2D, editor: Editor): void {
  const { visible, rulers } = perspectiveViewState(editor);
  if (!visible) return;
  const grid = docPerspectiveGrid(editor.doc);
  const camera = perspectiveCamera(grid);
  drawHorizon(context, editor, grid);
  const active = activePlane(editor);
  for (const plane of ['floor', 'left', 'right'] as const)
    drawPlaneGrid(context, editor, grid, camera, plane, plane === active);
  if (rulers) drawPerspectiveRulers(context, editor, grid, camera);
}

/** Returns a CSS color with an opacity. A missing color becomes gray. */
function rgbaText(hex: string | undefined, alpha: number): string {
  const { r, g, b } = hexToRgb(hex ?? '#888888');
  return `rgba(${r}, ${g}, ${b}, ${clamp(alpha, 0, 1)})`;
}

/** Returns the drawn size of a plane along its two axes. */
function planeSize({ extent }: PerspectiveGrid, plane: PerspectivePlane): [number, number] {
  if (plane === 'floor') return [extent.right, extent.left];
  return [plane === 'right' ? extent.right : extent.left, extent.height];
}

function drawHorizon(context: CanvasRenderingContext2D, { view }: Editor, grid: PerspectiveGrid): void {
  const { x, y, w, h } = view.visibleRect();
  const far = x + w + Math.hypot(w, h);
  const [from, to] = [view.toScreen(x - Math.hypot(w, h), grid.horizon), view.toScreen(far, grid.horizon)];
  context.lineWidth = 1;
  if (grid.horizon > y && grid.horizon < y + h) {
    context.strokeStyle = 'rgba(120, 130, 150, 0.75)';
    context.setLineDash([6, 4]);
    line(context, from, to);
    context.setLineDash([]);
  }
  context.strokeStyle = 'rgba(120, 130, 150, 0.35)';
  const ground = view.toScreen(grid.ox, grid.oy);
  for (const point of vanishingPoints(grid)) line(context, ground, view.toScreen(point.x, point.y));
}

function vanishingPoints({ type, vx = 0, vl = 0, vr = 0, v3, horizon }: PerspectiveGrid): Point[] {
  if (type === 'one') return [{ x: vx, y: horizon }];
  const points = [vl, vr].map(x => ({ x, y: horizon }));
  return type === 'three' && v3 ? [...points, v3] : points;
}

function drawPlaneGrid(
  context: CanvasRenderingContext2D,
  { view }: Editor,
  grid: PerspectiveGrid,
  camera: Camera,
  plane: PerspectivePlane,
  isActive: boolean,
): void {
  const offset = grid.planes[plane];
  const size = planeSize(grid, plane);
  const color = grid.colors[plane];
  const seen = (a: number, b: number): Point | null => {
    const at = projectGridPoint(camera, plane, offset, a, b);
    return at && view.toScreen(at.x, at.y);
  };
  const corners = [seen(0, 0), seen(size[0], 0), seen(size[0], size[1]), seen(0, size[1])];
  if (corners.some(corner => !corner)) return;
  if (isActive) {
    context.fillStyle = rgbaText(color, 0.1 * Math.max(0.4, 2 * grid.opacity));
    context.beginPath();
    for (const corner of corners) context.lineTo(corner!.x, corner!.y);
    context.fill();
  }
  const nearness = (a: number, b: number): number => {
    const depth = planeWorldPoint(camera, plane, offset, a, b)[2];
    return depth > LEAST_DEPTH ? camera.d / depth : 0;
  };
  context.lineWidth = 1;
  for (const across of [0, 1] as const) {
    const at = (position: number, other: number): [number, number] =>
      across ? [other, position] : [position, other];
    const [length, width] = [size[across], size[1 - across]];
    const count = Math.min(MOST_STEPS, Math.ceil(length / grid.cell - 1e-9));
    let last: [Point, Point] | null = null;
    for (let i = 0; i <= count; i++) {
      const position = Math.min(length, i * grid.cell);
      const isEdge = i === 0 || i === count;
      const [from, to] = [seen(...at(position, 0)), seen(...at(position, width))];
      if (!from || !to) continue;
      if (!isEdge && last && isWithin(from, last[0]) && isWithin(to, last[1])) continue;
      last = [from, to];
      const near = Math.max(nearness(...at(position, 0)), nearness(...at(position, width)));
      const strength = clamp((near - 0.06) / 0.55, 0.12, 1);
      context.strokeStyle = rgbaText(color, grid.opacity * strength * (isEdge ? 1.4 : 1));
      line(context, from, to);
    }
  }
}

/** Draws the ruler with heights of the scene along the corner line. */
function drawPerspectiveRulers(
  context: CanvasRenderingContext2D,
  { view }: Editor,
  { units, cell, scale, extent }: PerspectiveGrid,
  camera: Camera,
): void {
  const count = Math.min(MOST_STEPS, Math.floor(extent.height / cell + 1e-9));
  const ticks: Point[] = [];
  for (let k = 0; k <= count; k++) {
    const at = projectGridPoint(camera, 'right', 0, 0, k * cell);
    if (!at) return;
    ticks.push(view.toScreen(at.x, at.y));
  }
  const gap = ticks.length > 1 ? Math.hypot(ticks[1].x - ticks[0].x, ticks[1].y - ticks[0].y) : 100;
  const labelled = Math.max(1, Math.ceil(LABEL_DISTANCE / gap));
  context.font = '10px Inter, system-ui, sans-serif';
  context.textAlign = 'right';
  context.textBaseline = 'middle';
  context.lineWidth = 1;
  context.strokeStyle = 'rgba(60, 60, 70, 0.9)';
  context.fillStyle = 'rgba(40, 40, 48, 0.95)';
  ticks.forEach(({ x, y }, k) => {
    const isMajor = k % labelled === 0;
    line(context, { x, y }, { x: x - (isMajor ? 8 : 4), y });
    if (isMajor) context.fillText(formatLength(k * cell * scale, units), x - 10, y);
  });
}

const isWithin = (a: Point, b: Point): boolean =>
  Math.abs(a.x - b.x) <= CROWDED && Math.abs(a.y - b.y) <= CROWDED;

/** Draws a line aligned to pixel centers. */
function line(context: CanvasRenderingContext2D, from: Point, to: Point): void {
  context.beginPath();
  context.moveTo(Math.round(from.x) + 0.5, Math.round(from.y) + 0.5);
  context.lineTo(Math.round(to.x) + 0.5, Math.round(to.y) + 0.5);
  context.stroke();
}
