import { clamp, wholeTurn } from '../../base/numbers';
import { normalizeAngle } from '../../core/bounds/rects';
import { isPieShape } from '../../core/geometry/shapes';
import type {
  CornerRecord,
  CornerType,
  EllipseShape,
  LineShape,
  LiveShape,
  PolygonShape,
  RectShape,
  StarShape,
} from '../../core/geometry/types';
import { buildElement } from '../../shell/ui/build-element';
import { type NumberFieldOptions, numberField } from '../../shell/ui/number-field';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { iconButton, propertyRow, selectField } from '../../shell/ui/small-controls';
import { cornerOf, type ShapedPath, type ShapePatch } from './live-shape-edit';

export const CORNER_TYPE_OPTIONS: readonly { value: CornerType; label: string }[] = [
  { value: 'round', label: 'Round' },
  { value: 'inverted', label: 'Inverted Round' },
  { value: 'chamfer', label: 'Chamfer' },
];

export const ROUNDING_OPTIONS = [
  { value: 'absolute', label: 'Absolute' },
  { value: 'relative', label: 'Relative' },
] as const;

/** In the order of a rectangle's radii and corner types. */
const CORNER_NAMES = ['Top left', 'Top right', 'Bottom right', 'Bottom left'] as const;
const CORNER_CAPTIONS = ['TL', 'TR', 'BR', 'BL'];

/** Everything the fields of a shape need from their container. */
export interface ShapeFieldsContext<Shape extends LiveShape = LiveShape> {
  /** The unit of lengths. */
  unit: string;
  /** True if all corners of a rectangle are edited together. */
  linked: boolean;
  flipLinked(): void;
  node(): ShapedPath<Shape>;
  change(patch: ShapePatch, live?: boolean): void;
  changeCorners(patch: Partial<CornerRecord>, live?: boolean): void;
}

/** A control for one value of a shape. */
export interface ShapeField {
  el: HTMLElement;
  refresh?(): void;
  /** True if the field has its own row below the others. */
  row?: boolean;
}

/** Returns the fields of a shape, in order. */
export function shapeFields(context: ShapeFieldsContext): ShapeField[] {
  switch (context.node().shape.kind) {
    case 'rect':
      return rectangleFields(context as ShapeFieldsContext<RectShape>);
    case 'ellipse':
      return ellipseFields(context as ShapeFieldsContext<EllipseShape>);
    case 'polygon':
      return polygonFields(context as ShapeFieldsContext<PolygonShape>);
    case 'star':
      return starFields(context as ShapeFieldsContext<StarShape>);
    case 'line':
      return lineFields(context as ShapeFieldsContext<LineShape>);
  }
}

type Shown = () => number;
type Taken = (value: number, live: boolean) => void;

function field(options: NumberFieldOptions, shown: Shown, taken: Taken): ShapeField {
  const refresh = () => control.set(shown());
  const control = numberField({
    ...options,
    onCommit: (value, { live }) => {
      taken(value, live);
      // Show the actual value, which may have been rounded or rejected.
      refresh();
    },
  });
  return { el: control.el, refresh };
}

const length = (unit: string, options: NumberFieldOptions, shown: Shown, taken: Taken) =>
  field({ unit, min: 0, ...options }, shown, taken);

const angle = (options: NumberFieldOptions, shown: Shown, taken: Taken) =>
  field({ kind: 'angle', min: -360, max: 360, ...options }, shown, taken);

const count = (label: string, shown: Shown, taken: Taken) =>
  field({ kind: 'number', label, min: 3, max: 1000 }, shown, (value, live) =>
    taken(clamp(Math.round(value), 3, 1000), live),
  );

/** Angles are displayed counterclockwise and stored clockwise. */
function turnField(
  { node, change }: ShapeFieldsContext<RectShape | EllipseShape | PolygonShape | StarShape>,
  options: NumberFieldOptions,
): ShapeField {
  return angle(
    options,
    () => normalizeAngle(-(node().shape.angle ?? 0)),
    (value, live) => change({ angle: wholeTurn(-value) }, live),
  );
}

function boxFields(context: ShapeFieldsContext<RectShape | EllipseShape>): ShapeField[] {
  const { unit, node, change } = context;
  const side = (key: 'w' | 'h', label: string, ariaLabel: string) =>
    length(
      unit,
      { label, ariaLabel },
      () => node().shape[key],
      (value, live) => change({ [key]: Math.max(0.01, value) }, live),
    );
  return [
    side('w', 'W', 'Shape width'),
    side('h', 'H', 'Shape height'),
    turnField(context, { label: 'Shape angle', icon: 'rotate-ccw' }),
  ];
}

function rectangleFields(context: ShapeFieldsContext<RectShape>): ShapeField[] {
  const { unit, linked, flipLinked, node, change } = context;
  const link = iconButton(linked ? 'link' : 'unlink', 'Link corner radius values', flipLinked, {
    pressed: linked,
  });
  const rounding = segmentedControl(
    'Rounding',
    ROUNDING_OPTIONS,
    'absolute' as (typeof ROUNDING_OPTIONS)[number]['value'],
    value => change({ rounding: value === 'relative' ? value : undefined }),
  );
  const roundingRow: ShapeField = {
    row: true,
    el: propertyRow('Rounding', rounding.el),
    refresh: () => rounding.set(node().shape.rounding ?? 'absolute'),
  };

  if (linked) {
    const radius = length(
      unit,
      { label: 'Corner radius', icon: 'tool-rounded-rectangle' },
      () => radiiOf(node().shape)[0],
      (value, live) => change({ radii: [value, value, value, value] }, live),
    );
    const type = cornerType('Corner type', value => change(typesPatch([value, value, value, value])));
    const corners = buildElement('div.shape-corner-row', type.el, link);
    const refresh = () => type.set(typesOf(node().shape)[0]);
    return [
      ...boxFields(context),
      radius,
      { row: true, el: propertyRow('Corners', corners), refresh },
      roundingRow,
    ];
  }

  const corners = CORNER_NAMES.map((name, i): ShapeField => {
    const type = cornerType(`${name} corner type`, value =>
      change(typesPatch(typesOf(node().shape).with(i, value))),
    );
    const radius = length(
      unit,
      { label: CORNER_CAPTIONS[i], ariaLabel: `${name} corner radius` },
      () => radiiOf(node().shape)[i],
      (value, live) => change({ radii: radiiOf(node().shape).with(i, value) }, live),
    );
    const refresh = () => {
      type.set(typesOf(node().shape)[i]);
      radius.refresh!();
    };
    return { row: true, el: buildElement('div.shape-corner-row', radius.el, type.el), refresh };
  });
  const separately = buildElement(
    'div.shape-corner-row',
    link,
    buildElement('span', 'Each corner separately'),
  );
  return [...boxFields(context), ...corners, { row: true, el: separately }, roundingRow];
}

function ellipseFields(context: ShapeFieldsContext<EllipseShape>): ShapeField[] {
  const { node, change } = context;
  const opening = () => {
    const { shape } = node();
    return isPieShape(shape)
      ? { pieStart: shape.pieStart, pieEnd: shape.pieEnd }
      : { pieStart: 0, pieEnd: 0 };
  };
  const end = (key: 'pieStart' | 'pieEnd', label: string) =>
    angle(
      { label },
      () => opening()[key],
      (value, live) => change({ ...opening(), [key]: wholeTurn(value) }, live),
    );
  const fields = [...boxFields(context), end('pieStart', 'Pie start'), end('pieEnd', 'Pie end')];
  if (!isPieShape(node().shape)) return fields;
  const button = (label: string, patch: () => ShapePatch) =>
    buildElement('button.btn.small', { type: 'button', onclick: () => change(patch()) }, label);
  const buttons = buildElement(
    'div.shape-buttons',
    button('Invert Pie', () => ({ pieStart: opening().pieEnd, pieEnd: opening().pieStart })),
    button('Close Pie', () => ({ pieStart: undefined, pieEnd: undefined })),
  );
  return [...fields, { row: true, el: buttons }];
}

function polygonFields(context: ShapeFieldsContext<PolygonShape>): ShapeField[] {
  const { unit, node, change } = context;
  const perRadius = () => 2 * Math.sin(Math.PI / node().shape.sides);
  return [
    count(
      'Sides',
      () => node().shape.sides,
      (sides, live) => change({ sides }, live),
    ),
    length(
      unit,
      { label: 'Radius' },
      () => node().shape.r,
      (r, live) => change({ r }, live),
    ),
    length(
      unit,
      { label: 'Side length' },
      () => node().shape.r * perRadius(),
      (value, live) => change({ r: value / perRadius() }, live),
    ),
    turnField(context, { label: 'Angle' }),
    ...vertexFields(context),
  ];
}

function starFields(context: ShapeFieldsContext<StarShape>): ShapeField[] {
  const { unit, node, change } = context;
  const radius = (key: 'r1' | 'r2', label: string) =>
    length(
      unit,
      { label },
      () => node().shape[key],
      (value, live) => change({ [key]: value }, live),
    );
  return [
    count(
      'Points',
      () => node().shape.points,
      (points, live) => change({ points }, live),
    ),
    radius('r1', 'Radius 1'),
    radius('r2', 'Radius 2'),
    turnField(context, { label: 'Angle' }),
    ...vertexFields(context),
  ];
}

/** Returns the fields for the corners of a polygon or star, which are all rounded alike. */
function vertexFields({
  unit,
  node,
  changeCorners,
}: ShapeFieldsContext<PolygonShape | StarShape>): ShapeField[] {
  const type = cornerType('Corner type', value => changeCorners({ type: value }));
  return [
    length(
      unit,
      { label: 'Corner radius', icon: 'tool-rounded-rectangle' },
      () => cornerOf(node().anchors[0]).r,
      (r, live) => changeCorners({ r }, live),
    ),
    {
      row: true,
      el: propertyRow('Corners', type.el),
      refresh: () => type.set(cornerOf(node().anchors[0]).type),
    },
  ];
}

function lineFields({ unit, node, change }: ShapeFieldsContext<LineShape>): ShapeField[] {
  const measure = () => {
    const { x1, y1, x2, y2 } = node().shape;
    return { distance: Math.hypot(x2 - x1, y2 - y1), direction: Math.atan2(y2 - y1, x2 - x1) };
  };
  const moveEnd = (distance: number, direction: number, live: boolean) => {
    const { x1, y1 } = node().shape;
    change({ x2: x1 + distance * Math.cos(direction), y2: y1 + distance * Math.sin(direction) }, live);
  };
  return [
    length(
      unit,
      { label: 'Length' },
      () => measure().distance,
      (value, live) => moveEnd(value, measure().direction, live),
    ),
    angle(
      { label: 'Angle' },
      () => (-measure().direction * 180) / Math.PI + 0,
      (value, live) => moveEnd(measure().distance, (-value * Math.PI) / 180, live),
    ),
  ];
}

const cornerType = (label: string, onChange: (value: CornerType) => void) =>
  selectField(label, CORNER_TYPE_OPTIONS, 'round', value => onChange(value as CornerType));

/** Returns the four radii of a rectangle. It may store a single number or none. */
export function radiiOf({ radii }: RectShape): number[] {
  return CORNER_NAMES.map((_, i) => (Array.isArray(radii) ? radii[i] : radii) ?? 0);
}

export function typesOf({ cornerTypes }: RectShape): CornerType[] {
  return CORNER_NAMES.map((_, i) => cornerTypes?.[i] ?? 'round');
}

/** Only stores corner types if one of them isn't the default. */
function typesPatch(types: CornerType[]): ShapePatch {
  return { cornerTypes: types.every(type => type === 'round') ? undefined : types };
}
