import { newestOnly } from '../../base/newest-only';
import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import { passedSamples, type ToolEvent } from '../../core/editor/tool-event';
import { subpathsBounds } from '../../core/geometry/curves';
import type { Point, Rect } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { tracedPath } from '../../core/render/trace-path';
import type { Gesture } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { scratchContext } from '../../editing/gestures/hit-path';
import { pointInRect } from '../../editing/gestures/marquee';
import { cachedSelectedPathItems, type PathItem } from '../../engines/geometry/engine-shapes';
import { GeomOp, type GeomResult } from '../../engines/geometry/geometry-codec';
import { pathfinderShapes } from '../../engines/geometry/pathfinder-operations';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { cuttableOperands, type Operand, seenOperands } from '../commands/operands';
import { geometryBusy } from '../geometry-busy';
import { drawDocPath, drawDocPolyline } from '../tool-support';
import { buildShapes } from './build-shapes';

const MERGE = { line: '#4f80ff', fill: 'rgba(79, 128, 255, 0.28)' };
const DELETE = { line: '#e5484d', fill: 'rgba(229, 72, 77, 0.28)' };
const SELECT_FIRST = 'Select two or more overlapping shapes, then drag across regions to merge them';
const LINES_ONLY = 'Lines alone enclose no regions: select a closed or filled shape, too';

const NOWHERE: Rect = { x: 0, y: 0, w: -1, h: -1 };

/** One region that the outlines of the selected shapes cut out. */
interface Face extends GeomResult {
  path: Path2D;
  bounds: Rect;
}

/** Merges and deletes the regions of overlapping shapes that the pointer passes. */
export class ShapeBuilderTool extends GestureTool {
  override readonly pressesApart = true;
  /** The selected shapes as they were when the faces were made, or null while the faces are awaited. */
  private known: { leaves: readonly PathItem[]; operands: Operand[]; faces: Face[] } | null = null;
  private hovered: Face | null = null;
  private isDeleting = false;
  private unfollow: (() => void) | null = null;
  private readonly refresh = newestOnly((editor: Editor) =>
    this.app.commands.attempt(() => this.findFaces(editor)),
  );

  override activate(): void {
    this.setCursor('var(--cursor-shape-builder)');
    this.status();
    this.unfollow?.();
    const { editor } = this;
    if (!editor) return;
    const unfollow = [
      editor.on('selection', () => void this.refresh(editor)),
      editor.on('doc-change', ({ commit }) => commit && void this.refresh(editor)),
    ];
    this.unfollow = () => {
      for (const each of unfollow) each();
    };
    void this.refresh(editor);
  }

  override deactivate(): void {
    super.deactivate();
    this.unfollow?.();
    this.unfollow = this.known = this.hovered = null;
  }

  override onHover(event: ToolEvent): void {
    const face = faceAt(this.known?.faces ?? [], event);
    if (face === this.hovered && event.alt === this.isDeleting) return;
    this.hovered = face;
    this.isDeleting = event.alt;
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, known } = this;
    if (known && !known.faces.length) this.app.notify(`${LINES_ONLY}.`);
    else if (editor && known && !geometryBusy()) this.drag = this.gather(editor, event);
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (event.key !== 'Alt') return super.onKeyDown(event);
    this.isDeleting = true;
    this.overlay();
    return false;
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    const [context, editor] = overlay;
    if (!this.drag && this.hovered) drawDocPath(context, editor, this.hovered.path, this.colors);
    super.drawOverlay(...overlay);
  }

  private get colors() {
    return this.isDeleting ? DELETE : MERGE;
  }

  /** Gathers the faces that the pointer passes. */
  private gather(editor: Editor, press: ToolEvent): Gesture {
    const { operands, faces } = this.known!;
    const touched = new Set<Face>();
    const shown = new Path2D();
    const line: Point[] = [{ x: press.x, y: press.y }];
    const touch = (point: Point) => {
      const face = faceAt(faces, point);
      if (!face || touched.has(face)) return;
      touched.add(face);
      shown.addPath(face.path);
    };
    this.isDeleting = press.alt;
    touch(press);
    return {
      move: event => {
        this.isDeleting = event.alt;
        for (const { x, y } of passedSamples(event)) {
          const from = line[line.length - 1];
          const steps = Math.ceil(Math.hypot(x - from.x, y - from.y) / hitTolerance(editor, 3));
          for (let i = 1; i <= steps; i++)
            touch({ x: from.x + ((x - from.x) * i) / steps, y: from.y + ((y - from.y) * i) / steps });
          line.push({ x, y });
        }
      },
      end: () => {
        const isDelete = this.isDeleting;
        const picked = [...touched].map(face => faces.indexOf(face));
        if (picked.length)
          void this.app.commands.attempt(() =>
            buildShapes(this.app, editor, { operands, faces, picked, isDelete }),
          );
      },
      cancel() {},
      drawOverlay: context => {
        drawDocPath(context, editor, shown, this.colors);
        drawDocPolyline(context, editor, line, this.colors.line, 1.5);
      },
    };
  }

  /** Divides the selected shapes into their faces, unless that is done already. */
  private async findFaces(editor: Editor): Promise<void> {
    const leaves = cachedSelectedPathItems(editor);
    if (this.known && isSameList(this.known.leaves, leaves) && areCurrent(editor, this.known.operands))
      return;
    this.known = this.hovered = null;
    this.overlay();
    if (!leaves.length) {
      this.status(SELECT_FIRST);
      return;
    }
    const operands = (await seenOperands(editor, cuttableOperands)).filter(
      ({ source }) => !clipsItsGroup(editor.doc, source.id),
    );
    const shapes = pathfinderShapes(
      'divide',
      operands.map(({ node, shape }) => ({ style: node, shape })),
    );
    const faces = await runGeometry(GeomOp.DIVIDE, shapes);
    // Whoever has changed the selection meanwhile has asked for its faces, too.
    if (!this.unfollow || this.editor !== editor || !isSameList(cachedSelectedPathItems(editor), leaves))
      return;
    this.known = {
      leaves,
      operands,
      faces: faces.map(face => ({
        ...face,
        path: tracedPath(face.subpaths),
        bounds: subpathsBounds(face.subpaths) ?? NOWHERE,
      })),
    };
    this.status(faces.length ? undefined : LINES_ONLY);
    this.overlay();
  }
}

/** The topmost face at a point. */
function faceAt(faces: readonly Face[], { x, y }: Point): Face | null {
  const scratch = scratchContext();
  const isHit = ({ bounds, path }: Face) =>
    pointInRect({ x, y }, bounds) && scratch.isPointInPath(path, x, y);
  return faces.findLast(isHit) ?? null;
}

/** Whether live groups among the shapes still combine their members as they did. */
function areCurrent({ doc }: Editor, operands: readonly Operand[]): boolean {
  return operands.every(({ source }) => doc.get(source.id) === source);
}

function isSameList(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a.length === b.length && a.every((each, i) => each === b[i]);
}
