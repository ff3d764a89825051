/*
 * Draws on-canvas feedback for envelopes while the `edges` view option is on. Mesh lines of
 * visible selected envelopes are stroked during the loop, while their points and handles go into
 * one shared batch that is flushed after it and so lies above the lines. Dashed borders of
 * envelopes open for editing follow, then the border of a hovered one. Paths stay in document
 * coordinates and are stroked under the document transform, whereas points and handles are
 * converted to screen coordinates first.
 */
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { OverlayBatch, withDocumentTransform } from '../../core/render/overlay-batch';
import { layerColorOf } from '../../core/render/selection-outlines';
import { tracedPath } from '../../core/render/trace-path';
import {
  hasMeshHandle,
  meshGridPath2D,
  meshHandle,
  meshHandleDirections,
  meshOutline,
} from '../../engines/mesh/mesh-node';
import { lastContentsBounds } from './envelope-artwork';
import { envelopeEditMeshOf, envelopes } from './envelope-grids';
import { envelopeOutline } from './envelope-meshes';
import { type EnvelopeMesh, type EnvelopeNode, envelopeOf } from './envelope-records';

/** Draws the meshes of selected envelopes, and the borders of those that are hovered or open for editing. */
export function drawEnvelopeOverlay(context: CanvasRenderingContext2D, editor: Editor): void {
  const { doc, selection, hover, viewOptions } = editor;
  if (!viewOptions.edges) return;
  const isDirect = editor
    .toolsInHand()
    .some(({ id, selectionMode }) => selectionMode === 'direct' || id === 'mesh');
  const batch = new OverlayBatch();
  const edited = new Set<EnvelopeNode>();
  for (const id of selection) {
    const node = doc.get(id);
    if (doc.isHidden(id)) continue;
    if (envelopes.kind.matches(node)) drawSelected(context, editor, node, isDirect, batch);
    // The search starts at the node itself, so this finds an envelope that is selected directly as
    // well as one around a selected object. The set keeps several objects in one envelope from
    // drawing its border repeatedly.
    const around = envelopeOf(doc, id);
    if (around?.live.editing === 'contents') edited.add(around);
  }
  batch.flushHandles(context);
  batch.flushAnchors(context);
  const { zoom } = editor.view;
  // `stroke` divides the width by the zoom but not the dashes, so they are divided here. At zoom
  // 2, a dash of 4 / 2 = 2 document units covers 4 pixels.
  for (const envelope of edited) strokeBorder(context, editor, envelope, 1, [4 / zoom, 3 / zoom]);
  const hovered: Node | undefined = hover && !selection.has(hover) ? doc.get(hover) : undefined;
  if (envelopes.kind.matches(hovered)) strokeBorder(context, editor, hovered, 1.5);
}

function drawSelected(
  context: CanvasRenderingContext2D,
  editor: Editor,
  envelope: EnvelopeNode,
  isDirect: boolean,
  batch: OverlayBatch,
): void {
  const { doc, view } = editor;
  // For a warp this is a derived mesh that only approximates it, so its lines are drawn fainter
  // and the border is stroked separately from the outline.
  const mesh = envelopeEditMeshOf(doc, envelope);
  if (!mesh) return;
  const color = layerColorOf(editor, envelope.id);
  const isWarp = envelope.live.mode === 'warp';
  stroke(context, editor, meshGridPath2D(mesh), color, { opacity: isWarp ? 0.55 : 1 });
  if (isWarp) strokeBorder(context, editor, envelope, 1);
  const selected = envelopes.selectedOf(editor, envelope.id);
  mesh.points.forEach((point, k) => {
    const at = view.toScreen(point.x, point.y);
    // Without a direct selection or mesh tool, all points are passed as selected at size 4, and no
    // handles are added.
    if (!isDirect) batch.anchor(at.x, at.y, color, true, 4);
    else batch.anchor(at.x, at.y, color, selected.has(k), selected.has(k) ? 6 : 5);
    if (isDirect && selected.has(k)) addHandles(editor, mesh, k, batch.handles(color));
  });
}

function addHandles({ view }: Editor, mesh: EnvelopeMesh, k: number, ends: number[]): void {
  const point = mesh.points[k];
  const from = view.toScreen(point.x, point.y);
  for (const direction of meshHandleDirections(mesh, k)) {
    if (!hasMeshHandle(point, direction)) continue;
    const { x, y } = meshHandle(point, direction);
    const to = view.toScreen(x, y);
    ends.push(from.x, from.y, to.x, to.y);
  }
}

function strokeBorder(
  context: CanvasRenderingContext2D,
  editor: Editor,
  envelope: EnvelopeNode,
  width: number,
  dash: number[] = [],
): void {
  const { doc } = editor;
  const mesh = envelopeEditMeshOf(doc, envelope);
  // The outline is null for a warp without known bounds. The border of the editing mesh then takes
  // its place, if there is one.
  const anchors =
    envelopeOutline(envelope.live, lastContentsBounds(doc, envelope)) ?? (mesh && meshOutline(mesh));
  if (!anchors) return;
  const border = tracedPath([{ anchors, closed: true }]);
  stroke(context, editor, border, layerColorOf(editor, envelope.id), { width, dash });
}

function stroke(
  context: CanvasRenderingContext2D,
  editor: Editor,
  path: Path2D,
  color: string,
  { width = 1, opacity = 1, dash = [] }: { width?: number; opacity?: number; dash?: number[] },
): void {
  withDocumentTransform(context, editor.view, () => {
    context.globalAlpha = opacity;
    context.strokeStyle = color;
    context.lineWidth = width / editor.view.zoom;
    context.setLineDash(dash);
    context.stroke(path);
  });
}
