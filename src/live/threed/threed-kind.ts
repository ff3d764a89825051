import { artworkModule, now } from '../../base/artwork-modules';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { dependencesOf } from '../../core/live/generate-live';
import { contentsKindOf, type LiveKind } from '../../core/live/live-kinds';
import { pathEffectState } from '../../core/live/path-effects';
import { flatCopyOf } from './flat-copy';
import { isThreeDDraft } from './threed-drafts';
import { isThreeDObject } from './threed-effect';

const artwork = artworkModule(() => import('./threed-artwork'));

/** Live objects with a 3D effect, which turns all of their other artwork into solids. */
export const threeDKind: LiveKind = {
  first: true,
  bounds: 'source',
  drawsEffect: 'threeD',
  test: isThreeDObject,
  deps: (doc, node) => [
    pathEffectState(),
    isThreeDDraft(node),
    doc.root.patterns,
    // CMYK documents shade black ink with black only.
    doc.root.colorMode,
    ...flatDependences(doc, flatCopyOf(node)),
  ],
  generate: (doc, node) => now(artwork)?.generateThreeD(doc, node, isThreeDDraft(node)) ?? { items: [] },
  expandArtwork: (doc, node) => now(artwork)?.generateThreeD(doc, node, false) ?? { items: [] },
};

/** Returns everything that the flat artwork depends on besides its own records, such as brushes. */
function flatDependences(doc: DocumentView, flat: Node): readonly unknown[] {
  const own = dependencesOf(doc, flat, []).flatMap(({ values }) => values);
  return flat.appearance ? [...own, ...(contentsKindOf(flat)?.deps?.(doc, flat) ?? [])] : own;
}
