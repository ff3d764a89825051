import { getOrMake } from '../../../base/get-or-make';
import { createCompound, createGroup, createPath } from '../../../core/document/create-node';
import { newId } from '../../../core/document/ids';
import type { GroupNode, Node, PathNode, StyleFields } from '../../../core/document/node';
import type { Paint, SolidPaint } from '../../../core/document/paint-types';
import { matrixScaleFactor, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../../core/geometry/types';
import { HAIRLINE } from '../../import-tree/hairline';
import { type BuilderLayer, ImportTreeBuilder } from '../../import-tree/import-tree-builder';
import { aciColor, trueColor } from '../colors';
import { bulgePolyline, DxfPathBuilder, ellipticalArcCubics } from '../curves/path-builder';
import { type DxfDrawing, type DxfLayer, headerNumber } from '../read/parse-dxf';
import { type DxfRecord, dxfName, dxfNumber } from '../read/records';
import { HatchConverter } from './hatches';
import { MESH, POLYFACE, polyfaceEdges } from './meshes';
import { outlineOf } from './path-nodes';
import { polylineOf } from './polylines';
import { DXF_SHAPES, isStoredOnly } from './shapes';
import { mtextNodeOf, textNodeOf } from './text-nodes';
import { type DxfTraits, traitsOf } from './traits';
import { planeMatrix } from './world-matrix';

/** Values that an object takes from the block or group around it. */
export interface DxfContext {
  /** The ids of the group that the object is added to; absent on a layer. */
  group?: string[];
  /** For objects whose color is that of their block. */
  blockColor?: string;
  /** For objects on layer "0" of a block, which take on the block's layer. */
  layer?: string;
  /** The layer of the group. */
  groupLayer?: string;
}

export interface OutlineLook {
  /** Fills the outlines with the object's color, or with `paint`, instead of drawing them as lines. */
  filled?: boolean;
  paint?: Paint | null;
  fillRule?: 'nonzero' | 'evenodd';
  /** The stroke style; absent means that of the object. */
  style?: Partial<StyleFields>;
}

const MOST_NODES = 300_000;
/**
 * Limits the work for a file, in pairs read, since blocks can refer to each other endlessly. Each object
 * costs `VISIT` more.
 */
const MOST_WORK = 50_000_000;
const VISIT = 100;
const DEEPEST_BLOCK = 16;

const TOO_LARGE = 'The drawing is too large; only its first objects were imported.';
const REFERENCED_IMAGES =
  'Referenced images (IMAGE entities) are not embedded in DXF files and were skipped.';
/** The width in points of lines that don't state one. */
const USUAL_WIDTH = 0.5;
const POINTS_PER_WEIGHT = 72 / 2540;

const IGNORED = new Set(['ATTDEF', 'VIEWPORT', 'SEQEND', 'VERTEX']);

const DEFAULT_LAYER: Omit<DxfLayer, 'name'> = {
  color: '#000000',
  opacity: 1,
  hidden: false,
  locked: false,
  ltype: 'CONTINUOUS',
  lineweight: -3,
};

export interface UsedLayer {
  /** The layer of the drawing, with the values that objects take from it. */
  source: DxfLayer;
  /** The layer that nodes are added to. */
  target: BuilderLayer;
  hasAreas: boolean;
  /** The sum of the places of its objects in the drawing order. */
  drawnAt: number;
  count: number;
}

/** Converts the objects of one drawing to nodes. */
export class DxfEntityConverter {
  private readonly drawing: DxfDrawing;
  readonly out = new ImportTreeBuilder();
  readonly warnings = new Set<string>();
  readonly families: readonly string[];
  readonly hatches = new HatchConverter(this);
  readonly skipped = new Set<string>();
  /** The ids of objects on the same hidden layer as their group, which is enough to hide them. */
  readonly hiddenWithGroup = new Set<string>();
  private count = 0;
  private work = 0;
  readonly layers = new Map<string, UsedLayer>();
  private readonly paints = new Map<string, SolidPaint>();
  private readonly strokes = new Map<string, Partial<StyleFields>>();
  private readonly fills = new Map<Paint, Partial<StyleFields>>();
  /** A path for each style, which is copied for speed. */
  private readonly templates = new Map<Partial<StyleFields>, PathNode>();
  private readonly dashScale: number;
  private last: { entity?: DxfRecord; traits?: DxfTraits } = {};

  constructor(drawing: DxfDrawing, families: readonly string[]) {
    this.drawing = drawing;
    this.families = families;
    this.dashScale = headerNumber(drawing, '$LTSCALE', 40, 1) || 1;
  }

  /** Returns the properties of an object. Cached, since they are usually read several times in a row. */
  private traits(entity: DxfRecord): DxfTraits {
    if (this.last.entity !== entity) this.last = { entity, traits: traitsOf(entity) };
    return this.last.traits!;
  }

  private layerNameOf(entity: DxfRecord, context: DxfContext): string {
    const { layer } = this.traits(entity);
    return layer === '0' ? (context.layer ?? layer) : layer;
  }

  private onPlane(entity: DxfRecord, matrix: Matrix): Matrix {
    const plane = this.traits(entity).tilted ? planeMatrix(entity) : null;
    return plane ? multiplyMatrix(matrix, plane) : matrix;
  }

  /** Counts work, which is limited. Returns false if the limit is reached. */
  spend(work: number): boolean {
    this.work += work;
    if (this.work <= MOST_WORK && this.count < MOST_NODES) return true;
    this.warnings.add(TOO_LARGE);
    return false;
  }

  /** Converts objects one by one, each as a step. Those that fail are left out with a warning. */
  *convert(entities: readonly DxfRecord[], matrix: Matrix, context: DxfContext, depth = 0): Generator<void> {
    for (const entity of entities) {
      if (!this.spend(VISIT + entity.to - entity.from + (entity.vertices?.length ?? 0))) return;
      try {
        if (this.traits(entity).invisible || isStoredOnly(entity)) continue;
        if (entity.type === 'INSERT' || entity.type === 'DIMENSION')
          yield* this.insert(entity, matrix, context, depth);
        else this.entity(entity, matrix, context);
        if (entity.attributes)
          yield* this.convert(
            entity.attributes,
            matrix,
            { ...context, ...this.within(entity, context) },
            depth,
          );
      } catch {
        this.warnings.add('Some entities could not be read and were skipped.');
      }
      yield;
    }
  }

  /** Returns the values that a block passes on to its objects and attributes. */
  private within(entity: DxfRecord, context: DxfContext): DxfContext {
    return { blockColor: this.colorOf(entity, context), layer: this.layerNameOf(entity, context) };
  }

  private entity(entity: DxfRecord, matrix: Matrix, context: DxfContext): void {
    const { type } = entity;
    const shape = Object.hasOwn(DXF_SHAPES, type) ? DXF_SHAPES[type](entity) : null;
    const look = () => ({ families: this.families, fill: this.solid(this.colorOf(entity, context)) });
    if (shape) {
      const { path, filled, planar } = shape;
      this.emitPaths([path], entity, planar ? this.onPlane(entity, matrix) : matrix, context, { filled });
    } else if (type === 'POLYLINE' && dxfNumber(entity, 70) & (MESH | POLYFACE))
      this.emitPaths(polyfaceEdges(entity), entity, matrix, context);
    else if (type === 'LWPOLYLINE' || type === 'POLYLINE') this.polyline(entity, matrix, context);
    else if (type === 'POINT') this.point(entity, matrix, context);
    else if (type === 'HATCH') this.hatches.hatch(entity, this.onPlane(entity, matrix), context);
    else if (type === 'TEXT' || type === 'ATTRIB')
      this.addText(textNodeOf(entity, this.onPlane(entity, matrix), look()), entity, context);
    else if (type === 'MTEXT') this.addText(mtextNodeOf(entity, matrix, look()), entity, context);
    else if (type === 'IMAGE') this.warnings.add(REFERENCED_IMAGES);
    else if (!IGNORED.has(type)) this.skipped.add(type);
  }

  /** Converts the copies of a block to a group. */
  private *insert(entity: DxfRecord, outer: Matrix, context: DxfContext, depth: number): Generator<void> {
    const block = this.drawing.blocks.get(dxfName(entity, 2));
    const isInsert = entity.type === 'INSERT';
    // Some programs only write the measured points of a dimension, and not its drawing.
    if (!block?.entities.length && !isInsert) this.skipped.add(entity.type);
    if (!block?.entities.length || depth > DEEPEST_BLOCK) return;
    // For dimensions, these codes mean other things, so their block is drawn without a transform.
    const number = (code: number, missing: number) => (isInsert ? dxfNumber(entity, code, missing) : missing);
    const matrix = isInsert ? this.onPlane(entity, outer) : outer;
    const angle = (number(50, 0) * Math.PI) / 180;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    const [x, y, sx, sy] = [number(10, 0), number(20, 0), number(41, 1), number(42, 1)];
    const [columns, rows] = [70, 71].map(code => Math.max(1, Math.floor(number(code, 1))));
    const ids: string[] = [];
    const within = this.within(entity, context);
    const inner: DxfContext = { ...within, group: ids, groupLayer: within.layer };
    for (let i = 0; i < rows * columns && this.spend(VISIT); i++) {
      const [dx, dy] = [(i % columns) * number(44, 0), Math.floor(i / columns) * number(45, 0)];
      const place = [
        cos * sx,
        sin * sx,
        -sin * sy,
        cos * sy,
        x + cos * dx - sin * dy,
        y + sin * dx + cos * dy,
      ];
      const [baseX, baseY] = block.base;
      const local = multiplyMatrix(place as Matrix, [1, 0, 0, 1, -baseX, -baseY]);
      yield* this.convert(block.entities, multiplyMatrix(matrix, local), inner, depth + 1);
    }
    this.addGroup(ids, entity, context, { name: block.name.startsWith('*') ? '' : block.name });
  }

  private addGroup(ids: string[], entity: DxfRecord, context: DxfContext, extra?: Partial<GroupNode>): void {
    if (ids.length) this.add(createGroup(ids, extra), entity, context);
  }

  /** Converts a polyline, which may have a width in drawing units, as conductor tracks and frames have. */
  private polyline(entity: DxfRecord, outer: Matrix, context: DxfContext): void {
    const { vertices, width } = polylineOf(entity);
    const flags = dxfNumber(entity, 70);
    const isInSpace = entity.type === 'POLYLINE' && (flags & 8) !== 0;
    const matrix = isInSpace ? outer : this.onPlane(entity, outer);
    const usual = this.strokeStyle(entity, matrix, context);
    // Lines with their own width have butt caps and miter joins.
    const own = { ...SHARP, strokeWidth: width * matrixScaleFactor(matrix) };
    const style = width > 0 ? { ...usual, ...own } : usual;
    this.emitPaths([bulgePolyline(vertices, (flags & 1) !== 0)], entity, matrix, context, { style });
  }

  private point(entity: DxfRecord, matrix: Matrix, context: DxfContext): void {
    // The measured points of dimensions lie on this layer and belong to no drawing.
    if (this.layerNameOf(entity, context).toUpperCase() === 'DEFPOINTS') return;
    const radius = USUAL_WIDTH / (matrixScaleFactor(matrix) || 1);
    const [x, y] = [dxfNumber(entity, 10), dxfNumber(entity, 20)];
    const { start, segments } = ellipticalArcCubics(x, y, radius, radius, 0, 0, 2 * Math.PI);
    const dot = new DxfPathBuilder(...start).add(segments).close();
    this.emitPaths([dot], entity, matrix, context, { filled: true });
  }

  private addText(node: Node | null, entity: DxfRecord, context: DxfContext): void {
    if (node) this.add(node, entity, context);
  }

  /** Creates one node from outlines: a path, or a compound path if there are several. */
  emitPaths(
    paths: readonly (DxfPathBuilder | null)[],
    entity: DxfRecord,
    matrix: Matrix,
    context: DxfContext,
    look: OutlineLook = {},
  ): void {
    const outlines = paths.flatMap(path => {
      if (!path) return [];
      const outline = outlineOf(path, matrix);
      const { anchors } = outline;
      if (anchors.length === 1 && !look.filled) anchors.push({ ...anchors[0] });
      return anchors.length > 1 ? [outline] : [];
    });
    if (!outlines.length) return;
    const style = look.filled
      ? this.fillStyle(look.paint ?? this.solid(this.colorOf(entity, context)))
      : (look.style ?? this.strokeStyle(entity, matrix, context));
    if (outlines.length === 1) {
      this.add(this.path(outlines[0], style), entity, context);
      return;
    }
    const parts = outlines.map(outline => this.out.add(this.path(outline, UNPAINTED)));
    this.count += parts.length;
    const { fillRule = 'evenodd' } = look;
    this.add(createCompound(parts, style, { fillRule }), entity, context);
  }

  /** Adds a node to its group or layer. Inside a block, objects on a hidden layer are hidden individually. */
  add(made: Node, entity: DxfRecord, context: DxfContext): void {
    const used = this.layerOf(entity, context);
    const { source, target: layer } = used;
    const opacity = this.traits(entity).opacity ?? source.opacity;
    // Members of a group already have the opacity.
    const node = opacity < 1 && made.type !== 'group' ? { ...made, opacity } : made;
    this.count++;
    if (context.group) {
      context.group.push(this.out.add(layer.hidden ? { ...node, hidden: true } : node));
      if (layer.hidden && this.layerNameOf(entity, context) === context.groupLayer)
        this.hiddenWithGroup.add(node.id);
      return;
    }
    used.hasAreas ||= this.isArea(node);
    used.drawnAt += this.out.nodes.size;
    used.count++;
    this.out.setLayer(layer);
    this.out.push(this.out.add(node));
  }

  /** Returns whether a node is or contains a filled area. */
  private isArea({ fill, children, type }: Node): boolean {
    const isFilled = !!fill && fill.type !== 'pattern' && (type === 'path' || type === 'compound');
    return isFilled || !!children?.some(id => this.isArea(this.out.nodes.get(id)!));
  }

  private layerOf(entity: DxfRecord, context: DxfContext): UsedLayer {
    const name = this.layerNameOf(entity, context);
    let layer = this.layers.get(name);
    if (!layer) {
      const source = this.drawing.layers.get(name) ?? { ...DEFAULT_LAYER, name };
      const target = this.out.layerFor(`dxf:${name}`, name === '0' ? 'Layer 0' : name, source);
      this.layers.set(name, (layer = { source, target, hasAreas: false, drawnAt: 0, count: 0 }));
    }
    return layer;
  }

  colorOf(entity: DxfRecord, context: DxfContext): string {
    const { trueColor: own, color: index } = this.traits(entity);
    if (own !== null) return trueColor(own);
    if (index !== BY_LAYER && index !== BY_BLOCK) return aciColor(Math.abs(index));
    const ofBlock = index === BY_BLOCK ? context.blockColor : undefined;
    return ofBlock ?? this.layerOf(entity, context).source.color;
  }

  /** Returns the paint for a color. Objects of the same color share it. */
  solid(color: string): SolidPaint {
    return getOrMake(this.paints, color, () => ({ type: 'solid', color }));
  }

  private path({ anchors, closed }: Subpath, style: Partial<StyleFields>): PathNode {
    const template = getOrMake(this.templates, style, () => createPath([], false, style));
    return { ...template, id: newId('p'), anchors, closed };
  }

  private fillStyle(fill: Paint): Partial<StyleFields> {
    return getOrMake(this.fills, fill, () => ({ ...FILLED, fill }));
  }

  /** Returns the stroke style of an object. Objects with equal styles share the record. */
  strokeStyle(entity: DxfRecord, matrix: Matrix, context: DxfContext): Readonly<Partial<StyleFields>> {
    const { source: layer } = this.layerOf(entity, context);
    const color = this.colorOf(entity, context);
    const strokeWidth = this.widthOf(entity, layer);
    const dash = this.dashOf(entity, layer, matrix);
    const key = `${color} ${strokeWidth} ${dash.join()}`;
    let style = this.strokes.get(key);
    if (!style) {
      const ends = isOfDashes(dash) ? { ...ROUND, strokeCap: 'butt' as const } : ROUND;
      style = { ...ends, fill: null, stroke: this.solid(color), strokeWidth, dash };
      this.strokes.set(key, style);
    }
    return style;
  }

  /** Returns the line width in document points, which doesn't depend on the drawing's scale. */
  private widthOf(entity: DxfRecord, { lineweight }: DxfLayer): number {
    const own = this.traits(entity).lineweight;
    const weight = own === -1 ? lineweight : own;
    if (weight === 0) return HAIRLINE;
    return weight > 0 ? weight * POINTS_PER_WEIGHT : USUAL_WIDTH;
  }

  private dashOf(entity: DxfRecord, layer: DxfLayer, matrix: Matrix): number[] {
    const { lineType, dashScale } = this.traits(entity);
    const elements = this.drawing.ltypes.get(lineType === 'BYLAYER' ? layer.ltype.toUpperCase() : lineType);
    if (!elements?.some(Boolean)) return SOLID;
    const factor = this.dashScale * dashScale * (matrixScaleFactor(matrix) || 1);
    return elements.map(length => Math.abs(length * factor) || DOT);
  }
}

const [BY_BLOCK, BY_LAYER] = [0, 256];
const DOT = 0.01;
const SOLID: number[] = [];
const UNPAINTED = { fill: null, stroke: null };
const FILLED = { stroke: null, strokeWidth: 1 };
/**
 * Returns whether a pattern consists of dashes only. These need butt caps, since round ones would make them
 * longer and close the gaps of wide lines. Dots need round caps.
 */
function isOfDashes(dash: readonly number[]): boolean {
  return dash.length > 0 && dash.every(length => length > DOT);
}

const ROUND = { strokeCap: 'round', strokeJoin: 'round' } as const;
/** CAD programs cut off sharp corners of wide lines. */
const SHARP = { strokeCap: 'butt', strokeJoin: 'miter', miterLimit: 4 } as const;
