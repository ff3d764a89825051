import { paintsInPlace } from '../../core/bounds/paints-in-place';
import type { Editor } from '../../core/editor/editor';
import { lookOf, nodesFromSubpaths } from '../../editing/operations/results';
import { GeomOp, type GeomResult } from '../../engines/geometry/geometry-codec';
import { hasFill } from '../../engines/geometry/pathfinder-operations';
import { runGeometry } from '../../engines/geometry/run-geometry';
import type { App } from '../../shell/app/app';
import { editPaths } from '../commands/edit-paths';
import type { Operand } from '../commands/operands';
import { type Pieces, replaceByPieces } from '../commands/pieces';
import { shapeBuilderPlan } from './shape-builder-plan';

interface ShapeBuild {
  /** The selected shapes, and the faces that they divide each other into. */
  operands: readonly Operand[];
  faces: readonly GeomResult[];
  /** Indexes of faces, in the order in which they were touched. */
  picked: readonly number[];
  /** Deletes the picked faces instead of merging them. */
  isDelete: boolean;
}

/**
 * Merges or deletes the picked faces. The remaining parts of the shapes stay in place. Returns null if the
 * shapes have changed meanwhile.
 */
export async function buildShapes(
  app: App,
  editor: Editor,
  { operands, faces, picked, isDelete }: ShapeBuild,
): Promise<string[] | null> {
  const { doc } = editor;
  const isFilled = (i: number) => hasFill(operands[i].node);
  const plan = shapeBuilderPlan(faces, new Set(picked), picked[0], isDelete, isFilled);
  if (!plan) return [];
  const { affected, groups, mergeOwner } = plan;
  const sources = [...new Set(operands.map(({ source }) => source))];
  return editPaths(app, editor, {
    label: isDelete ? 'Shape Builder Delete' : 'Shape Builder Merge',
    sources,
    compute: () => runGeometry(GeomOp.UNITE_GROUPS, plan.shapes),
    apply(results) {
      const pieces: Pieces = new Map(affected.map(i => [operands[i].source.id, []]));
      const top = doc.sortByPaintOrder(pieces.keys()).at(-1)!;
      const merged = results.find(({ owner }) => groups[owner] === 'merge');
      const left = new Map<unknown, GeomResult[]>(affected.map(i => [i, []]));
      for (const result of results) left.get(groups[result.owner])?.push(result);
      for (const [i, { source, node, shape }] of operands.entries()) {
        const rest = left.get(i)?.map(({ subpaths }) => subpaths);
        const look = { ...lookOf(node), ...paintsInPlace(doc, node) };
        if (!rest && shape.evenodd) look.fillRule = 'evenodd';
        // A live group is replaced as a whole, so add all of its shapes.
        const outlines = rest ?? [shape.subpaths];
        const built = outlines.flatMap(subpaths => nodesFromSubpaths(subpaths, {}, look) ?? []);
        pieces.get(source.id)?.push(...built);
      }
      if (merged) {
        const { frameAngle, ...look } = lookOf(operands[mergeOwner].node);
        const built = nodesFromSubpaths(merged.subpaths, {}, look);
        if (built) pieces.get(top)!.push(built);
      }
      const untouched = sources.filter(({ id }) => !pieces.has(id)).map(({ id }) => id);
      return [...untouched, ...replaceByPieces(editor, pieces)];
    },
  });
}
