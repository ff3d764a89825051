import { deepEqual } from '../../base/equal';
import { getOrMake } from '../../base/get-or-make';
import { appearancePaints, hasAppearance, isPathOrCompound } from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import type { ColorChange } from '../../engines/color/palettes/color-changes';
import type { ColorCount } from '../../engines/color/palettes/recolor-maps';
import { type ChosenColor, chosenColor, colorKey } from '../../engines/paint/chosen-color';
import { colorsOf, isGradientPaint } from '../../engines/paint/gradient';
import { recolored } from '../../engines/paint/gradient-edits';
import {
  changeNodePaints,
  nodePaints,
  type PaintChange,
  type PaintKey,
  paintsKeptIn,
} from '../../engines/paint/node-paints';
import { setSwatchLink, withoutSwatch } from '../../engines/paint/swatch-link';
import { swatchById } from '../../engines/paint/swatches';
import { styledRanges } from '../../engines/type/layout/styled-ranges';

/** The paints to change. Both are included unless set to false. */
export interface PaintChoice extends Partial<Record<PaintKey, boolean>> {
  /**
   * Returns the new color for a color that is linked to this swatch: null if it stays unchanged, undefined if
   * it changes like all others.
   */
  linked?(swatchId: string, color: string): string | null | undefined;
}

/**
 * Leaves spot inks as they are, since they would lose their plates. Only those for which `chosen` has a new
 * color change.
 */
export const keepsSpotInks =
  (doc: DocumentView, chosen?: ReadonlyMap<string, string>): PaintChoice['linked'] =>
  (swatchId, color) =>
    swatchById(doc, swatchId)?.spot ? (chosen?.get(color.toLowerCase()) ?? null) : undefined;

/**
 * Returns the nodes whose colors can be edited, bottom to top: paths, texts, and groups with their own
 * paints. A path inside a compound path stands for the whole compound path.
 */
export function colorTargetNodes(doc: DocumentView, ids: Iterable<string>): Node[] {
  const targets = new Set<Node>();
  const visit = (node: Node | undefined): void => {
    if (!node || targets.has(node)) return;
    if (node.type === 'group' || node.type === 'layer') {
      if (nodePaints(node).length) targets.add(node);
      for (const id of node.children) visit(doc.get(id));
    } else if (isPathOrCompound(node) || node.type === 'text') targets.add(node);
  };
  for (const id of ids) {
    const node = doc.get(id);
    const parent = node?.type === 'path' && node.parent ? doc.get(node.parent) : undefined;
    visit(parent?.type === 'compound' ? parent : node);
  }
  return [...targets];
}

/** Returns the selected nodes whose colors can be edited. */
export function selectedColorTargets(editor: Editor): Node[] {
  return colorTargetNodes(editor.doc, editor.topSelection());
}

/**
 * Returns a function that recolors solid paints and gradients. Results are cached by paint record and color.
 * Unchanged paints keep their records, changed ones lose their swatch links.
 */
export function paintRecolorer(
  change: ColorChange,
  { linked }: Pick<PaintChoice, 'linked'> = {},
): (paint: Paint) => Paint {
  const colors = new Map<string, ChosenColor | null>();
  const paints = new Map<Paint, Paint>();
  /** Returns the new color, or null if it is unchanged. */
  const newColor = ({ color, cmyk, swatchId }: ColorFields): ChosenColor | null => {
    const own = swatchId ? linked?.(swatchId, color) : undefined;
    if (own === null) return null;
    const key = colorKey({ color, cmyk }) + (own ?? '');
    let changed = colors.get(key);
    if (changed === undefined) {
      const given = own ?? change(color, cmyk);
      // If `change` returns the same color as a string, the CMYK values stay too.
      const next = typeof given === 'string' ? { color: given, cmyk } : given;
      const stays = next.color.toLowerCase() === color.toLowerCase() && deepEqual(next.cmyk, cmyk);
      colors.set(key, (changed = stays ? null : typeof given === 'string' ? { color: given } : given));
    }
    return changed;
  };
  const withNewColor = <T extends ColorFields>(record: T): T => {
    const color = newColor(record);
    return color ? withoutSwatch(recolored(record, chosenColor(color) as Partial<T>)) : record;
  };
  const recolor = (paint: Paint): Paint => {
    if (paint.type === 'solid') return withNewColor(paint);
    if (!isGradientPaint(paint)) return paint;
    const stops = paint.stops.map(withNewColor);
    return stops.every((stop, i) => stop === paint.stops[i]) ? paint : withoutSwatch({ ...paint, stops });
  };
  return paint => {
    return getOrMake(paints, paint, () => recolor(paint));
  };
}

/** Returns a paint change that is limited to the chosen paints. */
export function colorEdit(
  change: ColorChange,
  { fill = true, stroke = true, linked }: PaintChoice = {},
): PaintChange {
  const recolor = paintRecolorer(change, { linked });
  const takesPart = { fill, stroke };
  return (paint, key) => (takesPart[key] ? recolor(paint) : paint);
}

/** Recolors nodes and returns the number of changed ones. Must run inside a transaction. */
export function recolorNodes(
  doc: Document,
  nodes: readonly Node[],
  change: ColorChange,
  choice: PaintChoice = {},
): number {
  const patches = changeNodePaints(nodes, colorEdit(change, choice));
  doc.updateAll(patches);
  return patches.size;
}

/** Recolors the selected artwork as one undo step. Returns the number of changed objects. */
export function recolorSelection(editor: Editor, label: string, change: ColorChange): number {
  const { doc } = editor;
  return doc.transact(label, () => recolorNodes(doc, selectedColorTargets(editor), change));
}

/** Returns the colors of solid paints and gradient stops that `counts` accepts, most frequent first. */
export function collectColors(nodes: Iterable<Node>, counts?: (color: ColorFields) => boolean): ColorCount[] {
  return countColors(nodes, ({ color }) => color.toLowerCase(), counts).map(({ color, count }) => ({
    color: color.toLowerCase(),
    count,
  }));
}

/** Like `collectColors`, but distinguishes colors that look the same and have different CMYK values. */
export function collectChosenColors(nodes: Iterable<Node>): ChosenColor[] {
  return countColors(nodes, colorKey).map(chosenColor);
}

function countColors(
  nodes: Iterable<Node>,
  keyOf: (color: ColorFields) => string,
  counts: (color: ColorFields) => boolean = () => true,
): (ColorFields & { count: number })[] {
  const found = new Map<string, ColorFields & { count: number }>();
  const add = (color: ColorFields): void => {
    const key = keyOf(color);
    found.set(key, { ...color, count: (found.get(key)?.count ?? 0) + 1 });
  };
  for (const node of nodes)
    for (const paint of shownPaints(node))
      if (paint && paint.type !== 'freeform') colorsOf(paint).filter(counts).forEach(add);
  return [...found.values()].sort((a, b) => b.count - a.count);
}

/** Returns the visible paints of a node: for a text those of its characters, for a group only its own. */
function shownPaints(node: Node): (Paint | null | undefined)[] {
  const own = [...(hasAppearance(node) ? appearancePaints(node) : []), ...paintsKeptIn(node)];
  if (node.type === 'group' || node.type === 'layer') return own;
  if (node.type !== 'text' || !node.runs) return [node.fill, node.stroke, ...own];
  const ranges = styledRanges(node).filter(({ start, end }) => end > start);
  return [...ranges.flatMap(({ style }) => [style.fill, style.stroke]), ...own];
}

/** Links unlinked solid paints to global swatches. `swatchIds` maps color keys to swatch ids. */
export function linkColorsToSwatches(
  doc: Document,
  ids: Iterable<string>,
  swatchIds: ReadonlyMap<string, string>,
): void {
  const link = (paint: Paint): Paint => {
    const id = paint.type === 'solid' && !paint.swatchId && swatchIds.get(colorKey(paint));
    return id ? setSwatchLink(paint, id) : paint;
  };
  doc.updateAll(changeNodePaints(colorTargetNodes(doc, ids), link));
}
