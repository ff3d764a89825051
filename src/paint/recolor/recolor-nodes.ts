import { isEqual } from '../../base/equal';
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
import { styledRanges } from '../../engines/type/layout/styled-ranges';

/** Which paints of the artwork take part; both, unless one is excluded. */
export interface PaintChoice extends Partial<Record<PaintKey, boolean>> {
  /** Whether what follows this swatch is left to it. */
  leaves?(swatchId: string): boolean;
}

/**
 * The nodes whose colours an edit of the given ones is about, bottom to top: all paths and texts in them, and groups that
 * have paints of their own. A path inside a compound path stands for all of it.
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

/** The colour targets of what is selected. */
export function selectedColorTargets(editor: Editor): Node[] {
  return colorTargetNodes(editor.doc, editor.topSelection());
}

/**
 * Gives a function that changes the colours of plain paints and gradients. Each paint record and each colour is worked out
 * once, however much artwork has it. Paints that look as before stay the same records; others come off their swatches.
 */
export function paintRecolorer(
  change: ColorChange,
  { leaves = () => false }: Pick<PaintChoice, 'leaves'> = {},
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
  const recolor = paintRecolorer(change, { leaves });
  const takesPart = { fill, stroke };
  return (paint, key) => (takesPart[key] ? recolor(paint) : paint);
}

/** Changes the colours of nodes, inside a transaction; answers how many have changed. */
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

/** Changes the colours of the selected artwork as one undo step; answers how many objects have changed. */
export function recolorSelection(editor: Editor, label: string, change: ColorChange): number {
  const { doc } = editor;
  return doc.transact(label, () => recolorNodes(doc, selectedColorTargets(editor), change));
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
  for (const node of nodes)
    for (const paint of shownPaints(node))
      if (paint && paint.type !== 'freeform') colorsOf(paint).forEach(add);
  return [...found.values()].sort((a, b) => b.count - a.count);
}

/** The paints that can be seen: a text has those of its characters, a group only those that it adds. */
function shownPaints(node: Node): (Paint | null | undefined)[] {
  const own = [...(hasAppearance(node) ? appearancePaints(node) : []), ...paintsKeptIn(node)];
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
