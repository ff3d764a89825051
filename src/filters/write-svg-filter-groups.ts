/*
 * Builds the markup from the inside out in one growing string. The node is written first with
 * neutral opacity and blending and without its raster effects. Each effect that does not lie
 * beneath then wraps what exists so far, and the last step adds the node's own opacity, blend mode
 * and the effects beneath.
 */
import { filteredBounds } from '../core/bounds/node-bounds';
import type { Effect, Node } from '../core/document/node';
import { invertMatrix } from '../core/geometry/matrix';
import { soundParameters } from '../core/live/effect-types';
import { liesBeneath } from '../core/render/effect-table';
import { RASTER_EFFECT_TYPES } from '../core/render/raster-effects';
import type { Markup, SvgWriter } from '../io/export-hooks';
import type { SvgFileWriter } from '../io/svg/writer/svg-writer';
import { around, composited } from '../io/svg/writer/write-compositing';
import { filterAxes, placedFilter, type SvgFilterEffect } from './svg-filter-effect';
import { writeSvgFilter } from './write-svg-filter';

/**
 * Writes a node with SVG filters as nested groups, one for each filter, with the first one innermost. Shadows
 * and glows are applied to the result, as on the canvas.
 */
export function writeSvgFilterGroups(node: Node, writer: SvgWriter, depth: number): Markup | null {
  const bounds = filteredBounds(writer.doc, node);
  if (!bounds) return null;
  const isDrawn = (effect: Effect) => RASTER_EFFECT_TYPES.has(effect.type);
  const effects = node.effects!.filter(effect => !effect.hidden && isDrawn(effect));
  const plain = { opacity: 1, blendMode: 'normal', isolate: false } as const;
  // Keeps the opacity mask, which is why the outer groups are made from a copy without it.
  // Otherwise the mask would be passed on again for each group.
  const shape = { ...node, ...plain, effects: node.effects!.filter(effect => !isDrawn(effect)) } as Node;
  let markup = writer.element(shape, depth + 1);
  if (!markup) return '';
  const wrap = (attrs: Markup) => {
    // Each call encloses the earlier ones, so the order of calls is the order of nesting.
    if (attrs) markup = around(writer as SvgFileWriter, attrs, markup, depth);
  };
  const unmasked = { ...node, opacityMask: undefined, effects: [] as Effect[] };
  for (const effect of effects.filter(each => !liesBeneath(each))) {
    if (effect.type !== 'svgFilter') {
      wrap(writer.commonAttrs({ ...unmasked, ...plain, effects: [effect] } as Node));
      continue;
    }
    const params = soundParameters<SvgFilterEffect>(effect);
    const placed = placedFilter(params);
    if (!placed) continue;
    const axes = filterAxes(params);
    const along = axes && filteredBounds(writer.doc, node, invertMatrix(axes));
    const { id, space } = writeSvgFilter(writer, params.name, placed, along ?? bounds, axes);
    // The inverse goes inside and the forward transform outside, so they cancel for the artwork
    // while the filter works in its own units. At scale 2, a length of 10 becomes 5 inside and 10
    // again outside.
    if (space) wrap(writer.transformAttr(space.back));
    wrap(`${space ? writer.transformAttr(space.to) : ''} filter="url(#${id})"`);
  }
  // If the object has a blend mode, each shadow is blended separately.
  const whole = { ...unmasked, name: '', effects: effects.filter(liesBeneath) } as Node;
  return composited(writer as SvgFileWriter, whole, depth, (id, attributes, at) =>
    id || attributes ? around(writer as SvgFileWriter, id + attributes, markup, at) : markup,
  );
}
