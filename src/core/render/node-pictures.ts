import { Emitter } from '../../base/emitter';
import type { DocumentView } from '../document/document-view';
import type { Effect, Node } from '../document/node';
import type { Matrix } from '../geometry/types';
import type { DrawOptions } from './draw-options';
import { liesBeneath } from './effect-table';
import { RASTER_EFFECT_TYPES } from './raster-effects';

/** A picture drawn in place of a node. */
export interface NodePicture {
  image: HTMLCanvasElement;
  /** Maps the pixels of the picture to the document. */
  matrix: Matrix;
}

/**
 * Returns the picture of a whole node after one of its effects and all effects before it. The picture doesn't
 * depend on the view. Null leaves the node unchanged.
 */
export type NodePicturing = (
  doc: DocumentView,
  node: Node,
  effect: Effect,
  options: DrawOptions,
) => NodePicture | null | undefined;

/** Reports that a picture of which only a draft was shown is done. */
export const pictureHook = new Emitter<{ done: undefined }>();

const picturing = new Map<string, NodePicturing>();

/** Registers an effect type that works on a picture of the whole node. */
export function registerNodePicturing(type: string, picture: NodePicturing): void {
  RASTER_EFFECT_TYPES.add(type);
  picturing.set(type, picture);
}

/** Whether an effect works on a picture of the whole node. */
function picturesNode({ type }: Effect): boolean {
  return picturing.has(type);
}

/**
 * Returns the picture from the last such effect of a node, and the effects to apply to it afterwards. Without
 * a picture, these are applied to the node itself. With `failed`, effects that throw are reported and
 * skipped.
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

/** Draws the picture at the position of its node. */
export function drawNodePicture(context: CanvasRenderingContext2D, { image, matrix }: NodePicture): void {
  context.save();
  context.transform(...matrix);
  // Matches how other programs enlarge pictures. Pictures are never reduced to less than half their size.
  context.imageSmoothingQuality = 'low';
  context.drawImage(image, 0, 0);
  context.restore();
}
