import { isEqual } from '../../base/equal';
import type { ColorChange } from '../../color/palettes/color-changes';
import type { ColorCount } from '../../color/palettes/recolor-maps';
import { appearancePaints, hasAppearance } from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, NodePatch } from '../../core/document/node';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { styledRanges } from '../../type/engine/styled-ranges';
import { type ChosenColor, chosenColor, colorKey } from '../model/chosen-color';
import { isGradientPaint } from '../model/gradient';
import { recolored } from '../model/gradient-edits';
import { changeNodePaints, type PaintChange, type PaintKey } from '../model/node-paints';
import { setSwatchLink, withoutSwatch } from '../model/swatch-link';

/** Which paints of the artwork take part; both, unless one is excluded. */
export interface PaintChoice extends Partial<Record<PaintKey, boolean>> {
  /** Whether what follows this swatch is left to it. */
  leaves?(swatchId: string): boolean;
}

/**
 * The nodes whose colours an edit of the given ones is about, bottom to top: all paths and texts in them, and groups
 * that have paints of their own. A path inside a compound path stands for all of it.
 */
export function colorTargetNodes(doc: DocumentView, ids: Iterable<string>): Node[] {
  const targets = new Set<Node>();
  const visit = (node: Node | undefined): void => {
    if (!node || targets.has(node)) return;
    if (node.type === 'group' || node.type === 'layer') {
      if (appearancePaints(node).length) targets.add(node);
      for (const id of node.children) visit(doc.get(id));
    } else if (node.type === 'path' || node.type === 'compound' || node.type === 'text') targets.add(node);
  };
  for (const id of ids) {
    const node = doc.get(id);
    const parent = node?.type === 'path' && node.parent ? doc.get(node.parent) : undefined;
    visit(parent?.type === 'compound' ? parent : node);
  }
  return [...targets];
}

/** The colour targets of what is selected. */
export function selectedColorTargets(editor: Editor): Node[] {
  return colorTargetNodes(editor.doc, editor.topSelection());
}

/**
 * Gives a function that changes the colours of paints. Each paint record and each colour is worked out once, however
 * much artwork has it. Paints that look as before stay the same records; others come off their swatches.
 */
export function paintRecolorer(
  change: ColorChange,
  leaves: PaintChoice['leaves'] = () => false,
): (paint: Paint) => Paint {
  const colors = new Map<string, ChosenColor | null>();
  const paints = new Map<Paint, Paint>();
  /** The new colour, or null for one that stays. */
  const newColor = ({ color, cmyk, swatchId }: ColorFields): ChosenColor | null => {
    if (swatchId && leaves(swatchId)) return null;
    const key = colorKey({ color, cmyk });
    let changed = colors.get(key);
    if (changed === undefined) {
      const given = change(color, cmyk);
      // A bare colour that is the same has the same inks.
      const next = typeof given === 'string' ? { color: given, cmyk } : given;
      const stays = next.color.toLowerCase() === color.toLowerCase() && isEqual(next.cmyk, cmyk);
      colors.set(key, (changed = stays ? null : typeof given === 'string' ? { color: given } : given));
    }
    return changed;
  };
  const recolor = (paint: Paint): Paint => {
    if (paint.type === 'solid') {
      const color = newColor(paint);
      return color === null ? paint : withoutSwatch(recolored(paint, chosenColor(color)));
    }
    if (!isGradientPaint(paint)) return paint;
    const stops = paint.stops.map(stop => {
      const color = newColor(stop);
      return color === null ? stop : withoutSwatch(recolored(stop, chosenColor(color)));
    });
    return stops.every((stop, i) => stop === paint.stops[i]) ? paint : withoutSwatch({ ...paint, stops });
  };
  return paint => {
    let result = paints.get(paint);
    if (!result) paints.set(paint, (result = recolor(paint)));
    return result;
  };
}

/** The change of colours for the paints that take part. */
export function colorEdit(
  change: ColorChange,
  { fill = true, stroke = true, leaves }: PaintChoice = {},
): PaintChange {
  const recolor = paintRecolorer(change, leaves);
  const takesPart = { fill, stroke };
  return (paint, key) => (takesPart[key] ? recolor(paint) : paint);
}

/** The patches that change the colours of nodes; nodes that keep all of theirs are left out. */
export function recolorNodes(
  nodes: Iterable<Node>,
  change: ColorChange,
  choice?: PaintChoice,
): Map<string, NodePatch> {
  return changeNodePaints(nodes, colorEdit(change, choice));
}

/** Changes the colours of the selected artwork as one undo step; answers how many objects have changed. */
export function recolorSelection(editor: Editor, label: string, change: ColorChange): number {
  const patches = recolorNodes(selectedColorTargets(editor), change);
  if (patches.size) editor.doc.transact(label, () => editor.doc.updateAll(patches));
  return patches.size;
}

/** The colours of solid paints and gradient stops, those that occur most first. */
export function collectColors(nodes: Iterable<Node>): ColorCount[] {
  return countColors(nodes, ({ color }) => color.toLowerCase()).map(({ color, count }) => ({
    color: color.toLowerCase(),
    count,
  }));
}

/** The same with the inks that they were mixed of: colours that look alike but print otherwise are different ones. */
export function collectChosenColors(nodes: Iterable<Node>): ChosenColor[] {
  return countColors(nodes, colorKey).map(chosenColor);
}

function countColors(
  nodes: Iterable<Node>,
  keyOf: (color: ColorFields) => string,
): (ColorFields & { count: number })[] {
  const found = new Map<string, ColorFields & { count: number }>();
  const add = (color: ColorFields): void => {
    const key = keyOf(color);
    found.set(key, { ...color, count: (found.get(key)?.count ?? 0) + 1 });
  };
  for (const node of nodes) {
    for (const paint of shownPaints(node)) {
      if (paint?.type === 'solid') add(paint);
      else if (isGradientPaint(paint)) paint.stops.forEach(add);
    }
  }
  return [...found.values()].sort((a, b) => b.count - a.count);
}

/** The paints that can be seen: a text has those of its characters, a group only those that it adds. */
function shownPaints(node: Node): (Paint | null | undefined)[] {
  const own = hasAppearance(node) ? appearancePaints(node) : [];
  if (node.type === 'group' || node.type === 'layer') return own;
  if (node.type !== 'text' || !node.runs) return [node.fill, node.stroke, ...own];
  const ranges = styledRanges(node).filter(({ start, end }) => end > start);
  return [...ranges.flatMap(({ style }) => [style.fill, style.stroke]), ...own];
}

/** Has solid paints follow the global swatch that `swatchIds` names for the key of their colour, unless they follow one already. */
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
