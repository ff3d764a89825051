import { artworkModule, now } from '../base/artwork-modules';
import { isInstance } from '../core/document/symbol-records';
import { registerLiveKind } from '../core/live/live-kinds';
import { symbolNameCache } from './model/symbol-store';

export const symbolArtwork = artworkModule(() => import('./symbol-artwork'));

/** Registers how instances and symbol sets are drawn. */
export function registerSymbolKinds(): void {
  registerLiveKind('instance', {
    label: node => (isInstance(node) && symbolNameCache.get(node.symbol)) || '<Symbol>',
    typeName: 'Symbol Instance',
    icon: 'symbol',
    test: isInstance,
    deps: (doc, node) =>
      (isInstance(node) && now(symbolArtwork)?.dependenciesOfInstance(doc, node.symbol)) || NOTHING,
    generate: (doc, node) =>
      (isInstance(node) && now(symbolArtwork)?.expandInstance(doc, node)) || NO_ARTWORK,
    expandArtwork: (doc, node) =>
      (isInstance(node) && now(symbolArtwork)?.expandInstanceForGood(doc, node)) || NO_ARTWORK,
    bounds: (doc, node, kind) =>
      isInstance(node) ? now(symbolArtwork)?.instanceBounds(doc, node, kind) : undefined,
    alike: (doc, node) => (isInstance(node) ? now(symbolArtwork)?.artworkLikeInstance(doc, node) : null),
    draw: (context, doc, node, options) =>
      isInstance(node) && !!now(symbolArtwork)?.drawInstance(context, doc, node, options),
    drawAsOne: (context, doc, node, options) =>
      isInstance(node) && !!now(symbolArtwork)?.drawInstanceAsOne(context, doc, node, options),
    keepsContext: true,
  });
  registerLiveKind('symbolSet', {
    label: '<Symbol Set>',
    icon: 'symbol',
    composites: () => false,
    generate: (_, node) => ({ items: node.children ?? [] }),
  });
}

const NOTHING: readonly unknown[] = [];
const NO_ARTWORK = { items: [] };
