import type { Document } from '../../core/document/document';
import { recordsNamedIn } from '../../core/document/named-records';
import type { Node, Subtree, Swatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { changeNodePaints } from '../../paint/model/node-paints';
import { repointPaint } from '../../paint/model/swatch-link';
import { newSwatchId, swatchById, swatchesOf } from '../../paint/model/swatches';
import type { ClipboardData } from '../../tools/operations/clipboard-hooks';

declare module '../../tools/operations/clipboard-hooks' {
  interface ClipboardData {
    /** The spot inks and other global colours that the copy is painted with. */
    swatches?: readonly Swatch[];
  }
}

/** What of a document's global colours a copy is painted with. */
export function copiedSwatches(doc: Document, data: ClipboardData): Swatch[] {
  const swatches = swatchesOf(doc).filter(({ global }) => global);
  return [...recordsNamedIn(data, new Map(swatches.map(swatch => [swatch.id, swatch]))).values()];
}

/**
 * Gives a document the inks and global colours of pasted artwork, without which spot inks would become process colours.
 * Where it has them already, the artwork follows its own: nobody wants two plates for one ink.
 */
export function pasteSwatches(doc: Document, swatches: readonly Swatch[], items: Subtree[]): Subtree[] {
  const links = new Map<string, Swatch>();
  const missing: Swatch[] = [];
  for (const { group: _, ...swatch } of swatches) {
    const sameId = swatchById(doc, swatch.id);
    let own = sameId?.global ? sameId : swatchesOf(doc).find(each => isSameColor(each, swatch));
    if (!own) missing.push((own = sameId ? { ...swatch, id: newSwatchId() } : swatch));
    links.set(swatch.id, own);
  }
  if (missing.length) doc.updateRoot({ swatches: [...swatchesOf(doc), ...missing] });
  const follow = (paint: Paint): Paint => {
    let followed = paint;
    for (const [id, own] of links)
      followed = repointPaint(
        followed,
        each => each === id,
        () => own.paint,
        own.id,
      );
    return followed;
  };
  return links.size ? items.map(item => repainted(item, follow)) : items;
}

function isSameColor(a: Swatch, b: Swatch): boolean {
  const colorOf = ({ paint }: Swatch) => (paint?.type === 'solid' ? paint.color : null);
  return !!a.global && a.name === b.name && !!a.spot === !!b.spot && colorOf(a) === colorOf(b);
}

function repainted(item: Subtree, change: (paint: Paint) => Paint): Subtree {
  const patches = changeNodePaints(item.nodes, change);
  if (!patches.size) return item;
  const nodes = item.nodes.map(node => {
    const patch = patches.get(node.id);
    return patch ? ({ ...node, ...patch } as Node) : node;
  });
  return { ...item, nodes };
}
