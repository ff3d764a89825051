import { frameAngleOf } from '../core/bounds/frame-angle';
import type { DocumentView } from '../core/document/document-view';
import { newVirtualId } from '../core/document/ids';
import type { Node, TextNode } from '../core/document/node';
import type { StyledSubpaths } from '../core/document/styled-outlines';
import type { GeneratedArtwork } from '../core/live/live-kinds';
import {
  activePathEffects,
  clearPathEffectCaches,
  outlinesFrame,
  pathEffectState,
} from '../core/live/path-effects';
import { awaitForArtwork } from '../core/live/settled-artwork';
import { buildEffectArtwork } from '../core/live/styled-subpaths';
import { loadFontsOfText } from '../core/text/fonts-of-text';
import { groupOutlinesByPaint, outlineStyle } from '../core/text/outlines-by-paint';
import { textOutlineItemsIfReady } from '../core/text/text-outlines';
import { onTextCachesReset } from '../engines/type/layout/hooks';
import { layoutText } from '../engines/type/layout/layout';
import type { TextLayout } from '../engines/type/layout/layout-types';

onTextCachesReset(clearPathEffectCaches);

/** Caches text outlines, since the text doesn't change while an effect is adjusted. */
const known = new WeakMap<TextNode, KnownOutlines>();

interface KnownOutlines {
  state: object;
  layout: TextLayout;
  items: StyledSubpaths[] | null;
}

/**
 * Returns the outlines of a text grouped by paint. Null if a font has no outlines, or undefined while a font
 * is loading. Path effects run again when it has loaded.
 */
export function textEffectItems(node: TextNode): StyledSubpaths[] | null | undefined {
  const before = known.get(node);
  const layout = layoutText(node);
  if (before?.state === pathEffectState() && before.layout === layout) return before.items;
  const items = outlinesByPaint(node);
  if (items !== undefined) known.set(node, { state: pathEffectState(), layout, items });
  return items;
}

function outlinesByPaint(node: TextNode): StyledSubpaths[] | null | undefined {
  const items = textOutlineItemsIfReady(node);
  if (items === undefined) awaitForArtwork(loadFontsOfText(() => layoutText(node)));
  return (
    items &&
    groupOutlinesByPaint(items).map(group => ({
      style: outlineStyle(node, group),
      subpaths: group.subpaths,
      source: node.source ?? node.id,
    }))
  );
}

/** Generates the outlines of a text with its effects applied. */
export function generateTextEffects(_doc: DocumentView, node: Node): GeneratedArtwork {
  const text = node as TextNode;
  const entries = textEffectItems(text);
  if (!entries?.length) return withoutEffects(text);
  // All glyphs are distorted together as one object.
  const outlines = entries.flatMap(({ subpaths }) => subpaths);
  const frame = outlinesFrame(outlines, frameAngleOf(text)) ?? undefined;
  const effects = (activePathEffects(text) ?? []).map(effect => ({
    ...effect,
    frame: effect.frame ?? frame,
  }));
  const withEffects = entries.map(entry => ({ ...entry, style: { ...entry.style, effects } }));
  return buildEffectArtwork(withEffects, text.id);
}

/** Returns the unchanged text, which is shown until its outlines are available. */
function withoutEffects(text: TextNode): GeneratedArtwork {
  const id = newVirtualId(text.id);
  const source = text.source ?? text.id;
  const plain: TextNode = { ...text, id, source, effects: [], opacity: 1, blendMode: 'normal' };
  // The mask is already applied to the whole text.
  plain.opacityMask = undefined;
  return { items: [id], extra: new Map([[id, plain]]) };
}
