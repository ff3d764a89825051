import type { Node } from '../../core/document/node';
import type { Anchor, Rect } from '../../core/geometry/types';
import { type MeshNode, meshOutline } from '../../engines/mesh/mesh-node';
import { meshPngDataUrl } from '../../engines/mesh/mesh-picture';
import type { Markup, SvgWriter } from '../../io/export-hooks';
import type { SvgFileWriter } from '../../io/svg/writer/svg-writer';
import { composited } from '../../io/svg/writer/write-compositing';

/** An image that replaces an object which SVG doesn't support. */
export interface StandInPicture {
  dataUrl: string;
  /** Position in the document. */
  rect: Rect;
  /** The clipping path, if there is one. */
  outline: Anchor[] | null;
}

/** Writes a mesh as an image clipped to its outline, as SVG doesn't support meshes. */
export function writeMeshSvg(writer: SvgWriter, mesh: MeshNode, depth: number): Markup {
  const resolution = Math.max(150, writer.doc.root.rasterResolution || 0);
  const picture = meshPngDataUrl(mesh, Math.min(4, resolution / 72));
  if (!picture) return '';
  const { dataUrl } = picture;
  return writeClippedPicture(writer, mesh, depth, { dataUrl, rect: picture, outline: meshOutline(mesh) });
}

export function writeClippedPicture(
  writer: SvgWriter,
  node: Node,
  depth: number,
  { dataUrl, rect, outline }: StandInPicture,
): Markup {
  const border = outline && writer.d([{ anchors: outline, closed: true }]);
  const clip =
    border &&
    writer.def(
      'c',
      id =>
        `${writer.nl(2)}<clipPath id="${id}">${writer.nl(3)}<path d="${border}"/>${writer.nl(2)}</clipPath>`,
    );
  const { x, y } = writer.map(rect.x, rect.y);
  const box = ` x="${writer.n(x)}" y="${writer.n(y)}" width="${writer.n(rect.w)}" height="${writer.n(rect.h)}"`;
  const clipping = clip ? ` clip-path="url(#${clip})"` : '';
  const image = `<image${box} preserveAspectRatio="none"${clipping}${writer.href(dataUrl)}/>`;
  // Clips only the image, as clipping the group would cut off shadows outside the object.
  return composited(
    writer as SvgFileWriter,
    node,
    depth,
    (id, attributes, at) =>
      `${writer.nl(at)}<g${id}${attributes}>${writer.nl(at + 1)}${image}${writer.nl(at)}</g>`,
  );
}
