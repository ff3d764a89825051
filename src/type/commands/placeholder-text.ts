import type { TextNode } from '../../core/document/node';
import type { App } from '../../shell/app/app';
import { activeTypeSession, selectedStoryHeads } from '../attributes/type-targets';
import { layoutText } from '../engine/layout';
import { replaceText } from '../engine/restyle-text';

const LOREM_WORDS = (
  'Lorem ipsum dolor sit amet, consectetur adipiscing elit, sed do eiusmod tempor incididunt ut labore et ' +
  'dolore magna aliqua. Ut enim ad minim veniam, quis nostrud exercitation ullamco laboris nisi ut aliquip ex ' +
  'ea commodo consequat. Duis aute irure dolor in reprehenderit in voluptate velit esse cillum dolore eu fugiat ' +
  'nulla pariatur. Excepteur sint occaecat cupidatat non proident, sunt in culpa qui officia deserunt mollit ' +
  'anim id est laborum.'
).split(' ');

const MOST_WORDS = 4000;

/** So many words of placeholder text, ended like a sentence. */
export function placeholderWords(count: number): string {
  const text = Array.from({ length: count }, (_, k) => LOREM_WORDS[k % LOREM_WORDS.length]).join(' ');
  return /[.!?]$/.test(text) ? text : `${text.replace(/[,;:]$/, '')}.`;
}

/** As much placeholder text as the frame, the thread or the path of a text can show. */
export function placeholderToFit(node: TextNode): string {
  if (node.kind === 'point') return 'Lorem ipsum';
  return placeholderWords(
    mostWords(count => fits({ ...node, text: placeholderWords(count), runs: undefined, paras: undefined })),
  );
}

/** Fills the edited text at its range, or the selected texts as a whole. */
export function fillWithPlaceholderText(app: App): void {
  const session = activeTypeSession(app);
  if (!session) {
    const heads = app.editor ? selectedStoryHeads(app.editor) : [];
    if (!heads.length) return;
    const { doc } = app.editor!;
    doc.transact('Fill with Placeholder Text', () => {
      for (const head of heads)
        doc.update(head.id, replaceText(head, 0, head.text.length, placeholderToFit(head)));
    });
    return;
  }
  const { node, range } = session;
  if (!node) return;
  const piece = (count: number) => `${range.start ? ' ' : ''}${placeholderWords(count)}`;
  const withPiece = (count: number) =>
    ({ ...node, ...replaceText(node, range.start, range.end, piece(count)) }) as TextNode;
  if (node.kind === 'point') session.insert(placeholderWords(2), 'paste');
  else session.insert(piece(mostWords(count => fits(withPiece(count)))), 'paste');
}

/** The largest number of words for which the test holds, at least one. */
function mostWords(holds: (count: number) => boolean): number {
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

/** Whether all of a text can be seen; a frame that grows with its text counts as high as it is. */
function fits(node: TextNode): boolean {
  const { autoSize, ...areaOptions } = node.areaOptions ?? {};
  const layout = layoutText(autoSize ? { ...node, areaOptions } : node);
  return !(layout.story?.overflow ?? layout.overflow);
}
