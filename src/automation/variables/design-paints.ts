import type { Node, TextNode } from '../../core/document/node';
import { contentOf } from '../../core/document/text-content';
import { changeNodePaints, type KeptPaints, nodePaints } from '../../engines/paint/node-paints';

/** Updates swatch colors in the design of a text, even while a data set hides it. */
export const DESIGN_PAINTS: KeptPaints = {
  paints: node => asDesigned(node).flatMap(nodePaints),
  change(node, change) {
    const designed = asDesigned(node);
    const patches = designed.map(each => changeNodePaints([each], change).get(node.id));
    if (!patches.some(Boolean)) return null;
    const { design } = node as TextNode;
    const own = Object.entries(design!.own ?? {}).map(([id, looks], i) => [
      id,
      { ...looks, ...patches[i + 1] },
    ]);
    return { design: { ...design, ...patches[0], own: Object.fromEntries(own) } } as Partial<TextNode>;
  },
};

/** Returns the design and the data sets' own formatting as text nodes. The visible text isn't included. */
function asDesigned(node: Node): Node[] {
  if (node.type !== 'text' || !node.design) return [];
  const { id, type, design } = node;
  const looks = [design, ...Object.values(design.own ?? {})];
  return looks.map(each => ({ ...contentOf(each), id, type }) as Partial<TextNode> as Node);
}
