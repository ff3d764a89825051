import { isPathOrCompound } from '../../../core/document/appearance';
import { isVirtualId } from '../../../core/document/ids';
import { lastingFieldsOf } from '../../../core/document/in-place-of';
import type { GroupNode, LayerNode, Node, PathNode } from '../../../core/document/node';
import { unbaked } from '../../baked-document';
import type { Markup } from '../../export-hooks';
import { clipDef } from './clip-paths';
import { blendsThrough, groupContents, holdsBlending } from './group-contents';
import type { SvgFileWriter } from './svg-writer';
import { around, blendAttr, clipped, composited, group } from './write-compositing';
import { hasDrawnEffects } from './write-filters';
import { writePath } from './write-paths';

/** Writes a group or layer with its contents; empty if they are invisible. */
export function writeGroup(writer: SvgFileWriter, node: GroupNode | LayerNode, depth: number): Markup {
  if (node.type === 'group' && node.clip && node.children.length) return writeClipGroup(writer, node, depth);
  return composited(writer, node, depth, (id, attributes, at) => {
    const says = Object.keys(lastingFieldsOf(writer.withoutRepeats(node))).length > 0;
    const isIdle = node.type === 'group' && !id && !attributes && !says;
    // A group without any effect is omitted if it was generated, or in a minified file if it has a single
    // child.
    const isNeeded = !isIdle || !(isVirtualId(node.id) || (writer.minify && node.children.length === 1));
    if (!isNeeded) return groupContents(writer, node, node.children, at);
    return group(writer, id + attributes, groupContents(writer, node, node.children, at + 1), at);
  });
}

/** Writes a group whose last child clips the others. The stroke of the clipping path is drawn above them. */
function writeClipGroup(writer: SvgFileWriter, node: GroupNode, depth: number): Markup {
  const others = node.children.slice(0, -1);
  const clip = writer.doc.get(node.children[others.length]);
  const clipId = clip && clipDef(writer, clip);
  if (!clipId) return '';
  const border = borderOf(clip);
  if (blendsThrough(writer.doc, node)) {
    const around = writer.memberClips.get(node) ?? [];
    writer.memberClips.set(node, [...around, clipId]);
    return composited(writer, node, depth, (id, attributes, at) => {
      const content = groupContents(writer, node, others, at + 1);
      const line = border && clipped(writer, around, '', depth => writePath(writer, border, depth), at + 1);
      return group(writer, id + attributes, content + (line ?? ''), at);
    });
  }
  // Some programs would let clipped contents blend with the artwork below.
  const isOpen = !blendAttr(node) && holdsBlending(writer.doc, others);
  const clipping = ` clip-path="url(#${clipId})"${isOpen ? ' style="isolation:isolate"' : ''}`;
  if (!border && !hasDrawnEffects(node))
    return composited(writer, node, depth, (id, attributes, at) =>
      group(writer, id + clipping + attributes, groupContents(writer, node, others, at + 1), at),
    );
  // The filter must apply to the clipped result.
  return composited(writer, node, depth, (id, attributes, at) => {
    const content = group(writer, clipping, groupContents(writer, node, others, at + 2), at + 1);
    if (!border) return around(writer, id + attributes, content, at);
    return group(writer, id + attributes, content + writePath(writer, border, at + 1), at);
  });
}

/** Returns the stroke of a clipping path as a path of its own; null if it has none. */
function borderOf(clip: Node): PathNode | null {
  const path = unbaked(clip);
  if (!isPathOrCompound(path) || path.hidden || !path.stroke || !(path.strokeWidth > 0)) return null;
  const bare = { name: '', fill: null, opacity: 1, blendMode: 'normal', effects: [], appearance: undefined };
  return { ...path, ...bare, arrowStart: null, arrowEnd: null } as PathNode;
}
