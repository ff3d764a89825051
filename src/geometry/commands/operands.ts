import type { Document } from '../../core/document/document';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node, NodePatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { isAllOutlines } from '../../core/live/combined-outlines';
import { standInGroup } from '../../core/live/expand-live';
import { generateLive } from '../../core/live/generate-live';
import { isLiveNode } from '../../core/live/live-kinds';
import { hasPathEffectType } from '../../core/live/path-effect-registry';
import { groupSubpathsByPaint } from '../../core/live/path-effects';
import { geomShapeOf, isPathItem, type PathItem } from '../../engines/geometry/engine-shapes';
import type { GeomShape } from '../../engines/geometry/geometry-codec';
import { nodesFromSubpaths } from '../../engines/geometry/results';
import { liveGroupAround, selectedPathItems } from './edit-paths';
import { readyToExpand } from './expand-appearance';
import { outlinesWithinMasks } from './outlines-within-masks';

/** One shape that takes part in an operation on several. */
export interface Operand {
  /** The object that the results replace, or stand beside. */
  source: Node;
  /** Whose look the results take over: the source itself, or a path in the artwork that a live source shows. */
  node: PathItem;
  shape: GeomShape;
}

/** The selected shapes as they are seen; `among` can be `cuttableOperands`. */
export function seenOperands(editor: Editor, among = operandsAmong): Promise<Operand[]> {
  // A path that was picked in a live group stands for itself.
  const isSelected = ({ id }: Node) => editor.selection.has(id);
  return among(editor.doc, () => selectedPathItems(editor), isSelected);
}

/**
 * Paths as they are seen: a live group around one, such as a compound shape, takes part with what it shows. `reach` tells
 * which groups count.
 */
export async function operandsAmong(
  doc: Document,
  items: () => readonly PathItem[],
  reach: (group: Node) => boolean,
): Promise<Operand[]> {
  const sources = () => new Set<Node>(items().map(item => liveGroupAround(doc, item, reach) ?? item));
  const live = [...sources()].flatMap(source => (isPathItem(source) ? [] : source.id));
  if (live.length) await readyToExpand(doc, live);
  const operands = Array.from(sources(), source =>
    isPathItem(source) ? operandOf(doc, source) : shownShapes(doc, source),
  );
  return (await Promise.all(operands)).flat();
}

/**
 * The same for cutting and erasing, which take the place of their sources. Live groups that show more than shapes aren't
 * among them: their pictures, shadows and masks would be gone.
 */
export async function cuttableOperands(...among: Parameters<typeof operandsAmong>): Promise<Operand[]> {
  const [doc] = among;
  const operands = await operandsAmong(...among);
  const sources = [...new Set(operands.map(({ source }) => source))];
  const whole = new Set(sources.filter(source => isPathItem(source) || showsOnlyShapes(doc, source)));
  return operands.filter(({ source }) => whole.has(source));
}

function showsOnlyShapes(doc: DocumentView, group: Node): boolean {
  return isAllOutlines(doc, group) && !hasShadowsInside(doc, group);
}

/** Whether anything that a node shows has effects beside those on its outlines. */
function hasShadowsInside(doc: DocumentView, node: Node): boolean {
  const { items, vdoc } = isLiveNode(node)
    ? generateLive(doc, node)
    : { items: node.type === 'group' ? childRecords(doc, node) : [], vdoc: doc };
  return items.some(
    item =>
      item.effects?.some(({ type, hidden }) => !hidden && !hasPathEffectType(type)) ||
      hasShadowsInside(vdoc ?? doc, item),
  );
}

export function operandOf(doc: Document, item: PathItem): Operand {
  return { source: item, node: item, shape: geomShapeOf(doc, item) };
}

/** The areas that a live group shows, as paths that stand in no document. They have its look as a whole besides their own. */
async function shownShapes(doc: Document, source: Node): Promise<Operand[]> {
  const { name, opacity = 1, blendMode = 'normal', effects = [], opacityMask } = standInGroup(source);
  const outlines = await outlinesWithinMasks(doc, source);
  return outlines.flatMap(({ style, subpaths, fillRule, brushed }) => {
    const parts = groupSubpathsByPaint(style, subpaths) ?? [{ style: {}, subpaths }];
    return parts.flatMap(part => {
      const look = { ...style, ...part.style };
      const whole: NodePatch = {
        ...brushed,
        ...{ name, effects, opacityMask, opacity: opacity * (look.opacity ?? 1) },
      };
      if (blendMode !== 'normal') whole.blendMode = blendMode;
      const node = nodesFromSubpaths(part.subpaths, look, whole)?.node as PathItem | undefined;
      const shape = { subpaths: part.subpaths, filled: !!look.fill, evenodd: fillRule === 'evenodd' };
      return node ? { source, node, shape } : [];
    });
  });
}
