import type { Node } from '../../../core/document/node';
import { blendOperation } from '../../../core/render/blend-modes';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';
import { filterOf } from './write-filters';
import { maskAttr } from './write-masks';

/** How a node as a whole lies on what is beneath it: opacity, blend mode and the filter of its effects. */
export function compositingAttrs(writer: SvgFileWriter, node: Node): Markup {
  return opacityAttr(writer, node) + blendAttr(node) + filterAttr(writer, node);
}

export function opacityAttr(writer: SvgFileWriter, { opacity = 1 }: Pick<Node, 'opacity'>): Markup {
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
  const id = filterOf(writer, node)?.id;
  return id ? ` filter="url(#${id})"` : '';
}

/** Writes a node's element with some attributes at a depth. */
export type WriteElement = (id: Markup, attributes: Markup, depth: number) => Markup;

/**
 * Writes an element with the id and the compositing of its node, within a group of their own where one element can't
 * have them all: a filter measures in the space of its element, which for texts and pictures isn't the document's
 * (`ownSpace`), an object shows the shadow behind it only if it is made transparent before the filter is applied, and
 * nothing blends through an element with a mask.
 */
export function composited(
  writer: SvgFileWriter,
  node: Node,
  depth: number,
  write: WriteElement,
  { ownSpace = false, whole = true } = {},
): Markup {
  const id = writer.nameOf(node);
  const hooks = writer.hookAttrs(node);
  const filter = filterOf(writer, node);
  const opacity = whole ? opacityAttr(writer, node) : '';
  const blend = whole ? blendAttr(node) : '';
  const mask = maskAttr(writer, node);
  if (!filter) {
    if (!mask) return write(id, opacity + blend + hooks, depth);
    return around(writer, mask + blend, write(id, opacity + hooks, depth + 1), depth);
  }
  const applied = ` filter="url(#${filter.id})"`;
  const inner = filter.showsBeneath ? opacity : '';
  const outer = (inner ? '' : opacity) + blend + applied + hooks;
  if (!inner && !ownSpace && !mask) return write(id, outer, depth);
  // Shadows and glows are those of what the mask leaves.
  const element = mask
    ? around(writer, mask + inner, write('', '', depth + 2), depth + 1)
    : write('', inner, depth + 1);
  return around(writer, id + outer, element, depth);
}

/** A group around an element; nothing around nothing. */
function around(writer: SvgFileWriter, attributes: Markup, element: Markup, depth: number): Markup {
  return element && `${writer.nl(depth)}<g${attributes}>${element}${writer.nl(depth)}</g>`;
}
