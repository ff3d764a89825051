import type { Editor } from '../../core/editor/editor';
import { applyMatrix } from '../../core/geometry/matrix';
import type { Frame, Point } from '../../core/geometry/types';
import { boundingBoxHandles, type HandleName } from '../../core/render/bounding-box';
import { type FrameScaling, scaleFrameTo } from './selection-frame';
import { snapAlong, snapPoint } from './snap';
import type { SnapContext } from './snap-points';

/** Minimum size of a side after snapping, so that a snap never flattens artwork. */
const LEAST_SIZE = 0.01;

/**
 * Like `scaleFrameTo`, but snaps the handle to the grid, guides and other objects, in the directions in which
 * it can move. Shows the alignment guides.
 */
export function scaleFrameSnapped(
  editor: Editor,
  frame: Frame,
  handle: HandleName,
  pointer: Point,
  options: { fromCenter: boolean; proportional: boolean },
  context: SnapContext,
): FrameScaling {
  const free = scaleFrameTo(frame, handle, pointer, options);
  const handles = boundingBoxHandles(editor, frame);
  const start = { x: handles[handle].dx, y: handles[handle].dy };
  const middle = { x: (handles.nw.dx + handles.se.dx) / 2, y: (handles.nw.dy + handles.se.dy) / 2 };
  const at = applyMatrix(free.matrix, start.x, start.y);
  const snapped = snapPoint(editor, at.x, at.y, context);
  const isFree = handle.length === 2 && !options.proportional;
  const { lines, labels, ...to } = isFree
    ? snapped
    : snapAlong(at, { x: start.x - middle.x, y: start.y - middle.y }, snapped);
  const scaling = scaleFrameTo(frame, handle, to, options);
  const flattens = (side: 'w' | 'h') => frame[side] >= LEAST_SIZE && scaling[side] < LEAST_SIZE;
  const isFlat = flattens('w') || flattens('h');
  editor.alignmentGuides = isFlat ? null : { lines, labels };
  return isFlat ? free : scaling;
}
