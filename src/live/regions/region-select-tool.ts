import { pointInRect } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Rect } from '../../core/geometry/types';
import type { ThemeColors } from '../../core/render/canvas-hooks';
import { reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { marqueeGesture } from '../../editing/gestures/marquee-gesture';
import { faceSamplePoints } from '../../engines/geometry/planar-map/planar-lookup';
import { drawRegionHighlight } from './draw-regions';
import { regionMap } from './region-map';
import { connectedFaces } from './region-paint';
import { resolveRegionSelection, selectionOfParts, setRegionSelection } from './region-selection';
import { paintRegionGroups, type RegionTarget, regionTargetAt } from './region-targets';

/** Selects faces and edges of Paint Regions groups. */
export class RegionSelectTool extends GestureTool {
  /** The face or edge that a click would select. */
  hot: RegionTarget | null = null;

  override deactivate(): void {
    super.deactivate();
    this.hot = null;
    this.overlay();
  }

  override onHover(event: ToolEvent): void {
    this.hot = this.targetAt(event);
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const target = this.targetAt(event);
    if (target) {
      toggle(editor, target, event.shift);
      return;
    }
    if (!event.shift) {
      setRegionSelection(editor, null);
      editor.clearSelection();
    }
    this.drag = marqueeGesture(editor, event, rect => selectFacesIn(editor, rect, event.shift), 3);
  }

  override onDoubleClick(event: ToolEvent): void {
    const { editor } = this;
    const target = this.targetAt(event);
    if (!editor || !target?.face) return;
    const { group, face } = target;
    const faces = connectedFaces(editor.doc, group, face, { acrossStrokes: true, sameFill: true });
    setRegionSelection(editor, selectionOfParts({ group, faces, edges: [] }));
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (super.onKeyDown(event)) return true;
    if (event.key !== 'Escape' || !this.editor?.regionSelection) return false;
    setRegionSelection(this.editor, null);
    return true;
  }

  override drawOverlay(context: CanvasRenderingContext2D, editor: Editor, colors: ThemeColors): void {
    const { hot } = this;
    // The group may have changed since the last pointer move.
    const group = hot && editor.doc.get(hot.group.id);
    if (hot && group?.type === 'group' && regionMap(editor.doc, group) === hot.map)
      drawRegionHighlight(context, editor, hot, colors.selection || '#4f80ff', { width: hot.edge ? 4 : 2 });
    super.drawOverlay(context, editor, colors);
  }

  private targetAt(event: ToolEvent): RegionTarget | null {
    const { editor } = this;
    if (!editor) return null;
    const tolerance = hitTolerance(editor, reachOf(event, 3));
    const { x, y } = event;
    return (
      regionTargetAt(editor, x, y, tolerance, { edges: true }) ?? regionTargetAt(editor, x, y, tolerance)
    );
  }
}

/** Selects a face or edge. With `keep`, toggles it in the existing selection of the same group. */
function toggle(editor: Editor, { group, face, edge }: RegionTarget, keep: boolean): void {
  const before = keep ? resolveRegionSelection(editor) : null;
  const isSame = before?.group.id === group.id;
  const faces = new Set(isSame ? before.faces : []);
  const edges = new Set(isSame ? before.edges : []);
  if (face && !faces.delete(face)) faces.add(face);
  if (edge && !edges.delete(edge)) edges.add(edge);
  setRegionSelection(editor, selectionOfParts({ group, faces: [...faces], edges: [...edges] }));
}

/** Selects the faces inside a rectangle, in the topmost group that has any there. */
function selectFacesIn(editor: Editor, rect: Rect, keep: boolean): void {
  const { doc } = editor;
  for (const group of paintRegionGroups(editor)) {
    const inside = regionMap(doc, group).faces.filter(face => {
      const [point] = faceSamplePoints(face, 1);
      return point && pointInRect({ x: point[0], y: point[1] }, rect);
    });
    if (!inside.length) continue;
    const before = keep ? resolveRegionSelection(editor) : null;
    const isSame = before?.group.id === group.id;
    const faces = [...new Set([...(isSame ? before.faces : []), ...inside])];
    setRegionSelection(editor, selectionOfParts({ group, faces, edges: isSame ? before.edges : [] }));
    return;
  }
}
