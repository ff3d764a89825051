import type { Document } from '../../core/document/document';
import type { Node, NodePatch, StyleFields } from '../../core/document/node';
import type { ColorFields } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { commonValue } from '../../editing/operations/apply-paint';
import { changeInStep } from '../../editing/operations/held-step';
import type { StylePatch } from '../../editing/operations/paint-style-hooks';
import { meshColorAt } from '../../engines/mesh/coons';
import { meshPatchAt } from '../../engines/mesh/mesh-hits';
import { isMesh, type MeshNode, type MeshPoint } from '../../engines/mesh/mesh-node';
import { meshColor, meshPointPaint, recoloredPoint } from '../../engines/mesh/mesh-paints';
import { rgbToHex } from '../../engines/paint/color';
import { meshes } from './mesh-grids';

/**
 * Colors the selected points, or all points of the selected meshes if there are none. `opacity` only applies
 * to selected points, as meshes have their own opacity. Returns false if there is nothing to color.
 */
function setMeshColor(
  editor: Editor,
  { color, opacity }: { color?: ColorFields; opacity?: number },
  label = 'Mesh Color',
): boolean {
  const { doc } = editor;
  let targets: readonly (readonly [string, ReadonlySet<number> | null])[] = [...meshes.selected(editor)];
  if (!targets.length && color) targets = selectedMeshes(editor).map(({ id }) => [id, null]);
  const patches = new Map<string, NodePatch>();
  for (const [id, indexes] of targets) {
    const mesh = doc.get(id);
    if (!isMesh(mesh)) continue;
    const points = mesh.points.map((point, k): MeshPoint => {
      if (indexes && !indexes.has(k)) return point;
      const recolored = color ? recoloredPoint(point, meshColor(doc, color)) : point;
      return opacity === undefined || opacity === recolored.a ? recolored : { ...recolored, a: opacity };
    });
    if (points.some((point, k) => point !== mesh.points[k])) patches.set(id, { points });
  }
  if (patches.size) doc.transact(label, () => doc.updateAll(patches));
  return targets.length > 0;
}

/**
 * Returns the value for the style controls: that of the selected points, or of the selected meshes if nothing
 * else is selected.
 */
export function meshCommonStyle(editor: Editor, key: string): unknown {
  const chosen = [...meshes.selected(editor)].flatMap(([id, indexes]) => {
    const { points } = editor.doc.get(id) as MeshNode;
    return [...indexes].map(k => points[k]);
  });
  if (chosen.length) {
    if (key === 'fill') return commonColor(chosen);
    if (key === 'opacity') return commonValue(chosen.map(({ a = 1 }) => a));
    return key === 'stroke' ? null : undefined;
  }
  const whole = selectedMeshes(editor);
  if (!whole.length || whole.length < editor.topSelection().length) return undefined;
  if (key === 'fill') return commonColor(whole.flatMap(({ points }) => points));
  if (key === 'stroke') return null;
  if (key === 'opacity') return commonValue(whole.map(({ opacity = 1 }) => opacity));
  return key === 'blendMode' ? commonValue(whole.map(({ blendMode }) => blendMode)) : undefined;
}

/**
 * Applies a style to the selected meshes or their points. Returns whether no other objects remain to be
 * changed.
 */
export function applyMeshStyle(
  editor: Editor,
  patch: StylePatch,
  label: string,
  coalesce: string | null = null,
): boolean {
  const color = patch.fill?.type === 'solid' ? patch.fill : undefined;
  const { opacity } = patch;
  const given = label === 'Change Appearance' ? 'Mesh Color' : label;
  if (meshes.selected(editor).size) {
    if (color === undefined && opacity === undefined) return false;
    changeInStep(editor.doc, given, coalesce, () => {
      editor.setStyle(patch as Partial<StyleFields>);
      setMeshColor(editor, { color, opacity });
    });
    return true;
  }
  const whole = selectedMeshes(editor);
  if (!whole.length) return false;
  const isAlone = whole.length === editor.topSelection().length;
  changeInStep(editor.doc, color === undefined ? label : given, coalesce, () => {
    if (isAlone) editor.setStyle(patch as Partial<StyleFields>);
    if (color !== undefined) setMeshColor(editor, { color });
    compositeMeshes(editor.doc, whole, patch);
  });
  return isAlone;
}

/** Returns the color and opacity of a mesh at a document position. */
function meshColorAtPoint(mesh: MeshNode, x: number, y: number): { color: string; opacity: number } | null {
  const at = meshPatchAt(mesh, x, y);
  if (!at) return null;
  const [r, g, b, opacity] = meshColorAt(mesh, at.i, at.j, at.s, at.t);
  return { color: rgbToHex({ r, g, b }), opacity };
}

/** Lets the eyedropper sample the color of a mesh. */
export function sampleMesh(node: Node, { x, y }: ToolEvent): StylePatch | null {
  const sample = isMesh(node) ? meshColorAtPoint(node, x, y) : null;
  return sample && { fill: { type: 'solid', color: sample.color } };
}

/** Lets the eyedropper color the selected points. */
export function applyToMeshPoints(editor: Editor, { fill }: StylePatch): boolean {
  if (fill?.type !== 'solid' || !meshes.selected(editor).size) return false;
  return setMeshColor(editor, { color: fill }, 'Eyedropper');
}

function selectedMeshes(editor: Editor): MeshNode[] {
  return editor
    .topSelection()
    .map(id => editor.doc.get(id))
    .filter(isMesh);
}

function commonColor(points: readonly MeshPoint[]): unknown {
  return commonValue(points.map(meshPointPaint));
}

/** Applies opacity and blend mode to whole meshes. */
function compositeMeshes(
  doc: Document,
  whole: readonly MeshNode[],
  { opacity, blendMode }: StylePatch,
): void {
  const patches = new Map<string, NodePatch>();
  for (const mesh of whole) {
    const patch = {
      ...(opacity !== undefined && opacity !== mesh.opacity && { opacity }),
      ...(blendMode !== undefined && blendMode !== mesh.blendMode && { blendMode }),
    };
    if (Object.keys(patch).length) patches.set(mesh.id, patch);
  }
  doc.updateAll(patches);
}
