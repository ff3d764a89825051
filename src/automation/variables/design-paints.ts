import type { Node, TextNode } from '../../core/document/node';
import { changeNodePaints, type KeptPaints, nodePaints } from '../../engines/paint/node-paints';

/** The colors of a text's design follow their swatches, too, while the words of a data set don't show them. */
export const DESIGN_PAINTS: KeptPaints = {
  paints(node) {
    const designed = asDesigned(node);
    return designed ? nodePaints(designed) : [];
  },
  change(node, change) {
    const designed = asDesigned(node);
    const patch = designed && changeNodePaints([designed], change).get(node.id);
    return patch ? ({ design: { ...(node as TextNode).design, ...patch } } as Partial<TextNode>) : null;
  },
};

/** Nothing but what the design says: all else belongs to the text as it is shown. */
function asDesigned(node: Node): Node | null {
  if (node.type !== 'text' || !node.design) return null;
  return { ...node.design, id: node.id, type: 'text' } as Partial<TextNode> as Node;
}
