import { isEqual } from '../../base/equal';
import { appearancePaints, hasAppearance } from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, Swatch } from '../../core/document/node';
import type { ColorFields, Paint, SolidPaint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { pickedPaints } from '../../editing/operations/paint-style-hooks';
import type { ColorChange } from '../../engines/color/palettes/color-changes';
import type { ColorCount } from '../../engines/color/palettes/recolor-maps';
import { type ChosenColor, chosenColor, colorKey } from '../../engines/paint/chosen-color';
import { isGradientPaint } from '../../engines/paint/gradient';
import { recolored } from '../../engines/paint/gradient-edits';
import {
  changeNodePaints,
  coveredStrokes,
  explicitPaints,
  nodePaints,
  type PaintChange,
  type PaintKey,
  paintsKeptIn,
  shownArtRecolorers,
} from '../../engines/paint/node-paints';
import {
  addListedPattern,
  findPattern,
  newPatternId,
  patternOfPaint,
} from '../../engines/paint/pattern-definitions';
import { followColor, setSwatchLink, withoutSwatch } from '../../engines/paint/swatch-link';
import { swatchesOf } from '../../engines/paint/swatches';
import { styledRanges } from '../../engines/type/layout/styled-ranges';

/** Which paints of the artwork take part; both, unless one is excluded. */
export interface PaintChoice extends Partial<Record<PaintKey, boolean>> {
  /** Whether what follows this swatch is left to it. */
  leaves?(swatchId: string): boolean;
  /** The global swatches, one of which another of its kind may become. */
  globals?: readonly Swatch[];
}

/**
 * The nodes whose colours an edit of the given ones is about, bottom to top: all paths, texts and others in them that say
 * colours, and groups that have paints of their own. A path inside a compound path stands for all of it.
 */
export function colorTargetNodes(doc: DocumentView, ids: Iterable<string>): Node[] {
  const targets = new Set<Node>();
  const visit = (node: Node | undefined): void => {
    if (!node || targets.has(node)) return;
    if (node.type === 'group' || node.type === 'layer') {
      if (nodePaints(node).length) targets.add(node);
      for (const id of node.children) visit(doc.get(id));
    } else if (node.type === 'path' || node.type === 'compound' || node.type === 'text') targets.add(node);
    else {
      const painted = explicitPaints.get(node.type)?.(doc, node) ?? node;
      if (nodePaints(painted).length) targets.add(painted);
    }
  };
  for (const id of ids) {
    const node = doc.get(id);
    const parent = node?.type === 'path' && node.parent ? doc.get(node.parent) : undefined;
    visit(parent?.type === 'compound' ? parent : node);
  }
  return [...targets];
}

/** The colour targets of what is selected, or of the parts that are picked in it. */
export function selectedColorTargets(editor: Editor): Node[] {
  const picked = pickedPaints.of?.(editor);
  if (picked) return [picked];
  return colorTargetNodes(editor.doc, editor.topSelection());
}

/**
 * Gives a function that changes the colours of paints. Each paint record and each colour is worked out once, however
 * much artwork has it. Paints that look as before stay the same records; others come off their swatches, unless they get
 * exactly the colour of another one. Process colours never become spot inks: a plain magenta isn't meant to be a cut line.
 */
export function paintRecolorer(
  change: ColorChange,
  { leaves = () => false, globals = [] }: Pick<PaintChoice, 'leaves' | 'globals'> = {},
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
  const kindOf = new Map(globals.map(({ id, spot = false }) => [id, spot]));
  const placeOf = (color: string, isSpot: boolean) => `${color.toLowerCase()} ${isSpot}`;
  // Of swatches that look alike, the first one counts.
  const globalsByColor = new Map(
    globals.toReversed().map(swatch => [placeOf((swatch.paint as SolidPaint).color, !!swatch.spot), swatch]),
  );
  const withColor = <T extends ColorFields>(record: T, color: ChosenColor): T => {
    const next = withoutSwatch(recolored(record, chosenColor(color) as Partial<T>));
    const isSpot = record.swatchId ? kindOf.get(record.swatchId) : undefined;
    const swatch = isSpot === undefined ? undefined : globalsByColor.get(placeOf(color.color, isSpot));
    return swatch ? followColor(setSwatchLink(next, swatch.id), swatch.paint) : next;
  };
  const recolor = (paint: Paint): Paint => {
    if (paint.type === 'solid') {
      const color = newColor(paint);
      return color === null ? paint : withColor(paint, color);
    }
    if (paint.type === 'freeform') {
      const points = paint.points.map(point => {
        const color = newColor(point);
        return color === null ? point : withColor(point, color);
      });
      return points.every((point, i) => point === paint.points[i])
        ? paint
        : withoutSwatch({ ...paint, points });
    }
    if (!isGradientPaint(paint)) return paint;
    const stops = paint.stops.map(stop => {
      const color = newColor(stop);
      return color === null ? stop : withColor(stop, color);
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
  { fill = true, stroke = true, ...links }: PaintChoice = {},
): PaintChange {
  const recolor = paintRecolorer(change, links);
  const takesPart = { fill, stroke };
  return (paint, key) => (takesPart[key] ? recolor(paint) : paint);
}

/**
 * Changes the colours of nodes, inside a transaction; answers how many have changed. Patterns that they are painted with get
 * recoloured copies, since other objects may have them, too.
 */
export function recolorNodes(
  doc: Document,
  nodes: readonly Node[],
  change: ColorChange,
  choice: PaintChoice = {},
): number {
  const globals = swatchesOf(doc).filter(({ global, paint }) => global && paint.type === 'solid');
  const edit = colorEdit(change, { ...choice, globals });
  const copies = new Map<string, string>();
  const copyOf = (id: string): string => {
    const known = copies.get(id);
    if (known) return known;
    copies.set(id, id);
    const pattern = findPattern(doc, id);
    const patches = changeNodePaints(pattern?.art.nodes ?? [], recolor);
    if (!pattern || !patches.size) return id;
    const art = {
      ...pattern.art,
      nodes: pattern.art.nodes.map(node => ({ ...node, ...patches.get(node.id) }) as Node),
    };
    copies.set(id, addListedPattern(doc, { ...pattern, id: newPatternId(), art }));
    return copies.get(id)!;
  };
  const recolor: PaintChange = (paint, key) => {
    if (paint.type !== 'pattern' || choice[key] === false) return edit(paint, key);
    const id = copyOf(paint.id);
    return id === paint.id ? paint : { ...paint, id };
  };
  const patches = changeNodePaints(nodes, recolor);
  doc.updateAll(patches);
  for (const recolorArt of shownArtRecolorers) recolorArt(doc, nodes, recolor);
  return patches.size;
}

/** Changes the colours of the selected artwork as one undo step; answers how many objects have changed. */
export function recolorSelection(editor: Editor, label: string, change: ColorChange): number {
  const { doc } = editor;
  return doc.transact(label, () => recolorNodes(doc, selectedColorTargets(editor), change));
}

/**
 * Nodes with all that belongs to the colours which are seen of them: patterns that they are painted with, too, but no line
 * that is covered by artwork along it.
 */
export function withPatternArt(doc: DocumentView, nodes: readonly Node[]): Node[] {
  const patterns = new Set(nodes.flatMap(nodePaints).flatMap(paint => patternOfPaint(doc, paint) ?? []));
  const tiles = [...patterns].flatMap(({ art }) => {
    const members = new Set(art.nodes.flatMap(node => (node.type === 'compound' ? node.children : [])));
    return art.nodes.filter(({ id }) => !members.has(id));
  });
  return [...nodes, ...tiles].map(node => {
    const isCovered = node.stroke && [...coveredStrokes].some(covers => covers(doc, node));
    return isCovered ? ({ ...node, stroke: null } as Node) : node;
  });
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
      else if (paint?.type === 'freeform') paint.points.forEach(add);
    }
  }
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
