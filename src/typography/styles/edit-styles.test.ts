import { beforeEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { createText } from '../../core/document/create-node';
import { definitionKinds, needsOf, takeOver } from '../../core/document/definitions';
import type { OpacityMask, TextNode } from '../../core/document/node';
import { CHAR_DEFAULTS } from '../../core/document/node-defaults';
import type { SolidPaint } from '../../core/document/paint-types';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { scaleMatrix } from '../../core/geometry/matrix';
import { lineAnchors } from '../../core/geometry/shapes';
import { keptPaints } from '../../engines/paint/node-paints';
import { SWATCH_KIND } from '../../engines/paint/swatch-definitions';
import { addSwatch, paintFromSwatch, updateSwatch } from '../../engines/paint/swatches';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import {
  changeParaAttrs,
  getCharAttrs,
  getParaAttrs,
  setCharAttrs,
  setParaAttrs,
} from '../../type/attributes/type-attributes';
import { applyTextStyle, clearStyleOverrides } from './apply-style';
import { deleteStyles, duplicateStyle, newTextStyle, redefineStyle, sortTextStyles } from './edit-styles';
import { loadStylesFrom } from './load-styles';
import { TEXT_STYLE_KINDS } from './style-clipboard';
import { TEXT_STYLE_PAINTS } from './style-paints';
import { styleState, unusedStyles } from './style-state';
import { documentStyles, NORMAL, type StyleKind, storeStyles } from './text-styles';

let app: App;
let editor: Editor;

beforeEach(() => {
  const char = { ...CHAR_DEFAULTS };
  const nodes = ['a', 'b', 'c'].map(id => createText('One\ntwo', 0, 0, { id, char }));
  editor = new Editor(drawing(...nodes), new Preferences(null));
  app = { editor, editors: [editor] } as unknown as App;
});

const node = (id: string) => editor.doc.get(id) as TextNode;
const names = (kind: StyleKind) => documentStyles(editor.doc)[kind].map(({ name }) => name);
const attrsOf = (kind: StyleKind, id: string) =>
  documentStyles(editor.doc)[kind].find(each => each.id === id)?.attrs;
const undoTexts = () => editor.doc.undoStack.map(({ label }) => label);
const on = (...ids: string[]) => editor.select(ids);

describe('a style', () => {
  test('is made of a text, worn by others, and changes them when it is redefined', () => {
    on('a');
    setCharAttrs(app, { fontSize: 30 });
    setParaAttrs(app, { align: 'center' });
    const id = newTextStyle(app, 'para')!;
    expect(attrsOf('para', id)).toEqual({ fontSize: 30, align: 'center' });
    expect(styleState(app, 'para')).toEqual({ id, override: false, mode: 'objects' });
    on('b');
    setCharAttrs(app, { tracking: 50 });
    applyTextStyle(app, 'para', id);
    expect(node('b').char).toMatchObject({ fontSize: 30, tracking: 50 });
    expect(styleState(app, 'para').override).toBe(true);
    on('a', 'c');
    expect(styleState(app, 'para').id).toBe('mixed');

    on('a');
    expect(redefineStyle(app, 'para')).toBe(false);
    setCharAttrs(app, { fontSize: 40 });
    expect(redefineStyle(app, 'para')).toBe(true);
    expect([node('b').char.fontSize, node('c').char.fontSize]).toEqual([40, 12]);
    on('b');
    clearStyleOverrides(app, 'para');
    expect([node('b').char.tracking, styleState(app, 'para').override]).toEqual([0, false]);
    expect(undoTexts().slice(-3)).toEqual(['Character', 'Redefine Paragraph Style 1', 'Clear Overrides']);
    editor.doc.goToHistory(0);
    expect([names('para'), node('b').char.fontSize]).toEqual([['Normal Paragraph Style'], 12]);
  });

  test('states sizes as they are seen in texts that were enlarged', () => {
    editor.doc.transact('Scale', () => editor.doc.update('a', { transform: scaleMatrix(1.99999987) }));
    on('a');
    expect(styleState(app, 'para').override).toBe(true);
    const lengths = { indentLeft: 10, spaceAfter: 7, tabs: [{ pos: 50 }] };
    setParaAttrs(app, lengths);
    expect(node('a').para.indentLeft).toBeCloseTo(5, 4);
    const id = newTextStyle(app, 'para')!;
    expect(attrsOf('para', id)).toEqual({ fontSize: 24, ...lengths });
    expect(styleState(app, 'para')).toMatchObject({ id, override: false });
    on('b');
    applyTextStyle(app, 'para', id);
    expect(node('b').para).toMatchObject(lengths);
    setCharAttrs(app, { fontSize: 30 });
    changeParaAttrs(app, ({ spaceAfter }) => ({ spaceAfter: spaceAfter + 1, tabs: [{ pos: 60 }] }));
    redefineStyle(app, 'para');
    expect([node('a').char.fontSize, node('b').char.fontSize]).toEqual([expect.closeTo(15, 4), 30]);
    on('a', 'b');
    expect(getParaAttrs(app)).toMatchObject({ indentLeft: 10, spaceAfter: 8, tabs: [{ pos: 60 }] });
    expect(styleState(app, 'para')).toMatchObject({ id, override: false });
    on('a');
    applyTextStyle(app, 'para', NORMAL, { clear: true });
    expect(node('a').char.fontSize).toBeCloseTo(6, 4);
  });

  test('tells of letters that were squeezed with their object, and can undo that', () => {
    editor.doc.transact('Scale', () => editor.doc.update('a', { transform: [0.9, 0, 0, 1, 0, 0] }));
    on('a');
    expect(getCharAttrs(app)).toMatchObject({ fontSize: 12, horizontalScale: 90 });
    setCharAttrs(app, { horizontalScale: 100 });
    expect(node('a').char.horizontalScale).toBeCloseTo(100 / 0.9);
    // On a path, each letter is scaled in another direction.
    const bent = { kind: 'path', pathAnchors: lineAnchors(0, 0, 90, 0) } as const;
    editor.doc.transact('Bend', () => editor.doc.update('a', bent));
    expect(getCharAttrs(app)!.horizontalScale).toBeCloseTo(100 / 0.9);
  });

  test('of characters names its font, and follows neither Normal style', () => {
    on('a');
    const id = newTextStyle(app, 'char')!;
    expect(attrsOf('char', id)).toEqual({
      fontFamily: 'Inter',
      fontWeight: 400,
      fontStyle: 'normal',
      fontSize: 12,
    });
    expect(duplicateStyle(app, 'char', id)).not.toBe(duplicateStyle(app, 'char', id));
    sortTextStyles(app, 'char');
    expect(names('char')).toEqual([
      'Normal Character Style',
      'Character Style 1',
      'Character Style 1 copy',
      'Character Style 1 copy 2',
    ]);
    expect(unusedStyles(editor.doc, 'char')).toHaveLength(2);
  });

  test('that is gone leaves the look of its text and of the styles based on it', () => {
    const basis = { id: 'basis', name: 'Basis', basedOn: null, attrs: { fontSize: 20, tracking: 5 } };
    const child = { id: 'child', name: 'Child', basedOn: 'basis', attrs: { tracking: 9 } };
    const lists = documentStyles(editor.doc);
    editor.doc.transact('Styles', () =>
      storeStyles(editor.doc, { ...lists, para: [...lists.para, basis, child] }),
    );
    for (const [text, style] of [
      ['a', 'basis'],
      ['b', 'child'],
      ['c', 'basis'],
    ]) {
      on(text);
      applyTextStyle(app, 'para', style);
    }
    expect(deleteStyles(app, 'para', [NORMAL, 'basis', 'unknown'])).toBe(1);
    expect(node('a')).toMatchObject({ char: { fontSize: 20 }, para: { paraStyle: null } });
    on('b');
    expect(styleState(app, 'para')).toMatchObject({ id: 'child', override: false });
    expect(deleteStyles(app, 'para', ['child'], { replaceWith: NORMAL })).toBe(1);
    expect(node('b')).toMatchObject({ char: { fontSize: 12, tracking: 0 }, para: { paraStyle: null } });
  });

  test('from another document redefines its namesake here', () => {
    on('a');
    const id = newTextStyle(app, 'char')!;
    const style = (id: string, name: string, basedOn: string | null) => ({
      id,
      name,
      basedOn,
      attrs: { fontWeight: 700 },
    });
    const char = [
      style(NORMAL, 'Normal', null),
      style('x', 'CHARACTER STYLE 1', 'y'),
      style('y', 'Base', 'x'),
    ];
    expect(loadStylesFrom(app, 'char', { char, para: [] })).toEqual({ added: 1, replaced: 1 });
    expect(names('char')).toEqual(['Normal Character Style', 'Character Style 1', 'Base']);
    const [, strong, base] = documentStyles(editor.doc).char;
    expect([strong.id, strong.basedOn, base.basedOn]).toEqual([id, null, id]);
    expect(node('a').char.fontWeight).toBe(700);
  });
});

test('text looks as before once a style was made of it', () => {
  on('b');
  setCharAttrs(app, { caps: 'small' });
  const charStyle = newTextStyle(app, 'char')!;
  on('a');
  setCharAttrs(app, { tracking: 50 });
  redefineStyle(app, 'char');
  const { length } = node('a').text;
  editor.doc.transact('Capitals', () =>
    editor.doc.update('a', { runs: [{ len: 2, caps: 'small', charStyle }, { len: length - 2 }] }),
  );
  newTextStyle(app, 'char');
  const first = newTextStyle(app, 'char')!;
  expect(attrsOf('char', first)).toMatchObject({ tracking: 50 });
  expect(styledRanges(node('a')).map(({ style }) => [style.tracking, style.caps])).toEqual([
    [50, 'small'],
    [50, 'normal'],
  ]);
});

test('text in an opacity mask follows its style', () => {
  const { doc } = editor;
  on('a');
  newTextStyle(app, 'para');
  const art = { root: 'm', nodes: [{ ...node('a'), id: 'm' }] };
  doc.transact('Mask', () => doc.update('b', { opacityMask: { art } as unknown as OpacityMask }));
  setCharAttrs(app, { fontSize: 50 });
  redefineStyle(app, 'para');
  expect(node('b').opacityMask!.art.nodes[0]).toMatchObject({ id: 'm', char: { fontSize: 50 } });
});

test('a style follows a global swatch together with its text', () => {
  const unplug = plug(keptPaints, TEXT_STYLE_PAINTS);
  const { doc } = editor;
  on('a');
  const swatch = {
    id: 'red',
    name: 'Red',
    global: true,
    paint: { type: 'solid', color: '#ff0000' },
  } as const;
  doc.transact('Swatch', () => addSwatch(doc, swatch));
  setCharAttrs(app, { fill: paintFromSwatch(swatch) });
  newTextStyle(app, 'para');
  doc.transact('Swatch', () => updateSwatch(doc, 'red', { paint: { type: 'solid', color: '#880000' } }));
  expect(node('a').fill).toMatchObject({ color: '#880000' });
  expect(styleState(app, 'para').override).toBe(false);
  unplug();
});

test('copied text takes its styles along, with those that they are based on', () => {
  const style = (id: string, basedOn: string | null) => ({ id, name: id, basedOn, attrs: {} });
  const lists = documentStyles(editor.doc);
  const para = [...lists.para, style('basis', null), style('head', 'basis'), style('other', null)];
  editor.doc.transact('Styles', () => storeStyles(editor.doc, { ...lists, para }));
  on('a');
  applyTextStyle(app, 'para', 'head');
  const ends = TEXT_STYLE_KINDS.map(kind => plug(definitionKinds, kind));
  const needs = needsOf(editor.doc, editor.doc.get('a'));
  const other = drawing();
  other.transact('Styles', () =>
    storeStyles(other, { ...lists, para: [...lists.para, { ...style('x', null), name: 'head' }] }),
  );
  for (let i = 0; i < 2; i++) other.transact('Paste', () => takeOver(other, needs, editor.doc.get('a')));
  for (const end of ends) end();
  expect(
    documentStyles(other)
      .para.map(({ id, name }) => [id, name])
      .slice(1),
  ).toEqual([
    ['x', 'head'],
    ['basis', 'basis'],
    ['head', 'head 2'],
  ]);
  expect(other.undoStack).toHaveLength(2);
});

test('pasted text looks as its style does here, but for what was changed by hand', () => {
  const lists = documentStyles(editor.doc);
  const sized = (fontSize: number) => ({
    ...lists,
    para: [...lists.para, { id: 'p', name: 'p', basedOn: null, attrs: { fontSize } }],
  });
  editor.doc.transact('Styles', () => storeStyles(editor.doc, sized(20)));
  on('a');
  applyTextStyle(app, 'para', 'p');
  const text = { ...(editor.doc.get('a') as TextNode), runs: [{ len: 1, fontSize: 7 }] };
  const ends = TEXT_STYLE_KINDS.map(kind => plug(definitionKinds, kind));
  const other = drawing();
  other.transact('Styles', () => storeStyles(other, sized(30)));
  const pasted = other.transact('Paste', () => takeOver(other, needsOf(editor.doc, text), text));
  for (const end of ends) end();
  expect(styledRanges(pasted).map(({ style }) => style.fontSize)).toEqual([7, 30]);
});

test('a recolored logo arrives in its new color, lettering and all', () => {
  const logo = (color: string) => {
    const paint = { type: 'solid', color, swatchId: 'brand' } as const;
    const char = { ...CHAR_DEFAULTS };
    const text = { ...createText('Logo', 0, 0, { id: 'name', char }), fill: paint };
    const doc = drawing(text, { ...rectPath('shape', 0, 0, 9, 9), fill: paint });
    doc.transact('Colors', () => {
      const swatch = { id: 'brand', name: 'Brand', global: true, paint: { type: 'solid', color } } as const;
      doc.updateRoot({ swatches: [swatch] });
      const lists = documentStyles(doc);
      const style = { id: 'p', name: 'Logo', basedOn: null, attrs: { fill: paint } };
      storeStyles(doc, { ...lists, para: [...lists.para, style] });
      doc.update('name', { para: { ...text.para, paraStyle: 'p' } } as Partial<TextNode>);
    });
    return doc;
  };
  const [old, fresh] = [logo('#ff0000'), logo('#0000ff')];
  const ends = [SWATCH_KIND, ...TEXT_STYLE_KINDS].map(kind => plug(definitionKinds, kind));
  const nodes = ['name', 'shape'].map(id => fresh.get(id)!);
  const taken = old.transact('Paste', () => takeOver(old, needsOf(fresh, nodes), nodes));
  for (const end of ends) end();
  expect(taken.map(({ fill }) => (fill as SolidPaint).color)).toEqual(['#0000ff', '#0000ff']);
  expect(old.get('name')).toMatchObject({ fill: { color: '#ff0000' } });
});

test('new type follows the style that it was given', () => {
  editor.clearSelection();
  const id = newTextStyle(app, 'para')!;
  on('a');
  applyTextStyle(app, 'para', id);
  editor.doc.transact('Size', () => editor.doc.update('a', { char: { ...CHAR_DEFAULTS, fontSize: 33 } }));
  redefineStyle(app, 'para');
  expect(app.typeDefaults).toMatchObject({ char: { fontSize: 33 }, para: { paraStyle: id } });
});

test('new type takes a style without a step in any document', () => {
  editor.clearSelection();
  const id = newTextStyle(app, 'para')!;
  expect(app.typeDefaults?.para.paraStyle).toBe(id);
  applyTextStyle(app, 'para', NORMAL);
  expect([app.typeDefaults?.para.paraStyle, undoTexts()]).toEqual([null, ['New Paragraph Style']]);
});
