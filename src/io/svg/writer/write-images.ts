import type { ImageNode } from '../../../core/document/node';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';
import { uprightPhoto } from './upright-photos';
import { composited } from './write-compositing';

/** Writes an image with its data; empty if the data is missing. */
export function writeImage(writer: SvgFileWriter, node: ImageNode, depth: number): Markup {
  const asset = writer.doc.assets.get(node.asset);
  if (!asset?.data) return '';
  const photo = uprightPhoto(node, asset);
  const begin = writer.pictures.begin(writer, photo, photo.data);
  const place = writer.matrixAttr(photo.transform);
  const write = (id: Markup, attributes: Markup, at: number) =>
    `${writer.nl(at)}${begin}${id}${place}${attributes}/>`;
  return composited(writer, node, depth, write, { ownSpace: true });
}
