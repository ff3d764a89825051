import { createCompound, createPath } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { Node, StyleFields } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import { soundParameters } from '../../core/live/effect-types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { facesInInks } from './face-inks';
import { flatCopyOf } from './flat-copy';
import { renderRotateFlat } from './render-flat';
import { type RenderedThreeD, renderThreeD } from './render-threed';
import type { Ring } from './rings';
import { threeDSourceItems } from './source-items';
import { findThreeDEffect, type ThreeDEffect } from './threed-effect';
import { buildThreeDModel, type SourceItem } from './threed-model';

/** Generates the lit faces of a 3D object and its shadow. */
export function generateThreeD(doc: DocumentView, node: Node, draft: boolean): GeneratedArtwork {
  const stored = findThreeDEffect(node);
  if (!stored) return { items: [] };
  const effect = soundParameters<ThreeDEffect>(stored);
  const { items } = threeDSourceItems(doc, node);
  const extra = new Map<string, Node>();
  const source = node.source ?? node.id;
  if (!items.length) {
    // Text stays flat until its outlines are loaded. Artwork without outlines, such as photos, always does.
    const flat = { ...flatCopyOf(node), id: newVirtualId(node.id), source };
    return { items: [flat.id], extra: extra.set(flat.id, flat) };
  }
  const rendered = render(items, effect, draft);
  if (!rendered) return { items: [] };
  const add = (rings: readonly Ring[], style: Partial<StyleFields>, from: string, fillRule?: 'evenodd') =>
    ringsToNode(rings, { ...PLAIN, ...style }, from, extra, fillRule);
  const { shadow } = rendered;
  const faces = draft ? rendered.faces : facesInInks(doc, rendered.faces, effect.lightColor);
  const ids = faces.map(({ rings, fill, stroke, strokeWidth, opacity, source }) =>
    add(rings, { fill, stroke, strokeWidth, opacity }, source, 'evenodd'),
  );
  if (shadow) ids.unshift(add(shadow.rings, { fill: BLACK, opacity: shadow.opacity }, source));
  return { items: ids, extra };
}

function render(items: readonly SourceItem[], effect: ThreeDEffect, draft: boolean): RenderedThreeD | null {
  if (effect.kind === 'rotate') return renderRotateFlat(items, effect);
  const model = buildThreeDModel(items, effect, draft);
  return model && renderThreeD(model, effect);
}

const BLACK = { type: 'solid', color: '#000000' } as const;
const PLAIN: Partial<StyleFields> = {
  fill: null,
  stroke: null,
  strokeWidth: 0,
  strokeJoin: 'round',
  strokeCap: 'round',
};

/** Creates a path, or a compound path for several outlines, and returns its id. */
function ringsToNode(
  rings: readonly Ring[],
  style: Partial<StyleFields>,
  source: string,
  extra: Map<string, Node>,
  fillRule: 'nonzero' | 'evenodd' = 'nonzero',
): string {
  const id = newVirtualId(source);
  const anchorsOf = (ring: Ring) => ring.map(([x, y]) => makeAnchor(x, y));
  if (rings.length === 1) {
    extra.set(id, createPath(anchorsOf(rings[0]), true, style, { id, source }));
    return id;
  }
  const members = rings.map(ring => {
    const member = createPath(anchorsOf(ring), true, {}, { id: newVirtualId(source), parent: id });
    extra.set(member.id, member);
    return member.id;
  });
  extra.set(id, createCompound(members, style, { id, source, fillRule }));
  return id;
}
