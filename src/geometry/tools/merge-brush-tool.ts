/*
 * Turns a finished brush stroke into a filled shape and unites it with the shapes of the same
 * color that it touches. Candidates are first narrowed down by cheap tests of color, layer and
 * bounds. The geometry engine then finds out which of them the outline really touches and unites
 * just those. The result replaces the touched shapes, or is inserted as a new shape if there are
 * none.
 */
import { sharedBounds } from '../../core/bounds/node-bounds';
import { inflateRect, pointsBounds, rectsIntersect } from '../../core/bounds/rects';
import type { StyleFields } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import type { Subpath } from '../../core/geometry/types';
import { newArtStyle } from '../../editing/gestures/new-art-style';
import { geomShapeOf, type PathItem } from '../../editing/operations/engine-shapes';
import { lookOf, nodesFromSubpaths, replaceNodes } from '../../editing/operations/results';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { solidFillKey } from '../../engines/geometry/pathfinder-operations';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { editPaths, liveGroupAround } from '../commands/edit-paths';
import { BrushSizeTool } from './brush-size-tool';
import type { HandStroke } from './engine-stroke-tool';
import { pathItemsInRect } from './targets';

/** Paints filled shapes that merge with overlapping shapes of the same color. */
export class MergeBrushTool extends BrushSizeTool {
  protected override readonly sizePref = 'mergeBrushSize';
  protected override readonly altStraightens = false;

  /**
   * Only a solid paint has a single color to show while drawing, so others get a fixed blue. The
   * finished shape still receives the actual paint.
   */
  protected override brushColor(editor: Editor): string {
    const paint = this.paint(editor);
    return paint.type === 'solid' ? paint.color : '#4f80ff';
  }

  protected override async finish(editor: Editor, stroke: HandStroke): Promise<void> {
    if (!this.mayDraw(editor)) return;
    const { doc } = editor;
    // Read before the first await, so that a style change during the computation doesn't affect
    // this stroke.
    const fill = this.paint(editor);
    const candidates = this.candidates(editor, stroke, { fill });
    await editPaths(this.app, editor, {
      label: 'Merge Brush',
      sources: candidates,
      compute: async () => melt(editor, candidates, await this.brushOutline(editor, stroke)),
      // Once the stroke has left the queue, its result is no longer wanted.
      isWanted: () => this.queue.has(stroke),
      apply({ subpaths, merged }) {
        // The last touched candidate gives the united shape its look. If nothing was touched, the
        // shape gets the style for new art with the brush's paint as its fill and no stroke.
        const top = merged.at(-1);
        const built = top
          ? nodesFromSubpaths(subpaths, {}, lookOf(top))
          : nodesFromSubpaths(subpaths, { ...newArtStyle(editor), fill, stroke: null });
        if (!built) return [];
        const { node, descendants } = built;
        return top ? replaceNodes(doc, merged, [built]) : [editor.insertDrawn(node, descendants)];
      },
    });
  }

  /** Uses the stroke color, like other brushes. */
  private paint({ style }: Editor): Paint {
    return style.stroke ?? style.fill ?? { type: 'solid', color: '#000000' };
  }

  /** Returns the shapes near the stroke that have the same fill and no stroke. */
  private candidates(editor: Editor, { points }: HandStroke, style: Partial<StyleFields>): PathItem[] {
    const { doc } = editor;
    // Without a key for the paint or a target layer there is nothing to merge with, and the stroke
    // becomes a shape of its own.
    const key = solidFillKey(style);
    const layer = editor.targetLayer();
    if (!key || !layer) return [];
    // The points run along the middle of the stroke, so the painted area reaches half a brush size
    // beyond them: 10 on each side for a size of 20.
    const area = inflateRect(pointsBounds(points), this.size / 2);
    return pathItemsInRect(editor, area).filter(item => {
      // The bounds are tested again for each item, and an item without bounds is dropped.
      const bounds = sharedBounds(doc, item, 'geometric');
      return (
        !(item.stroke && item.strokeWidth) &&
        solidFillKey(item) === key &&
        !liveGroupAround(doc, item, () => true) &&
        doc.isAncestor(layer.id, item.id) &&
        !!bounds &&
        rectsIntersect(bounds, area)
      );
    });
  }
}

/** Unites the brush outline with the shapes that it touches. */
async function melt(
  { doc }: Editor,
  candidates: readonly PathItem[],
  outline: readonly Subpath[],
): Promise<{ subpaths: readonly Subpath[]; merged: PathItem[] }> {
  const brush = { subpaths: outline, filled: true };
  const shapes = candidates.map(item => geomShapeOf(doc, item));
  // The brush comes last in the list, so the owner indexes below its own match the indexes of
  // `candidates`. The engine isn't called if there are no candidates.
  const cuts = candidates.length ? await runGeometry(GeomOp.DIVIDE_BELOW, [...shapes, brush]) : [];
  // A candidate counts as touched if one of its pieces was changed or is covered. Overlapping
  // bounds alone aren't enough.
  const isTouched = (i: number) =>
    cuts.some(({ owner, unchanged, cover }) => owner === i && (!unchanged || cover.length > 0));
  const merged = candidates.filter((_, i) => isTouched(i));
  if (!merged.length) return { subpaths: outline, merged };
  // `shapes` runs parallel to `candidates`, so the same index test picks the shapes that belong to
  // `merged`.
  const [union] = await runGeometry(GeomOp.UNITE, [...shapes.filter((_, i) => isTouched(i)), brush]);
  return { subpaths: union?.subpaths ?? outline, merged };
}
