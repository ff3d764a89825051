import type { ImageNode } from '../../../core/document/node';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';
import { composited } from './write-compositing';

/** Writes a picture with its data; one whose data is missing writes nothing. */
export function writeImage(writer: SvgFileWriter, node: ImageNode, depth: number): Markup {
  const data = writer.doc.assets.get(node.asset)?.data;
  if (!data) return '';
  const begin = writer.pictures.begin(writer, node, data);
  const place = writer.matrixAttr(node.transform);
  const write = (id: Markup, attributes: Markup, at: number) =>
    `${writer.nl(at)}${begin}${id}${place}${attributes}/>`;
  return composited(writer, node, depth, write, { ownSpace: true });
}
