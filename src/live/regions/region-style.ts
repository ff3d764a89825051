import type { StyleFields } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { regionMap } from '../../geometry/engine/planar-map/region-map';
import { commonValue } from '../../tools/operations/apply-paint';
import { changeInStep } from '../../tools/operations/held-step';
import type { StylePatch } from '../../tools/operations/paint-style-hooks';
import { setEdgePaint, setFacePaint } from './region-edits';
import { resolveRegionPaint } from './region-paint';
import { isPaintRegions } from './region-records';
import { type RegionParts, resolveRegionSelection } from './region-selection';

/** What the paint controls are about: the selected faces and edges, or all of groups that are all that is selected. */
function regionStyleTargets(editor: Editor): RegionParts[] | null {
  const selected = resolveRegionSelection(editor);
  if (selected) return [selected];
  const { doc } = editor;
  const groups = editor.topSelection().map(id => doc.get(id));
  if (!groups.length || !groups.every(isPaintRegions)) return null;
  return groups.map(group => {
    const map = regionMap(doc, group);
    return { group, map, faces: map.faces, edges: map.edges.filter(({ kind }) => kind === 'path') };
  });
}

const PAINT_KEYS = ['fill', 'stroke', 'strokeWidth'] as const;
type PaintKey = (typeof PAINT_KEYS)[number];

/** With the Paint Bucket in hand people choose what they pour next; what is painted already stays as it is. */
const isPouring = (editor: Editor) => editor.toolsInHand().some(({ id }) => id === 'paint-bucket');

/** Applies fill and stroke to faces and edges. Answers whether there were any. */
export function applyRegionStyle(
  editor: Editor,
  patch: StylePatch,
  label: string,
  coalesce: string | null = null,
): boolean {
  if (!PAINT_KEYS.some(key => patch[key] !== undefined)) return false;
  const targets = regionStyleTargets(editor);
  if (!targets) return false;
  if (!isPouring(editor))
    changeInStep(editor.doc, label, coalesce, () => {
      for (const target of targets) repaint(editor, target, patch);
    });
  editor.setStyle(patch as Partial<StyleFields>);
  return true;
}

function repaint({ doc, style }: Editor, { group, faces, edges }: RegionParts, patch: StylePatch): void {
  const { strokes } = resolveRegionPaint(doc, group);
  if (patch.fill !== undefined) setFacePaint(doc, group.id, faces, patch.fill);
  if (patch.stroke === undefined && patch.strokeWidth === undefined) return;
  // Edges that had one stroke get one again.
  const alike = new Map<
    unknown,
    { stroke: StyleFields['stroke']; strokeWidth: number; edges: typeof edges }
  >();
  for (const edge of edges) {
    const before = strokes[edge.id];
    const stroke = patch.stroke === undefined ? (before?.stroke ?? style.stroke) : patch.stroke;
    const strokeWidth = patch.strokeWidth ?? before?.strokeWidth ?? (style.strokeWidth || 1);
    const key = JSON.stringify([stroke, strokeWidth]);
    const group = alike.get(key);
    if (group) group.edges.push(edge);
    else alike.set(key, { stroke, strokeWidth, edges: [edge] });
  }
  for (const { edges, ...stroke } of alike.values()) setEdgePaint(doc, group.id, edges, stroke);
}

/** The fill or stroke that faces and edges have in common; undefined when the controls are about something else. */
export function regionCommonStyle(editor: Editor, key: string): unknown {
  if (!PAINT_KEYS.includes(key as PaintKey)) return undefined;
  if (isPouring(editor)) return regionStyleTargets(editor) ? editor.style[key as PaintKey] : undefined;
  const { regionSelection } = editor;
  return editor.memo(`regionStyle:${key}:${regionSelection ? JSON.stringify(regionSelection) : ''}`, () => {
    const values = regionStyleTargets(editor)?.flatMap(({ group, faces, edges }): unknown[] => {
      const { fills, strokes } = resolveRegionPaint(editor.doc, group);
      if (key === 'fill') return faces.map(({ id }) => fills[id]);
      return edges.map(({ id }) => strokes[id]?.[key as 'stroke'] ?? (key === 'stroke' ? null : 0));
    });
    return values?.length ? commonValue(values) : undefined;
  });
}
