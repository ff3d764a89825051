import { getOrMake } from '../../base/get-or-make';
import type { TraceResult } from '../../engines/tracing/trace-result';
import { buildElement } from '../../shell/ui/build-element';
import { svgDataUrl, traceResultSvg } from '../vectors/trace-result-svg';

const pictures = new WeakMap<TraceResult, string>();

/** Returns a traced picture as an SVG data URL. Cached for each result. */
function variationPicture(result: TraceResult): string {
  return getOrMake(pictures, result, () => svgDataUrl(traceResultSvg(result)));
}

/** Returns a button that shows a traced picture. */
export function variationTile(result: TraceResult, label: string, run: () => unknown): HTMLButtonElement {
  return buildElement(
    'button.variation-tile',
    { type: 'button', 'aria-label': label, 'data-tip': label, onclick: run },
    buildElement('img', { src: variationPicture(result), alt: '', draggable: false }),
  );
}
