import { loadOnce } from '../../base/load-once';
import { FIRST_ICONS } from './icon-drawings/first-icons.generated';
import { PROGRAM_ICONS } from './icon-drawings/program-icons';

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

/** The general set, without what the empty window shows. */
const iconSet = loadOnce(() => import('./icon-drawings/icon-set.generated'));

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

/**
 * A new picture of the named drawing; an unknown name shows a dashed square. The control around it has the label. What
 * the general set holds may be drawn a moment later, in the first seconds of the page.
 */
export function icon(name: string, size = 16, classNames = ''): SVGSVGElement {
  const svg = document.createElementNS(SVG, 'svg');
  setAttributes(svg, { ...OUTLINE, width: String(size), height: String(size) });
  svg.setAttribute('class', classNames ? `icon ${classNames}` : 'icon');
  const drawing = drawingOf(name);
  if (drawing) draw(svg, drawing);
  else
    iconSet().then(
      () => draw(svg, drawingOf(name)!),
      () => {},
    );
  return svg;
}

/** Nothing while the drawing may still come. */
function drawingOf(name: string): IconDrawing | undefined {
  const sets = [OWN_ICONS, FIRST_ICONS, iconSet.value?.ICON_SET ?? {}];
  const found = sets.find(set => Object.hasOwn(set, name))?.[name];
  return found ?? (iconSet.value && FIRST_ICONS['square-dashed']);
}

function draw(svg: SVGElement, drawing: IconDrawing): void {
  for (const [tag, attributes] of drawing) {
    const element = document.createElementNS(SVG, tag);
    setAttributes(element, attributes);
    svg.append(element);
  }
}

function setAttributes(element: Element, attributes: Readonly<Record<string, string>>): void {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
}
