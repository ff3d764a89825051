import { createGroup, createPath } from '../../../core/document/create-node';
import type { Node, Subtree } from '../../../core/document/node';
import { roundedRectAnchors } from '../../../core/geometry/shapes';
import { parseColorSpace } from '../../../engines/pdf/objects/color-spaces';
import { parsePdfFunction } from '../../../engines/pdf/objects/functions';
import { PdfDict, PdfStream, type PdfValue } from '../../../engines/pdf/objects/values';
import type { WrapEntry } from '../../import-tree/wrap-entries';
import { drawForm } from './forms';
import { PdfGraphicsState } from './graphics-state';
import type { ContentRun, Work } from './operators';

/** Replaces or removes the current soft mask. */
export function* setSoftMask(run: ContentRun, value: PdfValue | undefined): Work {
  const { it, gs, resources } = run;
  if (gs.smaskEntry) {
    gs.wraps = gs.wraps.filter(entry => entry !== gs.smaskEntry);
    gs.smaskEntry = null;
  }
  const group = value instanceof PdfDict ? value.get('G') : null;
  if (!(value instanceof PdfDict) || !(group instanceof PdfStream)) return;
  const isAlpha = value.name('S') === 'Alpha';
  const backdrop = isAlpha ? null : backdropOf(run, group, value.numbers('BC', 1));
  const { layers, nodes } = yield* it.apart('mask', function* () {
    const state = new PdfGraphicsState(gs.ctm);
    state.forceWhite = isAlpha;
    if (backdrop) it.out.push(it.out.add(backdrop));
    yield* drawForm(it, group, state, resources, { isMask: true, context: run.context });
    it.flushText();
  });
  // Copy the nodes, since `grayIsBlackInk` changes gray records in place. Grays of a mask are opacities and
  // must stay.
  const art = artworkOf(
    layers.flatMap(({ ids }) => ids),
    structuredClone(nodes),
  );
  // A transfer function is only used to invert the mask, which is the common case.
  const transfer = parsePdfFunction(it.doc, value.get('TR'));
  const invert = !!transfer && transfer([0])[0] > transfer([1])[0];
  const entry: WrapEntry = art
    ? { type: 'smask', art, clip: !backdrop !== invert, invert }
    : // An empty mask hides everything.
      { type: 'clip', subpaths: [], evenOdd: false };
  gs.wraps = [...gs.wraps, entry];
  gs.smaskEntry = entry;
}

/** Returns a rectangle in the backdrop color of a mask; null for black, which has no effect. */
function backdropOf({ it }: ContentRun, group: PdfStream, components: number[] | null): Node | null {
  const space = parseColorSpace(it.doc, group.dict.dict('Group')?.get('CS'));
  // Full black ink isn't quite black.
  if (!components || !space.toRGB(components).some(channel => channel > 0.1)) return null;
  const { x, y, w, h } = it.pageArea('media');
  const fill = it.colors.solid(space, components);
  return createPath(roundedRectAnchors(x, y, w, h), true, { fill, stroke: null });
}

/** Combines nodes into one piece of artwork; null if there are none. */
function artworkOf(ids: string[], nodes: ReadonlyMap<string, Node>): Subtree | null {
  if (!ids.length) return null;
  if (ids.length === 1) return { root: ids[0], nodes: [...nodes.values()] };
  const root = createGroup(ids);
  const tops = new Set(ids);
  const members = Array.from(nodes.values(), node =>
    tops.has(node.id) ? { ...node, parent: root.id } : node,
  );
  return { root: root.id, nodes: [root, ...members] };
}
