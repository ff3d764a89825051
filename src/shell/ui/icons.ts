import { ICON_SET } from './icon-set.generated';
import { PROGRAM_ICONS } from './program-icons';

export type IconTag = 'path' | 'rect' | 'circle' | 'ellipse' | 'line' | 'polyline';

/**
 * A drawing on a grid of 24 by 24 units, y downwards. Elements are outlines in the text colour unless they say
 * otherwise.
 */
export type IconDrawing = readonly (readonly [IconTag, Readonly<Record<string, string>>])[];

/** The program's own drawings and those that features add. */
export const OWN_ICONS: Record<string, IconDrawing> = { ...PROGRAM_ICONS };

/** Adds drawings by name. They win over those already there and over the general icon set. */
export function addIcons(drawings: Readonly<Record<string, IconDrawing>>): void {
  Object.assign(OWN_ICONS, drawings);
}

const SVG = 'http://www.w3.org/2000/svg';
const OUTLINE = {
  viewBox: '0 0 24 24',
  fill: 'none',
  stroke: 'currentColor',
  'stroke-width': '1.75',
  'stroke-linecap': 'round',
  'stroke-linejoin': 'round',
  'aria-hidden': 'true',
  focusable: 'false',
};

/** A new picture of the named drawing; an unknown name shows a dashed square. The control around it has the label. */
export function icon(name: string, size = 16, classNames = ''): SVGSVGElement {
  const svg = document.createElementNS(SVG, 'svg');
  setAttributes(svg, { ...OUTLINE, width: String(size), height: String(size) });
  svg.setAttribute('class', classNames ? `icon ${classNames}` : 'icon');
  for (const [tag, attributes] of drawingOf(name)) {
    const element = document.createElementNS(SVG, tag);
    setAttributes(element, attributes);
    svg.append(element);
  }
  return svg;
}

function drawingOf(name: string): IconDrawing {
  if (Object.hasOwn(OWN_ICONS, name)) return OWN_ICONS[name]!;
  if (Object.hasOwn(ICON_SET, name)) return ICON_SET[name]!;
  return ICON_SET['square-dashed']!;
}

function setAttributes(element: Element, attributes: Readonly<Record<string, string>>): void {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
}
