/*
 * Checks that a paste brings along the patterns that the copied artwork needs, directly or through
 * another pattern, together with their images, and that one undo takes the patterns back out.
 */
import { expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { createImage } from '../../core/document/create-node';
import { definitionKinds } from '../../core/document/definitions';
import type { Node } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { copySelection } from '../../editing/operations/copy-selection';
import { pasteClipboard } from '../../editing/operations/paste-clipboard';
import { PATTERN_DEFAULTS, PATTERN_KIND, patternPaint, patternsOf } from './pattern-definitions';

it('takes patterns, those within them and their pictures to another document', () => {
  // The kind stays plugged in during both the copy and the paste, until `end` is called.
  const end = plug(definitionKinds, PATTERN_KIND);
  const pattern = (id: string, node: Node) => ({
    ...PATTERN_DEFAULTS,
    id,
    name: id,
    art: { roots: [node.id], nodes: [node] },
  });
  const source = drawing(rectPath('a', 0, 0, 9, 9, { stroke: patternPaint('outer') }));
  // The chain runs from rectangle `a` to `outer`, then `inner`, then the photo. Nothing refers to
  // `unused`, so it must stay behind.
  const patterns = [
    pattern('inner', createImage('photo', 9, 9)),
    pattern('unused', rectPath('x', 0, 0, 5, 5)),
    pattern('outer', rectPath('y', 0, 0, 5, 5, { fill: patternPaint('inner') })),
  ];
  source.nodes.set('root', { ...source.root, patterns });
  source.assets.set('photo', { data: '' });
  const from = new Editor(source, new Preferences(null));
  from.select(['a']);
  copySelection(from);

  const target = drawing();
  pasteClipboard(new Editor(target, new Preferences(null)));
  end();
  // The target had no patterns, so names and ids arrive unchanged. `inner` comes before `outer`,
  // as in the source.
  expect(patternsOf(target)).toEqual([patterns[0], patterns[2]]);
  expect([...target.assets.keys()]).toEqual(['photo']);
  target.undo();
  expect(patternsOf(target)).toEqual([]);
});
