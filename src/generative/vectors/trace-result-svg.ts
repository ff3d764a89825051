/*
 * Writes a traced picture as a standalone SVG string and wraps such text in a data URL. Each shape
 * becomes one path element, and its attribute values are escaped on the way into the markup.
 */
import { escapeMarkup } from '../../base/escape-markup';
import type { TracedShape, TraceResult } from '../../engines/tracing/trace-result';

/** Returns a traced picture on white as SVG text, for thumbnails. */
export function traceResultSvg({ w, h, shapes, seams = [] }: TraceResult): string {
  const ground = element('rect', { width: w, height: h, fill: '#ffffff' });
  // Later elements paint over earlier ones, so seams come first and stay beneath the shapes.
  const drawn = [...seams, ...shapes].map(shape => element('path', shapeAttributes(shape)));
  const attributes = attributeText({ xmlns: 'http://www.w3.org/2000/svg', viewBox: `0 0 ${w} ${h}` });
  return `<svg${attributes}>${ground}${drawn.join('')}</svg>`;
}

export function svgDataUrl(text: string): string {
  // Encoding is needed because a bare # as in #ffffff would start the URL's fragment and cut off
  // the picture.
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(text)}`;
}

function shapeAttributes(shape: TracedShape): Record<string, string | number> {
  if ('f' in shape) return { fill: shape.f, 'fill-rule': 'evenodd', d: shape.d };
  // A stroke width that is missing, zero or not a number becomes 1.
  return {
    fill: 'none',
    stroke: shape.s,
    'stroke-width': Number(shape.sw) || 1,
    'stroke-linecap': 'round',
    'stroke-linejoin': 'round',
    d: shape.d,
  };
}

const element = (name: string, attributes: Record<string, string | number>): string =>
  `<${name}${attributeText(attributes)}/>`;

const attributeText = (attributes: Record<string, string | number>): string =>
  Object.entries(attributes)
    .map(([name, value]) => ` ${name}="${escapeMarkup(String(value))}"`)
    .join('');
