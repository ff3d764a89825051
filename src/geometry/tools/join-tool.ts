/*
 * Collects the points of a scrub and, on release, connects the two nearest open path ends within
 * reach. The preview and the release both get their ends from endsNear, so the dashed line shows
 * the pair that would be joined at that moment.
 */
import { inflateRect, pointsBounds } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import { passedSamples, type ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import type { Gesture } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { reshapePath } from '../../editing/gestures/reshape-path';
import type { PathItem } from '../../editing/operations/engine-shapes';
import { closeAnchors, joinInto } from '../../editing/operations/join-paths';
import type { PathEnd } from '../../tools/drawing/path-ends';
import { drawDocPolyline, pointSegmentDistance } from '../tool-support';
import { pathItemsInRect, targetsInRect } from './targets';

const BLUE = '#4f80ff';

/** Joins two open path ends when the user scrubs over the gap. */
export class JoinTool extends GestureTool {
  override readonly pressesApart = true;

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (editor) this.drag = this.scrub(editor, event);
  }

  private scrub(editor: Editor, { x, y }: ToolEvent): Gesture {
    const points: Point[] = [{ x, y }];
    return {
      move: event => void points.push(...passedSamples(event)),
      end: () => {
        // A press without movement leaves a single point and ends silently, without the hint that
        // join gives.
        if (points.length > 1) this.join(editor, points);
      },
      cancel() {},
      drawOverlay(context) {
        drawDocPolyline(context, editor, points, BLUE, 2);
        const ends = endsNear(editor, points).slice(0, 2);
        if (ends.length > 1) drawDocPolyline(context, editor, ends.map(pointOf), BLUE, 1.5, [4, 3]);
      },
    };
  }

  private join(editor: Editor, points: readonly Point[]): void {
    // With one end in reach or none, second is undefined, and the document stays untouched.
    const [first, second] = endsNear(editor, points);
    if (!second) this.app.notify('Scrub across the gap between two open path ends.');
    else this.beginChange(() => joinEnds(editor, first, second));
  }
}

/** Joins two paths, or closes one, with a straight line. */
function joinEnds(editor: Editor, first: PathEnd, second: PathEnd): void {
  const { doc } = editor;
  const { path } = first;
  doc.transact('Join', () => {
    // Two ends of one path close it. For two paths, the first must finish at the gap and the
    // second must begin there: if both were hit at their start, the first is reversed and the
    // second is kept.
    if (path === second.path) reshapePath(doc, path, closeAnchors(path.anchors), { closed: true });
    else
      joinInto(editor, path, [
        { path, reversed: first.end === 'start' },
        { path: second.path, reversed: second.end === 'end' },
      ]);
    // Both branches write to the path of the nearest end, so its id is the one to select.
    editor.select([path.id]);
  });
}

type PassedEnd = PathEnd & { distance: number };

/**
 * Returns the ends of open paths near a line, nearest first. Uses the selected paths if they have at least
 * two such ends.
 */
function endsNear(editor: Editor, points: readonly Point[]): PassedEnd[] {
  // The box is only a coarse filter. Around a diagonal scrub it also contains ends far from the
  // line, which endsAmong removes by their real distance.
  const area = inflateRect(pointsBounds(points), hitTolerance(editor, 10));
  const selected = endsAmong(editor, targetsInRect(editor, area), points);
  // A single selected end can't form a pair, so the search then starts again without regard to the
  // selection.
  return selected.length > 1 ? selected : endsAmong(editor, pathItemsInRect(editor, area), points);
}

/**
 * Treats both ends of a path as separate candidates, which lets a path be joined to itself. Paths
 * with a single anchor are left out, because their two ends would be the same point.
 */
function endsAmong(editor: Editor, items: readonly PathItem[], points: readonly Point[]): PassedEnd[] {
  const reach = hitTolerance(editor, 10);
  return items
    .filter(item => item.type === 'path')
    .filter(({ closed, anchors }) => !closed && anchors.length > 1)
    .flatMap(path => (['start', 'end'] as const).map(end => ({ path, end })))
    .map(end => ({ ...end, distance: distanceTo(points, pointOf(end)) }))
    .filter(({ distance }) => distance <= reach)
    .sort((a, b) => a.distance - b.distance);
}

function pointOf({ path, end }: PathEnd): Point {
  return path.anchors.at(end === 'start' ? 0 : -1)!;
}

/**
 * Takes the smallest distance to the segments between neighboring points. The last point has no
 * successor and is paired with itself, so a line of one point can be measured too.
 */
function distanceTo(line: readonly Point[], point: Point): number {
  return Math.min(...line.map((at, i) => pointSegmentDistance(point, at, line[i + 1] ?? at)));
}
