import type { Node, TextNode } from '../../core/document/node';
import { changeNodePaints, type KeptPaints, nodePaints } from '../../engines/paint/node-paints';

/** The colors of a text's design follow their swatches, too, while the words of a data set don't show them. */
export const DESIGN_PAINTS: KeptPaints = {
  paints: node => asDesigned(node).flatMap(nodePaints),
  change(node, change) {
    const designed = asDesigned(node);
    const patches = designed.map(each => changeNodePaints([each], change).get(node.id));
    if (!patches.some(Boolean)) return null;
    const { design } = node as TextNode;
    const corrected = design!.corrected?.map((looks, i) => {
      const { runs = looks.runs } = (patches[i + 1] ?? {}) as Partial<TextNode>;
      return { ...looks, runs };
    });
    return { design: { ...design, ...patches[0], ...(corrected && { corrected }) } } as Partial<TextNode>;
  },
};

/** Nothing but what the design says, and each text whose looks were corrected: all else belongs to the text as it is shown. */
function asDesigned(node: Node): Node[] {
  if (node.type !== 'text' || !node.design) return [];
  const { corrected = [], ...design } = node.design;
  const own = { id: node.id, type: 'text' };
  return [design, ...corrected].map(looks => ({ ...looks, ...own }) as Partial<TextNode> as Node);
}
