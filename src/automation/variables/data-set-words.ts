import type { Document } from '../../core/document/document';
import { isGraph } from '../../live/graph/graph-record';
import { rewordGraph } from '../../live/graph/graph-words';
import { documentWords } from '../../typography/proofing/texts/document-texts';
import type { KeptPlace, KeptWords } from '../../typography/proofing/texts/kept-words';
import { parseTsv, tableToTsv } from './data-tables';
import type { DataSet } from './variable-types';
import { allBindings, docDataSets, docVariables } from './variables';

/** What data sets write into texts, and into the tables of graphs. */
export const DATA_SET_WORDS: KeptWords = {
  rewrite(doc, rewrite) {
    const places = placesOfWords(doc);
    const before = docDataSets(doc);
    const dataSets = before.map(set => {
      const values = Object.entries(set.values).map(([id, value]) => {
        const place = places.get(id)?.(set);
        return [id, place && typeof value === 'string' ? reworded(value, place, set, rewrite) : value];
      });
      const isSame = values.every(([id, value]) => set.values[id as string] === value);
      return isSame ? set : { ...set, values: Object.fromEntries(values) };
    });
    if (dataSets.some((set, i) => set !== before[i])) doc.updateRoot({ dataSets });
  },
};

interface Place extends KeptPlace {
  isTable: boolean;
}

/** Where the values of a variable are read, by its id, once their data set shows. */
function placesOfWords(doc: Document): Map<string, (set: DataSet) => Place> {
  const bindings = allBindings(doc);
  const { filled, dataSet } = doc.root;
  return new Map(
    docVariables(doc)
      .filter(({ type }) => type === 'text' || type === 'graph')
      .map(({ id, type }) => {
        const isTable = type === 'graph';
        const bound = (bindings.get(id) ?? []).flatMap(({ node }) =>
          (isTable ? isGraph(node) : node.type === 'text') ? node : [],
        );
        const texts = isTable
          ? documentWords(doc).flatMap(text =>
              bound.some(node => text.id.startsWith(`${node.id}/`)) ? text.id : [],
            )
          : bound.map(node => node.id);
        const isRead = bound.some(node => !filled || Object.hasOwn(filled, node.id));
        return [id, set => ({ isTable, texts, isShown: set.id === dataSet && isRead })];
      }),
  );
}

function reworded(
  value: string,
  { isTable, ...place }: Place,
  { decimal }: DataSet,
  rewrite: (words: string, place: KeptPlace) => string,
): string {
  if (!isTable) return rewrite(value, place);
  const table = rewordGraph({ kind: 'graph', data: parseTsv(value), decimal }, words =>
    rewrite(words, place),
  );
  return table ? tableToTsv(table.data) : value;
}
