import type { KeptWords } from '../../typography/proofing/texts/kept-words';
import { allBindings, docDataSets, docVariables } from './variables';

/** What data sets write into texts. */
export const DATA_SET_WORDS: KeptWords = {
  rewrite(doc, rewrite) {
    const bindings = allBindings(doc);
    const texts = new Map(
      docVariables(doc)
        .filter(({ type }) => type === 'text')
        .map(({ id }) => [
          id,
          (bindings.get(id) ?? []).flatMap(({ node }) => (node.type === 'text' ? node : [])),
        ]),
    );
    const { filled } = doc.root;
    const before = docDataSets(doc);
    const dataSets = before.map(set => {
      const values = Object.entries(set.values).map(([id, value]) => {
        const bound = texts.get(id);
        if (!bound || typeof value !== 'string') return [id, value];
        const isShown =
          set.id === doc.root.dataSet && bound.some(node => !filled || Object.hasOwn(filled, node.id));
        return [id, rewrite(value, { texts: bound.map(node => node.id), isShown })];
      });
      const isSame = values.every(([id, value]) => set.values[id as string] === value);
      return isSame ? set : { ...set, values: Object.fromEntries(values) };
    });
    if (dataSets.some((set, i) => set !== before[i])) doc.updateRoot({ dataSets });
  },
};
