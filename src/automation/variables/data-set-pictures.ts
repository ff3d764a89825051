import type { NamedPictures } from '../../output/package/named-pictures';
import { bareText } from './data-tables';
import { docDataSets, docVariables } from './variables';

/** The linked files that data sets refer to. */
export const DATA_SET_PICTURES: NamedPictures = {
  paths(doc) {
    const files = docVariables(doc).filter(({ type }) => type === 'image');
    return new Set(docDataSets(doc).flatMap(({ values }) => files.map(({ id }) => bareText(values[id]))));
  },
  moved(root, places) {
    const files = new Set(root.variables?.flatMap(({ type, id }) => (type === 'image' ? id : [])));
    const dataSets = root.dataSets?.map(set => {
      const values = Object.entries(set.values).map(([id, value]) => [
        id,
        (files.has(id) && places.get(bareText(value))) || value,
      ]);
      return { ...set, values: Object.fromEntries(values) };
    });
    return { ...root, dataSets };
  },
};
