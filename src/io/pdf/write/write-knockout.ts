import { sharedBounds } from '../../../core/bounds/node-bounds';
import { rectsIntersect } from '../../../core/bounds/rects';
import { childRecords } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';
import { changedCopy } from '../../baked-document';
import { letsThrough } from './lets-through';
import type { PaintContext } from './paint-context';
import { SHADES } from './pdf-colors';
import type { PdfFilePainter } from './pdf-file-painter';
import { groupEntries } from './write-apart';
import { maskEntry } from './write-masks';

interface Member {
  node: Node;
  box: Rect;
}

/**
 * Writes the members of a knockout group, in which each hides what lies beneath it even if it is transparent.
 * Masks each member with the shapes of those above it, since many viewers don't support knockout groups.
 */
export async function writeKnockout(
  painter: PdfFilePainter,
  context: PaintContext,
  ids: readonly string[],
): Promise<void> {
  const { doc } = painter;
  const members = childRecords(doc, { children: ids } as Node).flatMap((node): Member[] => {
    const box = node.hidden ? null : sharedBounds(doc, node, 'painted');
    return box ? [{ node, box }] : [];
  });
  for (const [i, { node, box }] of members.entries()) {
    const inner = painter.context(context);
    await painter.node(inner, node);
    const form = painter.form(inner, box, groupEntries(painter, node));
    if (form === null) continue;
    // Opaque members hide what lies beneath without a mask.
    const above = members
      .slice(i + 1)
      .filter(other => rectsIntersect(other.box, box) && letsThrough(painter, other.node));
    const mask = above.length ? await maskWithout(painter, box, above) : '';
    painter.show(context, form, painter.states.state(1, 1, 'normal', null, mask));
  }
}

function maskWithout(painter: PdfFilePainter, bounds: Rect, above: readonly Member[]): Promise<string> {
  return maskEntry(painter, { bounds, ground: 1, shade: SHADES.black }, async context => {
    for (const { node } of above) {
      const solid = { opacity: 1, opacityMask: undefined, blendMode: 'normal' } as const;
      await painter.node(context, node.knockoutShape ? node : changedCopy(node, solid));
    }
  });
}
