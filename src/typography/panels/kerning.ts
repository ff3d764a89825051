import { clusterEndAfter } from '../../engines/type/layout/clusters';
import { styleCharRange } from '../../engines/type/layout/restyle-text';
import { type MixedStyle, styleAt } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { type ChangeOptions, setCharAttrs } from '../../type/attributes/type-attributes';
import { activeTypeSession } from '../../type/attributes/type-targets';
import type { TypeSession } from '../../type/editing/type-session';

const isCaret = (session: TypeSession | null): session is TypeSession =>
  !!session && session.range.start === session.range.end;

/**
 * Returns the displayed kerning. At a caret it is that of the next character, which stores the kerning of the
 * pair.
 */
export function kerningAtCaret(app: App, attrs: MixedStyle): MixedStyle['kerning'] {
  const session = activeTypeSession(app);
  const node = session?.node;
  const isInside = isCaret(session) && !!node && session.caret > 0 && session.caret < node.text.length;
  return isInside ? styleAt(node, session.caret).kerning : attrs.kerning;
}

/** Sets the kerning of the pair at the caret, or of the selected text. */
export function setKerningAtCaret(app: App, kerning: number, options: ChangeOptions): void {
  const session = activeTypeSession(app);
  if (!isCaret(session)) {
    setCharAttrs(app, { kerning }, options);
    return;
  }
  const { node, caret } = session;
  if (!node || caret === 0 || caret === node.text.length) return;
  const runs = styleCharRange(node, caret, clusterEndAfter(node.text, caret), { kerning });
  session.edit(options.label ?? 'Kerning', { runs }, options.coalesce);
  session.changed();
}
