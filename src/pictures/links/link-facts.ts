import { formatBytes } from '../../base/format-bytes';
import type { DocumentView } from '../../core/document/document-view';
import type { ImageNode } from '../../core/document/node';
import { formatLength } from '../../core/document/units';
import { imageInfo } from '../../io/foreign/image-info';
import { hasLink, isElsewhere } from './image-links';

/** Below this many pixels to the inch, people see them on paper. */
const SOFT = 150;

/** A number as the user's language writes it; "-" for what is none. */
export function formatLocaleNumber(number: number, decimals = 0): string {
  return Number.isFinite(number)
    ? number.toLocaleString(undefined, { maximumFractionDigits: decimals })
    : '-';
}

/** What is known of a picture, as labels with their values. */
export function linkFacts(
  doc: DocumentView,
  node: ImageNode,
  changed?: ReadonlySet<string>,
): [label: string, value: string][] {
  const info = imageInfo(doc, node);
  const { pixels, placed, ppi, scale, rotation, bytes, location } = info;
  const { units = 'pt' } = doc.root;
  const length = (points: number) => {
    const value = Number(formatLength(points, units, { suffix: false, digits: 6 }));
    return `${formatLocaleNumber(value, units === 'pt' || units === 'px' ? 1 : 2)} ${units}`;
  };
  const both = ({ x, y }: { x: number; y: number }, sign: string, decimals: number, apart: number) => {
    const [across, down] = [x, y].map(value => `${formatLocaleNumber(value, decimals)}${sign}`);
    return Math.abs(x - y) > apart ? [across, down] : [across];
  };
  const resolution = both(ppi, '', 0, 0.5).join(' x ');
  const held = hasLink(node) ? 'Linked and embedded' : 'Embedded';
  const status = isElsewhere(doc, node) ? 'Linked, not in the document' : held;
  return [
    ['Name', info.name],
    ['Format', info.format],
    ['Pixels', `${formatLocaleNumber(pixels.w)} x ${formatLocaleNumber(pixels.h)} px`],
    ['Placed Size', `${length(placed.w)} x ${length(placed.h)}`],
    ['Resolution', `${resolution} ppi`],
    ['Scale', both(scale, '%', 1, 0.05).join(' x ')],
    ['Rotation', `${formatLocaleNumber(rotation, 2)}°`],
    ['File Size', bytes ? formatBytes(bytes) : '-'],
    ['Status', info.missing ? 'Missing image data' : status],
    ...(location ? ([['Location', location]] as [string, string][]) : []),
    ...(changed?.has(node.id)
      ? ([['Note', 'The linked file changed: choose Update Link.']] as [string, string][])
      : []),
    ...(ppi.x > 0 && ppi.x < SOFT
      ? ([['Note', 'Below 150 ppi: may print soft.']] as [string, string][])
      : []),
  ];
}
