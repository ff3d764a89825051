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
import { cachedSelectedPathItems, type PathItem } from '../../engines/geometry/engine-shapes';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { pathfinderShapes } from '../../engines/geometry/pathfinder-operations';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { cuttableOperands, type Operand, seenOperands } from '../commands/operands';
import { geometryBusy } from '../geometry-busy';
import { drawDocPath } from '../tool-support';
import { buildShapes } from './build-shapes';
import { type Face, faceAt, faceColors, RegionStroke } from './region-stroke';
import { StrokeQueue } from './stroke-queue';

const SELECT_FIRST = 'Select two or more overlapping shapes, then drag across regions to merge them';
const LINES_ONLY = 'Lines alone enclose no regions: select a closed or filled shape, too';

const NOWHERE: Rect = { x: 0, y: 0, w: -1, h: -1 };

/** What the outlines of the selected shapes cut out. */
interface Regions {
  /** The shapes as they were then. */
  leaves: readonly PathItem[];
  operands: Operand[];
  faces: Face[];
}

/**
 * Merges and deletes the regions of overlapping shapes that the pointer passes. What is pressed before these are known, or
 * while the engine still works on the last stroke, is done as soon as they are.
 */
export class ShapeBuilderTool extends GestureTool {
  override readonly pressesApart = true;
  /** Null while they are awaited. */
  private known: Regions | null = null;
  private hovered: Face | null = null;
  private isDeleting = false;
  private unfollow: (() => void) | null = null;
  private readonly queue = new StrokeQueue<RegionStroke>(this.app);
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
    const { editor, known, queue } = this;
    if (!editor || !cachedSelectedPathItems(editor).length) return;
    if (known && !known.faces.length) this.app.notify(`${LINES_ONLY}.`);
    // What else the engine works on must find its objects as they were.
    else if (queue.isWorking || !geometryBusy()) this.drag = this.gather(editor, event);
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (event.key !== 'Alt') return super.onKeyDown(event);
    this.isDeleting = true;
    this.overlay();
    return false;
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    const [context, editor] = overlay;
    if (!this.drag && this.hovered)
      drawDocPath(context, editor, this.hovered.path, faceColors(this.isDeleting));
    for (const stroke of this.queue.in(editor)) stroke.draw(context, editor, this.faces);
    super.drawOverlay(...overlay);
  }

  override takeBack(): boolean {
    return this.queue.takeBack(this.editor);
  }

  private get faces(): readonly Face[] {
    return this.known?.faces ?? [];
  }

  /** Gathers the faces that the pointer passes. */
  private gather(editor: Editor, press: ToolEvent): Gesture {
    const stroke = new RegionStroke(press);
    this.isDeleting = press.alt;
    return {
      move: event => {
        this.isDeleting = event.alt;
        const step = hitTolerance(editor, 3);
        for (const sample of passedSamples(event)) stroke.passTo(sample, step);
      },
      end: () => {
        stroke.isDelete = this.isDeleting;
        stroke.selection = editor.selectionChanges;
        this.queue.add(editor, stroke, () => this.build(editor, stroke));
      },
      cancel() {},
      drawOverlay: context => {
        stroke.isDelete = this.isDeleting;
        stroke.draw(context, editor, this.faces);
      },
    };
  }

  /** Does what a stroke is for, unless other shapes were selected since. */
  private async build(editor: Editor, stroke: RegionStroke): Promise<void> {
    await this.refresh(editor);
    const { known, queue } = this;
    const { selection, isDelete } = stroke;
    if (!known || editor.selectionChanges !== selection) return;
    const { operands, faces } = known;
    const picked = Array.from(stroke.across(faces), face => faces.indexOf(face));
    const isWanted = () => queue.has(stroke);
    const build = { operands, faces, picked, isDelete, isWanted };
    const built = !picked.length || (await buildShapes(this.app, editor, build));
    // Somebody else has changed the shapes meanwhile.
    if (!built && isWanted()) return this.build(editor, stroke);
    // What was drawn meanwhile is meant for what has become of the shapes.
    for (const next of queue.in(editor))
      if (next.selection === selection) next.selection = editor.selectionChanges;
    if (!this.unfollow) this.known = null;
  }

  /** Divides the selected shapes into their faces, unless that is done already. */
  private async findFaces(editor: Editor): Promise<void> {
    const leaves = cachedSelectedPathItems(editor);
    if (this.known && isSameList(this.known.leaves, leaves) && areCurrent(editor, this.known.operands))
      return;
    this.known = this.hovered = null;
    this.overlay();
    if (!leaves.length) {
      if (this.unfollow) this.status(SELECT_FIRST);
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
    const isAwaited = this.unfollow || this.queue.isWorking;
    // Whoever has changed the selection meanwhile has asked for its faces, too.
    if (!isAwaited || this.editor !== editor || !isSameList(cachedSelectedPathItems(editor), leaves)) return;
    this.known = {
      leaves,
      operands,
      faces: faces.map(face => ({
        ...face,
        path: tracedPath(face.subpaths),
        bounds: subpathsBounds(face.subpaths) ?? NOWHERE,
      })),
    };
    if (this.unfollow) this.status(faces.length ? undefined : LINES_ONLY);
    this.overlay();
  }
}

/** Whether live groups among the shapes still combine their members as they did. */
function areCurrent({ doc }: Editor, operands: readonly Operand[]): boolean {
  return operands.every(({ source }) => doc.get(source.id) === source);
}

function isSameList(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a.length === b.length && a.every((each, i) => each === b[i]);
}
