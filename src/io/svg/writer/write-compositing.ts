import type { Node } from '../../../core/document/node';
import { blendOperation } from '../../../core/render/blend-modes';
import { holdsBlending } from '../../../core/render/blended-artwork';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';
import { effectsAttr, filterDef, splitFilterDef, type WrittenFilter } from './write-filters';
import { maskAttr } from './write-masks';

/** Returns the attributes for a node's opacity, blend mode and filter. */
export function compositingAttrs(writer: SvgFileWriter, node: Node): Markup {
  return opacityAttr(writer, node) + blendAttr(node) + filterAttr(writer, node) + effectsAttr(writer, node);
}

function opacityAttr(writer: SvgFileWriter, { opacity = 1 }: Pick<Node, 'opacity'>): Markup {
  return opacity < 1 ? ` opacity="${writer.share(opacity)}"` : '';
}

export function blendAttr(node: Node): Markup {
  const operation = blendOperation(node.blendMode);
  const isContainer = node.type === 'group' || node.type === 'layer';
  const styles = [
    ...(operation === 'source-over' ? [] : [`mix-blend-mode:${operation}`]),
    ...(isContainer && (node.isolate || node.knockout) ? ['isolation:isolate'] : []),
  ];
  return styles.length ? ` style="${styles.join(';')}"` : '';
}

function filterAttr(writer: SvgFileWriter, node: Node): Markup {
  const id = filterDef(writer, node)?.id;
  return id ? ` filter="url(#${id})"` : '';
}

/** Writes a node's element with the given attributes at a depth. */
export type WriteElement = (id: Markup, attributes: Markup, depth: number) => Markup;

/**
 * Writes an element with the id and the compositing attributes of its node. Adds groups if one element can't
 * have all of them: a filter uses the coordinate space of its element, which for texts and images isn't the
 * document's (`ownSpace`); a shadow only shows through an object if opacity is applied before the filter; and
 * nothing blends through a masked element.
 */
export function composited(
  writer: SvgFileWriter,
  node: Node,
  depth: number,
  write: WriteElement,
  { ownSpace = false } = {},
): Markup {
  const id = writer.nameOf(node);
  const hooks = writer.hookAttrs(node);
  const { filter, blended } = splitFilterDef(writer, node);
  const opacity = opacityAttr(writer, node);
  // Effects apply to the isolated object, so its members must not blend with a shadow that is written
  // separately.
  const isolate = blended.length > 0 && holdsBlending(writer.doc, node);
  const blend = blendAttr(isolate ? { ...node, isolate } : node) + effectsAttr(writer, node);
  const mask = maskAttr(writer, node);
  // Shadows and glows apply to the masked object.
  const artwork: WriteElement = mask
    ? (own, attributes, at) => around(writer, own + mask + attributes, write('', '', at + 1), at)
    : write;
  const isApart = ownSpace || !!mask;
  if (!blended.length)
    return filtered(writer, depth, artwork, { id, opacity, rest: blend + hooks, filter, isApart });

  const clips = writer.partClips.get(node) ?? [];
  writer.partClips.delete(node);
  const name = writer.newId('a');
  const named: WriteElement = (_, attributes, at) => {
    if (attributes) return around(writer, attributes, named('', '', at + 1), at);
    return artwork(` id="${name}"`, '', at);
  };
  const drawn = (at: number) => filtered(writer, at, named, { id: '', opacity, rest: blend, filter });
  const object = clipped(writer, clips, blendAttr(node), drawn, depth + 1);
  if (!object) return '';
  const shadows = blended.map(({ filter, mode }) => {
    const mark = writer.hasNotes ? ' data-shadow=""' : '';
    const blending = ` style="mix-blend-mode:${mode}"`;
    const own = `${clips.length ? '' : mark}${opacity}${blending} filter="url(#${filter})"`;
    const shadow = (at: number) => `${writer.nl(at)}<g${own}><use${writer.href(`#${name}`)}/></g>`;
    return clipped(writer, clips, mark + blending, shadow, depth + 1);
  });
  return around(writer, id + hooks, shadows.join('') + object, depth);
}

interface FilteredElement {
  id: Markup;
  opacity: Markup;
  /** All other attributes. */
  rest: Markup;
  filter: WrittenFilter | null;
  /** The filter needs its own element. */
  isApart?: boolean;
}

function filtered(
  writer: SvgFileWriter,
  depth: number,
  write: WriteElement,
  { id, opacity, rest, filter, isApart }: FilteredElement,
): Markup {
  if (!filter) return write(id, opacity + rest, depth);
  const inner = filter.showsBeneath ? opacity : '';
  const outer = `${inner ? '' : opacity}${rest} filter="url(#${filter.id})"`;
  if (!inner && !isApart) return write(id, outer, depth);
  return around(writer, id + outer, write('', inner, depth + 1), depth);
}

/** Returns a group element; empty if it has no content. */
export function group(writer: SvgFileWriter, attributes: Markup, content: Markup, depth: number): Markup {
  return content && `${writer.nl(depth)}<g${attributes}>${content}${writer.nl(depth)}</g>`;
}

/**
 * Returns a `g` around the only element of an object, which can't have all of its looks itself. The mark
 * tells the importer that the document has no group there.
 */
export function around(writer: SvgFileWriter, attributes: Markup, content: Markup, depth: number): Markup {
  return group(writer, attributes + (writer.hasNotes ? ' data-around=""' : ''), content, depth);
}

/**
 * Writes an element inside several clip paths, each on its own group, since few programs support nested clip
 * paths. The outermost group gets `attributes`.
 */
export function clipped(
  writer: SvgFileWriter,
  clips: readonly string[],
  attributes: Markup,
  write: (depth: number) => Markup,
  depth: number,
): Markup {
  if (!clips.length) return write(depth);
  const [outermost, ...others] = clips;
  const content = clipped(writer, others, '', write, depth + 1);
  return around(writer, ` clip-path="url(#${outermost})"${attributes}`, content, depth);
}
