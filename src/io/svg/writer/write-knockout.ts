import { sharedBounds } from '../../../core/bounds/node-bounds';
import { inflateRect, rectsIntersect } from '../../../core/bounds/rects';
import type { Node } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';

/** A member of a knockout group while it is written. */
interface Member {
  node: Node;
  box: Rect;
  markup: Markup;
  /** Set once a member below refers to it. */
  id?: string;
}

/**
 * Writes the members of a knockout group, in which each member hides those below it, whatever its opacity.
 * Every member is masked with the shapes of those above it.
 */
export function writeKnockout(writer: SvgFileWriter, ids: readonly string[], depth: number): Markup {
  const members = ids.flatMap((id): Member[] => {
    const node = writer.doc.get(id);
    const markup = writer.node(node, depth + 2);
    const box = markup && sharedBounds(writer.doc, node, 'painted');
    return node && box ? [{ node, box: inflateRect(box, 1), markup }] : [];
  });
  const masks = members.map(({ box }, i) => {
    const above = members.slice(i + 1).filter(member => rectsIntersect(member.box, box));
    return above.length ? ` mask="url(#${maskWithout(writer, box, above)})"` : '';
  });
  const [outer, inner] = [writer.nl(depth), writer.nl(depth + 1)];
  return members
    .map(({ markup, id }, i) => {
      const name = id ? ` id="${id}"` : '';
      return `${outer}<g${masks[i]}>${inner}<g${name}>${markup}${inner}</g>${outer}</g>`;
    })
    .join('');
}

function maskWithout(writer: SvgFileWriter, box: Rect, above: readonly Member[]): string {
  const area = writer.boxAttrs(box);
  const shapes = above.map(member => {
    member.id ??= writer.newId('k');
    const black = ` filter="url(#${blackening(writer, member)})"`;
    return `${writer.nl(3)}<g${black}><use${writer.href(`#${member.id}`)}/></g>`;
  });
  return writer.def(
    'm',
    id =>
      `${writer.nl(2)}<mask id="${id}" maskUnits="userSpaceOnUse"${area}>` +
      `${writer.nl(3)}<rect${area} fill="#fff"/>${shapes.join('')}${writer.nl(2)}</mask>`,
  );
}

/** Returns a filter that turns a member black and removes its own opacity. */
function blackening(writer: SvgFileWriter, { node, box }: Member): string {
  const { opacity = 1, knockoutShape } = node;
  const strength = knockoutShape || !(opacity > 0) ? 1 : 1 / opacity;
  const black = ['R', 'G', 'B'].map(channel => `<feFunc${channel} type="linear" slope="0"/>`).join('');
  const alpha = strength > 1 ? `<feFuncA type="linear" slope="${writer.n(strength)}"/>` : '';
  return writer.def(
    'f',
    id =>
      `${writer.nl(2)}<filter id="${id}" filterUnits="userSpaceOnUse"${writer.boxAttrs(box)}>` +
      `<feComponentTransfer>${black}${alpha}</feComponentTransfer></filter>`,
  );
}
