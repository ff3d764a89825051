import { clamp } from '../../base/numbers';
import type { Editor } from '../../core/editor/editor';
import { formatDocLength } from '../../core/editor/measures';
import type { Point } from '../../core/geometry/types';
import { perspectiveCamera, projectGridPoint, validThirdPoint } from './camera';
import { docPerspectiveGrid } from './document-grid';
import {
  clampOr,
  isPerspectivePlane,
  movedGrid,
  type PerspectiveGrid,
  type PerspectivePlane,
  PLANE_LABELS,
  settingsFromGrid,
} from './perspective-grid';
import { cameraCoordinates } from './plane-frame';

/** The tooltips of all grid handles. */
export const HANDLE_TOOLTIPS = {
  vl: 'Left vanishing point',
  vr: 'Right vanishing point',
  vx: 'Vanishing point',
  v3: 'Third vanishing point',
  station: 'Station point',
  'horizon-l': 'Horizon line',
  'horizon-r': 'Horizon line',
  origin: 'Ground point (move the grid)',
  'extent-left': 'Left grid extent',
  'extent-right': 'Right grid extent',
  'extent-height': 'Grid height',
  cell: 'Grid cell size',
  'plane-left': 'Left plane position',
  'plane-right': 'Right plane position',
  'plane-floor': 'Horizontal plane height',
} as const;

export type GridHandleId = keyof typeof HANDLE_TOOLTIPS;
export type GridHandleKind = 'vp' | 'horizon' | 'station' | 'origin' | 'extent' | 'cell' | 'plane';

export interface GridHandle extends Point {
  id: GridHandleId;
  kind: GridHandleKind;
}

/** If the cell handle would be closer to the ground point than this, in pixels, it is hidden. */
const CELL_DISTANCE = 14;

/** Returns the handles in page coordinates. `reach` is the distance of the horizon handles from the grid. */
export function gridHandles(grid: PerspectiveGrid, reach: number): GridHandle[] {
  const { type, ox, horizon: y, extent, planes, cell, vx = 0, vl = 0, vr = 0, v3 } = grid;
  const camera = perspectiveCamera(grid);
  const handles: GridHandle[] = [];
  const add = (id: GridHandleId, kind: GridHandleKind, at: Point | null | undefined): void => {
    if (at && Number.isFinite(at.x) && Number.isFinite(at.y)) handles.push({ id, kind, x: at.x, y: at.y });
  };
  const on = (plane: PerspectivePlane, offset: number, a: number, b: number) =>
    projectGridPoint(camera, plane, offset, a, b);
  if (type === 'one') add('vx', 'vp', { x: vx, y });
  else {
    add('vl', 'vp', { x: vl, y });
    add('vr', 'vp', { x: vr, y });
  }
  add('horizon-l', 'horizon', { x: (type === 'one' ? Math.min(vx, ox - extent.left) : vl) - reach, y });
  add('horizon-r', 'horizon', { x: (type === 'one' ? Math.max(vx, ox) : vr) + reach, y });
  if (type === 'two') add('station', 'station', { x: camera.px, y });
  if (type === 'three') add('v3', 'vp', v3);
  add('origin', 'origin', on('right', 0, 0, 0));
  add('extent-left', 'extent', on('left', 0, extent.left, 0));
  add('extent-right', 'extent', on('right', 0, extent.right, 0));
  add('extent-height', 'extent', on('right', 0, 0, extent.height));
  add('cell', 'cell', on('right', 0, 0, cell));
  add('plane-left', 'plane', on('left', planes.left, extent.left / 2, 0));
  add('plane-right', 'plane', on('right', planes.right, extent.right / 2, 0));
  add('plane-floor', 'plane', on('floor', planes.floor, extent.right / 2, extent.left / 2));
  return handles;
}

/** Returns the visible handles of a window, in screen coordinates. */
export function shownHandles({ doc, view }: Editor): GridHandle[] {
  const shown = gridHandles(docPerspectiveGrid(doc), 40 / view.zoom).map(handle => ({
    ...handle,
    ...view.toScreen(handle.x, handle.y),
  }));
  const origin = shown.find(({ id }) => id === 'origin');
  return shown.filter(
    ({ id, x, y }) => id !== 'cell' || !origin || Math.hypot(x - origin.x, y - origin.y) >= CELL_DISTANCE,
  );
}

/** Returns the nearest handle within `tolerance` pixels of a screen point, or null. */
export function handleAt(editor: Editor, sx: number, sy: number, tolerance: number): GridHandle | null {
  let nearest = tolerance;
  let found: GridHandle | null = null;
  for (const handle of shownHandles(editor)) {
    const distance = Math.hypot(handle.x - sx, handle.y - sy);
    if (distance > nearest) continue;
    nearest = distance;
    found = handle;
  }
  return found;
}

/** Returns the plane that a handle moves, or null for other handles. */
export function planeOfHandle(id: GridHandleId): PerspectivePlane | null {
  const plane = id.startsWith('plane-') ? id.slice('plane-'.length) : null;
  return isPerspectivePlane(plane) ? plane : null;
}

export interface HandleDrag {
  lockStation: boolean;
  snap: boolean;
  shift: boolean;
  /** The distance that the pointer has moved since the press, in page points. */
  dx: number;
  dy: number;
}

/** Returns the grid after a handle was dragged, or the same grid if the result would be invalid. */
export function dragGridHandle(
  grid: PerspectiveGrid,
  id: GridHandleId,
  pointer: Point,
  drag: HandleDrag,
): PerspectiveGrid {
  const dragged = withHandleAt(grid, id, pointer, drag);
  return dragged && isSound(dragged) ? dragged : grid;
}

function withHandleAt(
  grid: PerspectiveGrid,
  id: GridHandleId,
  pointer: Point,
  { lockStation, snap, shift, dx, dy }: HandleDrag,
): PerspectiveGrid | null {
  const { type, vl = 0, vr = 0, vx = 0, px = 0, v3, cell, extent } = grid;
  const snapped = (value: number) => (snap && cell > 0 ? Math.round(value / cell) * cell + 0 : value);
  const reach = (part: keyof typeof extent, length: number) => ({
    ...grid,
    extent: { ...extent, [part]: Math.max(cell, snapped(length)) },
  });
  const onFloor = () => cameraCoordinates(grid, 'floor', 0, pointer);
  const onWall = (offset = 0) => cameraCoordinates(grid, 'right', offset, pointer);
  switch (id) {
    case 'vl':
    case 'vr': {
      if (lockStation) {
        const moved = { ...grid, vl: vl + dx, vr: vr + dx, px: px + dx };
        return v3 ? { ...moved, v3: { x: v3.x + dx, y: v3.y } } : moved;
      }
      const station = clampOr(px, Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY, (vl + vr) / 2);
      const moved = { ...grid };
      if (id === 'vl') moved.vl = Math.min(vl + dx, station - 2);
      else moved.vr = Math.max(vr + dx, station + 2);
      if (type === 'three') moved.px = clamp(station, moved.vl! + 1, moved.vr! - 1);
      return moved;
    }
    case 'vx':
      return { ...grid, vx: vx + dx };
    case 'station':
      return { ...grid, px: clamp(px + dx, vl + 2, vr - 2) };
    case 'v3':
      return v3 ? { ...grid, v3: { x: v3.x + dx, y: v3.y + dy } } : null;
    case 'horizon-l':
    case 'horizon-r':
      return { ...grid, horizon: grid.horizon + dy };
    case 'origin': {
      const across = Math.abs(dx) >= Math.abs(dy);
      return movedGrid(grid, shift && !across ? 0 : dx, shift && across ? 0 : dy);
    }
    case 'extent-left': {
      const at = onFloor();
      return at && reach('left', at.b);
    }
    case 'extent-right': {
      const at = onFloor();
      return at && reach('right', at.a);
    }
    case 'extent-height': {
      const at = onWall();
      return at && reach('height', at.u);
    }
    case 'cell': {
      const at = onWall();
      if (!at) return null;
      const size = Math.max(2, Math.min(extent.height, at.u));
      return { ...grid, cell: size, every: size * grid.scale };
    }
    case 'plane-left': {
      const at = onFloor();
      return at && withPlaneAt(grid, 'left', snapped(at.a));
    }
    case 'plane-right': {
      const at = onFloor();
      return at && withPlaneAt(grid, 'right', snapped(at.b));
    }
    case 'plane-floor': {
      const at = onWall(extent.left / 2);
      return at && withPlaneAt(grid, 'floor', snapped(at.u));
    }
  }
}

export function withPlaneAt(grid: PerspectiveGrid, plane: PerspectivePlane, offset: number): PerspectiveGrid {
  return { ...grid, planes: { ...grid.planes, [plane]: offset } };
}

function isSound(grid: PerspectiveGrid): boolean {
  const { type, vl = 0, vr = 0, extent, cell } = grid;
  if (type === 'three' && !validThirdPoint(grid)) return false;
  if (type !== 'one' && vr - vl <= 4) return false;
  return Object.values(extent).every(length => length >= Math.max(1, cell / 4));
}

/** Returns the text shown beside the pointer during a drag. */
export function handleFeedback(editor: Editor, id: GridHandleId, grid: PerspectiveGrid): string {
  const length = (points: number) => formatDocLength(editor, points);
  const { extent, ox, oy, v3 } = grid;
  const plane = planeOfHandle(id);
  if (plane) return `${PLANE_LABELS[plane]}: ${length(grid.planes[plane])}`;
  switch (id) {
    case 'vl':
    case 'vr':
    case 'station': {
      const { angle, distance } = settingsFromGrid(grid);
      return `Viewing angle: ${Math.round(angle * 10) / 10}°\nDistance: ${length(distance)}`;
    }
    case 'vx':
      return `Vanishing point X: ${length(grid.vx ?? 0)}`;
    case 'v3':
      return v3 ? `Third point: ${length(v3.x - ox)}, ${length(v3.y - oy)}` : '';
    case 'horizon-l':
    case 'horizon-r':
      return `Horizon height: ${length(oy - grid.horizon)}`;
    case 'extent-left':
      return `Left extent: ${length(extent.left)}`;
    case 'extent-right':
      return `Right extent: ${length(extent.right)}`;
    case 'extent-height':
      return `Height: ${length(extent.height)}`;
    case 'cell':
      return `Grid cell: ${length(grid.cell)}`;
    default:
      return '';
  }
}
