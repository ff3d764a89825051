import type { Markup, SvgWriter } from '../../io/export-hooks';
import type { SvgFileWriter } from '../../io/svg/writer/svg-writer';
import { composited } from '../../io/svg/writer/write-compositing';
import { type MeshNode, meshOutline } from '../mesh/mesh-node';
import { meshPngDataUrl } from '../mesh/mesh-picture';

/** SVG has no meshes: writes a picture of one, which its outline clips. */
export function writeMeshSvg(writer: SvgWriter, mesh: MeshNode, depth: number): Markup {
  const resolution = Math.max(150, writer.doc.root.rasterResolution || 0);
  const picture = meshPngDataUrl(mesh, Math.min(4, resolution / 72));
  if (!picture) return '';
  const border = writer.d([{ anchors: meshOutline(mesh), closed: true }]);
  const clip = writer.def(
    'c',
    id =>
      `${writer.nl(2)}<clipPath id="${id}">${writer.nl(3)}<path d="${border}"/>${writer.nl(2)}</clipPath>`,
  );
  const { x, y } = writer.map(picture.x, picture.y);
  const box = ` x="${writer.n(x)}" y="${writer.n(y)}" width="${writer.n(picture.w)}" height="${writer.n(picture.h)}"`;
  const image = `<image${box} preserveAspectRatio="none" clip-path="url(#${clip})"${writer.href(picture.dataUrl)}/>`;
  // The picture itself is clipped and not the group, whose shadows lie outside the mesh.
  return composited(
    writer as SvgFileWriter,
    mesh,
    depth,
    (id, attributes, at) =>
      `${writer.nl(at)}<g${id}${attributes}>${writer.nl(at + 1)}${image}${writer.nl(at)}</g>`,
  );
}
