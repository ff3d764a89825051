import { expect, test } from 'vitest';
import { checkNode } from './check-nodes';
import { keptStyleFields, registerNodeCheck } from './node-checks';

test('features check their fields on nodes of other types, and paints that they keep aside', () => {
  registerNodeCheck('group', node =>
    node.petals === undefined ? node : { ...node, petals: Number(node.petals) || 1 },
  );
  registerNodeCheck('flower', node => (node.stem ? node : null));
  keptStyleFields.add('winterStyle');
  const group = { id: 'g', type: 'group', name: '', children: [], clip: false };
  const solid = { fill: { type: 'solid', color: '#ff0000' } };
  expect(checkNode({ ...group, petals: 'many', winterStyle: solid })).toEqual({
    ...group,
    petals: 1,
    winterStyle: solid,
  });
  expect(checkNode({ ...group, winterStyle: { fill: { type: 'solid', color: 'url(x)' } } })).toEqual(group);
  expect(checkNode({ ...group, children: 5, petals: 3 })).toBeNull();
  expect(checkNode({ id: 'f', type: 'flower' })).toBeNull();
});
