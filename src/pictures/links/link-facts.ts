import { formatBytes } from '../../base/format-bytes';
import type { DocumentView } from '../../core/document/document-view';
import type { ImageNode } from '../../core/document/node';
import { formatLength } from '../../core/document/units';
import { imageInfo } from '../../io/pictures/image-info';
import { type FoundLinks, heldStatus, isElsewhere } from './image-links';

/** Below this number of pixels per inch, an image looks coarse in print. */
const SOFT = 150;

const FOUND = {
  modified: 'The linked file changed: choose Update Link.',
  missing: 'The linked file is not where it was: choose Relink.',
};

/** Formats a number for the user's language; "-" if it isn't finite. */
function formatLocaleNumber(number: number, decimals = 0): string {
  return Number.isFinite(number)
    ? number.toLocaleString(undefined, { maximumFractionDigits: decimals })
    : '-';
}

/**
 * Returns information about an image as pairs of labels and values. `placeOf` returns the displayed location
 * of a cloud file.
 */
export function linkFacts(
  doc: DocumentView,
  node: ImageNode,
  found?: FoundLinks,
  placeOf = (path: string) => path,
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
  const state = found?.get(node.id);
  const status = isElsewhere(doc, node) ? 'Linked, not in the document' : heldStatus(node);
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
    ...(location ? ([['Location', placeOf(location)]] as [string, string][]) : []),
    ...(state ? ([['Note', FOUND[state]]] as [string, string][]) : []),
    ...(ppi.x > 0 && ppi.x < SOFT
      ? ([['Note', 'Below 150 ppi: may print soft.']] as [string, string][])
      : []),
  ];
}
