import { paintsInPlace } from '../../core/bounds/paints-in-place';
import { isPathOrCompound } from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { contentsKindOf } from '../../core/live/live-kinds';
import { nodeSubpaths, type PathItem } from '../../editing/operations/engine-shapes';
import {
  applyToUnchanged,
  type BuiltItem,
  lookOf,
  nodesFromSubpaths,
  replaceNodes,
} from '../../editing/operations/results';
import { bringTogether } from '../../engines/geometry/bring-together';
import {
  isCombining,
  PATHFINDER_OPS,
  type PathfinderKind,
  pathfinderShapes,
} from '../../engines/geometry/pathfinder-operations';
import { runGeometry } from '../../engines/geometry/run-geometry';
import type { App } from '../../shell/app/app';
import { withGeometryBusy } from '../geometry-busy';
import { endSingleCompoundShape } from './edit-compound-shapes';
import { hasStroke, placementAbove, selectedPathItems } from './edit-paths';
import { type UnmaskedOperands, unmaskedOperands } from './masked-operands';
import { type Operand, operandOf, seenOperands } from './operands';
import {
  type PathfinderOptions,
  pathfinderEnabled,
  pathfinderEntry,
  pathfinderOptions,
} from './pathfinder-kinds';
import { buildPathfinderResult } from './pathfinder-results';

/**
 * Runs a Pathfinder operation on the selection and replaces it with the result. Returns whether the document
 * changed.
 */
export async function runPathfinder(app: App, kind: PathfinderKind): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const { label } = pathfinderEntry(kind);
  if (!pathfinderEnabled(editor, kind)) {
    app.notify(`Select two or more paths${kind === 'unite' ? ', or a compound path' : ''}.`);
    return false;
  }
  app.lastPathfinder = kind;
  const { doc, selectionChanges } = editor;
  const combined = await withGeometryBusy(app, label, () =>
    combineSelection(editor, kind, pathfinderOptions(app.prefs)),
  );
  if (!combined.items.length) {
    app.notify(`${label} produced no shapes.`);
    return false;
  }
  const replace = () => {
    const hasNewSelection = editor.selectionChanges !== selectionChanges;
    const ids = placeCombined(doc, combined).map(id => endSingleCompoundShape(doc, id));
    if (!hasNewSelection) editor.select(ids);
    return true;
  };
  const isDone = app.editor === editor && (await applyToUnchanged(doc, combined.snapshot, label, replace));
  if (!isDone) app.notify(`${label} was canceled because the artwork changed.`);
  return !!isDone;
}

/** The result of combining the selected shapes, and the objects that it replaces. */
interface Combined extends Omit<UnmaskedOperands, 'operands' | 'masks'> {
  items: BuiltItem[];
}

/** Replaces the original shapes with the result and returns its ids. Must run inside a transaction. */
export function placeCombined(doc: Document, { sources, items, staying }: Combined): string[] {
  return replaceNodes(doc, sources, items, staying && placementAbove(doc, staying));
}

/** Computes the result for the selected shapes without changing the document. */
export async function combineSelection(
  editor: Editor,
  kind: PathfinderKind,
  options: PathfinderOptions,
): Promise<Combined> {
  const { doc } = editor;
  // Read before anything is awaited, since the selection may change meanwhile.
  const selected = new Set(editor.selection);
  const memberOf = selectedMembers(editor);
  const taken = await shapesToCombine(editor, kind);
  const { operands, masks, ...replaced } = await unmaskedOperands(doc, selected, taken);
  const shapes = pathfinderShapes(
    kind,
    operands.map(({ source, node, shape }) => ({ style: node, shape, member: memberOf(source) })),
  );
  const together = bringTogether(shapes, options.precision);
  // The engine removes slivers narrower than half its tolerance.
  const results = await runGeometry(PATHFINDER_OPS[kind], together, [], { tol: 2 * options.precision });
  // Pieces keep the position of their gradients, which would otherwise restart on each piece. A combined
  // shape shows the whole gradient.
  const painted = isCombining(kind)
    ? operands
    : operands.map(({ node }) => ({ node: { ...node, ...paintsInPlace(doc, node) } as PathItem }));
  const items = buildPathfinderResult(kind, painted, results, options);
  // Only Divide keeps the strokes of clipping paths.
  const lines = kind === 'divide' && items.length ? masks.flatMap(mask => lineOf(doc, mask)) : [];
  return { ...replaced, items: [...items, ...lines] };
}

/**
 * Returns the selected shapes as they appear. If all of them are in one live group, returns its members,
 * unless the group is an interlace and the operation depends on the topmost shape: an interlace shows its
 * members as pieces in another order.
 */
async function shapesToCombine(editor: Editor, kind: PathfinderKind): Promise<Operand[]> {
  const members = selectedPathItems(editor);
  const seen = await seenOperands(editor);
  const [source, ...others] = new Set(seen.map(operand => operand.source));
  const isWoven = source && contentsKindOf(source)?.joinsWith === 'children';
  const isSeen = others.length || (isWoven && GO_BY_UPPERMOST.has(kind));
  return isSeen ? seen : members.map(item => operandOf(editor.doc, item));
}

/** Operations in which each piece gets the attributes of the topmost shape there. */
const GO_BY_UPPERMOST: ReadonlySet<PathfinderKind> = new Set(['divide', 'trim', 'merge']);

/** Returns the visible part of a clipping path: its stroke, but not its fill. */
function lineOf(doc: Document, mask: Node): BuiltItem | [] {
  if (!isPathOrCompound(mask) || !hasStroke(mask)) return [];
  const { appearance, graphicStyle, ...look } = lookOf(mask);
  return nodesFromSubpaths(nodeSubpaths(doc, mask), {}, { ...look, fill: null }) ?? [];
}

/**
 * Returns a function that finds the selected object that contains a node. If a single group is selected, it
 * finds the group's member.
 */
function selectedMembers(editor: Editor): (node: Node) => string {
  const { doc } = editor;
  let members = editor.topSelection();
  for (
    let only = doc.get(members[0]);
    members.length === 1 && only?.type === 'group';
    only = doc.get(members[0])
  )
    members = [...only.children];
  const among = new Set(members);
  return node =>
    (among.has(node.id) ? node : (doc.ancestors(node.id).find(({ id }) => among.has(id)) ?? node)).id;
}
