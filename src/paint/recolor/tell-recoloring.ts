import { counted } from '../../base/counted';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { explicitPaints, nodePaints } from '../../engines/paint/node-paints';
import { linkedSwatchIds } from '../../engines/paint/swatch-uses';
import { swatchesOf } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import { selectedColorTargets, withPatternArt } from './recolor-nodes';

/**
 * Looks at the selection before it is recoloured. The answer tells afterwards what nobody may have expected: objects whose
 * colours can't be changed, and spot inks that were mixed of process inks, since no ink has the new colour.
 */
export function watchRecoloring(app: Pick<App, 'editor' | 'notify'>): () => void {
  const { editor } = app;
  if (!editor) return () => {};
  const before = inkUses(editor);
  return () => {
    const sentences = [keptColors(editor), lostInks(before, inkUses(editor))].filter(Boolean);
    if (sentences.length) app.notify(sentences.join(' '));
  };
}

const KEPT_NAMES: Partial<Record<Node['type'], readonly [one: string, many: string]>> = {
  image: ['picture', 'pictures'],
  instance: ['static symbol', 'static symbols'],
};

function keptColors(editor: Editor): string {
  const { doc } = editor;
  const kept = new Map<string, number>();
  const visit = (node: Node): void => {
    const [one, many] = KEPT_NAMES[node.type] ?? [];
    const shown = explicitPaints.get(node.type)?.(doc, node) ?? node;
    if (one && many && !nodePaints(shown).length) kept.set(one, (kept.get(one) ?? 0) + 1);
  };
  for (const id of editor.topSelection()) doc.walk(visit, id);
  if (!kept.size) return '';
  const what = Object.values(KEPT_NAMES).flatMap(([one, many]) => {
    const count = kept.get(one);
    return count ? counted(count, one, many) : [];
  });
  const isOne = [...kept.values()].reduce((a, b) => a + b) === 1;
  return `${what.join(' and ')} kept ${isOne ? 'its' : 'their'} colors.`;
}

/** How many colours of the selection follow each spot ink, by its name. */
function inkUses(editor: Editor): Map<string, number> {
  const names = new Map(swatchesOf(editor.doc).flatMap(({ id, name, spot }) => (spot ? [[id, name]] : [])));
  const uses = new Map<string, number>();
  if (!names.size) return uses;
  const paints = withPatternArt(editor.doc, selectedColorTargets(editor)).flatMap(nodePaints);
  for (const id of paints.flatMap(linkedSwatchIds)) {
    const name = names.get(id);
    if (name !== undefined) uses.set(name, (uses.get(name) ?? 0) + 1);
  }
  return uses;
}

/** An ink that another one has taken the place of is not lost to the process inks. */
function lostInks(before: ReadonlyMap<string, number>, after: ReadonlyMap<string, number>): string {
  const sum = (uses: ReadonlyMap<string, number>) => [...uses.values()].reduce((a, b) => a + b, 0);
  if (sum(after) >= sum(before)) return '';
  const lost = [...before].filter(([name, count]) => (after.get(name) ?? 0) < count);
  const names = lost.map(([name]) => `"${name}"`).join(' and ');
  return lost.length > 1
    ? `The spot inks ${names} became process colors.`
    : `The spot ink ${names} became process colors.`;
}
