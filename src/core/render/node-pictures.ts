import { Emitter } from '../../base/emitter';
import type { DocumentView } from '../document/document-view';
import type { Effect, Node } from '../document/node';
import type { Matrix } from '../geometry/types';
import type { DrawOptions } from './draw-options';
import { liesBeneath } from './effect-table';
import { RASTER_EFFECT_TYPES } from './raster-effects';

/** A picture that stands for a node. */
export interface NodePicture {
  image: HTMLCanvasElement;
  /** From the picture's pixels to the document. */
  matrix: Matrix;
}

/**
 * Makes the picture of a whole node as one of its effects leaves it, with all effects before that one. It belongs to the
 * node and not to the view, which only says where it goes. Null leaves the node as it is.
 */
export type NodePicturing = (
  doc: DocumentView,
  node: Node,
  effect: Effect,
  options: DrawOptions,
) => NodePicture | null | undefined;

/** Tells everyone who shows rough pictures that one of them is done. */
export const pictureHook = new Emitter<{ done: undefined }>();

const picturing = new Map<string, NodePicturing>();

/** Brings a type of effects that work on a picture of the whole node. */
export function registerNodePicturing(type: string, picture: NodePicturing): void {
  RASTER_EFFECT_TYPES.add(type);
  picturing.set(type, picture);
}

/** Whether the pictures of a type's effects belong to their nodes. */
export function picturesNode({ type }: Effect): boolean {
  return picturing.has(type);
}

/**
 * The picture that the last such effect of a node makes, and the effects that are to be drawn on it or, without one, on
 * the node itself. With `failed`, an effect that throws is reported and left out.
 */
export function pictureWithEffects(
  doc: DocumentView,
  node: Node,
  effects: readonly Effect[],
  options: DrawOptions,
  failed?: (error: unknown) => void,
): { picture: NodePicture | null; rest: Effect[] } {
  for (let i = effects.length - 1; i >= 0; i--) {
    try {
      const picture = picturing.get(effects[i].type)?.(doc, node, effects[i], options);
      if (!picture) continue;
      const rest = effects.filter((effect, at) => liesBeneath(effect) || (at > i && !picturesNode(effect)));
      return { picture, rest };
    } catch (error) {
      if (!failed) throw error;
      failed(error);
    }
  }
  return { picture: null, rest: effects.filter(effect => !picturesNode(effect)) };
}

/** Draws a picture where its node is. */
export function drawNodePicture(context: CanvasRenderingContext2D, { image, matrix }: NodePicture): void {
  context.save();
  context.transform(...matrix);
  // As other programs enlarge pictures. None is ever brought down to less than half of its size.
  context.imageSmoothingQuality = 'low';
  context.drawImage(image, 0, 0);
  context.restore();
}
