import type { Document } from '../../core/document/document';
import type { KeptPlace, KeptWords } from '../../typography/proofing/texts/kept-words';
import type { DataSet } from './variable-types';
import { allBindings, docDataSets, docVariables } from './variables';

/** The texts in data sets. */
export const DATA_SET_WORDS: KeptWords = {
  rewrite(doc, rewrite) {
    const places = placesOfWords(doc);
    const before = docDataSets(doc);
    const dataSets = before.map(set => {
      const values = Object.entries(set.values).map(([id, value]) => {
        const place = places.get(id)?.(set);
        return [id, place && typeof value === 'string' ? rewrite(value, place) : value];
      });
      const isSame = values.every(([id, value]) => set.values[id as string] === value);
      return isSame ? set : { ...set, values: Object.fromEntries(values) };
    });
    if (dataSets.some((set, i) => set !== before[i])) doc.updateRoot({ dataSets });
  },
};

/** Returns, by variable id, where a value appears when its data set is applied. */
function placesOfWords(doc: Document): Map<string, (set: DataSet) => KeptPlace> {
  const bindings = allBindings(doc);
  const { filled = {}, dataSet } = doc.root;
  return new Map(
    docVariables(doc)
      .filter(({ type }) => type === 'text')
      .map(({ id }) => {
        const texts = (bindings.get(id) ?? []).flatMap(({ node }) => (node.type === 'text' ? node.id : []));
        const isFilled = texts.some(text => Object.hasOwn(filled, text));
        return [id, set => ({ texts, isShown: set.id === dataSet && isFilled })];
      }),
  );
}
