/*
 * Tests the commands that select objects resembling the selection, and the matching behind the
 * magic wand. Drawings are built from fixtures, where a nested array stands for a parent followed
 * by its children. A test selects ids, runs a command and compares the ids selected afterwards, or
 * calls the wand functions directly with a pair of objects and a set of options.
 */
import { expect, it } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { createCompound, createGroup, createText } from '../core/document/create-node';
import type { Node, NodePatch } from '../core/document/node';
import { Preferences } from '../core/document/preferences';
import { Editor } from '../core/editor/editor';
import { ellipseAnchors } from '../core/geometry/shapes';
import { magicWandMatches, magicWandSimilar } from './magic-wand/wand-matches';
import { MAGIC_WAND_DEFAULTS, type MagicWandOptions } from './magic-wand/wand-options';
import {
  selectSameAppearanceAttribute,
  selectSameGraphicStyle,
  selectSameShapesAndText,
} from './select-alike';

const solid = (color: string) => ({ type: 'solid', color }) as const;
const open = (...nodes: Parameters<typeof drawing>) => new Editor(drawing(...nodes), new Preferences(null));

it('finds the shapes and words of the selection wherever they are', () => {
  const text = (id: string, words: string) => createText(words, 0, 0, { id });
  // A compound path of two squares, the smaller one 3 inside the larger, so its signature covers
  // two outlines measured from the first anchor.
  const ring = (id: string, x: number) => [
    { ...createCompound(), id } as Node,
    rectPath(`${id}1`, x, 0, 9, 9),
    rectPath(`${id}2`, x + 3, 3, 3, 3),
  ];
  const editor = open(
    // Inches end in such fractions, and far from the origin they are never exact.
    rectPath('a', 0.1, 0, 10.125, 5.005),
    rectPath('moved', 1234.567, 89.01, 10.125, 5.005),
    rectPath('turned', 0, 0, 5.005, 10.125),
    rectPath('locked', 0, 0, 10.125, 5.005, { locked: true }),
    text('t', 'Sale'),
    text('same', 'Sale'),
    text('other', 'Sold'),
    ring('r', 0),
    [createGroup(), ring('s', 50)],
  );
  const find = (...ids: string[]) => {
    editor.select(ids);
    selectSameShapesAndText(editor);
    return editor.topSelection();
  };
  // The size 10.125 becomes 1012.5 hundredths, a half that could round either way after a move to
  // 1234.567. The swapped sides of "turned" give other numbers, and "locked" has the same outline
  // but is not a candidate.
  expect(find('a')).toEqual(['a', 'moved']);
  // Shapes and words are collected from the whole selection, so a path and a text selected
  // together find the matches of both.
  expect(find('turned', 't')).toEqual(['turned', 't', 'same']);
  // Selecting a member path stands for its whole compound path, which also matches the one inside
  // the group.
  expect(find('r1')).toEqual(['r', 's']);
  // The group was added last, so it is the last child of the layer. It is neither a shape nor a
  // text, which leaves nothing to match.
  const group = editor.doc.get('layer')!.children!.at(-1)!;
  expect(() => find(group)).toThrow('Select a path or a type object to match.');
});

it('finds effects in common and objects that look like a graphic style', () => {
  const blur = { type: 'blur', radius: 1 };
  const white = { fill: solid('#ffffff'), stroke: solid('#000000') };
  const editor = open(
    rectPath('a', 0, 0, 9, 9, { effects: [blur] }),
    rectPath('item', 0, 0, 9, 9, { appearance: [{ type: 'fill', effects: [blur] }] }),
    rectPath('off', 0, 0, 9, 9, { effects: [{ ...blur, hidden: true }] }),
    rectPath('b', 0, 0, 9, 9, white),
    [{ ...createGroup(), id: 'g' } as Node, rectPath('c', 0, 0, 9, 9, white)],
  );
  editor.select(['item']);
  selectSameAppearanceAttribute(editor);
  // The blur of "item" sits on a fill in its appearance and that of "a" on the object itself; both
  // count. The blur of "off" is hidden and doesn't.
  expect(editor.topSelection()).toEqual(['a', 'item']);
  editor.select(['off']);
  expect(() => selectSameAppearanceAttribute(editor)).toThrow('has no appearance attributes');
  expect(() => selectSameGraphicStyle(editor)).toThrow('does not use a graphic style');
  editor.select(['b']);
  selectSameGraphicStyle(editor);
  // The command adds matching groups after the other objects, so the ids are sorted to make the
  // order irrelevant.
  expect([...editor.selection].sort()).toEqual(['b', 'c', 'g']);
});

it('finds with the magic wand what differs no more than the tolerances say', () => {
  const looks = (patch: NodePatch) => rectPath('x', 0, 0, 9, 9, patch as object);
  const gradient = {
    type: 'linear',
    angle: 0,
    stops: ['#000000', '#ffffff'].map(color => ({ color, offset: 0 })),
  };
  // Turns the fill comparison off, so that differing fills can't decide a case about another
  // attribute.
  const by = (patch: Partial<MagicWandOptions>) => ({
    ...MAGIC_WAND_DEFAULTS,
    fill: { on: false, tol: 0 },
    ...patch,
  });
  const opacity = by({ opacity: { on: true, tol: 5 } });
  const weight = by({ strokeWeight: { on: true, tol: 1 } });
  // A case holds the object to match, the candidate, the options and the expected answer. With an
  // opacity tolerance of 5, 0.5 matches 0.55 but not 0.56. A missing stroke counts as width 0,
  // whatever its strokeWidth says: it is within 1 of a stroke of width 1, but not of width 3.
  const cases: [NodePatch, NodePatch, MagicWandOptions, boolean][] = [
    [{ fill: solid('#ff0000') }, { fill: solid('#e01010') }, MAGIC_WAND_DEFAULTS, true],
    [{ fill: solid('#ff0000') }, { fill: solid('#ff4040') }, MAGIC_WAND_DEFAULTS, false],
    [{ fill: gradient as never }, { fill: solid('#808080') }, MAGIC_WAND_DEFAULTS, true],
    [{ fill: null }, { fill: null }, MAGIC_WAND_DEFAULTS, true],
    [{ fill: null }, { fill: solid('#000000') }, MAGIC_WAND_DEFAULTS, false],
    [{ fill: { type: 'pattern', id: 'up' } }, { fill: null }, MAGIC_WAND_DEFAULTS, false],
    [
      { fill: { type: 'pattern', id: 'up' } },
      { fill: { type: 'pattern', id: 'down' } },
      MAGIC_WAND_DEFAULTS,
      false,
    ],
    [{ opacity: 0.5 }, { opacity: 0.55 }, opacity, true],
    [{ opacity: 0.5 }, { opacity: 0.56 }, opacity, false],
    [{ stroke: null }, { stroke: solid('#000000'), strokeWidth: 1 }, weight, true],
    [{ stroke: null, strokeWidth: 3 }, { stroke: solid('#000000'), strokeWidth: 3 }, weight, false],
    [{ blendMode: 'multiply' }, {}, by({ blendMode: { on: true } }), false],
  ];
  // The two patches are repeated on both sides so that a failure shows which case it belongs to.
  for (const [a, b, options, expected] of cases)
    expect([a, b, magicWandSimilar(looks(a), options)(looks(b))]).toEqual([a, b, expected]);

  const editor = open(
    rectPath('a', 0, 0, 9, 9),
    [{ ...createGroup(), id: 'hidden', hidden: true } as Node, rectPath('in', 0, 0, 9, 9)],
    [{ ...createCompound(), id: 'c' } as Node, rectPath('c1', 0, 0, 9, 9)],
    rectPath('round', 0, 0, 9, 9, { anchors: ellipseAnchors(0, 0, 9, 9) }),
  );
  const { doc } = editor;
  doc.transact('Layer', () => doc.insert(rectPath('far', 0, 0, 9, 9), doc.addLayer().id));
  const find = (on: boolean) =>
    magicWandMatches(editor, doc.get('a')!, { ...MAGIC_WAND_DEFAULTS, allLayers: { on } });
  // The path in the hidden group is left out, the compound path is returned instead of its member,
  // and "far" on the second layer is found only if all layers are searched.
  expect([find(true), find(false)]).toEqual([
    ['a', 'c', 'round', 'far'],
    ['a', 'c', 'round'],
  ]);
});
