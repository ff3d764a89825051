import type { DocumentView } from '../../core/document/document-view';
import type { Node, NodePatch, StyleFields } from '../../core/document/node';
import { DEFAULT_STYLE } from '../../core/document/node-defaults';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { Point } from '../../core/geometry/types';
import { commonValue, paintTargets } from '../../editing/operations/apply-paint';
import { changeInStep } from '../../editing/operations/held-step';
import {
  changedLook,
  type EditedPaints,
  type Look,
  type LookChange,
  type StylePatch,
} from '../../editing/operations/paint-style-hooks';
import { edgeAt, faceAt } from '../../engines/geometry/planar-map/planar-lookup';
import { isGradientPaint } from '../../engines/paint/gradient';
import { placedOn } from '../../engines/paint/transform-paint';
import { recordPatch, setFacePaint, withEdgePaint, withFacePaint } from './region-edits';
import { hasRegionMap, regionMap } from './region-map';
import { resolveRegionPaint } from './region-paint';
import { type EdgeStyle, isPaintRegions, type PaintRegionsNode, STROKE_STYLE_KEYS } from './region-records';
import { type RegionParts, resolveRegionSelection } from './region-selection';

/**
 * The paints of a Paint Regions group are those of its faces and edges. The paint controls change each of
 * them, whether the group is selected alone, with other objects or within a group. Its sources keep the look
 * that they get back on release.
 */

const POURED_KEYS = ['fill', 'stroke', 'strokeWidth'];
const EDGE_KEYS = ['stroke', 'strokeWidth', ...STROKE_STYLE_KEYS] as const;
const REGION_KEYS: readonly string[] = ['fill', ...EDGE_KEYS];

/** Returns the fills of all faces, or a stroke field of all edges. */
export function regionValues(doc: DocumentView, group: PaintRegionsNode, key: string): readonly unknown[] {
  return hasRegionMap(doc, group) ? valuesOf(doc, allParts(doc, group), key) : [];
}

/**
 * Returns the patch that restyles each face and edge by its current look. Edges without a stroke take that of
 * `current` when they get a weight.
 */
export function restyledRegions(
  doc: DocumentView,
  group: PaintRegionsNode,
  patchOf: (look: Look) => StylePatch,
  current?: Look,
): NodePatch {
  return hasRegionMap(doc, group) ? restyledParts(doc, allParts(doc, group), patchOf, current) : {};
}

function allParts(doc: DocumentView, group: PaintRegionsNode): RegionParts {
  const map = regionMap(doc, group);
  return { group, map, faces: map.faces, edges: map.edges.filter(({ owner }) => owner !== null) };
}

function valuesOf(doc: DocumentView, { group, faces, edges }: RegionParts, key: string): unknown[] {
  const { fills, strokes } = resolveRegionPaint(doc, group);
  if (key === 'fill') return faces.map(({ id }) => fills[id]);
  const plain: Look = { ...DEFAULT_STYLE, stroke: null, strokeWidth: 0 };
  return edges.map(({ id }) => (strokes[id] as Look | null)?.[key as keyof Look] ?? plain[key as keyof Look]);
}

function restyledParts(
  doc: DocumentView,
  { group, map, faces, edges }: RegionParts,
  patchOf: (look: Look) => StylePatch,
  { stroke, strokeWidth }: Look = {},
): NodePatch {
  const { fills, strokes } = resolveRegionPaint(doc, group);
  const filled = byValue(faces, ({ id }) => patchOf({ fill: fills[id] }).fill);
  const stroked = byValue(edges, ({ id }): Partial<EdgeStyle> | undefined => {
    const patch = patchOf(strokes[id] ?? {});
    const given = EDGE_KEYS.filter(key => patch[key] !== undefined);
    // Without a stroke, there is nothing to dash or to join.
    if (!given.some(key => strokes[id] || POURED_KEYS.includes(key))) return undefined;
    const before = strokes[id] ?? { stroke, strokeWidth: strokeWidth || 1 };
    return { ...before, ...Object.fromEntries(given.map(key => [key, patch[key]])) };
  });
  if (!filled.length && !stroked.length) return {};
  let { faces: fillEntries, edges: strokeEntries } = group.live;
  for (const { value, parts } of filled) fillEntries = withFacePaint(map, fillEntries, parts, value);
  for (const { value, parts } of stroked) strokeEntries = withEdgePaint(map, strokeEntries, parts, value);
  return recordPatch(group, { faces: fillEntries, edges: strokeEntries });
}

/** Groups parts by their new paint, so that each paint is applied once. Omits parts without a new paint. */
function byValue<P, V>(parts: readonly P[], paintOf: (part: P) => V | undefined) {
  const found = new Map<string, { value: V; parts: P[] }>();
  for (const part of parts) {
    const value = paintOf(part);
    if (value === undefined) continue;
    const key = JSON.stringify(value);
    const alike = found.get(key);
    if (alike) alike.parts.push(part);
    else found.set(key, { value, parts: [part] });
  }
  return [...found.values()];
}

/**
 * Returns the selected faces and edges, which the paint controls then change instead of whole objects. Returns
 * null if there are none, or if none of the style fields applies to them.
 */
function regionStyleTargets(editor: Editor, keys: readonly string[]): RegionParts | null {
  return keys.some(key => REGION_KEYS.includes(key)) ? resolveRegionSelection(editor) : null;
}

/**
 * Whether the controls set the paint of the next click: while the Paint Bucket is active, what is already
 * painted stays.
 */
function isPouring(editor: Editor, keys: readonly string[]): boolean {
  return (
    keys.some(key => POURED_KEYS.includes(key)) &&
    editor.toolsInHand().some(({ id }) => id === 'paint-bucket') &&
    paintTargets(editor).some(isPaintRegions)
  );
}

/** Applies a style to the selected faces and edges. Returns false if it is for whole objects. */
export function applyRegionStyle(
  editor: Editor,
  patch: StylePatch,
  label: string,
  coalesce: string | null = null,
): boolean {
  const { doc } = editor;
  const keys = Object.keys(patch);
  const style = patch as Partial<StyleFields>;
  if (isPouring(editor, keys)) {
    editor.setStyle(style);
    return true;
  }
  const targets = regionStyleTargets(editor, keys);
  if (targets)
    changeInStep(doc, label, coalesce, () => {
      doc.update(
        targets.group.id,
        restyledParts(doc, targets, () => patch, editor.style),
      );
      editor.setStyle(style);
    });
  return !!targets;
}

/** Like `applyRegionStyle`, but changes each existing fill and stroke individually. */
export function changeEachRegion(
  editor: Editor,
  change: LookChange,
  label: string,
  coalesce: string | null,
): boolean {
  const { doc } = editor;
  const keys = Object.keys(change);
  if (isPouring(editor, keys)) return true;
  const targets = regionStyleTargets(editor, keys);
  if (targets)
    changeInStep(doc, label, coalesce, () => {
      const patch = restyledParts(doc, targets, look => changedLook(look, change), editor.style);
      doc.update(targets.group.id, patch);
    });
  return !!targets;
}

/** Returns the values of the selected faces or edges, or undefined if the controls show whole objects. */
export function eachRegionValue(editor: Editor, key: string): readonly unknown[] | undefined {
  if (isPouring(editor, [key])) return [editor.style[key as keyof StyleFields]];
  const targets = regionStyleTargets(editor, [key]);
  return targets ? valuesOf(editor.doc, targets, key) : undefined;
}

/** Returns what the values of `eachRegionValue` have in common. */
export function regionCommonStyle(editor: Editor, key: string): unknown {
  const values = eachRegionValue(editor, key);
  return values?.length ? commonValue(values) : undefined;
}

/** Lets the Gradient tool edit the fill of all selected faces together. */
export function editedRegionPaints(editor: Editor): EditedPaints | undefined {
  const selected = resolveRegionSelection(editor);
  if (!selected) return undefined;
  const { doc, focusPaint } = editor;
  return {
    nodes: selected.faces.length && focusPaint === 'fill' ? [selected.group] : [],
    paintOf() {
      const parts = resolveRegionSelection(editor);
      const [face] = parts?.faces ?? [];
      const fill = face && resolveRegionPaint(doc, parts!.group).fills[face.id];
      return isGradientPaint(fill) ? placedOn(fill, face.bounds) : fill;
    },
    repainted: (_, fill) => restyledParts(doc, resolveRegionSelection(editor)!, () => ({ fill })),
  };
}

/** Returns the visible style at a point of a group for the eyedropper, not the style of a source. */
export function sampleRegion(editor: Editor, node: Node, { x, y }: Point): StylePatch | null {
  const { doc } = editor;
  const group = [node, ...doc.ancestors(node.id)].find(isPaintRegions);
  if (!group) return null;
  const { map, fills, strokes } = resolveRegionPaint(doc, group);
  const face = faceAt(map, x, y);
  const edge = node === group ? null : edgeAt(map, x, y, hitTolerance(editor, 3));
  return { ...(edge && strokes[edge.id]), fill: face && fills[face.id] };
}

/**
 * Applies the eyedropper's style to the selected faces and edges. Returns true if nothing else is to be
 * changed: also when the style comes from a selected group, whose regions differ.
 */
export function applyToRegions(editor: Editor, style: StylePatch, node: Node): boolean {
  const { doc, selection } = editor;
  return (
    applyRegionStyle(editor, style, 'Eyedropper') ||
    [node, ...doc.ancestors(node.id)].some(each => isPaintRegions(each) && selection.has(each.id))
  );
}

/** With Alt, the eyedropper fills the face under the pointer. */
export function giveToRegion(editor: Editor, { fill }: StylePatch, node: Node, { x, y }: Point): boolean {
  const { doc } = editor;
  const group = [node, ...doc.ancestors(node.id)].find(isPaintRegions);
  const face = group && faceAt(regionMap(doc, group), x, y);
  if (!face || fill === undefined || doc.readOnly || doc.isLocked(group.id)) return !!group;
  changeInStep(doc, 'Eyedropper', null, () => setFacePaint(doc, group.id, [face], fill));
  return true;
}
