import { loadOnce } from '../../base/load-once';
import { FIRST_ICONS } from './icon-drawings/first-icons.generated';
import { PROGRAM_ICONS } from './icon-drawings/program-icons';
import { svgElement } from './svg-element';

export type IconTag = 'path' | 'rect' | 'circle' | 'ellipse' | 'line' | 'polyline';

/**
 * An icon on a grid of 24 by 24 units. Elements are drawn as outlines in the text color, unless their
 * attributes say otherwise.
 */
export type IconDrawing = readonly (readonly [IconTag, Readonly<Record<string, string>>])[];

/** The program's own icons and those of features. */
export const OWN_ICONS: Record<string, IconDrawing> = { ...PROGRAM_ICONS };

/** Adds icons by name. They replace existing ones and those of the general icon set. */
export function addIcons(drawings: Readonly<Record<string, IconDrawing>>): void {
  Object.assign(OWN_ICONS, drawings);
}

/** The general icon set, without the icons of the empty window. */
const iconSet = loadOnce(() => import('./icon-drawings/icon-set.generated'));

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
 * Creates an icon, or a dashed square for unknown names. Icons have no label, so the control needs one. Icons
 * of the general set may appear with a delay while the set is loading.
 */
export function icon(name: string, size = 16, classNames = ''): SVGSVGElement {
  const svg = svgElement('svg', {
    ...OUTLINE,
    width: size,
    height: size,
    class: classNames ? `icon ${classNames}` : 'icon',
  });
  const drawing = drawingOf(name);
  if (drawing) draw(svg, drawing);
  else
    iconSet().then(
      () => draw(svg, drawingOf(name)!),
      () => {},
    );
  return svg;
}

/** Returns undefined while the general set is loading and may contain the icon. */
function drawingOf(name: string): IconDrawing | undefined {
  const sets = [OWN_ICONS, FIRST_ICONS, iconSet.value?.ICON_SET ?? {}];
  const found = sets.find(set => Object.hasOwn(set, name))?.[name];
  return found ?? (iconSet.value && FIRST_ICONS['square-dashed']);
}

function draw(svg: SVGElement, drawing: IconDrawing): void {
  svg.append(...drawing.map(([tag, attributes]) => svgElement(tag, attributes)));
}
