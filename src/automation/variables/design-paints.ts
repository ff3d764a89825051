import type { Node } from '../../core/document/node';
import { contentOf } from '../../core/document/text-content';
import { changeNodePaints, type KeptPaints, nodePaints } from '../../engines/paint/node-paints';

/** Updates swatch colors in the looks of a text for all data sets, including those that aren't shown. */
export const DESIGN_PAINTS: KeptPaints = {
  paints: node => looksOf(node).flatMap(([, look]) => nodePaints(look)),
  change(node, change) {
    const looks = looksOf(node);
    const patches = looks.map(([, look]) => changeNodePaints([look], change).get(node.id));
    if (!patches.some(Boolean)) return null;
    const changed = looks.map(([dataSet, look], i) => [dataSet, contentOf({ ...look, ...patches[i] })]);
    return { looks: Object.fromEntries(changed) };
  },
};

/** Returns the looks of a text as text nodes, with their data sets. */
function looksOf(node: Node): [string, Node][] {
  if (node.type !== 'text') return [];
  const { id, type, looks } = node;
  return Object.entries(looks ?? {}).map(([dataSet, look]) => [
    dataSet,
    { ...contentOf(look), id, type } as Node,
  ]);
}
