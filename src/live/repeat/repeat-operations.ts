import { clamp } from '../../base/numbers';
import { normalizeAngle } from '../../core/bounds/rects';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { visibleChildrenBounds } from '../../core/bounds/virtual-copies';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Editor } from '../../core/editor/editor';
import {
  applyLinear,
  cosDegrees,
  identityMatrix,
  multiplyMatrix,
  rotateMatrix,
  sinDegrees,
  translateMatrix,
} from '../../core/geometry/matrix';
import { dissolve } from '../../editing/operations/grouping';
import { gatherInto } from '../../editing/operations/selected-objects';
import {
  cellCount,
  initialRepeatParams,
  instanceCount,
  radialGeometry,
  startAngleOf,
  withinFrame,
} from './repeat-geometry';
import {
  isRepeat,
  REPEAT_DEFAULTS,
  type RepeatMode,
  type RepeatNode,
  type RepeatOptions,
  type RepeatRecord,
} from './repeat-options';

/** The functions that change the document must run inside a transaction. */

/** Creates a repeat from objects and returns its id, or null if none of them is visible. */
export function makeRepeat(
  editor: Editor,
  ids: readonly string[],
  mode: RepeatMode,
  options: RepeatOptions = {},
): string | null {
  const { doc } = editor;
  const sources = doc.sortByPaintOrder(ids).filter(id => doc.has(id));
  const bounds = visibleChildrenBounds(doc, null, sources);
  if (!bounds) return null;
  const live: RepeatRecord = {
    kind: 'repeat',
    ...initialRepeatParams(mode, bounds, options),
  } as RepeatRecord;
  return gatherInto(editor, createGroup([], { live }), sources);
}

/** Returns the options of a repeat as shown in the interface. */
export function repeatOptionsOf(doc: DocumentView, group: RepeatNode): RepeatOptions {
  const { live } = group;
  const { mode } = live;
  if (mode === 'radial') {
    const { radius, angle } = radialGeometry(doc, group);
    const { count, span = 360, reverse } = live;
    return { mode, count, radius, angle: startAngleOf(angle), span, reverse: !!reverse };
  }
  if (mode === 'grid') {
    const options: RepeatOptions = { mode };
    for (const key of Object.keys(REPEAT_DEFAULTS.grid) as (keyof typeof REPEAT_DEFAULTS.grid)[])
      Object.assign(options, { [key]: live[key] ?? REPEAT_DEFAULTS.grid[key] });
    return options;
  }
  const { x1 = 0, y1 = 0, x2 = 0, y2 = 0 } = live;
  return { mode, axisAngle: axisAngleOf(Math.atan2(y2 - y1, x2 - x1)) };
}

/** Converts a direction in radians to the axis angle in the interface: 0 to 180 degrees, counterclockwise. */
export function axisAngleOf(direction: number): number {
  const angle = ((((-direction * 180) / Math.PI) % 180) + 180) % 180;
  return Math.abs(angle - 180) <= 1e-9 ? 0 : angle;
}

/** Applies the given options to a repeat. The radius and start angle of a radial repeat move its sources. */
export function applyRepeatOptions(doc: Document, id: string, options: RepeatOptions): void {
  if (!isRepeat(doc.get(id))) return;
  if (options.mode) convertRepeatMode(doc, id, options.mode, options);
  const group = doc.get(id) as RepeatNode;
  const { mode } = group.live;
  if (mode === 'radial') {
    moveRadialSources(doc, group, options);
    updateLive(doc, id, radialPatch(options));
  } else if (mode === 'grid') updateLive(doc, id, gridPatch(options));
  else if (options.axisAngle !== undefined) updateLive(doc, id, axisAt(group.live, options.axisAngle));
}

/** Replaces a repeat with its sources and returns their ids. */
export function releaseRepeat(doc: Document, id: string): string[] {
  return isRepeat(doc.get(id)) ? dissolve(doc, [id]) : [];
}

/** Merges fields into the `live` record of a node. */
function updateLive(doc: Document, id: string, patch: object): void {
  const live = doc.get(id)?.live;
  if (live && Object.keys(patch).length) doc.update(id, { live: { ...live, ...patch } });
}

function convertRepeatMode(doc: Document, id: string, mode: RepeatMode, options: RepeatOptions): void {
  const group = doc.get(id);
  if (!isRepeat(group) || group.live.mode === mode) return;
  const bounds = visibleChildrenBounds(doc, group);
  if (bounds)
    doc.update(id, {
      live: { kind: 'repeat', ...initialRepeatParams(mode, bounds, options) } as RepeatRecord,
    });
}

/** Applies the radius and start angle, which are defined by the position of the sources. */
function moveRadialSources(
  doc: Document,
  group: RepeatNode,
  { radius, angle: startAngle }: RepeatOptions,
): void {
  const { radius: r, angle: from, c, frame } = radialGeometry(doc, group);
  let angle = from;
  let matrix = identityMatrix();
  if (startAngle !== undefined && Math.abs(normalizeAngle(startAngle - startAngleOf(from))) > 1e-6) {
    angle = -startAngle - 90;
    matrix = withinFrame(frame, rotateMatrix(angle - from), c);
  }
  const further = radius === undefined ? 0 : Math.max(0, radius) - r;
  if (Math.abs(further) > 1e-6) {
    const { x, y } = applyLinear(frame, further * cosDegrees(angle), further * sinDegrees(angle));
    matrix = multiplyMatrix(translateMatrix(x, y), matrix);
  }
  if (matrix.some((value, i) => value !== identityMatrix()[i])) transformNodes(doc, group.children, matrix);
}

function radialPatch({ count, span, reverse }: RepeatOptions): Partial<RepeatRecord> {
  return {
    ...(count !== undefined && { count: instanceCount(count) }),
    ...(span !== undefined && { span: clamp(span, 1, 360) }),
    ...(reverse !== undefined && { reverse: !!reverse }),
  };
}

function gridPatch(options: RepeatOptions): Partial<RepeatRecord> {
  const patch: Record<string, unknown> = {};
  for (const key of Object.keys(REPEAT_DEFAULTS.grid) as (keyof typeof REPEAT_DEFAULTS.grid)[]) {
    const value = options[key];
    if (value !== undefined)
      patch[key] = key === 'cols' || key === 'rows' ? cellCount(value as number) : value;
  }
  return patch;
}

function axisAt({ x1 = 0, y1 = 0, x2 = 0, y2 = 0 }: RepeatRecord, axisAngle: number): Partial<RepeatRecord> {
  const half = Math.hypot(x2 - x1, y2 - y1) / 2 || 50;
  return axisThrough((x1 + x2) / 2, (y1 + y2) / 2, half, (-axisAngle * Math.PI) / 180);
}

/** Returns the end points of an axis from its midpoint, half its length and its direction in radians. */
export function axisThrough(x: number, y: number, half: number, direction: number): Partial<RepeatRecord> {
  const [dx, dy] = [half * Math.cos(direction), half * Math.sin(direction)];
  return { x1: x - dx, y1: y - dy, x2: x + dx, y2: y + dy };
}
