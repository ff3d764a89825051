import type { DocumentView } from '../../../../core/document/document-view';
import type { Node } from '../../../../core/document/node';
import { transformAnchors } from '../../../../core/geometry/curves';
import { matrixScaleFactor, multiplyMatrix } from '../../../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../../../core/geometry/types';
import { isMasked, maskArtOf } from '../../../../core/live/mask-art';
import { hexToRgb } from '../../../../engines/paint/color';
import type { DxfExportItem, ShapeItem, TextItem } from '../collect-items';
import { dxfView } from '../dxf-view';
import type { Part } from './painted-parts';

/** An opacity mask that is made of areas, each of one color: drawings can show what it leaves. */
export interface AreaMask {
  items: readonly (ShapeItem | TextItem)[];
  /** How bright it is beside them. */
  ground: number;
  invert: boolean;
}

/** The mask of a node; null where it has none, or one that fades. `collect` lists what a document shows, or null where that isn't all. */
export function areaMaskOf(
  view: DocumentView,
  node: Node,
  collect: (art: DocumentView, root: string) => readonly DxfExportItem[] | null,
): AreaMask | null {
  const art = isMasked(node) && maskArtOf(view, node.opacityMask!);
  if (!art) return null;
  const items = collect(dxfView(art.view), art.root.id);
  if (!items?.every(item => item.kind !== 'image')) return null;
  const { clip, invert } = node.opacityMask!;
  return { items: items.map(item => moved(item, art.transform)), ground: clip ? 0 : 1, invert: !!invert };
}

function moved<I extends ShapeItem | TextItem>(item: I, matrix: Readonly<Matrix>): I {
  if (item.kind === 'text')
    return { ...item, node: { ...item.node, transform: multiplyMatrix(matrix, item.node.transform) } };
  const scale = matrixScaleFactor(matrix);
  const move = ({ anchors, closed }: Subpath) => ({ anchors: transformAnchors(anchors, matrix), closed });
  const { subpaths, filled, strokeWidth, dash, dashOffset = 0 } = item;
  return {
    ...item,
    ...{ subpaths: subpaths.map(move), filled: filled?.map(move), strokeWidth: strokeWidth * scale },
    ...{ dash: dash?.map(length => length * scale), dashOffset: dashOffset * scale },
  };
}

/** How much a mask lets through where some of its parts are, listed from the lowest. */
export function lightThrough({ ground, invert }: AreaMask, parts: readonly Part[]): number {
  let light = ground;
  for (const { item, paint, alone } of parts) {
    const { fill, stroke } = item as ShapeItem;
    const { r, g, b } = hexToRgb((paint === 'stroke' ? stroke : fill)!.color);
    light += ((0.2126 * r + 0.7152 * g + 0.0722 * b) / 255 - light) * alone;
  }
  return invert ? 1 - light : light;
}
