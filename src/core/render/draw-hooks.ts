import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import type { Paint } from '../document/paint-types';
import type { Matrix } from '../geometry/types';
import type { DrawOptions } from './draw-options';
import type { OffscreenLayer } from './offscreen-layers';

/** A whole-pixel rectangle of a bitmap. */
export interface DeviceRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** Drawing steps that features provide. A hook that is installed later calls the previous one. */
export interface DrawHooks {
  /** Returns closed shapes at the ends of a path, filled with its stroke paint. */
  arrowheads?: (node: Node) => Path2D[] | null;
  /** Returns the path to stroke instead, shortened for its arrowheads. */
  strokePath?: (node: Node, geometry: Path2D) => Path2D | null;
  dashPattern?: (node: Node, widthFactor?: number) => { dash: number[]; offset: number } | null;
  /** Returns the canvas style of a paint that isn't solid, linear or radial. */
  paintStyle?: (
    context: CanvasRenderingContext2D,
    doc: DocumentView,
    node: Node,
    paint: Paint,
    glyphMatrix?: Matrix | null,
  ) => string | CanvasGradient | CanvasPattern | null;
  /** Multiplies the alpha of a layer by the node's opacity mask. */
  opacityMask?: (
    layer: OffscreenLayer,
    rect: DeviceRect,
    matrix: Matrix,
    doc: DocumentView,
    node: Node,
    options: DrawOptions,
  ) => void;
}

export const drawHooks: DrawHooks = {};
