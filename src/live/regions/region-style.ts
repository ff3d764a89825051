import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, StyleFields } from '../../core/document/node';
import { DEFAULT_STYLE } from '../../core/document/node-defaults';
import type { Mixed, Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { Point } from '../../core/geometry/types';
import { applyStyleToNode, commonValue } from '../../editing/operations/apply-paint';
import { changeInStep } from '../../editing/operations/held-step';
import {
  changedLook,
  type EditedPaints,
  type Look,
  type LookChange,
  type StylePatch,
} from '../../editing/operations/paint-style-hooks';
import { edgeAt, faceAt } from '../../engines/geometry/planar-map/planar-lookup';
import { hasRegionMap, regionMap, regionSources } from '../../engines/geometry/planar-map/region-map';
import { isGradientPaint } from '../../engines/paint/gradient';
import { MIXED } from '../../engines/paint/paint';
import { placedOn } from '../../engines/paint/transform-paint';
import { setEdgePaint, setFacePaint, updateRecord, withFacePaint } from './region-edits';
import { resolveRegionPaint } from './region-paint';
import {
  type EdgeStyle,
  isPaintRegions,
  type PaintRegionsNode,
  type PaintRegionsRecord,
  STROKE_STYLE_KEYS,
} from './region-records';
import { type RegionParts, resolveRegionSelection } from './region-selection';

/**
 * Returns the faces and edges that the paint controls change: the selected ones, or all of the selected
 * groups. Returns null if other objects are selected.
 */
function regionStyleTargets(editor: Editor): RegionParts[] | null {
  const selected = resolveRegionSelection(editor);
  if (selected) return [selected];
  const { doc } = editor;
  const groups = editor.topSelection().map(id => doc.get(id));
  if (!groups.length || !groups.every(isPaintRegions)) return null;
  return groups.map(group => allParts(doc, group));
}

function allParts(doc: Document, group: PaintRegionsNode): RegionParts {
  const map = regionMap(doc, group);
  return { group, map, faces: map.faces, edges: map.edges.filter(({ owner }) => owner !== null) };
}

const PAINT_KEYS = ['fill', 'stroke', 'strokeWidth'] as const;
const EDGE_KEYS = ['stroke', 'strokeWidth', ...STROKE_STYLE_KEYS] as const;
type PaintKey = 'fill' | (typeof EDGE_KEYS)[number];

/** Returns the style fields that apply to regions. */
function regionKeys(editor: Editor): readonly PaintKey[] {
  return isPouring(editor) ? PAINT_KEYS : ['fill', ...EDGE_KEYS];
}

/**
 * While the Paint Bucket is active, the controls set the paint for the next click and don't change regions.
 */
const isPouring = (editor: Editor) => editor.toolsInHand().some(({ id }) => id === 'paint-bucket');

/**
 * Applies a style to the targeted faces and edges. Paint Regions groups among or inside other selected
 * objects get the fill and stroke as a whole. Returns true if there are no other objects to be changed.
 */
export function applyRegionStyle(
  editor: Editor,
  patch: StylePatch,
  label: string,
  coalesce: string | null = null,
): boolean {
  if (!regionKeys(editor).some(key => patch[key] !== undefined)) return false;
  const targets = regionStyleTargets(editor);
  if (!targets) {
    if (!isPouring(editor)) restyleRegionsAmong(editor, patch, label, coalesce);
    return false;
  }
  if (isPouring(editor)) editor.setStyle(patch as Partial<StyleFields>);
  else
    changeInStep(editor.doc, label, coalesce, () => {
      for (const target of targets) repaint(editor, target, () => patch);
      editor.setStyle(patch as Partial<StyleFields>);
    });
  return true;
}

/** Like `applyRegionStyle`, but changes each existing fill and stroke individually. */
export function changeEachRegion(
  editor: Editor,
  change: LookChange,
  label: string,
  coalesce: string | null,
): boolean {
  const targets = regionStyleTargets(editor);
  if (isPouring(editor) || !regionKeys(editor).some(key => change[key])) return !!targets;
  const changed = targets ?? regionsAmong(editor).map(group => allParts(editor.doc, group));
  if (changed.length)
    changeInStep(editor.doc, label, coalesce, () => {
      for (const target of changed) repaint(editor, target, look => changedLook(look, change));
    });
  return !!targets;
}

/** Returns the values of all targeted faces or edges, or undefined if the controls apply to other objects. */
export function eachRegionValue(editor: Editor, key: string): readonly unknown[] | undefined {
  const isOfRegions = regionKeys(editor).includes(key as PaintKey) && !isPouring(editor);
  return isOfRegions
    ? regionStyleTargets(editor)?.flatMap(target => valuesOf(editor, target, key))
    : undefined;
}

function restyleRegionsAmong(
  editor: Editor,
  { fill, stroke }: StylePatch,
  label: string,
  coalesce: string | null,
): void {
  const { doc } = editor;
  const groups = regionsAmong(editor);
  const paints = { ...(fill !== undefined && { fill }), ...(stroke !== undefined && { stroke }) };
  if (!groups.length || !Object.keys(paints).length) return;
  changeInStep(doc, label, coalesce, () => {
    for (const group of groups) restyleRegions(doc, group, paints);
  });
}

function regionsAmong(editor: Editor): PaintRegionsNode[] {
  const groups: PaintRegionsNode[] = [];
  for (const id of editor.topSelection())
    editor.doc.walk(node => void (isPaintRegions(node) && groups.push(node)), id);
  return groups;
}

/** Repaints faces and edges. `patchOf` returns the change for the current look of each. */
function repaint(editor: Editor, target: RegionParts, patchOf: (look: Look) => StylePatch): void {
  const { doc, style } = editor;
  const { group, faces, edges } = target;
  const { fills, strokes } = resolveRegionPaint(doc, group);
  const filled = byValue(faces, ({ id }) => patchOf({ fill: fills[id] }).fill);
  for (const { value, parts } of filled) setFacePaint(doc, group.id, parts, value);
  const strokeOf = (look: Look): Partial<EdgeStyle> => {
    const patch = patchOf(look);
    return Object.fromEntries(
      EDGE_KEYS.flatMap(key => (patch[key] === undefined ? [] : [[key, patch[key]]])),
    );
  };
  const stroked = byValue(edges, ({ id }) => {
    const before = strokes[id] ?? { stroke: style.stroke, strokeWidth: style.strokeWidth || 1 };
    const given = strokeOf(strokes[id] ?? {});
    return Object.keys(given).length ? { ...before, ...given } : undefined;
  });
  for (const { value, parts } of stroked) setEdgePaint(doc, group.id, parts, value);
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
 * Restyles a whole group: fills all faces and strokes all sources. Removes the paint of single edges, which
 * would hide the new stroke. Must run inside a transaction.
 */
export function restyleRegions(doc: Document, group: Node, { fill, ...strokes }: StylePatch): boolean {
  if (!isPaintRegions(group)) return false;
  if (fill !== undefined) setFacePaint(doc, group.id, regionMap(doc, group).faces, fill);
  for (const source of regionSources(doc, group)) applyStyleToNode(doc, source, strokes);
  const filled = doc.get(group.id);
  if (strokes.stroke !== undefined && isPaintRegions(filled)) updateRecord(doc, filled, { edges: [] });
  return true;
}

/** Swaps fill and stroke if all faces have the same fill and all edges the same stroke. */
export function swapRegionPaints(doc: Document, group: Node): boolean {
  if (!isPaintRegions(group)) return false;
  if (!hasRegionMap(doc, group)) return true;
  const { map, fills, strokes } = resolveRegionPaint(doc, group);
  const fill = commonValue(map.faces.map(({ id }) => fills[id] ?? null)) as Paint | Mixed | null;
  const stroke = commonValue(map.edges.map(({ id }) => strokes[id]?.stroke ?? null)) as Paint | Mixed | null;
  if (fill === MIXED || stroke === MIXED) return true;
  restyleRegions(doc, group, { fill: stroke, stroke: fill });
  // The fills of the sources are invisible, but the controls read them when several objects are selected.
  for (const source of regionSources(doc, group)) applyStyleToNode(doc, source, { fill: stroke });
  return true;
}

/** Returns the look of a group: its first source with the fill of the first face and the visible stroke. */
export function lookOfRegions(doc: DocumentView, group: Node): Node | null {
  if (!isPaintRegions(group)) return null;
  const [source] = regionSources(doc, group);
  if (!source) return null;
  // Without regions, the paint of the sources is visible.
  if (!hasRegionMap(doc, group)) return source;
  const { map, fills, strokes } = resolveRegionPaint(doc, group);
  const edge = map.edges.find(({ owner }) => owner === source.id);
  const stroke = (edge && strokes[edge.id]) ?? { stroke: null };
  const plain = { appearance: undefined, brush: undefined, widthProfile: undefined };
  return { ...source, ...plain, ...stroke, fill: fills[0] ?? null };
}

/** Returns the common value of the targeted faces or edges; undefined if other objects are targeted. */
export function regionCommonStyle(editor: Editor, key: string): unknown {
  if (!regionKeys(editor).includes(key as PaintKey)) return undefined;
  if (isPouring(editor)) return regionStyleTargets(editor) ? editor.style[key as PaintKey] : undefined;
  const { regionSelection } = editor;
  return editor.memo(`regionStyle:${key}:${regionSelection ? JSON.stringify(regionSelection) : ''}`, () => {
    const values = regionStyleTargets(editor)?.flatMap(target => valuesOf(editor, target, key));
    return values?.length ? commonValue(values) : undefined;
  });
}

function valuesOf({ doc }: Editor, { group, faces, edges }: RegionParts, key: string): unknown[] {
  const { fills, strokes } = resolveRegionPaint(doc, group);
  if (key === 'fill') return faces.map(({ id }) => fills[id]);
  const none = key === 'strokeWidth' ? 0 : DEFAULT_STYLE[key as keyof StyleFields];
  return edges.map(({ id }) => strokes[id]?.[key as 'stroke'] ?? (key === 'stroke' ? null : none));
}

/**
 * Lets the Gradient tool edit the fill of all selected faces together. Without selected faces it edits
 * nothing, because the fills of the sources are invisible.
 */
export function editedRegionPaints(editor: Editor): EditedPaints | undefined {
  const targets = regionStyleTargets(editor);
  if (!targets) return undefined;
  const { doc, focusPaint } = editor;
  const selected = resolveRegionSelection(editor);
  return {
    nodes: selected?.faces.length && focusPaint === 'fill' ? [selected.group] : [],
    paintOf() {
      const parts = resolveRegionSelection(editor);
      const [face] = parts?.faces ?? [];
      const fill = face && resolveRegionPaint(doc, parts!.group).fills[face.id];
      return isGradientPaint(fill) ? placedOn(fill, face.bounds) : fill;
    },
    repainted(_, paint) {
      const { group, faces } = resolveRegionSelection(editor)!;
      const live: PaintRegionsRecord = { ...group.live, faces: withFacePaint(doc, group, faces, paint) };
      return { live, graphicStyle: undefined };
    },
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

/** Applies the eyedropper's style to faces and edges, unless it was picked up from a selected group. */
export function applyToRegions(editor: Editor, style: StylePatch, node: Node): boolean {
  const { doc, selection } = editor;
  const isOwn = [node, ...doc.ancestors(node.id)].some(
    each => isPaintRegions(each) && selection.has(each.id),
  );
  return (isOwn && !resolveRegionSelection(editor)) || applyRegionStyle(editor, style, 'Eyedropper');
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
