import { appearanceItemPaint, effectiveAppearance, isVisibleStroke } from '../../core/document/appearance';
import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node, PathNode } from '../../core/document/node';
import { isBoundText } from '../../core/document/text-content';
import { artworkKindOf, isPlainGroup } from '../../core/live/live-kinds';
import { effectSubpaths } from '../../core/live/path-effects';
import type { App } from '../../shell/app/app';

/** The kinds of objects to delete. */
export interface CleanUpChoice {
  /** Single anchors. */
  stray: boolean;
  /** Paths without fill and stroke. */
  unpainted: boolean;
  emptyText: boolean;
}

/** Asks what to delete and removes it from the whole document. */
export async function cleanUpDialog(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const choice = await app.dialogs.form<CleanUpChoice>({
    title: 'Clean Up',
    fields: [
      { type: 'heading', label: 'Delete' },
      { key: 'stray', label: 'Stray Points', type: 'checkbox', value: true },
      { key: 'unpainted', label: 'Unpainted Objects', type: 'checkbox', value: true },
      { key: 'emptyText', label: 'Empty Text Paths', type: 'checkbox', value: true },
    ],
  });
  if (!choice) return false;
  const { doc } = editor;
  const targets = cleanUpTargets(doc, choice);
  if (!targets.length) {
    app.notify('There was nothing to clean up.');
    return false;
  }
  doc.transact('Clean Up', () => {
    doc.removeAll(targets);
    doc.removeAll(emptyContainers(doc, doc.root));
    editor.clearSelection();
  });
  app.notify(`Deleted ${targets.length} ${targets.length === 1 ? 'object' : 'objects'}.`);
  return true;
}

/** Returns the ids of the objects to delete. Locked objects are skipped. */
export function cleanUpTargets(
  doc: Document,
  { stray = true, unpainted = true, emptyText = true }: Partial<CleanUpChoice> = {},
): string[] {
  const targets: string[] = [];
  doc.walk(node => {
    if (node.locked || node.live) return false;
    // The sources of live artwork may have no paint, but are in use.
    if (node.type === 'group') return !artworkKindOf(node);
    if (node.type === 'layer') return true;
    const isLeftover =
      node.type === 'text'
        ? emptyText && !node.text.trim() && !node.threadPrev && !node.threadNext && !isBoundText(node)
        : ((node.type === 'path' && stray && liesOnOneSpot(node)) ||
            ((node.type === 'path' || node.type === 'compound') &&
              unpainted &&
              !isPainted(node) &&
              !isInUse(doc, node))) &&
          !clipsItsGroup(doc, node.id);
    if (isLeftover) targets.push(node.id);
    return false;
  });
  return targets;
}

/** Returns whether a path is a stray point: all its anchors are in one place, and it isn't drawn as a dot. */
function liesOnOneSpot(path: PathNode): boolean {
  const [first, ...others] = path.anchors;
  if (!first) return true;
  if (others.length && path.strokeCap !== 'butt' && isPainted(path)) return false;
  const isThere = (x: number, y: number) => Math.hypot(x - first.x, y - first.y) < 1e-6;
  return [first, ...others].every(
    ({ x, y, ix, iy, ox, oy }) => isThere(x, y) && isThere(ix, iy) && isThere(ox, oy),
  );
}

/** Returns whether an unpainted path is still in use: its effects draw something, or text wraps around it. */
function isInUse(doc: Document, node: Node): boolean {
  return !!node.textWrap || effectSubpaths(doc, node).some(({ paint }) => paint?.fill || paint?.stroke);
}

function isPainted(node: Node): boolean {
  return effectiveAppearance(node).some(item =>
    item.type === 'fill' ? !item.hidden && appearanceItemPaint(node, item) : isVisibleStroke(node, item),
  );
}

/**
 * Returns the groups and compound paths that are empty or contain only empty ones. Of nested ones, only the
 * outermost.
 */
function emptyContainers(doc: Document, container: Node): string[] {
  return doc.children(container.id).flatMap(node => {
    if (!node.children || (node.type === 'group' && !isPlainGroup(node))) return [];
    const empty = new Set(emptyContainers(doc, node));
    const isEmpty = node.type !== 'layer' && node.children.every(id => empty.has(id));
    return isEmpty ? node.id : [...empty];
  });
}
