/*
 * Checks graphic styles on the document model, without the panel: linking, following swatches,
 * groups and text, adding, redefining, deleting, and reading styles from outside. open() replaces
 * the shared editor, and the helpers read from whichever one was opened last, so a test has to
 * call open() before it uses them. The two registrations at module level hold for all tests here,
 * while the swatch test plugs in its paint hook and unplugs it at the end.
 */
import { describe, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { createGroup, createImage, createText } from '../../core/document/create-node';
import { definitionKinds } from '../../core/document/definitions';
import { artworkElsewhere } from '../../core/document/document-view';
import type { Node, PathNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { makeEffect } from '../../core/live/effect-types';
import { keptPaints } from '../../engines/paint/node-paints';
import { findPattern, putPattern } from '../../engines/paint/pattern-definitions';
import { addSwatch, updateSwatch } from '../../engines/paint/swatches';
import { validateData } from '../../files/format/validate-data';
import { PATTERN_TILES } from '../../paint/patterns/install';
import type { App } from '../../shell/app/app';
import '../distort-effects';
import { addGraphicStyle, applyGraphicStyle, redefineGraphicStyle } from './apply-graphic-style';
import {
  breakStyleLinks,
  createGraphicStyle,
  deleteGraphicStyles,
  linkOfSelection,
  takeOverStyles,
} from './edit-graphic-styles';
import { GRAPHIC_STYLE_PAINTS } from './graphic-style-paints';
import { GRAPHIC_STYLE_KIND, graphicStylesOf } from './graphic-styles';
import { linkedGraphicStyle, matchesGraphicStyle, unusedGraphicStyles } from './match-graphic-style';
import { readStyleLibrary } from './open-style-library';
import { mergeGraphicStyles } from './read-graphic-style';
import { LIBRARY_STYLES } from './style-libraries';

const solid = (color: string): Paint => ({ type: 'solid', color });
const [RED, BLACK, WHITE] = ['#ff0000', '#000000', '#ffffff'].map(solid);

definitionKinds.add(GRAPHIC_STYLE_KIND);
// Registers the artwork inside pattern tiles, which the redefinition test expects to change along
// with the objects on the page.
artworkElsewhere.add(PATTERN_TILES);

let editor: Editor;
/**
 * Preferences start anew with each editor too, so a setting changed in one test does not carry
 * over to the next.
 */
function open(ids: string[], ...nodes: Parameters<typeof drawing>): void {
  editor = new Editor(drawing(...nodes), new Preferences(null));
  editor.select(ids);
}
const path = (id: string, extra: Partial<PathNode> = {}) =>
  rectPath(id, 0, 0, 10, 10, { fill: RED, ...extra });
const node = (id: string) => editor.doc.get(id)!;
const styleOf = (id: string) => graphicStylesOf(editor.doc).find(each => each.id === id)!;
const apply = (id: string) => applyGraphicStyle(editor, styleOf(id).style, id);
/**
 * Gives the id of the style that a node still follows, or undefined once its look differs.
 */
const linkOf = (id: string) => linkedGraphicStyle(editor.doc, node(id))?.id;

describe('a graphic style', () => {
  it('links what it was given to, for as long as that looks like it', () => {
    open(['a', 'b'], path('a', { dash: [3], strokeCap: 'round' }), path('b'));
    apply('gs-soft-shadow');
    // Applying replaces the whole look: the dash [3] and the round cap that the path had before do
    // not survive.
    expect(node('a')).toMatchObject({ fill: WHITE, stroke: null, strokeCap: 'butt', dash: [] });
    expect([linkOf('a'), linkOf('b')]).toEqual(['gs-soft-shadow', 'gs-soft-shadow']);
    expect(linkOfSelection(editor)).toBe(styleOf('gs-soft-shadow'));
    // Same white, but now tied to a swatch. The link stays, because the comparison is about the
    // visible color.
    editor.doc.transact('Fill', () => editor.doc.update('a', { fill: { ...WHITE, swatchId: 'w' } as Paint }));
    expect(linkOf('a')).toBe('gs-soft-shadow');
    // Now a differs while b still follows the style, so the selection as a whole reports 'mixed'.
    editor.doc.transact('Fill', () => editor.doc.update('a', { fill: RED }));
    expect([linkOf('a'), linkOfSelection(editor)]).toEqual([undefined, 'mixed']);
    breakStyleLinks(editor);
    expect([node('b').graphicStyle, linkOfSelection(editor)]).toEqual([undefined, null]);
  });

  it('follows a global swatch together with its objects, also where that is a further fill', () => {
    // plug() returns the function that takes the hook out again. With the hook, a swatch change
    // also reaches the paints stored in styles on the root.
    const unplug = plug(keptPaints, GRAPHIC_STYLE_PAINTS);
    const foil = { type: 'fill', fill: { ...RED, swatchId: 'foil' } as Paint } as const;
    const base = [
      { type: 'fill', base: true },
      { type: 'stroke', base: true },
    ] as const;
    // The swatch is used twice, as the base fill and as a further fill in the appearance stack, so
    // both places in the style have to follow it.
    open(['a'], path('a', { fill: { ...RED, swatchId: 'foil' } as Paint, appearance: [...base, foil] }));
    const { doc } = editor;
    doc.transact('Swatch', () => addSwatch(doc, { id: 'foil', name: 'Foil', global: true, paint: RED }));
    const id = createGraphicStyle(editor, 'Label');
    // Object and style turn black in the same step. If only the object did, the two would no
    // longer match and the link checked below would be lost.
    doc.transact('Swatch', () => updateSwatch(doc, 'foil', { paint: BLACK }));
    expect(styleOf(id).style).toMatchObject({
      fill: BLACK,
      appearance: [{}, {}, { fill: { ...BLACK, swatchId: 'foil' } }],
    });
    expect(linkOf('a')).toBe(id);
    // One undo restores the style as well, which shows that its repaint belongs to the same
    // transaction as the swatch change.
    doc.undo();
    expect(styleOf(id).style.fill).toMatchObject(RED);
    unplug();
  });

  it('matches objects that leave out what it says', () => {
    // A dash that is undefined has to equal the default that the style stands for. A real
    // difference, such as a stroke width of 2 instead of 1, still prevents a match.
    open([], {
      ...path('a', { fill: WHITE, stroke: BLACK, strokeWidth: 1 }),
      dash: undefined,
    } as unknown as Node);
    const { style } = styleOf('gs-default');
    expect(matchesGraphicStyle(editor.doc, node('a'), style)).toBe(true);
    expect(matchesGraphicStyle(editor.doc, { ...node('a'), strokeWidth: 2 } as Node, style)).toBe(false);
    // Seven of the eight default styles count as unused here.
    expect(unusedGraphicStyles(editor.doc)).toHaveLength(7);
  });

  it('gives a group its effects and what is inside its paints, but not what clips it', () => {
    // In a nested list the first entry is the group and the rest are its children, so this group
    // holds one ordinary path and one without a fill that clips it.
    const clipped = createGroup([], { id: 'clipped', clip: true });
    open(
      ['g', 'i'],
      [
        createGroup([], { id: 'g' }),
        path('a', { opacity: 0.5 }),
        [clipped, path('in'), path('clip', { fill: null })],
      ],
      createImage('asset', 10, 10, [1, 0, 0, 1, 0, 0], { id: 'i' }),
    );
    // The shadow goes to the group itself, not to its children, or it would show up twice. The
    // children get the white fill but keep their own opacity of 0.5, and the clipping path keeps
    // its null fill.
    apply('gs-soft-shadow');
    expect(node('g')).toMatchObject({ effects: [{ type: 'dropShadow' }], graphicStyle: 'gs-soft-shadow' });
    expect(node('a')).toMatchObject({ fill: WHITE, effects: [], opacity: 0.5 });
    expect([node('in').fill, node('clip').fill]).toEqual([WHITE, null]);
    expect(node('i')).toMatchObject({ effects: [{ type: 'dropShadow' }] });
    expect(linkOf('g')).toBe('gs-soft-shadow');
  });

  it('can leave characters their colors', () => {
    open(['t'], createText('Hi', 0, 0, { id: 't', fill: RED }));
    // With the preference off, the characters stay red and the style's paints go into the
    // appearance stack around the 'contents' entry. With it on, the style's fill replaces the red
    // and no stack is left.
    editor.prefs.set('graphicStylesOverrideCharColor', false);
    apply('gs-paper');
    expect(node('t')).toMatchObject({
      fill: RED,
      appearance: [{ type: 'fill' }, { type: 'stroke', strokeWidth: 1 }, { type: 'contents' }],
    });
    editor.prefs.set('graphicStylesOverrideCharColor', true);
    apply('gs-paper');
    expect(node('t')).toMatchObject({ fill: styleOf('gs-paper').style.fill, appearance: undefined });
  });

  it('can be added to the look that is there', () => {
    const blur = makeEffect('blur', { radius: 1 })!;
    open(['a'], path('a', { stroke: BLACK, strokeWidth: 3, effects: [blur] }));
    addGraphicStyle(editor, styleOf('gs-haze').style);
    // The new fill, opacity and blend mode win, and the stroke width goes from 3 to 1, but the
    // black stroke stays because adding does not remove a paint. Effects line up: the old blur
    // first, then the one from the style.
    expect(node('a')).toMatchObject({
      fill: solid('#7f5af0'),
      stroke: BLACK,
      strokeWidth: 1,
      opacity: 0.8,
      blendMode: 'multiply',
      effects: [blur, { type: 'blur', radius: 4 }],
      graphicStyle: undefined,
    });
    // Opacities multiply: 0.5 * 0.5 = 0.25. The null fill of the second style does not erase the
    // red of the first, and the stroke gets the default width of 1.
    const merged = mergeGraphicStyles([
      { fill: RED, opacity: 0.5 },
      { fill: null, stroke: BLACK, opacity: 0.5 },
    ]);
    expect(merged).toEqual({ fill: RED, stroke: BLACK, strokeWidth: 1, opacity: 0.25, effects: [] });
  });

  it('changes all that follow it when it is redefined', () => {
    open(['a'], path('a'), path('b'), path('c'));
    const id = createGraphicStyle(editor, 'Mine');
    editor.select(['b', 'c']);
    apply(id);
    editor.doc.transact('Fill', () => {
      // The tile holds a copy of b, including its link, so it has to follow the style even though
      // it is not on the page.
      putPattern(editor.doc, { id: 'tile', art: { roots: ['b'], nodes: [node('b')] } });
      editor.doc.update('a', { fill: BLACK });
      // With its own white fill c no longer looks like the style, so the redefinition has to pass
      // it by.
      editor.doc.update('c', { fill: WHITE });
    });
    editor.select(['a']);
    const notify = vi.fn();
    redefineGraphicStyle({ editor, notify } as unknown as App, id);
    expect(['a', 'b', 'c'].map(each => node(each).fill)).toEqual([BLACK, BLACK, WHITE]);
    // A function, so that each check reads the definition as it is then, before and after the
    // undo.
    const tileFill = () => findPattern(editor.doc, 'tile')!.art.nodes[0].fill;
    expect(tileFill()).toEqual(BLACK);
    expect(notify.mock.lastCall![0]).toBe('Redefined "Mine" and 2 linked objects.');
    editor.doc.undo();
    // A single undo takes back the style, the linked object and the tile together.
    expect([node('b').fill, tileFill(), styleOf(id).style.fill]).toEqual([RED, RED, RED]);
  });

  it('reaches objects whose gradients and patterns have moved, which stay where they are', () => {
    const tile: Paint = { type: 'pattern', id: 'tile' };
    const fade: Paint = { type: 'linear', angle: 0, stops: [] };
    open(['a'], path('a', { fill: tile, stroke: fade }), path('b'));
    const id = createGraphicStyle(editor, 'Mine');
    editor.select(['b']);
    apply(id);
    const place = { x1: 5, y1: 0, x2: 9, y2: 0 };
    editor.doc.transact('Move', () => {
      // Only the placement of the paints changes: the pattern shifts by 7 and the gradient gets
      // its own vector. Neither may break the link, so b still receives the new stroke width of 5
      // and keeps both placements.
      const [fill, stroke] = [{ ...tile, transform: [1, 0, 0, 1, 7, 0] } as Paint, { ...fade, ...place }];
      editor.doc.update('b', { fill, stroke });
      editor.doc.update('a', { strokeWidth: 5 });
    });
    editor.select(['a']);
    redefineGraphicStyle({ editor, notify: vi.fn() } as unknown as App, id);
    expect(node('b')).toMatchObject({
      strokeWidth: 5,
      fill: { transform: [1, 0, 0, 1, 7, 0] },
      stroke: place,
    });
  });
});

it('stays deleted, and is taken over from a library only once', () => {
  open([]);
  // Deleting everything stores an empty list. The defaults appear only while the field is absent,
  // so they do not come back.
  deleteGraphicStyles(editor, new Set(graphicStylesOf(editor.doc).map(({ id }) => id)));
  expect(graphicStylesOf(editor.doc)).toEqual([]);
  const first = takeOverStyles(editor, LIBRARY_STYLES.sketchy);
  // The second call returns the ids of the first and adds nothing, hence 5 styles and not 10.
  expect(takeOverStyles(editor, LIBRARY_STYLES.sketchy)).toEqual(first);
  expect(graphicStylesOf(editor.doc)).toHaveLength(5);
});

describe('graphic styles from outside', () => {
  // Mixes fields of a look, some with values of the wrong type or out of range, with fields of the
  // document tree such as children and parent.
  const hostile = {
    fill: { type: 'solid', color: 'url(//evil.example)' },
    strokeWidth: 'wide',
    opacity: 0.5,
    type: 'group',
    children: ['layer'],
    id: 'x',
    parent: 'root',
    live: { kind: 'repeat' },
    appearance: [{ type: 'fill', fill: RED, children: ['layer'], effects: [{ type: 'blur', radius: 1e9 }] }],
  };

  it('say how something looks, and nothing else', () => {
    const text = JSON.stringify({ name: 'Ours', items: [{ style: hostile }, { name: 'No style' }] });
    const library = readStyleLibrary(text, 'ours.json')!;
    expect(library).toMatchObject({ id: 'file-Ours', name: 'Ours', styles: [{ name: 'Graphic Style' }] });
    // toEqual compares the whole object, so a leftover tree field would fail. The text width
    // becomes 1, the fill null, and the radius 1e9 is limited to 1000.
    expect(library.styles[0].style).toEqual({
      fill: null,
      strokeWidth: 1,
      opacity: 0.5,
      appearance: [{ type: 'fill', fill: RED, effects: [{ type: 'blur', radius: 1000 }] }],
    });
    // Broken JSON, a bare null and an object without an items list all give null instead of
    // throwing.
    for (const unreadable of ['{', 'null', '{"styles":[{"name":"x"}]}'])
      expect(readStyleLibrary(unreadable, 'x.json')).toBeNull();
  });

  it('are checked in documents, too', () => {
    const root = {
      id: 'root',
      type: 'root',
      children: [],
      graphicStyles: [{ id: 'a', style: hostile }, 3, { id: 'b' }],
    };
    const { data } = validateData({ format: 'tessary', version: 1, nodes: { root } });
    // Of three entries only the first remains, since the number and the entry without a style are
    // dropped.
    const [style, ...none] = (data.nodes.get('root') as { graphicStyles?: object[] }).graphicStyles!;
    expect(none).toEqual([]);
    expect(style).toMatchObject({ id: 'a', name: '', style: { fill: null, opacity: 0.5 } });
    expect(style).not.toHaveProperty('style.children');
  });
});
