import { sharedBounds } from '../../../core/bounds/node-bounds';
import type { CompoundNode, Node, PathNode } from '../../../core/document/node';
import type { Subpath } from '../../../core/geometry/types';
import { rawSubpaths } from '../../../core/live/path-effects';
import { isOpaquePaint } from '../../../core/render/paint-style';
import { arrowheadInsets, nodeArrowheadPaths, strokeAnchorsOf } from '../../../engines/paint/arrowheads';
import { unbaked, unbakedLine } from '../../baked-document';
import type { Markup } from '../../export-hooks';
import { objectAttributes, paintAttributes } from './appearance-attributes';
import { basicShape } from './basic-shapes';
import type { SvgFileWriter } from './svg-writer';
import { composited } from './write-compositing';
import { fillAttrs, strokeAttrs } from './write-paints';

/** One of the elements that a path is written as. */
interface Piece {
  /** Element name and geometry. */
  shape: Markup;
  paints: Markup;
  /** Attributes of a group around the element, if it needs one. */
  around?: Markup;
  /** The paint that the element shows, if it is only one of the two. */
  part?: 'fill' | 'stroke';
}

/**
 * Writes a path or compound path, as a single element if that can hold its fill and stroke, else as a group.
 */
export function writePath(writer: SvgFileWriter, node: PathNode | CompoundNode, depth: number): Markup {
  const subpaths = rawSubpaths(writer.doc, node);
  if (!subpaths.some(({ anchors }) => anchors.length > 1)) return '';
  const arrowheads = hasArrowheads(node) ? nodeArrowheadPaths(unbakedLine(node)) : [];
  const pieces = piecesOf(writer, node, subpaths, arrowheads);
  const write = (id: Markup, attributes: Markup, at: number): Markup => {
    const [{ shape, paints: own, around }] = pieces;
    if (pieces.length === 1 && !around) return `${writer.nl(at)}<${shape}${id}${own}${attributes}/>`;
    const isObject = writer.hasNotes && !node.appearanceItem && pieces.every(({ part }) => part);
    if (!isObject) {
      const elements = pieces.map(piece => pieceMarkup(writer, piece, at + 1));
      return `${writer.nl(at)}<g${id}${attributes}>${elements.join('')}${writer.nl(at)}</g>`;
    }
    const parts = [...new Set(pieces.map(({ part }) => part!))].map(part => {
      const shown = pieces.filter(piece => piece.part === part);
      const own = paintAttributes(unbaked(node), part);
      if (shown.length === 1) return pieceMarkup(writer, shown[0], at + 1, own);
      const elements = shown.map(piece => pieceMarkup(writer, piece, at + 2));
      const inner = `${elements.join('')}${writer.nl(at + 1)}`;
      return `${writer.nl(at + 1)}<g${own}>${inner}</g>`;
    });
    const whole = `${id}${attributes}${objectAttributes(writer, subpaths)}`;
    return `${writer.nl(at)}<g${whole}>${parts.join('')}${writer.nl(at)}</g>`;
  };
  return composited(writer, node, depth, write);
}

function pieceMarkup(
  writer: SvgFileWriter,
  { shape, paints, around }: Piece,
  depth: number,
  attributes: Markup = '',
): Markup {
  if (!around) return `${writer.nl(depth)}<${shape}${paints}${attributes}/>`;
  const element = `${writer.nl(depth + 1)}<${shape}${paints}/>`;
  return `${writer.nl(depth)}<g${around}${attributes}>${element}${writer.nl(depth)}</g>`;
}

function piecesOf(
  writer: SvgFileWriter,
  node: PathNode | CompoundNode,
  subpaths: readonly Subpath[],
  arrowheads: readonly Subpath[],
): Piece[] {
  const shape = basicShape(writer, node) ?? pathShape(writer, subpaths);
  const fill: Piece = {
    part: 'fill',
    shape,
    paints: ruleAttr('fill-rule', node) + fillAttrs(writer, node, node.fill),
  };
  const stroke = strokeAttrs(writer, node);
  if (!stroke) return [fill];
  if (isOnOneSide(node)) {
    if (node.strokeAlign === 'outside' && isOpaquePaint(node.fill)) {
      // The fill covers the inner half of the stroke exactly.
      const both = strokeAttrs(writer, node, { widthScale: 2 });
      return [{ part: 'stroke', shape, paints: ` fill="none"${both}` }, fill];
    }
    const onOneSide = alignedStroke(writer, node, shape, subpaths);
    return node.fill ? [fill, onOneSide] : [onOneSide];
  }
  const { start, end } = arrowheads.length ? arrowheadInsets(unbakedLine(node)) : NO_INSETS;
  const pieces: Piece[] = [];
  if (!start && !end)
    pieces.push({ shape, paints: fill.paints + stroke, ...(!node.fill && { part: 'stroke' }) });
  else {
    const line = start || end ? pathShape(writer, [shortened(node)]) : shape;
    if (node.fill) pieces.push(fill);
    pieces.push({ part: 'stroke', shape: line, paints: ` fill="none"${stroke}` });
  }
  if (arrowheads.length) {
    const paints = fillAttrs(writer, node, node.stroke);
    pieces.push({ part: 'stroke', shape: pathShape(writer, arrowheads), paints });
  }
  return pieces;
}

/** Returns the fill or clip rule of a node; empty for the default. */
export function ruleAttr(name: 'fill-rule' | 'clip-rule', node: Node): Markup {
  return node.type === 'compound' && node.fillRule === 'evenodd' ? ` ${name}="evenodd"` : '';
}

/** Returns whether a stroke lies inside or outside of the outline. Open paths have no inside. */
function isOnOneSide(node: PathNode | CompoundNode): boolean {
  const isOpen = node.type === 'path' && !node.closed;
  return !isOpen && (node.strokeAlign === 'inside' || node.strokeAlign === 'outside');
}

function hasArrowheads({ arrowStart, arrowEnd }: PathNode | CompoundNode): boolean {
  return !!arrowStart || !!arrowEnd;
}

const NO_INSETS = { start: 0, end: 0 };

function pathShape(writer: SvgFileWriter, subpaths: readonly Subpath[]): Markup {
  return `path d="${writer.d(subpaths)}"`;
}

/** Returns the path shortened by its arrowheads, whose tips lie on its ends. */
function shortened(node: PathNode | CompoundNode): Subpath {
  return { anchors: strokeAnchorsOf(unbakedLine(node)) ?? [], closed: false };
}

/** Writes an inside or outside stroke as one of double width, of which one half is clipped off. */
function alignedStroke(
  writer: SvgFileWriter,
  node: PathNode | CompoundNode,
  shape: Markup,
  subpaths: readonly Subpath[],
): Piece {
  const part = 'stroke';
  const paints = ` fill="none"${strokeAttrs(writer, node, { widthScale: 2 })}`;
  const outline = pathShape(writer, subpaths);
  const line = writer.nl(3);
  if (node.strokeAlign === 'inside') {
    const id = writer.def(
      'c',
      own =>
        `${writer.nl(2)}<clipPath id="${own}">${line}<${outline}${ruleAttr('clip-rule', node)}/>${writer.nl(2)}</clipPath>`,
    );
    return { part, shape, paints, around: ` clip-path="url(#${id})"` };
  }
  const area = writer.boxAttrs(sharedBounds(writer.doc, node, 'painted')!);
  const id = writer.def(
    'm',
    own =>
      `${writer.nl(2)}<mask id="${own}" maskUnits="userSpaceOnUse"${area}>${line}<rect${area} fill="#fff"/>` +
      `${line}<${outline}${ruleAttr('fill-rule', node)}/>${writer.nl(2)}</mask>`,
  );
  return { part, shape, paints, around: ` mask="url(#${id})"` };
}
