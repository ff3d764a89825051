import type { Node, OpacityMask } from '../../../core/document/node';
import { multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import { isMasked, type MaskArt, maskArtOf } from '../../../core/live/mask-art';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';

/** Larger than any drawing, since artwork outside of a mask's area would be hidden. */
const EVERYWHERE = ' x="-1000000" y="-1000000" width="2000000" height="2000000"';

/** Returns the `mask` attribute for a node's opacity mask; empty if it has none. */
export function maskAttr(writer: SvgFileWriter, node: Node): Markup {
  const mask = isMasked(node) && node.opacityMask!;
  const art = mask && maskArtOf(writer.doc, mask);
  return art ? ` mask="url(#${definition(writer, mask, art)})"` : '';
}

function definition(writer: SvgFileWriter, { clip, invert }: OpacityMask, art: MaskArt): string {
  const ground = `${writer.nl(3)}<rect${EVERYWHERE} fill="${clip ? '#000' : '#fff'}"/>`;
  const content = ground + artwork(writer, art);
  const shown = invert
    ? `${writer.nl(3)}<g filter="url(#${inversion(writer)})">${content}${writer.nl(3)}</g>`
    : content;
  return writer.def(
    'om',
    id =>
      `${writer.nl(2)}<mask id="${id}" maskUnits="userSpaceOnUse"${EVERYWHERE} style="mask-type:luminance">` +
      `${shown}${writer.nl(2)}</mask>`,
  );
}

function artwork(writer: SvgFileWriter, { view, root, transform }: MaskArt): Markup {
  const { ox, oy } = writer;
  const moved = multiplyMatrix(translateMatrix(-ox, -oy), multiplyMatrix(transform, translateMatrix(ox, oy)));
  const place = writer.transformAttr(moved);
  return writer.within({ doc: view, cull: false, names: false }, () => {
    const art = writer.node(writer.doc.get(root.id), place ? 4 : 3);
    return place && art ? `${writer.nl(3)}<g${place}>${art}${writer.nl(3)}</g>` : art;
  });
}

function inversion(writer: SvgFileWriter): string {
  const channels = ['R', 'G', 'B'].map(name => `<feFunc${name} type="table" tableValues="1 0"/>`);
  return writer.def(
    'fi',
    id =>
      `${writer.nl(2)}<filter id="${id}" color-interpolation-filters="sRGB"><feComponentTransfer>` +
      `${channels.join('')}</feComponentTransfer></filter>`,
  );
}
