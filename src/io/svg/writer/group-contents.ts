import { childRecords, type DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { isMasked } from '../../../core/live/mask-art';
import { blendOperation } from '../../../core/render/blend-modes';
import { activeRasterEffects } from '../../../core/render/raster-effects';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';
import { blendAttr } from './write-compositing';
import { writeKnockout } from './write-knockout';

/** Writes members of a group as the group shows them. */
export function groupContents(
  writer: SvgFileWriter,
  group: Node,
  ids: readonly string[],
  depth: number,
): Markup {
  const clip = writer.memberClips.get(group);
  if (clip) return clippedOneByOne(writer, clip, ids, depth);
  return group.knockout ? writeKnockout(writer, ids, depth) : writer.children(ids, depth);
}

/**
 * Whether members of a group blend with what lies beneath the group. SVG lets nothing through a clipped element, which
 * then can't be the group.
 */
export function blendsThrough(doc: DocumentView, group: Node, ids = group.children ?? []): boolean {
  const { opacity = 1 } = group;
  const isApart =
    opacity < 1 ||
    blendOperation(group.blendMode) !== 'source-over' ||
    group.isolate ||
    group.knockout ||
    isMasked(group) ||
    activeRasterEffects(group);
  if (isApart) return false;
  return ids.some(id => {
    const node = doc.get(id);
    if (!node || node.hidden) return false;
    return (
      blendOperation(node.blendMode) !== 'source-over' || (node.type === 'group' && blendsThrough(doc, node))
    );
  });
}

/** Clips the members instead of their group, and the members of those through which something blends. */
function clippedOneByOne(writer: SvgFileWriter, clip: string, ids: readonly string[], depth: number): Markup {
  const members = childRecords(writer.doc, { children: ids } as Node);
  let markup = '';
  for (const node of members) {
    if (node.type === 'group' && blendsThrough(writer.doc, node)) {
      writer.memberClips.set(node, clip);
      markup += writer.node(node, depth);
      continue;
    }
    const element = writer.node(node, depth + 1);
    if (!element) continue;
    const line = writer.nl(depth);
    markup += `${line}<g clip-path="url(#${clip})"${blendAttr(node)}>${element}${line}</g>`;
  }
  return markup;
}
