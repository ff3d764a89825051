import { clippingPathId } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { type RecordsSnapshot, snapshotRecords } from '../../editing/operations/results';
import { readyToExpand } from './expand-appearance';
import type { Operand } from './operands';
import { cutToMasks, maskShape } from './outlines-within-masks';

/** Shapes that were taken out of their clip groups. */
export interface UnmaskedOperands {
  /** The shapes, reduced to the area that their clipping paths show. Clipping paths aren't included. */
  operands: Operand[];
  /**
   * The objects to remove. A clipping path isn't removed if it still clips something else, such as a photo.
   */
  sources: Node[];
  /** The clipping paths to remove. Their strokes were visible above the clipped objects. */
  masks: Node[];
  /** The records that this was computed from. */
  snapshot: RecordsSnapshot;
  /**
   * The clip group that remains around the topmost shape. The result goes above it, because inside it would
   * be clipped again.
   */
  staying?: Node;
}

/** Takes shapes out of clip groups that were selected as a whole. Doesn't change the document. */
export async function unmaskedOperands(
  doc: Document,
  selected: ReadonlySet<string>,
  operands: readonly Operand[],
): Promise<UnmaskedOperands> {
  const clipGroups = new Map<Node, Node[]>();
  for (const { source } of operands)
    if (!clipGroups.has(source)) clipGroups.set(source, selectedClipGroups(doc, selected, source.id));
  const groups = new Set([...clipGroups.values()].flat());
  if (!groups.size) {
    const sources = [...clipGroups.keys()];
    return { operands: [...operands], sources, masks: [], snapshot: snapshotRecords(doc, sources) };
  }

  const masks = new Set(Array.from(groups, group => clippingPathId(group)!));
  const isInMask = ({ id }: Node) => masks.has(id) || doc.ancestors(id).some(above => masks.has(above.id));
  const shapes = operands.filter(({ source }) => !isInMask(source));
  const leaving = new Set(shapes.map(({ source }) => source.id));
  const stays = (id: string): boolean => {
    const node = doc.get(id);
    if (!node || leaving.has(id)) return false;
    return node.type !== 'group' || node.children.some(child => !masks.has(child) && stays(child));
  };
  const stayingGroups = [...groups].filter(group => group.children!.slice(0, -1).some(stays));
  const gone = [...groups].flatMap(group =>
    stayingGroups.includes(group) ? [] : doc.get(clippingPathId(group)!)!,
  );
  const sources = [...new Set(shapes.map(({ source }) => source)), ...gone];
  const [top] = doc.sortByPaintOrder(leaving).slice(-1);
  const staying = top ? doc.ancestors(top).findLast(group => stayingGroups.includes(group)) : undefined;
  const snapshot = snapshotRecords(doc, [...sources, ...groups]);

  const maskShapes = () =>
    new Map(Array.from(groups, group => [group, maskShape(doc, clippingPathId(group)!)]));
  // Request the outlines now: clipping texts load their fonts on demand.
  maskShapes();
  await readyToExpand(doc, [...masks]);
  const outlines = maskShapes();
  const seen = shapes.map(async operand => {
    const around = clipGroups.get(operand.source)!.map(group => outlines.get(group)!);
    const shape = await cutToMasks(operand.shape, around);
    return shape.subpaths.length ? { ...operand, shape } : [];
  });
  return { operands: (await Promise.all(seen)).flat(), sources, masks: gone, snapshot, staying };
}

/** Returns the clip groups around an object that are selected with it, innermost first. */
export function selectedClipGroups(doc: Document, selected: ReadonlySet<string>, id: string): Node[] {
  const above = doc.ancestors(id);
  const outermost = above.findLastIndex(each => selected.has(each.id));
  return above.slice(0, outermost + 1).filter(clippingPathId);
}
