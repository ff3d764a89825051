import { geometricBounds } from '../../core/bounds/node-bounds';
import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node, NodePatch } from '../../core/document/node';
import type { GradientPaint } from '../../core/document/paint-types';
import { nodeSubpaths, type PathItem } from '../../editing/operations/engine-shapes';
import { type BuiltItem, groupItems, nodesFromSubpaths } from '../../editing/operations/results';
import { isGradientPaint } from '../../engines/paint/gradient';
import type { App } from '../../shell/app/app';
import { ChosenObjects } from './chosen-objects';
import { dividedLook } from './divided-look';
import { addToStep, placeEach, undoStep } from './edit-paths';
import { expandLooks } from './expand-appearance';
import { gradientBands, gradientOpacityMask } from './gradient-bands';
import { gradientMeshHook } from './gradient-mesh-hook';

export type GradientTarget = 'mesh' | 'steps';

/** Converts the gradient fills of the selected paths to gradient meshes or to bands of solid color. */
export async function expandGradients(
  app: App,
  to: GradientTarget,
  steps = 255,
  step = undoStep('Expand'),
): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const { doc } = editor;
  const chosen = new ChosenObjects(editor);
  await expandLooks(app, editor, step, hasGradientFill, chosen);
  // The fill of a clipping path is never visible.
  const targets = chosen.paths().filter(item => isGradientPaint(item.fill) && !clipsItsGroup(doc, item.id));
  if (!targets.length) return false;
  const expanded = new Set(targets.map(({ id }) => id));
  const others = chosen.top.filter(id => !expanded.has(id));
  addToStep(doc, step, () => {
    const meshes: string[] = [];
    const replacements = new Map<string, BuiltItem[]>();
    for (const target of targets) {
      const mesh = to === 'mesh' ? meshOf(doc, target) : null;
      const bands = mesh ? null : gradientBandsGroup(doc, target, steps);
      if (mesh) meshes.push(mesh.id);
      if (bands) replacements.set(target.id, [bands]);
    }
    chosen.become([...others, ...meshes, ...placeEach(doc, replacements, 'instead')]);
  });
  return true;
}

/** Returns whether the path or its appearance has a gradient fill. */
export function hasGradientFill({ fill, appearance }: Node): boolean {
  return (
    isGradientPaint(fill) || !!appearance?.some(item => item.type === 'fill' && isGradientPaint(item.fill))
  );
}

/**
 * Replaces a path with a gradient mesh that has enough rows and columns to show all stops. Returns null if
 * the path is open or compound.
 */
function meshOf(doc: Document, { id, type, closed, fill }: PathItem & { closed?: boolean }): Node | null {
  if (type !== 'path' || !closed) return null;
  const { stops, type: kind } = fill as GradientPaint;
  const isRadial = kind === 'radial';
  const cols = Math.min(12, 2 * Math.max(2, stops.length) - (isRadial ? 0 : 1));
  return gradientMeshHook.createMeshFromPath?.(doc, id, { rows: isRadial ? cols : 1, cols }) ?? null;
}

/** Returns a group with the gradient as bands, clipped by the path's outline, and the stroke above them. */
export function gradientBandsGroup(doc: Document, node: PathItem, steps: number): BuiltItem | null {
  const bounds = geometricBounds(doc, node);
  if (!bounds || !isGradientPaint(node.fill)) return null;
  const { whole, part } = dividedLook(node);
  const outline = (paints: NodePatch) =>
    nodesFromSubpaths(nodeSubpaths(doc, node), {}, { ...part, ...paints });
  const clip = outline({ fill: null, stroke: null });
  if (!clip) return null;
  const bands = gradientBands(node.fill, bounds, steps).flatMap(({ outline: anchors, paint }) => {
    const subpaths = [{ anchors, closed: true }];
    return nodesFromSubpaths(subpaths, {}, { ...part, fill: paint, stroke: null, fillRule: 'nonzero' }) ?? [];
  });
  const hasStroke = node.stroke && node.strokeWidth > 0;
  const opacityMask = gradientOpacityMask(node.fill, bounds);
  const isWhole = !hasStroke && !opacityMask;
  const clipped = groupItems([...bands, clip], { ...(isWhole ? whole : { opacityMask }), clip: true });
  if (isWhole) return clipped;
  return groupItems(hasStroke ? [clipped, outline({ fill: null })!] : [clipped], whole);
}
