import type { TextNode } from '../../core/document/node';
import { layoutText } from '../../engines/type/layout/layout';
import { replaceText } from '../../engines/type/layout/restyle-text';
import type { App } from '../../shell/app/app';
import { activeTypeSession, selectedStoryHeads } from '../attributes/type-targets';
import type { TypeSession } from '../editing/type-session';
import { editMeasured } from './edit-measured';

const LOREM_WORDS = (
  'Lorem ipsum dolor sit amet, consectetur adipiscing elit, sed do eiusmod tempor incididunt ut labore et ' +
  'dolore magna aliqua. Ut enim ad minim veniam, quis nostrud exercitation ullamco laboris nisi ut aliquip ex ' +
  'ea commodo consequat. Duis aute irure dolor in reprehenderit in voluptate velit esse cillum dolore eu fugiat ' +
  'nulla pariatur. Excepteur sint occaecat cupidatat non proident, sunt in culpa qui officia deserunt mollit ' +
  'anim id est laborum.'
).split(' ');

const MOST_WORDS = 4000;

/** Returns a number of placeholder words that end like a sentence. */
export function placeholderWords(count: number): string {
  const text = Array.from({ length: count }, (_, k) => LOREM_WORDS[k % LOREM_WORDS.length]).join(' ');
  return /[.!?]$/.test(text) ? text : `${text.replace(/[,;:]$/, '')}.`;
}

/** Returns as much placeholder text as fits in a text's frames or on its path. */
export function placeholderToFit(node: TextNode): string {
  if (node.kind === 'point') return 'Lorem ipsum';
  return placeholderWords(
    mostWords(count =>
      fitsItsFrame({ ...node, text: placeholderWords(count), runs: undefined, paras: undefined }),
    ),
  );
}

/** Fills the edited range, or all selected texts. */
export async function fillWithPlaceholderText(app: App): Promise<void> {
  const session = activeTypeSession(app);
  if (!session) {
    const heads = app.editor ? selectedStoryHeads(app.editor) : [];
    if (!heads.length) return;
    const { doc } = app.editor!;
    const ids = heads.map(({ id }) => id);
    await editMeasured(doc, ids, texts =>
      doc.transact('Fill with Placeholder Text', () => {
        for (const text of texts)
          doc.update(text.id, replaceText(text, 0, text.text.length, placeholderToFit(text)));
      }),
    );
    return;
  }
  if (session.node?.kind === 'point') session.insert(placeholderWords(2), 'paste');
  else await editMeasured(session.doc, [session.id], ([text]) => text && fillRange(session, text));
}

/** Replaces the edited range with as many words as fit. */
function fillRange(session: TypeSession, text: TextNode): void {
  if (session.ended) return;
  const { start, end } = session.range;
  const piece = (count: number) => `${start ? ' ' : ''}${placeholderWords(count)}`;
  const withPiece = (count: number) =>
    ({ ...text, ...replaceText(text, start, end, piece(count)) }) as TextNode;
  session.insert(piece(mostWords(count => fitsItsFrame(withPiece(count)))), 'paste');
}

/** Returns the largest number of words for which the test is true, but at least one. */
export function mostWords(holds: (count: number) => boolean): number {
  if (!holds(1)) return 1;
  let low = 1;
  let high = 2;
  while (high < MOST_WORDS && holds(high)) {
    low = high;
    high *= 2;
  }
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if (holds(middle)) low = middle;
    else high = middle;
  }
  return low;
}

/** Whether a text fits. A frame that grows with its text counts with its present height. */
export function fitsItsFrame(node: TextNode): boolean {
  const { autoSize, ...areaOptions } = node.areaOptions ?? {};
  const layout = layoutText(autoSize ? { ...node, areaOptions } : node);
  return !(layout.story?.overflow ?? layout.overflow);
}
