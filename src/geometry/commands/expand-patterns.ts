import { clippingPathId, clipsItsGroup } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { replaceNode } from '../../core/live/expand-live';
import { bakeDocument } from '../../io/baked-document';
import { exportBakers } from '../../io/export-hooks';
import type { App } from '../../shell/app/app';
import { ChosenObjects } from './chosen-objects';
import { addToStep, type UndoStep } from './edit-paths';
import { expandLooks, readyToExpand, unwrapped } from './expand-appearance';

/** Whether a pattern fills a path or a part of its appearance. */
export function hasPatternFill({ fill, appearance }: Node): boolean {
  return (
    fill?.type === 'pattern' ||
    !!appearance?.some(item => item.type === 'fill' && item.fill?.type === 'pattern')
  );
}

/** Turns the patterns that fill the selected paths into copies of their tiles, which the paths clip. */
export async function expandPatterns(app: App, step: UndoStep): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const { doc } = editor;
  const chosen = new ChosenObjects(editor);
  await expandLooks(app, editor, step, hasPatternFill, chosen);
  await readyToExpand(doc, chosen.top);
  // The fill of a path that clips its group is never seen.
  const targets = chosen
    .paths()
    .filter(({ id, fill }) => fill?.type === 'pattern' && !clipsItsGroup(doc, id));
  if (!targets.length) return;
  const left = addToStep(doc, step, () => {
    const made = new Map(targets.map(({ id }) => [id, withCopies(doc, id)]));
    chosen.become(chosen.top.map(id => made.get(id) ?? id));
    return [...made.values()].some(id => !id);
  });
  if (left) app.notify('Some patterns have too many tiles to be expanded. They were left as they are.');
}

/** Puts the copies in the place of a path, with its line above them; null where it stays as it is. */
function withCopies(doc: Document, id: string): string | null {
  const others = exportBakers.flatMap(({ key }) => (key === 'pattern' ? [] : key));
  const view = bakeDocument(doc, { native: others });
  const baked = view.get(id);
  if (baked?.type !== 'group') return null;
  const nodes = recordsOf(view, { ...baked, parent: doc.get(id)!.parent } as Node);
  return unwrapped(doc, replaceNode(doc, doc.get(id)!, { root: id, nodes }).id).id;
}

/** A node and all below it, without what only files need. */
function recordsOf(view: DocumentView, { source: _, ...node }: Node): Node[] {
  const clipping = clippingPathId(node as Node);
  const below = (node.children ?? []).flatMap(id => {
    const child = view.get(id);
    return child ? recordsOf(view, id === clipping ? ({ ...child, fill: null } as Node) : child) : [];
  });
  return [node as Node, ...below];
}
