import { clusterEndAfter } from '../../engines/type/layout/clusters';
import { styleCharRange } from '../../engines/type/layout/restyle-text';
import { styleAt } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { activeTypeSession } from '../attributes/type-targets';

/** Returns the kerning at the caret, which the character after it stores. Null at the ends of the text. */
export function kerningAtCaret(app: App): number | null {
  const session = activeTypeSession(app);
  if (!session?.node || session.range.start < session.range.end) return null;
  const { node, caret } = session;
  return caret > 0 && caret < node.text.length ? styleAt(node, caret).kerning : null;
}

/** Sets the kerning at the caret, except at the ends of the text. Returns false if there is no caret. */
export function setKerningAtCaret(app: App, kerning: number): boolean {
  const session = activeTypeSession(app);
  if (!session || session.range.start < session.range.end) return false;
  const { node, caret } = session;
  if (!node || kerningAtCaret(app) === null) return true;
  const end = clusterEndAfter(node.text, caret);
  const runs = styleCharRange(node, caret, end, { kerning });
  session.edit('Kerning', { runs }, `kern-${node.id}-${caret}`);
  session.changed();
  return true;
}
