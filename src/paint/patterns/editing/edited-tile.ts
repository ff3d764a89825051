/*
 * Translates between the layer in which a pattern is edited and the pattern's tile.
 * `patternTileRect` derives the tile from the options and the visible artwork, and the tiling
 * preview, option changes and the finished pattern build on that rectangle. The tile's position is
 * stored twice, as a fixed center and as an offset from the artwork, and `placeTile` updates both
 * together.
 */
import { rectCenter } from '../../../core/bounds/rects';
import { transformNode } from '../../../core/bounds/transform-nodes';
import { createGroup } from '../../../core/document/create-node';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { translateMatrix } from '../../../core/geometry/matrix';
import type { Point, Rect } from '../../../core/geometry/types';
import { PATTERN_KEYS, type PatternSwatch } from '../../../engines/paint/pattern-definitions';
import { visibleBounds } from '../pattern-art';
import type { PatternEditLayer, PatternEditState } from './edit-layer';

/** Returns the bounds of the tile in the document. */
export function patternTileRect(doc: DocumentView, layer: PatternEditLayer): Rect {
  const { pattern: state } = layer;
  const art = visibleBounds(doc, layer.children);
  // Without visible artwork there is nothing to fit, so the stored size applies even if
  // `sizeToArt` is set.
  const fits = state.sizeToArt ? art : null;
  // Zero and NaN become 1, and negative sizes 0.01: artwork 40 wide with a spacing of -50 gives
  // -10, then 0.01. The tile therefore never has an empty side.
  const w = Math.max(0.01, (fits ? fits.w + state.hSpacing : state.width) || 1);
  const h = Math.max(0.01, (fits ? fits.h + state.vSpacing : state.height) || 1);
  let { cx, cy } = state;
  if (art && (fits || state.moveWithArt)) {
    const middle = rectCenter(art);
    // A fitted tile ignores the stored offset and is centered, so spacing is split evenly: 40 plus
    // 10 leaves 5 on either side.
    const offset = fits ? { x: 0, y: 0 } : state.offset;
    [cx, cy] = [middle.x + offset.x, middle.y + offset.y];
  }
  return { x: cx - w / 2, y: cy - h / 2, w, h };
}

/** Returns the editing state with the current size of the tile, as needed for tiling. */
export function editStateWithTileSize(doc: DocumentView, layer: PatternEditLayer): PatternEditState {
  const { w, h } = patternTileRect(doc, layer);
  return { ...layer.pattern, width: w, height: h };
}

/** Returns the state fields that place the tile at a rectangle. */
export function placeTile(
  doc: DocumentView,
  layer: PatternEditLayer,
  rect: Rect,
): Pick<PatternEditState, 'cx' | 'cy' | 'offset'> {
  const { x, y } = rectCenter(rect);
  // Both forms are written so that switching between a fixed tile and one that follows the artwork
  // doesn't make it jump.
  return { cx: x, cy: y, offset: offsetFrom(visibleBounds(doc, layer.children), { x, y }) };
}

/**
 * Returns the state with changed options. The tile keeps its center and, unless `patch` sets it, its size.
 */
export function mergePatternEditOptions(
  doc: DocumentView,
  layer: PatternEditLayer,
  patch: Partial<PatternEditState>,
): PatternEditState {
  // Measured before the patch is applied, because the new options could already give another
  // rectangle.
  const rect = patternTileRect(doc, layer);
  const state = { ...layer.pattern, ...patch };
  if (layer.pattern.sizeToArt && patch.sizeToArt === false) {
    // While the tile was fitted, the stored size wasn't used and may differ from the one on
    // screen, so the measured size replaces it.
    state.width = patch.width ?? rect.w;
    state.height = patch.height ?? rect.h;
  }
  // The placement comes last and so overrides any `cx`, `cy` or `offset` in the patch.
  return { ...state, ...placeTile(doc, layer, rect) };
}

/** Creates the pattern from its editing layer. */
export function patternFromEditLayer(
  doc: DocumentView,
  layer: PatternEditLayer,
  extra: Partial<PatternSwatch> = {},
): PatternSwatch {
  const { x, y, w, h } = patternTileRect(doc, layer);
  // Moves the tile's top left corner to the origin, so the stored artwork is relative to the tile.
  const toTile = translateMatrix(-x, -y);
  const nodes: Node[] = [];
  const roots = layer.children.filter(id => doc.has(id));
  for (const id of roots) {
    const root = doc.get(id)!;
    const patches = transformNode(doc, root, toTile, { asSeen: true });
    // Adds a node before its children. Roots get a null parent, because the edit layer itself
    // isn't part of the pattern.
    const collect = (node: Node, parent: string | null): void => {
      nodes.push(withoutUnset({ ...asObject(node), ...patches.get(node.id), parent } as Node));
      for (const child of node.children ?? []) {
        const record = doc.get(child);
        if (record) collect(record, node.id);
      }
    };
    collect(root, null);
  }
  // These options include the stored size where it is a pattern key; the measured `width` and
  // `height` below take precedence.
  const options = Object.fromEntries(PATTERN_KEYS.map(key => [key, layer.pattern[key]]));
  return {
    ...options,
    id: layer.pattern.id,
    width: w,
    height: h,
    art: { roots, nodes },
    ...extra,
  } as PatternSwatch;
}

/** Converts a sublayer to a group: a pattern may be expanded inside a group, which can't contain layers. */
function asObject(node: Node): Node {
  if (node.type !== 'layer') return node;
  // `type` is taken out so that the spread below can't turn the group back into a layer. The id
  // and children stay in `look`, and a template layer becomes a hidden group.
  const { type, color, template, outline, print, dimImages, ...look } = node;
  return { ...createGroup(node.children), ...look, hidden: node.hidden || !!template };
}

export function offsetFrom(art: Rect | null, { x, y }: Point): Point {
  // With a zero offset, a tile that follows the artwork is centered on it as soon as there is
  // some.
  if (!art) return { x: 0, y: 0 };
  const middle = rectCenter(art);
  return { x: x - middle.x, y: y - middle.y };
}

function withoutUnset(node: Node): Node {
  return Object.fromEntries(
    Object.entries(node).filter(([, value]) => value !== undefined),
  ) as unknown as Node;
}
