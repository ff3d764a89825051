/*
 * Draws the editing marks of meshes over the artwork. Grid lines and outlines are stroked in
 * document coordinates, while handles and points are converted to screen positions first, so they
 * keep their size at any zoom. The tools in hand decide how much is shown: handles and the
 * difference between selected and other points appear only for the Mesh tool and direct selection
 * tools.
 */
import type { Editor } from '../../core/editor/editor';
import { drawHandleLine, withDocumentTransform } from '../../core/render/overlay-batch';
import { layerColorOf } from '../../core/render/selection-outlines';
import {
  hasMeshHandle,
  isMesh,
  type MeshNode,
  meshGridPath2D,
  meshHandle,
  meshHandleDirections,
} from '../../engines/mesh/mesh-node';
import { meshOutlinePath2D } from './draw-mesh';
import { meshes } from './mesh-grids';

/** Draws the grid and the points of selected meshes, and highlights the mesh under the pointer. */
export function drawMeshOverlay(context: CanvasRenderingContext2D, editor: Editor): void {
  const { doc, selection, hover, viewOptions, prefs } = editor;
  if (!viewOptions.edges) return;
  const tools = editor.toolsInHand();
  const isMeshTool = tools.some(({ id }) => id === 'mesh');
  const isDirect = isMeshTool || tools.some(({ selectionMode }) => selectionMode === 'direct');
  for (const id of selection) {
    const mesh = doc.get(id);
    if (isMesh(mesh) && !doc.isHidden(id)) drawSelectedMesh(context, editor, mesh, isDirect);
  }
  // A selected mesh already has its grid drawn, so hovering over it adds nothing.
  const hovered = hover && !selection.has(hover) ? doc.get(hover) : undefined;
  // The Mesh tool highlights the hovered mesh regardless of the preference, which only counts for
  // other tools.
  if (!isMesh(hovered) || !(isMeshTool || prefs.get('alignmentGuideHighlight'))) return;
  const path = isMeshTool ? meshGridPath2D(hovered) : meshOutlinePath2D(hovered);
  strokePath(context, editor, path, layerColorOf(editor, hovered.id), isMeshTool ? 1 : 1.5);
}

function drawSelectedMesh(
  context: CanvasRenderingContext2D,
  editor: Editor,
  mesh: MeshNode,
  isDirect: boolean,
): void {
  const color = layerColorOf(editor, mesh.id);
  strokePath(context, editor, meshGridPath2D(mesh), color, 1);
  const selected = meshes.selectedOf(editor, mesh.id);
  const { view } = editor;
  if (isDirect)
    for (const k of selected) {
      const point = mesh.points[k];
      const from = view.toScreen(point.x, point.y);
      for (const direction of meshHandleDirections(mesh, k)) {
        // A point may lack a handle in a direction that the grid allows.
        if (!hasMeshHandle(point, direction)) continue;
        const end = meshHandle(point, direction);
        const to = view.toScreen(end.x, end.y);
        drawHandleLine(context, from.x, from.y, to.x, to.y, color);
      }
    }
  // Collecting the diamonds in two paths lets each group be filled and stroked in one go.
  const marks = { chosen: new Path2D(), others: new Path2D() };
  mesh.points.forEach(({ x, y }, k) => {
    const at = view.toScreen(x, y);
    // Without direct editing all points look alike, as small solid diamonds, even if some are
    // selected.
    if (!isDirect) addDiamond(marks.chosen, at.x, at.y, 2.5);
    else if (selected.has(k)) addDiamond(marks.chosen, at.x, at.y, 4);
    else addDiamond(marks.others, at.x, at.y, 3.5);
  });
  context.lineWidth = 1;
  context.setLineDash([]);
  context.strokeStyle = color;
  context.fillStyle = '#ffffff';
  context.fill(marks.others);
  context.stroke(marks.others);
  context.fillStyle = color;
  // Filled after the others, so selected points stay on top where diamonds overlap.
  context.fill(marks.chosen);
  if (isDirect) context.stroke(marks.chosen);
}

function strokePath(
  context: CanvasRenderingContext2D,
  editor: Editor,
  path: Path2D,
  color: string,
  width: number,
): void {
  withDocumentTransform(context, editor.view, () => {
    context.strokeStyle = color;
    // Undoes the zoom of the transform: at zoom 4, a width of 1 becomes 0.25 document units, which
    // is 1 pixel on screen.
    context.lineWidth = width / editor.view.zoom;
    context.setLineDash([]);
    context.stroke(path);
  });
}

/**
 * `radius` runs from the center to a corner, so a radius of 4 gives a diamond 8 pixels across.
 */
function addDiamond(path: Path2D, x: number, y: number, radius: number): void {
  path.moveTo(x, y - radius);
  path.lineTo(x + radius, y);
  path.lineTo(x, y + radius);
  path.lineTo(x - radius, y);
  path.closePath();
}
