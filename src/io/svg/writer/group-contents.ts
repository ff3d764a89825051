import { childRecords, type DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { hasBlendMode } from '../../../core/render/blend-modes';
import { isLaidApart } from '../../../core/render/laid-apart';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';
import { blendAttr, clipped } from './write-compositing';
import { hasBlendedShadows } from './write-filters';
import { writeKnockout } from './write-knockout';

/** Placeholder for a group's contents until they are written. Markup never contains this character. */
export const CONTENTS = '\u0001';

/** Writes members of a group, taking its knockout and clipping into account. */
export function groupContents(
  writer: SvgFileWriter,
  group: Node,
  ids: readonly string[],
  depth: number,
): Markup {
  if (writer.openGroup?.node === group) {
    writer.openGroup.depth = depth;
    return CONTENTS;
  }
  const clips = writer.memberClips.get(group);
  if (clips) return clippedOneByOne(writer, clips, ids, depth);
  return group.knockout ? writeKnockout(writer, ids, depth) : writer.children(ids, depth);
}

/**
 * Returns whether members of a group blend with the artwork below the group. Nothing blends through a clipped
 * SVG element, so the members must be clipped instead of the group.
 */
export function blendsThrough(doc: DocumentView, group: Node): boolean {
  const { children = [] } = group;
  const clip = group.type === 'group' && group.clip ? doc.get(children[children.length - 1]) : undefined;
  // Clipping by a text or group uses a mask, which also isolates blending on the canvas.
  const isMask = clip?.type === 'text' || clip?.type === 'group';
  return !isMask && !isLaidApart(group) && holdsBlending(doc, children, clip);
}

/** Returns whether a member other than the clipping path blends with the artwork below. */
export function holdsBlending(doc: DocumentView, ids: readonly string[], clip?: Node): boolean {
  return ids.some(id => {
    const node = doc.get(id);
    if (!node || node.hidden || node === clip) return false;
    return (
      hasBlendMode(node) || hasBlendedShadows(node) || (node.type === 'group' && blendsThrough(doc, node))
    );
  });
}

/**
 * Clips each member instead of the group. If something blends through a member, clips that one's own members.
 */
function clippedOneByOne(
  writer: SvgFileWriter,
  clips: readonly string[],
  ids: readonly string[],
  depth: number,
): Markup {
  const members = childRecords(writer.doc, { children: ids } as Node);
  let markup = '';
  for (const node of members) {
    if (node.type === 'group' && blendsThrough(writer.doc, node)) {
      writer.memberClips.set(node, clips);
      markup += writer.node(node, depth);
    } else if (hasBlendedShadows(node)) {
      writer.partClips.set(node, clips);
      const parts = writer.node(node, depth);
      const isWhole = writer.partClips.delete(node);
      markup += isWhole ? clipped(writer, clips, blendAttr(node), () => parts, depth) : parts;
    } else markup += clipped(writer, clips, blendAttr(node), at => writer.node(node, at), depth);
  }
  return markup;
}
