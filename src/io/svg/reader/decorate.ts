import type { Node, NodePatch } from '../../../core/document/node';
import { parseOpacity } from '../../../engines/svg/lengths';
import { BLEND_MODES } from './blend-modes';
import { applyClip } from './clip-paths';
import { type ComputedStyle, isGiven } from './computed-style';
import { nameOf } from './element-names';
import { effectsOf } from './filters';
import { applyMask } from './masks';
import type { Steps, SvgSource, WalkContext } from './svg-source';

/** Elements that can isolate the blending of their contents. */
const CONTAINERS = new Set(['svg', 'g', 'a', 'switch', 'use', 'symbol']);

/** Applies an element's opacity, blend mode, isolation, filter, clip path and mask to its nodes. */
export function* decorate(
  source: SvgSource,
  element: Element,
  context: WalkContext,
  made: string[],
): Steps<string[]> {
  const { art } = source;
  const { ctm, style } = context;
  const opacity = parseOpacity(style.opacity);
  const blendMode = BLEND_MODES.get(style['mix-blend-mode']);
  const effects = effectsOf(source, element, style, ctm, made);
  const isolate = isIsolated(style) && CONTAINERS.has(element.localName);
  let ids = made;
  if (ids.length > 1 && (opacity < 1 || blendMode || isolate || effects.length))
    ids = [art.group(ids, { name: nameOf(element) })];
  const node = ids.length === 1 ? art.nodes.get(ids[0]) : undefined;
  if (node) {
    const patch = decoration(node, { opacity, blendMode, effects });
    if (isolate && node.type === 'group') Object.assign(patch, { isolate });
    if (Object.keys(patch).length) art.update(node.id, patch);
  }
  if (isGiven(style['clip-path'])) ids = yield* applyClip(source, style['clip-path'], ids, context);
  if (ids.length && isGiven(style.mask)) ids = yield* applyMask(source, style.mask, ids, context);
  return ids;
}

/** Returns whether a style has properties that apply to an element as a whole. */
export function isDecorated(style: ComputedStyle): boolean {
  return (
    parseOpacity(style.opacity) < 1 ||
    BLEND_MODES.has(style['mix-blend-mode']) ||
    [style.filter, style['clip-path'], style.mask].some(isGiven)
  );
}

/** Returns whether the contents of an element don't blend with the artwork below it. */
export function isIsolated({ isolation }: ComputedStyle): boolean {
  return isolation === 'isolate';
}

function decoration(
  node: Node,
  { opacity, blendMode, effects }: Pick<Node, 'opacity' | 'blendMode' | 'effects'>,
): NodePatch {
  return {
    ...(opacity! < 1 && { opacity: (node.opacity ?? 1) * opacity! }),
    ...(blendMode && { blendMode }),
    ...(effects?.length && { effects: [...(node.effects ?? []), ...effects] }),
  };
}
