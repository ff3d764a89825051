import { sameItems } from '../../base/equal';
import { newestOnly } from '../../base/newest-only';
import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import { passedSamples, type ToolEvent } from '../../core/editor/tool-event';
import { subpathsBounds } from '../../core/geometry/curves';
import type { Rect } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { tracedPath } from '../../core/render/trace-path';
import type { Gesture } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { cachedSelectedPathItems, type PathItem } from '../../editing/operations/engine-shapes';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { pathfinderShapes } from '../../engines/geometry/pathfinder-operations';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { cuttableOperands, type Operand, seenOperands } from '../commands/operands';
import { geometryBusy } from '../geometry-busy';
import { drawDocPath } from '../tool-support';
import { buildShapes } from './build-shapes';
import { type Face, faceAt, faceColors, RegionStroke } from './region-stroke';

const SELECT_FIRST = 'Select two or more overlapping shapes, then drag across regions to merge them';

const NOWHERE: Rect = { x: 0, y: 0, w: -1, h: -1 };

/** The regions enclosed by the outlines of the selected shapes. */
interface Regions {
  /** The selected paths that the regions were computed from. */
  leaves: readonly PathItem[];
  operands: Operand[];
  faces: Face[];
}

/** Merges or deletes regions of overlapping shapes that the pointer passes. */
export class ShapeBuilderTool extends GestureTool {
  override readonly pressesApart = true;
  /** Null while the regions are being computed. */
  private known: Regions | null = null;
  private hoverFace: Face | null = null;
  private isDeleting = false;
  private unfollow: (() => void) | null = null;
  private readonly refresh = newestOnly((editor: Editor) =>
    this.app.commands.attempt(() => this.refreshFaces(editor)),
  );

  override activate(): void {
    super.activate();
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
    this.unfollow = this.known = this.hoverFace = null;
  }

  override onHover(event: ToolEvent): void {
    const face = faceAt(this.known?.faces ?? [], event);
    if (face === this.hoverFace && event.alt === this.isDeleting) return;
    this.hoverFace = face;
    this.isDeleting = event.alt;
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, known } = this;
    // Don't start while other geometry operations run, because their objects must not change.
    if (!editor || !known || geometryBusy() || !areCurrent(editor, known.operands)) return;
    this.drag = this.gather(editor, known, event);
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (event.key !== 'Alt') return super.onKeyDown(event);
    this.isDeleting = true;
    this.overlay();
    return false;
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    const [context, editor] = overlay;
    if (!this.drag && this.hoverFace)
      drawDocPath(context, editor, this.hoverFace.path, faceColors(this.isDeleting));
    super.drawOverlay(...overlay);
  }

  /** Collects the faces that the pointer passes. */
  private gather(editor: Editor, { operands, faces }: Regions, press: ToolEvent): Gesture {
    const stroke = new RegionStroke(faces, press);
    this.isDeleting = press.alt;
    return {
      move: event => {
        this.isDeleting = event.alt;
        const step = hitTolerance(editor, 3);
        for (const sample of passedSamples(event)) stroke.passTo(sample, step);
      },
      end: () => {
        const picked = Array.from(stroke.touched, face => faces.indexOf(face));
        const build = { operands, faces, picked, isDelete: this.isDeleting };
        if (picked.length) void this.app.commands.attempt(() => buildShapes(this.app, editor, build));
      },
      cancel() {},
      drawOverlay: context => stroke.draw(context, editor, faceColors(this.isDeleting)),
    };
  }

  /** Divides the selected shapes into faces, unless they are up to date. */
  private async refreshFaces(editor: Editor): Promise<void> {
    const leaves = cachedSelectedPathItems(editor);
    if (this.known && sameItems(this.known.leaves, leaves) && areCurrent(editor, this.known.operands)) return;
    this.known = this.hoverFace = null;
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
    // Ignore the result if the selection has changed: its faces were requested separately.
    if (!this.unfollow || this.editor !== editor || !sameItems(cachedSelectedPathItems(editor), leaves))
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
    this.status();
    this.overlay();
  }
}

/**
 * Returns whether the source records are unchanged. For example, a compound shape may have a new mode while
 * its paths stay the same.
 */
function areCurrent({ doc }: Editor, operands: readonly Operand[]): boolean {
  return operands.every(({ source }) => doc.get(source.id) === source);
}
