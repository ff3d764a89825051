import { escapeMarkup } from '../base/escape-markup';
import { invertMatrix, multiplyMatrix, translateMatrix } from '../core/geometry/matrix';
import type { Matrix, Rect } from '../core/geometry/types';
import { FITTING_REGION, FilterSpace, type PlacedFilter } from '../engines/filters/svg/filter-space';
import { type FilterPart, type FilterPrimitive, filterNumber } from '../engines/filters/svg/svg-filter';
import type { Markup, SvgWriter } from '../io/export-hooks';

export interface WrittenSvgFilter {
  id: string;
  /** The coordinate system for the filtered element, and its inverse. Null if it is that of the file. */
  space: { to: Matrix; back: Matrix } | null;
}

/** The child elements that are written. All others are left out. */
const PARTS = /^fe(Func[RGBA]|MergeNode|DistantLight|PointLight|SpotLight)$/;
const PLACES = ['x', 'y', 'width', 'height'];

/**
 * Adds a filter to the definitions of a file. `bounds` are those of the object along the axes of the filter.
 * Only writes parsed data, so that scripts and other unsafe markup never reach the file.
 */
export function writeSvgFilter(
  writer: SvgWriter,
  name: string,
  placed: PlacedFilter,
  bounds: Rect,
  axes: Matrix | null = null,
): WrittenSvgFilter {
  const { filter, scale, box } = placed;
  // In filter units, relative to the corner of the object.
  const size = { x: 0, y: 0, w: bounds.w / scale, h: bounds.h / scale };
  const space = new FilterSpace(placed, { k: 1 / scale, ox: 0, oy: 0, bounds: size });
  const corner = writer.map(bounds.x, bounds.y);
  // Noise depends on the position, and all lengths depend on the size of the units.
  const isOwn = !!axes || scale !== 1 || filter.steps.some(({ type }) => type === 'feTurbulence');
  const origin = isOwn ? { x: box?.x ?? 0, y: box?.y ?? 0 } : corner;
  const at = ({ x, y, w, h }: Rect) =>
    ` x="${writer.n(origin.x + x)}" y="${writer.n(origin.y + y)}" width="${writer.n(w)}" height="${writer.n(h)}"`;
  const isInBox = filter.attrs.primitiveUnits === 'objectBoundingBox';

  const part = ({ type, attrs }: FilterPart): Markup => {
    const moved = { ...attrs };
    if (!isInBox && /^fe(Point|Spot)Light$/.test(type)) {
      for (const [key, axis] of [
        ['x', 'x'],
        ['y', 'y'],
        ['pointsAtX', 'x'],
        ['pointsAtY', 'y'],
      ] as const)
        if (attrs[key] !== undefined || !key.startsWith('points'))
          moved[key] = writer.n(origin[axis] + space.place(filterNumber(attrs[key]), axis) + 0.5);
    }
    return `<${type}${attributes(moved)}/>`;
  };
  const areas = space.areas();
  const step = (each: FilterPrimitive, index: number): Markup => {
    // Images in filters aren't supported, so they are replaced with a transparent fill.
    if (each.type === 'feImage')
      return `<feFlood flood-opacity="0"${attributes({ result: each.attrs.result ?? '' })}/>`;
    const isPlaced = !isInBox && PLACES.some(key => each.attrs[key]);
    const own = isPlaced ? withoutPlaces(each.attrs) : each.attrs;
    const place = isPlaced ? at(areas[index]) : '';
    const parts = each.children.filter(({ type }) => PARTS.test(type)).map(part);
    return `<${each.type}${attributes(own)}${place}${parts.length ? `>${parts.join('')}</${each.type}>` : '/>'}`;
  };
  const { filterUnits: _, ...others } = withoutPlaces(filter.attrs);
  const title = name ? `<title>${escapeMarkup(name)}</title>` : '';
  const id = writer.def(
    'f',
    own =>
      `${writer.nl(2)}<filter id="${own}" filterUnits="userSpaceOnUse"${at(space.region)}${attributes(others)}>` +
      `${title}${filter.steps.map(step).join('')}</filter>`,
  );
  if (!isOwn) return { id, space: null };
  const [dx, dy] = [bounds.x - origin.x * scale, bounds.y - origin.y * scale];
  const upright: Matrix = [scale, 0, 0, scale, dx, dy];
  const inDocument = axes ? multiplyMatrix(axes, upright) : upright;
  const to = multiplyMatrix(translateMatrix(-writer.ox, -writer.oy), inDocument);
  return { id, space: { to, back: invertMatrix(to) } };
}

function withoutPlaces(attrs: FilterPart['attrs']): FilterPart['attrs'] {
  return Object.fromEntries(Object.entries(attrs).filter(([name]) => !PLACES.includes(name)));
}

/** Writes the safe attributes of a filter. Leaves out event handlers and references to other resources. */
function attributes(attrs: FilterPart['attrs']): Markup {
  return Object.entries(attrs)
    .filter(([name, value]) => value && isHarmless(name, value))
    .map(([name, value]) => ` ${name}="${escapeMarkup(value)}"`)
    .join('');
}

const LEFT_OUT = new Set(['id', 'class', 'href', 'label', 'space', 'base', 'xmlns', 'xlink', FITTING_REGION]);

function isHarmless(name: string, value: string): boolean {
  return /^[a-z][\w-]*$/i.test(name) && !/^on/i.test(name) && !LEFT_OUT.has(name) && !/url\(/i.test(value);
}
