import { counted } from '../../base/counted';
import { mapInSlices } from '../../base/time-slices';
import type { DocumentView } from '../../core/document/document-view';
import type { TextNode } from '../../core/document/node';
import { DesignPattern } from '../../engines/type/rewording/design-pattern';
import { isGuess } from '../../engines/type/rewording/reword-text';
import type { App } from '../../shell/app/app';
import { dataSetsNow } from './corrections';
import { designOf, formOf } from './fill-text';
import type { DataSet } from './variable-types';
import { allBindings, textsOfVariable } from './variables';

/** Longer texts would hold up the page. */
const MOST_LETTERS = 3000;

const MOST_NAMES = 3;
const READING_TIME = 10_000;

const seen = new WeakMap<DocumentView, Set<string>>();

/** Whoever has seen a data set needn't be asked to look at it. */
export function rememberSeen(doc: DocumentView, dataSet: string): void {
  seen.set(doc, (seen.get(doc) ?? new Set()).add(dataSet));
}

/** Asks people to look at the data sets in which other words may be set off than they mean, if there are any. */
export async function tellGuessedLooks(app: App, doc: DocumentView): Promise<void> {
  const names = await guessedDataSets(doc);
  // Thousands of them take seconds, in which the document may have been closed.
  if (!names.length || !app.editors.some(editor => editor.doc === doc)) return;
  const further = names.length - MOST_NAMES;
  const listed = further > 1 ? [...names.slice(0, MOST_NAMES), counted(further, 'other')] : names;
  const first = listed.slice(0, -1).join(', ');
  const message = `Check which words stand out in ${first && `${first} and `}${listed.at(-1)}.`;
  app.notify(message, { timeout: READING_TIME });
}

/** The names of the data sets that nobody has seen yet and that have texts whose looks are a guess. */
export async function guessedDataSets(doc: DocumentView): Promise<string[]> {
  const dataSets = dataSetsNow(doc);
  const guesses = [...allBindings(doc)].flatMap(([variable, bindings]) =>
    bindings.flatMap(({ node, slot }) =>
      slot === 'text' && node.type === 'text'
        ? guessesFor(node, variable, textsOfVariable(dataSets, variable))
        : [],
    ),
  );
  if (!guesses.length) return [];
  const unseen = dataSets.filter(({ id }) => id !== doc.root.dataSet && !seen.get(doc)?.has(id));
  const names = await mapInSlices(unseen, set => (guesses.some(isGuessed => isGuessed(set)) ? set.name : []));
  return names.flat();
}

/** Answers whether the looks that a text gets in a data set are a guess; nothing where all its words look alike. */
function guessesFor(
  node: TextNode,
  variable: string,
  others: readonly string[],
): ((set: DataSet) => boolean) | [] {
  const { design, corrected } = designOf(node, others);
  if (!design.runs) return [];
  const pattern = new DesignPattern(design);
  // What is written like a text that somebody has styled follows it.
  const known = new Set([design, ...corrected].map(({ text }) => formOf(text)));
  return ({ values }) => {
    const text = String(values[variable] ?? '');
    if (!text || text.length > MOST_LETTERS || known.has(formOf(text))) return false;
    return isGuess(pattern, text, others);
  };
}
