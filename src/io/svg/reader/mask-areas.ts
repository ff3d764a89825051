import { containsRect, intersectRect } from '../../../core/bounds/rects';
import type { CompoundNode, Node, PathNode } from '../../../core/document/node';
import { subpathBounds } from '../../../core/geometry/curves';
import type { Subpath } from '../../../core/geometry/types';
import { hexToRgb } from '../../../engines/paint/color';
import type { ImportedArtwork } from './imported-artwork';

export type Tone = 'white' | 'black' | 'none' | 'other';

interface Area {
  subpaths: Subpath[];
  rule: CompoundNode['fillRule'];
}

/**
 * Returns the visible area of a mask that consists of white shapes, or of one white shape with black holes;
 * null for any other mask.
 */
export function shownArea(art: ImportedArtwork, ids: readonly string[]): Area | null {
  const shapes = plainShapes(art, ids)?.filter(({ tone }) => tone !== 'none');
  const firstBlack = shapes?.findIndex(({ tone }) => tone === 'black') ?? 0;
  if (!shapes?.length || firstBlack === 0 || shapes.some(({ tone }) => tone === 'other')) return null;
  const outlines = (some: typeof shapes) => some.flatMap(({ subpaths }) => subpaths);
  if (firstBlack < 0) {
    const isEvenOdd = shapes.some(({ rule }) => rule === 'evenodd');
    return { subpaths: outlines(shapes), rule: isEvenOdd ? 'evenodd' : 'nonzero' };
  }
  const white = outlines(shapes.slice(0, firstBlack));
  const holes = outlines(shapes.slice(firstBlack));
  const [outer, ...boxes] = [...white, ...holes].map(({ anchors }) => subpathBounds(anchors, true)!);
  const areHoles =
    white.length === 1 &&
    shapes.slice(firstBlack).every(({ tone }) => tone === 'black') &&
    boxes.every(
      (box, i) => containsRect(outer, box) && !boxes.slice(i + 1).some(next => intersectRect(box, next)),
    );
  return areHoles ? { subpaths: [...white, ...holes], rule: 'evenodd' } : null;
}

/** Returns the filled outlines of artwork; null if it contains anything else. */
function plainShapes(art: ImportedArtwork, ids: readonly string[]): (Area & { tone: Tone })[] | null {
  const shapes: (Area & { tone: Tone })[] = [];
  for (const id of ids) {
    const node = art.nodes.get(id)!;
    if (!isPlain(node)) return null;
    if (node.type === 'path') shapes.push({ subpaths: [node], rule: 'nonzero', tone: toneOf(node) });
    else if (node.type === 'compound') {
      const subpaths = node.children.map(child => art.nodes.get(child) as PathNode);
      shapes.push({ subpaths, rule: node.fillRule, tone: toneOf(node) });
    } else {
      const inner = node.type === 'group' && !node.clip && plainShapes(art, node.children);
      if (!inner) return null;
      shapes.push(...inner);
    }
  }
  return shapes;
}

function isPlain({ stroke, effects, opacityMask, blendMode = 'normal', opacity = 1, type }: Node): boolean {
  const isWhole = type !== 'group' || opacity === 1;
  return isWhole && !stroke && !effects?.length && !opacityMask && blendMode === 'normal';
}

/** Returns the effect of a shape inside a mask. */
export function toneOf({ fill, opacity = 1 }: Node): Tone {
  if (!fill) return 'none';
  if (fill.type !== 'solid') return 'other';
  const { r, g, b } = hexToRgb(fill.color);
  const luminance = (0.2126 * r + 0.7152 * g + 0.0722 * b) / 255;
  const alpha = (fill.opacity ?? 1) * opacity;
  if (luminance <= 0.1 || alpha <= 0.01) return 'black';
  return alpha >= 0.99 && luminance >= 0.9 ? 'white' : 'other';
}
