/*
 * Defines the built-in templates and draws their artwork from plain rectangles, ellipses, lines
 * and text. Nothing is drawn when the module loads: each `build` creates a document, asks a
 * drawing function for objects placed relative to the artboards, and attaches them to a layer.
 * Nodes are written straight into the document's node table, so parent and child ids have to be
 * kept in step by hand. The icon grid is built separately because it needs a second layer and
 * guides.
 */
import { createLayer, createPath, createText } from '../../core/document/create-node';
import { type CreateOptions, Document } from '../../core/document/document';
import type { Artboard, Guide, LayerNode, Node, PathNode } from '../../core/document/node';
import type { SolidPaint } from '../../core/document/paint-types';
import type { CharAttrs, ParaAttrs } from '../../core/document/text-types';
import { ellipseAnchors, lineAnchors, roundedRectAnchors } from '../../core/geometry/shapes';

/** A built-in template. Sizes are in points. */
export interface Template {
  id: string;
  name: string;
  /** Describes its size. */
  note: string;
  width: number;
  height: number;
  /**
   * Returns a new document on each call, so documents from one template share no nodes.
   */
  build(documentName: string): Document;
}

/**
 * The order is the order of the cards. Sizes follow from 72 pt to the inch: 3.5 x 2 in is 252 x
 * 144, and a bleed of 9 is an eighth of an inch.
 */
export const TEMPLATES: readonly Template[] = [
  template(
    { id: 'business-card', name: 'Business Card', note: '3.5 x 2 in, front and back' },
    { width: 252, height: 144, units: 'in', artboards: 2, columns: 2, bleed: 9 },
    ([front, back]) => [...cardFront(front), ...cardBack(back)],
  ),
  template(
    { id: 'poster', name: 'Event Poster', note: '18 x 24 in' },
    { width: 1296, height: 1728, units: 'in', bleed: 9 },
    ([board]) => poster(board),
  ),
  template(
    { id: 'social-post', name: 'Social Post', note: '1080 x 1080 px' },
    { width: 1080, height: 1080, units: 'px' },
    ([board]) => socialPost(board),
  ),
  template(
    { id: 'web-banner', name: 'Web Banner', note: '1200 x 628 px' },
    { width: 1200, height: 628, units: 'px' },
    ([board]) => webBanner(board),
  ),
  iconGrid(),
];

/** Creates a template with one layer. `draw` returns its objects from bottom to top. */
function template(
  names: Pick<Template, 'id' | 'name' | 'note'>,
  settings: CreateOptions & { width: number; height: number },
  draw: (artboards: readonly Artboard[]) => Node[],
): Template {
  const { width, height } = settings;
  return {
    ...names,
    width,
    height,
    build(documentName) {
      const doc = Document.create({ ...settings, name: documentName });
      // Draws from the artboards of the finished document, so the objects follow wherever its
      // layout has put them.
      fill(doc, doc.layers[0] as LayerNode, draw(doc.artboards));
      return doc;
    },
  };
}

/** Puts objects on a layer. Needs no undo step, since the document isn't open yet. */
function fill({ nodes }: Document, layer: LayerNode, objects: readonly Node[]): void {
  // Links both ways: the layer lists the ids and each object names the layer as its parent.
  // Children the layer had before are replaced. A layer that is new to the document must also be
  // added to the root's children, as `iconGrid` does.
  nodes.set(layer.id, { ...layer, parent: 'root', children: objects.map(({ id }) => id) });
  for (const node of objects) nodes.set(node.id, { ...node, parent: layer.id } as Node);
}

/**
 * Every position starts from the artboard's own corner, which matters most for the back of the
 * card, whose artboard doesn't start at 0.
 */
function cardFront({ x, y, w, h }: Artboard): Node[] {
  const contact = 'alex@example.com\n+1 555 0100\nwww.example.com';
  return [
    rectangle('Background', x, y, w, h, '#ffffff'),
    rectangle('Accent bar', x, y, 10, h, '#3d7bfd'),
    text('Alex Morgan', x + 24, y + 52, 16, '#1f1f1f', { weight: 700 }),
    text('Product Designer', x + 24, y + 68, 9, '#4b4b4b'),
    line(x + 24, y + 84, x + 104, y + 84, '#3d7bfd'),
    text(contact, x + 24, y + 104, 7.5, '#4b4b4b'),
  ];
}

function cardBack({ x, y, w, h }: Artboard): Node[] {
  // The logo and the name are placed from the center. The circle, 44 wide, starts 22 to the left
  // of it.
  const [cx, cy] = [x + w / 2, y + h / 2];
  return [
    rectangle('Background', x, y, w, h, '#1f2a44'),
    ellipse('Logo mark', cx - 22, cy - 34, 44, 44, '#3d7bfd'),
    text('STUDIO NAME', cx, cy + 32, 10, '#ffffff', { weight: 700, align: 'center' }),
  ];
}

function poster({ x, y, w, h }: Artboard): Node[] {
  // The rule and the texts around it hang on this height, about 950 pt down a poster of 1728, so
  // they move together if it changes.
  const middle = y + 0.55 * h;
  const place = 'City Park Stage  ·  Free entry';
  // The sun reaches past the artboard at the top and right on purpose of its numbers: it starts at
  // 45% of the width and is 80% wide, so it ends at 125%. The paper comes first because later
  // objects lie above earlier ones.
  return [
    rectangle('Paper', x, y, w, h, '#f4efe6'),
    ellipse('Sun', x + 0.45 * w, y - 0.15 * w, 0.8 * w, 0.8 * w, '#ff6b4a'),
    rectangle('Rule', x + 72, middle, w - 144, 6, '#1f1f1f'),
    text('SUMMER\nSOUNDS', x + 72, middle - 220, 150, '#1f1f1f', { weight: 800 }),
    text('Open-air concerts every Friday', x + 72, middle + 72, 40, '#1f1f1f'),
    text('JUNE 12 - AUGUST 28', x + 72, y + h - 144, 48, '#ff6b4a', { weight: 700 }),
    text(place, x + 72, y + h - 90, 28, '#4b4b4b'),
  ];
}

function socialPost({ x, y, w, h }: Artboard): Node[] {
  const cx = x + w / 2;
  const claim = 'Tell your audience something\nworth sharing.';
  // The margins of 80 leave a card of 920 x 920. The button is 340 wide and starts 170 left of the
  // center, and its radius of 48 is half its height, which makes the ends round.
  return [
    rectangle('Background', x, y, w, h, '#3d7bfd'),
    rectangle('Card', x + 80, y + 80, w - 160, h - 160, '#ffffff', { radius: 48 }),
    text('Big news', cx, y + 420, 120, '#1f1f1f', { weight: 800, align: 'center' }),
    text(claim, cx, y + 540, 44, '#4b4b4b', { align: 'center' }),
    rectangle('Button', cx - 170, y + 720, 340, 96, '#1f1f1f', { radius: 48 }),
    text('Learn more', cx, y + 782, 36, '#ffffff', { weight: 600, align: 'center' }),
  ];
}

function webBanner({ x, y, w, h }: Artboard): Node[] {
  // The circle runs 100 past the right edge: it starts 420 before it and is 520 wide. The button's
  // text is centered at 202, which is 72 plus half of 260.
  return [
    rectangle('Background', x, y, w, h, '#101828'),
    ellipse('Shape', x + w - 420, y + 80, 520, 520, '#30a46c'),
    text('Launch faster', x + 72, y + 270, 84, '#ffffff', { weight: 800 }),
    text('Design, review and ship in one place.', x + 72, y + 340, 32, '#d0d5dd'),
    rectangle('Button', x + 72, y + 410, 260, 72, '#ffffff', { radius: 36 }),
    text('Get started', x + 202, y + 456, 28, '#101828', { weight: 600, align: 'center' }),
  ];
}

/** An empty layer above locked keylines, with guides at the margins and center. */
function iconGrid(): Template {
  const [width, height] = [512, 512];
  return {
    id: 'icon-grid',
    name: 'Icon Grid',
    note: '512 x 512 px with keylines',
    width,
    height,
    build(name) {
      // The spacing equals the 64 px steps of the lines in `keylineShapes`, so change both
      // together.
      const grid = { spacing: 64, subdivisions: 8 };
      const doc = Document.create({ name, width, height, grid, units: 'px' });
      const { x, y } = doc.artboards[0];
      const keylines = { ...createLayer('Keylines', '#9b6bff'), locked: true, template: true };
      // This stores the layer and its shapes, but the document doesn't list the layer until the
      // root is updated below.
      fill(doc, keylines, keylineShapes(x, y));
      // The outer guides lie 32 px from each edge, since 512 - 32 = 480, and 256 is the center.
      // Each position gives one guide per axis.
      const guides = [32, 256, 480].flatMap((at): Guide[] => [
        { axis: 'x', pos: x + at },
        { axis: 'y', pos: y + at },
      ]);
      // Children run from bottom to top, so putting the keylines first keeps the user's empty
      // layer above them.
      doc.nodes.set('root', { ...doc.root, children: [keylines.id, ...doc.root.children], guides });
      return doc;
    },
  };
}

function keylineShapes(x: number, y: number): Node[] {
  const gray = '#e0e0e0';
  // Gives 64, 128 and so on up to 448. The edges at 0 and 512 get no line.
  const steps = Array.from({ length: 7 }, (_, i) => 64 * (i + 1));
  // The radius rounds the rectangles only; `ellipse` doesn't read it.
  const pink = { stroke: '#ff3fb4', width: 2, radius: 32 };
  // The outlines are centered in the 512 px square: the portrait one is 320 x 432 with margins of
  // 96 and 40, and the landscape one swaps these numbers.
  return [
    ...steps.flatMap(at => [line(x + at, y, x + at, y + 512, gray), line(x, y + at, x + 512, y + at, gray)]),
    line(x, y, x + 512, y + 512, gray),
    line(x + 512, y, x, y + 512, gray),
    ellipse('Circle keyline', x + 32, y + 32, 448, 448, null, pink),
    rectangle('Square keyline', x + 64, y + 64, 384, 384, null, pink),
    rectangle('Portrait keyline', x + 96, y + 40, 320, 432, null, pink),
    rectangle('Landscape keyline', x + 40, y + 96, 432, 320, null, pink),
    rectangle('Safe area', x + 32, y + 32, 448, 448, null, { stroke: '#3d7bfd' }),
  ];
}

interface ShapeLook {
  radius?: number;
  stroke?: string;
  /**
   * The width of the stroke, not of the shape.
   */
  width?: number;
}

/**
 * No color gives null, which means no paint. This is how the keylines get an outline without a
 * fill.
 */
const solid = (color: string | null | undefined): SolidPaint | null =>
  color ? { type: 'solid', color } : null;

function rectangle(
  name: string,
  x: number,
  y: number,
  w: number,
  h: number,
  color: string | null,
  { radius = 0, stroke, width = 1 }: ShapeLook = {},
): PathNode {
  const radii = [radius, radius, radius, radius];
  // Describes the same rectangle as the anchors passed below, but by its center instead of its top
  // left corner. The two must agree, so both are derived from the same arguments.
  const shape = { kind: 'rect' as const, cx: x + w / 2, cy: y + h / 2, w, h, radii, angle: 0 };
  const look = { fill: solid(color), stroke: solid(stroke), strokeWidth: width };
  return createPath(roundedRectAnchors(x, y, w, h, radius), true, look, { name, shape });
}

function ellipse(
  name: string,
  x: number,
  y: number,
  w: number,
  h: number,
  color: string | null,
  { stroke, width = 1 }: ShapeLook = {},
): PathNode {
  // The arguments are the box around the ellipse, so a circle 448 wide at x = 32 has its center at
  // 256.
  const shape = { kind: 'ellipse' as const, cx: x + w / 2, cy: y + h / 2, w, h, angle: 0 };
  const look = { fill: solid(color), stroke: solid(stroke), strokeWidth: width };
  return createPath(ellipseAnchors(x, y, w, h), true, look, { name, shape });
}

function line(x1: number, y1: number, x2: number, y2: number, color: string): PathNode {
  // An open path, as `false` says, with no fill and a fixed stroke of 1.
  return createPath(lineAnchors(x1, y1, x2, y2), false, { fill: null, stroke: solid(color), strokeWidth: 1 });
}

function text(
  content: string,
  x: number,
  y: number,
  fontSize: number,
  color: string,
  { weight = 400, align = 'left' }: { weight?: CharAttrs['fontWeight']; align?: ParaAttrs['align'] } = {},
): Node {
  // `createText` is given only the paint here, so size, weight and alignment are set on a copy,
  // and its other text attributes stay as they were. For centered text the callers pass the center
  // as `x`.
  const node = createText(content, x, y, { fill: solid(color) });
  return {
    ...node,
    char: { ...node.char, fontSize, fontWeight: weight },
    para: { ...node.para, align },
  };
}
