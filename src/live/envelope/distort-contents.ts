import { frameAngleOf } from '../../core/bounds/frame-angle';
import { freeformFrameMatrix } from '../../core/bounds/freeform-frame';
import { pointsBounds, rectCenter } from '../../core/bounds/rects';
import { createCompound, createPath } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type {
  CompoundNode,
  Effect,
  ImageNode,
  Node,
  PathNode,
  Subtree,
  TextNode,
} from '../../core/document/node';
import type { FreeformPaint, Paint } from '../../core/document/paint-types';
import { makeAnchor, subpathsBounds, transformAnchors } from '../../core/geometry/curves';
import { applyMatrix, matrixScaleFactor, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point, Rect, Subpath } from '../../core/geometry/types';
import { GenerationLimitError, generationHooks } from '../../core/live/generation-count';
import { hasPathEffectType } from '../../core/live/path-effect-registry';
import { outlinesFrame } from '../../core/live/path-effects';
import {
  DISTORT_SEGMENT_BUDGET,
  distortSubpaths,
  mappingJacobian,
  type PointMapping,
} from '../../engines/distortion/distort-subpaths';
import { type MeshNode, type MeshPoint, makeMeshPoint } from '../../engines/mesh/mesh-node';
import { absoluteGradient, hasGradientVector, isGradientPaint } from '../../engines/paint/gradient';
import type { ContentGroup, ContentItem, ContentShape } from './content-items';
import { contentItemBounds } from './content-items';
import { distortFill, NO_PAINT } from './distort-fills';
import { distortMask } from './distort-mask';
import type { EnvelopeOptions } from './envelope-records';
import type { WarpedImageNode } from './warped-image';

/** Higher than for one path, but limited, because drags distort the whole envelope in each frame. */
const ENVELOPE_BUDGET = 10 * DISTORT_SEGMENT_BUDGET;

const MOST_TILES = 400;

export interface Bend {
  mapping: PointMapping;
  /** Distorts outlines in a special way instead of through `mapping`. */
  outlines?(subpaths: readonly Subpath[]): Subpath[];
  tolerance: number;
  /** The distance for measuring the derivatives of the mapping. */
  step: number;
  /** The size of the smallest bend. */
  detail?: number;
  /** The scale of strokes that don't follow the mapping. */
  strokeScale?: number;
  /** The maximum number of pattern tiles in a shape. Patterns with more stay flat. */
  mostTiles?: number;
}

/** Generates the distorted artwork of an envelope. */
export class ContentsDistortion {
  readonly doc: DocumentView;
  readonly options: EnvelopeOptions;
  /** All generated nodes by id. */
  extra = new Map<string, Node>();
  readonly mostTiles: number;
  /** The number of patterns around the current artwork. */
  patternDepth = 0;
  private readonly base: string;
  private bend: Bend & { budget: { left: number } };

  constructor(doc: DocumentView, envelope: string, options: EnvelopeOptions, bend: Bend) {
    this.doc = doc;
    this.base = envelope;
    this.options = options;
    this.mostTiles = bend.mostTiles ?? MOST_TILES;
    this.bend = { ...bend, budget: { left: ENVELOPE_BUDGET } };
  }

  /** Tells the user why a part of the artwork isn't distorted: it would exceed a limit. */
  tellOfLimit(message: string): void {
    const node = this.doc.get(this.base);
    if (node) generationHooks.exceeded?.(node, new GenerationLimitError(message));
  }

  /** Distorts an item. Returns the id of the new node, or null if nothing is left. */
  distortContentItem(item: ContentItem): string | null {
    switch (item.kind) {
      case 'shape':
        return this.shape(item);
      case 'group':
        return this.group(item);
      case 'image':
      case 'warpedImage': {
        const image = item.kind === 'image' ? this.image(item.node) : this.warpedImage(item.node);
        return image.outline.length ? this.add(image, item.source) : null;
      }
      case 'mesh':
        return this.add(this.mesh(item.node), item.source);
      case 'affine':
        return this.add(this.text(item), item.source);
    }
  }

  /** Runs `distort` with a matrix applied to the artwork first. */
  placed<T>(matrix: Readonly<Matrix>, distort: () => T): T {
    const { bend } = this;
    const { mapping, outlines, step, detail, strokeScale = 1 } = bend;
    const [a, b, c, d, e, f] = matrix;
    const scale = matrixScaleFactor(matrix) || 1;
    this.bend = {
      ...bend,
      mapping: (x, y, to) => mapping(a * x + c * y + e, b * x + d * y + f, to),
      outlines:
        outlines &&
        (subpaths =>
          outlines(subpaths.map(each => ({ ...each, anchors: transformAnchors(each.anchors, matrix) })))),
      step: step / scale,
      detail: detail && detail / scale,
      strokeScale: strokeScale * scale,
    };
    try {
      return distort();
    } finally {
      this.bend = bend;
    }
  }

  /** Distorts an item into separate artwork, not into `extra`. */
  apart(item: ContentItem): Subtree | null {
    const { extra } = this;
    this.extra = new Map();
    const root = this.distortContentItem(item);
    const nodes = [...this.extra.values()].reverse();
    this.extra = extra;
    return root === null ? null : { root, nodes };
  }

  /** Adds a generated node and returns its id. A click on it selects `source`. */
  add(node: Node, source: string): string {
    const id = newVirtualId(this.base);
    const mask = node.opacityMask && { opacityMask: distortMask(this, node.opacityMask) };
    this.extra.set(id, { ...node, ...mask, id, source, hidden: false, locked: false });
    return id;
  }

  outlines(subpaths: readonly Subpath[]): Subpath[] {
    return this.bend.outlines?.(subpaths) ?? distortSubpaths(subpaths, this.bend.mapping, this.bend);
  }

  place(x: number, y: number): Point {
    const point = { x: 0.5, y: 0.5 };
    this.bend.mapping(x, y, point);
    return point;
  }

  /** Adds distorted outlines with a style, as a path if possible and otherwise as a compound path. */
  addOutlines(look: Node, subpaths: readonly Subpath[], source: string): string {
    if (look.type === 'path' && subpaths.length === 1) {
      const [{ anchors, closed }] = subpaths;
      return this.add({ ...look, anchors, closed }, source);
    }
    const fillRule = (look.type === 'compound' && look.fillRule) || 'nonzero';
    const members = subpaths.map(({ anchors, closed }) =>
      this.add(createPath(anchors, closed, NO_PAINT), source),
    );
    const compound = { ...without(look, 'anchors', 'closed'), type: 'compound', fillRule, children: members };
    return this.add(compound as CompoundNode, source);
  }

  private shape(item: ContentShape): string | null {
    const subpaths = this.outlines(item.subpaths);
    const bounds = subpathsBounds(item.subpaths);
    if (!bounds || !subpaths.length) return null;
    const look = this.look(item, bounds);
    return (
      distortFill(this, item, { subpaths, look, bounds }) ?? this.addOutlines(look, subpaths, item.source)
    );
  }

  /** Returns the style of a shape after the distortion. Strokes are scaled; gradients are moved. */
  private look({ node, subpaths }: ContentShape, bounds: Rect): Node {
    const { distortAppearance } = this.options;
    const { shape: _, live: __, frameAngle: ___, ...plain } = node as PathNode;
    const look: Node = plain;
    const frame = () => {
      const box = outlinesFrame(subpaths, frameAngleOf(node));
      return box && freeformFrameMatrix(box);
    };
    look.fill = this.paint(node.fill, bounds, frame);
    look.stroke = this.paint(node.stroke, bounds, frame);
    look.effects = distortAppearance ? withoutPathEffects(node) : (node.effects ?? []).map(unframed);
    const scale = distortAppearance
      ? this.scaleAt(bounds.x + bounds.w / 2, bounds.y + bounds.h / 2)
      : (this.bend.strokeScale ?? 1);
    if (!(scale > 0) || Math.abs(scale - 1) <= 1e-9) return look;
    if (look.strokeWidth) look.strokeWidth *= scale;
    if (look.dash) look.dash = look.dash.map(length => length * scale);
    if (look.dashOffset) look.dashOffset *= scale;
    return look;
  }

  /**
   * Moves the ends of a gradient, which stays straight between them, or all points of a freeform gradient.
   */
  private paint(paint: Paint | null, bounds: Rect | null, frame = (): Matrix | null => null): Paint | null {
    if (paint?.type === 'freeform') return this.freeform(paint, paint.frame ?? frame());
    if (!isGradientPaint(paint)) return paint;
    const placed = bounds ? absoluteGradient(paint, bounds) : paint;
    if (!hasGradientVector(placed)) return paint;
    const start = this.place(placed.x1, placed.y1);
    const end = this.place(placed.x2, placed.y2);
    return { ...placed, x1: start.x, y1: start.y, x2: end.x, y2: end.y };
  }

  private freeform(paint: FreeformPaint, frame: Matrix | null): FreeformPaint {
    if (!frame) return paint;
    const moved = (u: number, v: number) => {
      const at = applyMatrix(frame, u, v);
      return this.place(at.x, at.y);
    };
    const around = [0, 0.5, 1].flatMap(u => [0, 0.5, 1].map(v => moved(u, v)));
    const box = pointsBounds(around);
    if (!(box.w > 0 && box.h > 0)) return paint;
    const points = paint.points.map(point => {
      const at = moved(point.x, point.y);
      return { ...point, x: (at.x - box.x) / box.w, y: (at.y - box.y) / box.h };
    });
    return { ...paint, points, frame: [box.w, 0, 0, box.h, box.x, box.y] };
  }

  private scaleAt(x: number, y: number): number {
    const [a, b, c, d] = this.slopes(x, y);
    return Math.sqrt(Math.abs(a * d - b * c));
  }

  private slopes(x: number, y: number) {
    return mappingJacobian(this.bend.mapping, x, y, this.bend.step);
  }

  private group({ node, children, source }: ContentGroup): string | null {
    const clips = node.clip && children.length > 1;
    const artwork = (clips ? children.slice(0, -1) : children).flatMap(
      child => this.distortContentItem(child) ?? [],
    );
    if (!artwork.length) return null;
    if (clips) artwork.push(this.clippingPath(children.at(-1)!));
    return this.add({ ...without(node, 'live', 'frameAngle'), clip: clips, children: artwork }, source);
  }

  /** Adds the clipping path of a group, which has to be a single outline. */
  private clippingPath(item: ContentItem): string {
    const outlines = outlinesIn(item);
    const look =
      item.kind === 'shape' ? this.look(item, subpathsBounds(outlines)!) : createCompound([], NO_PAINT);
    return this.addOutlines(look, this.outlines(outlines), item.source);
  }

  private image(node: ImageNode): WarpedImageNode {
    const { width, height, transform, asset, opacity = 1, blendMode = 'normal', opacityMask } = node;
    const { fidelity, preserve, antialias } = this.options;
    const finest = Math.round(6 + (fidelity / 100) * 26);
    const longer = Math.max(width, height) || 1;
    const nu = Math.max(2, Math.round((finest * width) / longer));
    const nv = Math.max(2, Math.round((finest * height) / longer));
    const grid: number[] = [];
    for (let j = 0; j <= nv; j++)
      for (let i = 0; i <= nu; i++) {
        const at = applyMatrix(transform, (i / nu) * width, (j / nv) * height);
        const { x, y } = this.place(at.x, at.y);
        grid.push(x, y);
      }
    const corners = [
      [0, 0],
      [width, 0],
      [width, height],
      [0, height],
    ].map(([x, y]) => applyMatrix(transform, x, y));
    const border = { anchors: corners.map(({ x, y }) => makeAnchor(x, y)), closed: true };
    const outline = this.outlines([border])[0]?.anchors ?? [];
    return {
      id: '',
      type: 'warpedImage',
      name: node.name || '',
      asset,
      width,
      height,
      nu,
      nv,
      grid,
      outline,
      preserve,
      antialias,
      opacity,
      blendMode,
      opacityMask,
      effects: withoutPathEffects(node),
    };
  }

  /** Distorts an image that an inner envelope has already distorted. */
  private warpedImage(node: WarpedImageNode): WarpedImageNode {
    const grid: number[] = [];
    for (let k = 0; k < node.grid.length; k += 2) {
      const { x, y } = this.place(node.grid[k], node.grid[k + 1]);
      grid.push(x, y);
    }
    const outline = this.outlines([{ anchors: node.outline, closed: true }])[0]?.anchors ?? [];
    return { ...node, grid, outline };
  }

  private mesh(node: MeshNode): MeshNode {
    const points = node.points.map((point): MeshPoint => {
      const { x, y } = this.place(point.x, point.y);
      const slopes = this.slopes(point.x, point.y);
      const moved = makeMeshPoint(x, y, point.c, point.a);
      for (const key of ['l', 'r', 'u', 'd'] as const) {
        const [dx, dy] = [point[`${key}x`] - point.x, point[`${key}y`] - point.y];
        moved[`${key}x`] = x + slopes[0] * dx + slopes[2] * dy;
        moved[`${key}y`] = y + slopes[1] * dx + slopes[3] * dy;
      }
      return moved;
    });
    return { ...node, points, effects: withoutPathEffects(node) };
  }

  /** Text without available outlines keeps its glyphs and is transformed as a whole. */
  private text(item: ContentItem & { node: TextNode }): TextNode {
    const { node } = item;
    const middle = rectCenter(contentItemBounds(item, [1, 0, 0, 1, 0, 0])!);
    const [a, b, c, d] = this.slopes(middle.x, middle.y);
    const to = this.place(middle.x, middle.y);
    const along: Matrix = [
      ...([a, b, c, d] as const),
      to.x - (a * middle.x + c * middle.y),
      to.y - (b * middle.x + d * middle.y),
    ];
    return {
      ...node,
      transform: multiplyMatrix(along, node.transform),
      fill: this.paint(node.fill, null),
      stroke: this.paint(node.stroke, null),
      effects: withoutPathEffects(node),
    };
  }
}

function withoutPathEffects({ effects = [] }: Node): Effect[] {
  return effects.filter(({ type }) => !hasPathEffectType(type));
}

function without<N extends Node>(node: N, ...fields: string[]): N {
  // Copy the fields, because deleting one would make the object slow to read.
  const rest: Record<string, unknown> = {};
  for (const field of Object.keys(node))
    if (!fields.includes(field)) rest[field] = (node as unknown as Record<string, unknown>)[field];
  return rest as unknown as N;
}

/** Removes the frame of a path effect, so that the effect measures the distorted outline. */
function unframed(effect: Effect): Effect {
  if (!effect.frame || !hasPathEffectType(effect.type)) return effect;
  const { frame: _, ...rest } = effect;
  return rest as Effect;
}

/** Returns the outlines of all shapes in an item. */
function outlinesIn(item: ContentItem): Subpath[] {
  if (item.kind === 'group') return item.children.flatMap(outlinesIn);
  return item.kind === 'shape' ? item.subpaths : [];
}
