/*
 * Applies brushes and width profiles to the selection of an editor and reads the result from both
 * the document and the functions that report the current state. Those return undefined if the
 * selection has nothing suitable, null if nothing is set, and 'mixed' if the objects differ.
 * Further tests cover strokes in an appearance stack and brushes that travel with the clipboard.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { plug } from '../base/plug';
import { createCompound, createGroup } from '../core/document/create-node';
import { definitionKinds } from '../core/document/definitions';
import type { Document } from '../core/document/document';
import type { PathNode } from '../core/document/node';
import { Preferences } from '../core/document/preferences';
import { Editor } from '../core/editor/editor';
import { copySelection } from '../editing/operations/copy-selection';
import { pasteClipboard } from '../editing/operations/paste-clipboard';
import { setAppearanceTarget } from '../effects/appearance/appearance-target';
import { applyBrush, removeBrush } from './apply-brush';
import { applyWidthProfile, currentWidthProfile } from './apply-width-profile';
import './brush-artwork';
import { flipProfileAlong, WIDTH_PROFILE_PRESETS } from '../engines/brushes/width-profile';
import { brushTargets, currentBrushIdOf } from './brush-targets';
import { BRUSH_KIND, documentBrushes, setDocumentBrushes } from './document-brushes';
import { makeBrush } from './edit-brushes';
import { selectBrushStrokes } from './select-brush-strokes';

const RED = { type: 'solid', color: '#ff0000' } as const;
const stroked = (id: string, extra: Partial<PathNode> = {}) =>
  rectPath(id, 0, 0, 10, 10, { stroke: RED, strokeWidth: 2, ...extra });
const edit = (doc: Document) => new Editor(doc, new Preferences(null));
/**
 * Looks up the points of a preset by its id, so that expectations follow the presets and repeat no
 * numbers.
 */
const points = (id: string) => WIDTH_PROFILE_PRESETS.find(preset => preset.id === id)!.points!;

describe('brushes on the selection', () => {
  let doc: Document;
  let editor: Editor;
  // The tests change the document, so each gets a new one. In the nested arrays, the first node is
  // the parent of those after it.
  beforeEach(() => {
    doc = drawing(
      [
        createGroup([], { id: 'clip', clip: true }),
        stroked('in'),
        stroked('locked', { locked: true }),
        stroked('by'),
      ],
      [createCompound([], { stroke: RED }, { id: 'compound' }), rectPath('part', 0, 0, 5, 5)],
      stroked('a'),
      rectPath('bare', 0, 0, 10, 10, { strokeWidth: 0 }),
    );
    editor = edit(doc);
  });

  it('go to what is seen of groups, to whole compound paths, and never to locked objects', () => {
    editor.select(['clip', 'part', 'a']);
    // Of the clipping group only 'in' counts: 'locked' can't be changed, and 'by', its last child,
    // isn't a target either. Selecting 'part' leads to the compound path around it.
    expect(brushTargets(editor).map(({ id }) => id)).toEqual(['in', 'compound', 'a']);
    editor.clearSelection();
    expect([brushTargets(editor), currentBrushIdOf(editor), applyBrush(editor, 'def.dots')]).toEqual([
      [],
      undefined,
      false,
    ]);
  });

  it('are applied with a stroke to draw, and leave strokes alone that have them already', () => {
    editor.select(['a', 'bare']);
    // An unknown brush id changes nothing and gives false. The null means that there are targets,
    // but none with a brush.
    expect([currentBrushIdOf(editor), applyBrush(editor, 'gone')]).toEqual([null, false]);
    applyBrush(editor, 'lib.scatter.stars');
    // Applying a library brush also adds it to the end of the document's own list.
    expect(documentBrushes(doc).at(-1)!.id).toBe('lib.scatter.stars');
    // An object whose stroke has no width would show no brush, so it gets a black stroke of width
    // 1.
    expect(doc.get('bare')).toMatchObject({ stroke: { color: '#000000' }, strokeWidth: 1 });
    const { brush } = doc.get('a')!;
    // Gives the brush on 'a' a setting of its own. Applying the same brush again must keep the 7,
    // while a different brush replaces the whole setting, so `density` is gone afterwards.
    doc.transact('Size', () => doc.update('a', { brush: { ...brush!, density: 7 } }));
    applyBrush(editor, 'lib.scatter.stars');
    expect(doc.get('a')!.brush).toEqual({ ...brush, density: 7 });
    editor.select(['a']);
    applyBrush(editor, 'def.basic');
    expect(doc.get('a')!.brush).not.toHaveProperty('density');
    editor.select(['a', 'bare']);
    // Only 'a' was given the basic brush, and 'bare' still has the stars.
    expect(currentBrushIdOf(editor)).toBe('mixed');
    // The array is evaluated from left to right: the first call removes both brushes, the second
    // finds none left, and then no brush is reported.
    expect([removeBrush(editor), removeBrush(editor), currentBrushIdOf(editor)]).toEqual([true, false, null]);
    expect(doc.get('a')).toMatchObject({ stroke: RED, strokeWidth: 2 });
  });

  it('and widths go to the stroke of a stack that is chosen, and to nothing else', () => {
    const more = { type: 'stroke', stroke: RED, strokeWidth: 3 } as const;
    const appearance = [{ type: 'fill', base: true } as const, { type: 'stroke', base: true } as const, more];
    doc.transact('Stack', () => doc.update('a', { appearance }));
    editor.select(['a']);
    // Index 2 is the added stroke, after the base fill and the base stroke. Brush and widths must
    // land in that entry and not on the node itself.
    setAppearanceTarget(editor, 2);
    applyBrush(editor, 'def.dots');
    applyWidthProfile(editor, points('lens'));
    expect(doc.get('a')).not.toHaveProperty('brush');
    expect(doc.get('a')!.appearance![2]).toMatchObject({
      brush: { id: 'def.dots' },
      widthProfile: points('lens'),
    });
    expect([currentBrushIdOf(editor), currentWidthProfile(editor)]).toEqual(['def.dots', points('lens')]);
    setAppearanceTarget(editor, null);
    // Without a chosen entry, the functions report on the node's own stroke, which has neither.
    expect([currentBrushIdOf(editor), currentWidthProfile(editor)]).toEqual([null, null]);
    // The search also finds brushes inside a stack, even though no entry is chosen any more.
    expect(selectBrushStrokes(editor)).toBe(1);
    expect(() => selectBrushStrokes(editor, 'bristle')).toThrow('No objects use a bristle brush.');
  });

  it('come along to another document, once', () => {
    const own = makeBrush({ type: 'bristle', name: 'Mine' });
    doc.transact('Own', () => setDocumentBrushes(doc, [own]));
    editor.select(['a']);
    applyBrush(editor, own.id);
    // The brush kind stays plugged in until `end` is called, which covers the copy as well as both
    // pastes.
    const end = plug(definitionKinds, BRUSH_KIND);
    copySelection(editor);
    const other = edit(drawing());
    // The string has two characters, so this pastes twice. 'Mine' must still be listed just once.
    for (const _ of 'ab') pasteClipboard(other);
    end();
    expect(documentBrushes(other.doc).map(({ name }) => name)).toEqual([
      'Basic',
      'Chisel Pen',
      'Ink Taper',
      'Charcoal',
      'Dot Trail',
      'Stitch',
      'Soft Round',
      'Mine',
    ]);
  });
});

it('width profiles are given, turned and taken away', () => {
  const doc = drawing(stroked('a'), stroked('b'), rectPath('bare', 0, 0, 1, 1));
  const editor = edit(doc);
  editor.select(['bare']);
  // A width profile needs an existing stroke. Unlike `applyBrush`, `applyWidthProfile` adds none
  // and returns false.
  expect([currentWidthProfile(editor), applyWidthProfile(editor, points('lens'))]).toEqual([
    undefined,
    false,
  ]);
  editor.select(['a']);
  applyWidthProfile(editor, points('taper-end'));
  editor.select(['a', 'b']);
  expect(currentWidthProfile(editor)).toBe('mixed');
  // A function is given in place of points to change each object's own profile. The taper of 'a'
  // moves from the end to the start, while 'b' has no profile to turn and stays without one.
  applyWidthProfile(editor, flipProfileAlong);
  expect([doc.get('a')!.widthProfile, doc.get('b')!.widthProfile]).toEqual([
    points('taper-start'),
    undefined,
  ]);
  // Null takes the profile away, so the node's property reads as undefined again.
  applyWidthProfile(editor, null);
  expect([currentWidthProfile(editor), doc.get('a')!.widthProfile]).toEqual([null, undefined]);
});
