import { describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { createImage, createText } from '../../core/document/create-node';
import { definitionKinds, needsOf, takeOver } from '../../core/document/definitions';
import { Document } from '../../core/document/document';
import { artworkElsewhere } from '../../core/document/document-view';
import type { GroupNode, ImageNode, Node, PathNode, TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { stepEndings } from '../../core/document/step-endings';
import { changeNodePaints, keptPaints, nodePaints } from '../../engines/paint/node-paints';
import { patternsOf, putPattern } from '../../engines/paint/pattern-definitions';
import { replaceText } from '../../engines/type/layout/restyle-text';
import { checkRecord } from '../../files/format/check-records';
import { decodeTableText } from '../../live/graph/delimited-text';
import { graphLayout } from '../../live/graph/graph-layout';
import type { GraphNode } from '../../live/graph/graph-record';
import { createGraph, legendKeys } from '../../live/graph/legend-keys';
import { PATTERN_TILES } from '../../paint/patterns/install';
import { registerRecordChecks } from '../../record-checks';
import { healThreads, linkStory } from '../../type/stories/edit-threads';
import { applyDataSet, changedLinkedFiles } from './apply-data-set';
import { showFormerBlanks } from './corrections';
import { captureDataSet, deleteVariables, updateDataSet } from './data-sets';
import { parseCsv, parseVisibilityValue } from './data-tables';
import { DESIGN_PAINTS } from './design-paints';
import { dataSetsToCsv, importCsvDataSets, loadVariableLibrary, variableLibrary } from './exchange-data-sets';
import { followStories } from './follow-stories';
import { followTextEdits } from './follow-text-edits';

import { VARIABLE_KIND } from './variable-kind';
import type { VariableType } from './variable-types';
import {
  addVariable,
  docDataSets,
  docVariables,
  sanitizeVariableName,
  setVariableBinding,
  variableBindings,
} from './variables';

const edit = <T>(doc: Document, change: () => T) => doc.transact('Edit', change);
const names = (doc: Document) => docVariables(doc).map(({ name, type }) => `${name}: ${type}`);
/** The values of each data set, by variable name. */
const rows = (doc: Document) =>
  docDataSets(doc).map(({ values }) =>
    Object.fromEntries(docVariables(doc).map(({ id, name }) => [name, values[id]])),
  );
const show = (doc: Document, index: number, loaded = new Map()) =>
  edit(doc, () => applyDataSet(doc, docDataSets(doc)[index].id, { loaded, placement: 'fit' }));

function importing(text: string, doc = drawing()): Document {
  edit(doc, () => importCsvDataSets(doc, text));
  return doc;
}

function bind(doc: Document, node: string, slot: VariableType, name: string): void {
  const known = docVariables(doc).find(variable => variable.name === name);
  setVariableBinding(doc, node, slot, (known ?? addVariable(doc, slot, name)).id);
}

describe('names of variables', () => {
  test.each([
    ['  First   name ', 'First_name'],
    ['Größe (cm)', 'Größe_cm'],
    ['Имя', 'Имя'],
    ['氏名', '氏名'],
    ['2nd', 'v_2nd'],
    ['', 'v_'],
    ['x'.repeat(90), 'x'.repeat(64)],
  ])('%s is %s', (text, name) => expect(sanitizeVariableName(text)).toBe(name));
});

describe('tables', () => {
  test.each([
    ['commas', 'Name,Ort\r\n"Müller, Anna",Bern\r\n'],
    ['semicolons', '\uFEFFName;Ort\r"Müller, Anna";Bern\r'],
    ['tabs', 'Name\tOrt\n\nMüller, Anna\tBern'],
    ['blank rows and columns at the end', 'Name;Ort;;\r\n"Müller, Anna";Bern;;\r\n;;;\r\n ;;;\r\n'],
    ['accents in pieces and signs that no one sees', 'Name,Ort\n"Mu\u0308ller, Anna\x03",Bern'],
    ['a line that names the semicolon', 'sep=;\r\nName;Ort\r\nMüller, Anna;Bern\r\n'],
  ])('with %s', (_, text) => {
    expect(rows(importing(text))).toEqual([{ Name: 'Müller, Anna', Ort: 'Bern' }]);
  });

  test('in the codes that spreadsheets save', () => {
    const utf16 = Uint8Array.from([0xff, 0xfe, ...Buffer.from('Größe\t1', 'utf16le')]);
    const old = Uint8Array.from(Buffer.from('Größe', 'latin1'));
    const own = new TextEncoder().encode(dataSetsToCsv(importing('Größe\nGroß')));
    expect([utf16, old].map(decodeTableText)).toEqual(['Größe\t1', 'Größe']);
    expect(() => decodeTableText(Uint8Array.from(Buffer.from('PK\x03\x04x')))).toThrow('is a workbook');
    expect([...own.subarray(0, 3)]).toEqual([0xef, 0xbb, 0xbf]);
  });

  test('keep every column, whatever its heading is written in', () => {
    const doc = importing('Имя,Фамилия,#Show,@Photo,%Sales,Имя\nАнна,Ким,no,a.png,,x');
    expect(names(doc)).toEqual([
      'Имя: text',
      'Фамилия: text',
      'Show: visibility',
      'Photo: image',
      'Sales: graph',
      'Имя2: text',
    ]);
    importing('Имя,Имя\nБен,y', doc);
    expect(names(doc)).toHaveLength(6);
    expect(rows(doc)[1]).toMatchObject({ Имя: 'Бен', Имя2: 'y' });
  });

  test('come back as they were written, rows without any text included', () => {
    const doc = importing('Name,Note\n"a ""b"", c","two\nlines"\n"",""\n5" nail,x\n');
    const again = importing(dataSetsToCsv(doc));
    expect(rows(again)).toEqual(rows(doc));
    expect(rows(doc)).toEqual([
      { Name: 'a "b", c', Note: 'two\nlines' },
      { Name: '', Note: '' },
      { Name: '5" nail', Note: 'x' },
    ]);
    expect(parseCsv('Name\n\n""\n')).toEqual([['Name'], ['']]);
  });

  test('can not keep the page busy with thousands of columns', () => {
    const doc = importing(`${',x'.repeat(9999)}\n1\n`);
    expect(new Set(names(doc)).size).toBe(10_000);
    for (const table of [`${',x'.repeat(10_000)}\n1\n`, `${',x'.repeat(5000)}\n${'1\n'.repeat(500)}`])
      expect(() => importing(table)).toThrow('This table is too large');
  });

  test('need a heading and a row', () => {
    const doc = drawing();
    expect(() => importing('Name\n\n', doc)).toThrow('The file needs a header row');
    expect([docVariables(doc), doc.canUndo]).toEqual([[], false]);
  });

  test('hide by what people write for no', () => {
    const hiding = [
      'No',
      '0',
      ' hidden ',
      '',
      'FALSE',
      'off',
      false,
      'nein',
      'FALSCH\u200b',
      'faux',
      'falso',
    ];
    expect([...hiding, 'yes', 'x', true].map(parseVisibilityValue)).toEqual([
      ...hiding.map(() => false),
      true,
      true,
      true,
    ]);
  });
});

describe('data sets', () => {
  const tag = () => {
    const text = {
      ...createText('Anna B', 0, 50, { id: 'name' }),
      runs: [{ len: 4, fontWeight: 700 }, { len: 2 }],
    };
    const doc = drawing(
      text as TextNode,
      createText('', 0, 90, { id: 'again' }),
      rectPath('star', 0, 0, 9, 9),
      createImage('old', 100, 50, undefined, { id: 'photo' }),
    );
    edit(doc, () => {
      bind(doc, 'name', 'text', 'Name');
      bind(doc, 'again', 'text', 'Name');
      bind(doc, 'star', 'visibility', 'Star');
      bind(doc, 'name', 'visibility', 'Star');
      bind(doc, 'photo', 'image', 'Photo');
      importCsvDataSets(doc, 'Name,#Star,@Photo\nBen,no,a.png\nCleo,yes,\n');
    });
    return doc;
  };

  test('fill all that their variables are bound to', () => {
    const doc = tag();
    const [first] = docDataSets(doc);
    expect([...changedLinkedFiles(doc, first.id)]).toEqual(['a.png']);
    const picture = {
      node: createImage('new', 50, 50),
      assetId: 'new',
      asset: { data: 'x' },
      width: 50,
      height: 50,
    };
    show(doc, 0, new Map([['a.png', picture]]));
    const [name, again, star, photo] = ['name', 'again', 'star', 'photo'].map(id => doc.get(id)!);
    expect([(name as TextNode).text, (again as TextNode).text, star.hidden, name.hidden]).toEqual([
      'Ben',
      'Ben',
      true,
      true,
    ]);
    expect((name as TextNode).runs).toEqual([{ len: 3, fontWeight: 700 }]);
    expect(photo).toMatchObject({ asset: 'new', width: 50, link: { source: 'cirrane', path: 'a.png' } });
    expect((photo as ImageNode).transform).toEqual([1, 0, 0, 1, 25, 0]);
    expect([...changedLinkedFiles(doc, first.id)]).toEqual([]);

    // A data set without a picture doesn't show another one's.
    show(doc, 1);
    const { dataSet } = doc.root;
    expect([doc.get('star')!.hidden, doc.get('photo')]).toEqual([false, { ...photo, dataSet, hidden: true }]);
    show(doc, 0);
    expect(doc.get('photo')).toMatchObject({ asset: 'new', hidden: false });
    const tables = doc.root.dataSets;
    edit(doc, () => doc.updateRoot({ dataSets: [], dataSet: undefined }));
    importing('Name,@Photo\nDora,\nEve,b.png\nFay,\n', doc);
    for (const i of [0, 1, 2]) {
      show(doc, i);
      expect(doc.get('photo')!.hidden).toBe(true);
    }
    edit(doc, () => doc.updateRoot({ dataSets: tables }));
    show(doc, 1);
    expect(doc.root.dataSet).toBe(docDataSets(doc)[1].id);
    expect(edit(doc, () => applyDataSet(doc, 'gone', { loaded: new Map(), placement: 'fit' }))).toBe(false);
  });

  test('fill a story whichever of its frames was chosen', () => {
    const frame = (id: string, links: Partial<TextNode>) =>
      createText('', 0, 0, { id, kind: 'area', width: 100, height: 20, ...links });
    const doc = drawing(frame('one', { threadNext: 'two' }), frame('two', { threadPrev: 'one' }));
    edit(doc, () => {
      bind(doc, 'two', 'text', 'Wines');
      importCsvDataSets(doc, 'Wines\nFendant\n');
    });
    show(doc, 0);
    expect([doc.get('one'), doc.get('two')]).toMatchObject([{ text: 'Fendant' }, { text: '' }]);
  });

  test('go on filling a story whose words go to another frame, and keep its corrections', () => {
    const unplug = plug(stepEndings, followStories);
    const frame = (id: string, links: Partial<TextNode> = {}) =>
      createText('', 0, 0, { id, kind: 'area', width: 100, height: 20, ...links });
    const doc = drawing(
      frame('one', { threadNext: 'two' }),
      frame('two', { threadPrev: 'one' }),
      frame('zero'),
    );
    const texts = () => ['zero', 'one', 'two'].map(id => (doc.get(id) as TextNode | undefined)?.text);
    edit(doc, () => {
      bind(doc, 'one', 'text', 'Wines');
      importCsvDataSets(doc, 'Wines\nFendant\nMerlot\n');
    });
    show(doc, 0);
    edit(doc, () => linkStory(doc, 'one', 'zero', { before: true }));
    show(doc, 1);
    expect(texts()).toEqual(['Merlot', '', '']);
    edit(doc, () => {
      healThreads(doc, ['zero']);
      doc.remove('zero');
    });
    edit(doc, () => doc.update('one', { text: 'Merlot 48.–' } as Partial<TextNode>));
    show(doc, 0);
    expect(texts()).toEqual([undefined, 'Fendant', '']);
    show(doc, 1);
    expect(texts()).toEqual([undefined, 'Merlot 48.–', '']);
    unplug();
  });

  test('fill the numbers in opacity masks, in masks of these and in patterns', () => {
    const unplug = plug(artworkElsewhere, PATTERN_TILES);
    const doc = importing('Number,@Seal\n0001,a.png\n0002,b.png\n');
    const [number, seal] = docVariables(doc).map(({ id }) => id);
    const bound = { ...createText('0000', 0, 20, { id: 'number' }), bindings: { text: number } };
    const mask = (root: Node) => ({ art: { root: root.id, nodes: [root] }, transform: [1, 0, 0, 1, 0, 0] });
    const image = {
      ...createImage('old', 9, 9, undefined, { id: 'seal' }),
      bindings: { image: seal },
      opacityMask: mask(bound),
    };
    const ground = rectPath('ground', 0, 0, 9, 9, { opacityMask: mask(image as Node) } as Partial<PathNode>);
    edit(doc, () => {
      doc.insert(ground, 'layer');
      const art = { roots: ['number'], nodes: [bound as Node] };
      putPattern(doc, { id: 'micro', name: 'Micro', art });
    });
    expect([...changedLinkedFiles(doc, docDataSets(doc)[1].id)]).toEqual(['b.png']);
    const asset = { data: 'b' };
    const picture = { node: createImage('b', 9, 9), assetId: 'b', asset, width: 9, height: 9 };
    show(doc, 1, new Map([['b.png', picture]]));
    const [masked] = doc.get('ground')!.opacityMask!.art.nodes;
    expect([masked, doc.assets.get('b')]).toMatchObject([{ asset: 'b' }, asset]);
    const texts = [masked.opacityMask!.art, patternsOf(doc)[0].art].flatMap(({ nodes }) => nodes);
    expect(texts.map(node => (node as TextNode).text)).toEqual(['0002', '0002']);
    unplug();
  });

  test('show and hide only images that are hidden for want of a picture', () => {
    const unplug = plug(stepEndings, showFormerBlanks);
    const doc = tag();
    const pictures = new Map(
      ['a', 'b'].map(id => [
        `${id}.png`,
        { node: createImage(id, 50, 50), assetId: id, asset: { data: id }, width: 50, height: 50 },
      ]),
    );
    const photo = () => doc.get('photo') as ImageNode;
    show(doc, 0, pictures);
    show(doc, 1, pictures);
    const link = { ...photo().link!, path: 'b.png' };
    edit(doc, () => doc.update('photo', { asset: 'b', link } as Partial<ImageNode>));
    expect(photo().hidden).toBe(false);
    for (const index of [0, 1]) show(doc, index, pictures);
    expect(photo()).toMatchObject({ hidden: false, link: { path: 'b.png' } });

    edit(doc, () => importCsvDataSets(doc, 'Name,@Photo\nDora,\n'));
    show(doc, 2, pictures);
    edit(doc, () => doc.updateRoot({ dataSet: undefined }));
    expect(photo().hidden).toBe(false);
    show(doc, 2, pictures);
    expect(photo().hidden).toBe(true);
    edit(doc, () => deleteVariables(doc, [photo().bindings!.image!]));
    expect(photo().hidden).toBe(false);
    doc.undo();

    // A picture that was embedded by hand belongs to its data set.
    edit(doc, () => doc.update('photo', { asset: 'own', link: undefined } as Partial<ImageNode>));
    expect(photo().hidden).toBe(false);
    edit(doc, () => importCsvDataSets(doc, 'Name,@Photo\nEve,\n'));
    show(doc, 3, pictures);
    expect(photo().hidden).toBe(true);

    show(doc, 0, pictures);
    edit(doc, () => doc.update('photo', { hidden: true }));
    for (const index of [2, 0]) show(doc, index, pictures);
    expect(photo().hidden).toBe(true);
    unplug();
  });

  test('leave the other images of a variable visible when one gets a new picture by hand', () => {
    const doc = tag();
    const asset = { data: 'a' };
    const picture = { node: createImage('a', 50, 50), assetId: 'a', asset, width: 50, height: 50 };
    edit(doc, () => {
      doc.insert(createImage('old', 50, 50, undefined, { id: 'back' }), 'layer');
      bind(doc, 'back', 'image', 'Photo');
    });
    show(doc, 0, new Map([['a.png', picture]]));
    const { link } = doc.get('photo') as ImageNode;
    edit(doc, () => doc.update('photo', { link: { ...link!, path: 'b.png' } } as Partial<ImageNode>));
    for (const keep of [() => updateDataSet(doc, doc.root.dataSet!), () => captureDataSet(doc)]) {
      edit(doc, keep);
      expect(doc.get('back')).toMatchObject({ link: { path: 'a.png' } });
      expect(doc.get('back')!.hidden).toBeFalsy();
    }
  });

  test('that lack a picture hide its place without saying so in their values', () => {
    const doc = tag();
    edit(doc, () => {
      bind(doc, 'photo', 'visibility', 'Shown');
      importCsvDataSets(doc, '#Shown,@Photo\nyes,\n');
    });
    const picture = {
      node: createImage('a', 50, 50),
      assetId: 'a',
      asset: { data: 'a' },
      width: 50,
      height: 50,
    };
    show(doc, 0, new Map([['a.png', picture]]));
    show(doc, 2);
    edit(doc, () => updateDataSet(doc, doc.root.dataSet!));
    expect([doc.get('photo')!.hidden, rows(doc)[2].Shown]).toEqual([true, true]);
  });

  test('give letters the looks of the design, also after others that had no place for these', () => {
    const raised = { fontSize: 24, position: 'super' as const };
    const price = {
      ...createText('9,99', 0, 50, { id: 'price' }),
      runs: [{ len: 2 }, { len: 2, ...raised }],
    };
    const doc = drawing(price as TextNode);
    edit(doc, () => {
      bind(doc, 'price', 'text', 'Price');
      importCsvDataSets(doc, 'Price\n"1,29"\n""\n12\n"24,90"\n');
    });
    const shown = () => doc.get('price') as TextNode;
    const cents = (whole: number) => [{ len: whole }, { len: 2, ...raised }];
    show(doc, 0);
    expect(shown().runs).toEqual(cents(2));
    show(doc, 1);
    expect([shown().text, shown().runs]).toEqual(['', undefined]);
    const saved = JSON.parse(JSON.stringify(shown()));
    registerRecordChecks();
    expect(checkRecord('price', saved)).toBe(saved);
    for (const looks of [{}, { design: { text: 5 } }, { ...saved.looks, ds: { text: '', runs: 5 } }])
      expect(checkRecord('price', { ...saved, looks })).not.toHaveProperty('looks');

    // Formatting of the whole text also applies to the next values.
    edit(doc, () => doc.update('price', { char: { ...shown().char, fontWeight: 700 } } as Partial<TextNode>));
    show(doc, 2);
    show(doc, 3);
    expect(shown()).toMatchObject({ text: '24,90', runs: cents(3), char: { fontWeight: 700 } });
    // After its variable was deleted, a changed text becomes a design of its own.
    edit(doc, () => {
      deleteVariables(doc, [shown().bindings!.text!]);
      doc.update('price', { text: 'Sale', runs: undefined } as Partial<TextNode>);
      bind(doc, 'price', 'text', 'Label');
      importCsvDataSets(doc, 'Label\nSummer sale\n');
    });
    show(doc, 4);
    expect(shown()).toMatchObject({ text: 'Summer sale', runs: undefined });
  });

  test('look as they did when they were captured, also when another language was typed over all of a text', () => {
    const runs = [{ len: 5, fontWeight: 700 }, { len: 7 }];
    const doc = drawing({ ...createText('Heute Ruhe\nund', 0, 50, { id: 'advice' }), runs } as TextNode);
    const advice = () => doc.get('advice') as TextNode;
    edit(doc, () => {
      bind(doc, 'advice', 'text', 'Advice');
      captureDataSet(doc);
    });
    const german = advice();
    edit(doc, () => doc.update('advice', replaceText(advice(), 0, 14, 'Today rest')));
    const english = advice();
    edit(doc, () => captureDataSet(doc));
    for (const [i, { text, runs }] of [german, english].entries()) {
      show(doc, i);
      expect([advice().text, advice().runs]).toEqual([text, runs]);
    }
  });

  test('leave the looks of the others as they are when words are corrected by hand', () => {
    const bold = { fontWeight: 700 };
    const runs = [{ len: 4, ...bold }, { len: 7 }, { len: 3, ...bold }];
    const doc = drawing({ ...createText('Anna meets Ben', 0, 50, { id: 'pair' }), runs } as TextNode);
    edit(doc, () => {
      bind(doc, 'pair', 'text', 'Pair');
      importCsvDataSets(doc, 'Pair\nIda meets Luc\nLi meets Jo\n');
    });
    show(doc, 0);
    edit(doc, () => doc.update('pair', replaceText(doc.get('pair') as TextNode, 3, 13)));
    show(doc, 1);
    expect(doc.get('pair')).toMatchObject({ runs: [{ len: 2, ...bold }, { len: 7 }, { len: 2, ...bold }] });
    show(doc, 0);
    expect(doc.get('pair')).toMatchObject({ text: 'Ida', runs: [{ len: 3, ...bold }] });
  });

  test('all look as somebody has styled the first one, but for those that were styled by themselves', () => {
    const unplug = plug(stepEndings, followTextEdits);
    const [bold, red, blue] = [
      { fontWeight: 700 },
      ...['#ff0000', '#0000ff'].map(color => ({ fill: { type: 'solid', color } })),
    ];
    const named = (first: string, last: string, look: object) => ({
      text: `${first} ${last}`,
      runs: [{ len: first.length + 1 }, { len: last.length, ...look }],
    });
    const design = { ...createText('', 0, 50, { id: 'name' }), ...named('Anna', 'Berg', bold) };
    let doc = drawing(design as TextNode);
    const name = () => doc.get('name') as TextNode;
    const change = (patch: object) => edit(doc, () => doc.update('name', patch));
    const looks = () =>
      [0, 1, 2].map(i => {
        show(doc, i);
        return { text: name().text, runs: name().runs };
      });
    edit(doc, () => {
      bind(doc, 'name', 'text', 'Name');
      captureDataSet(doc);
      importCsvDataSets(doc, 'Name\nBen Ott\nIda Lee\n');
    });
    show(doc, 1);
    change({ runs: named('Ben', 'Ott', red).runs });
    const [first, second, third] = [
      named('Anna', 'Berg', bold),
      named('Ben', 'Ott', red),
      named('Ida', 'Lee', bold),
    ];
    expect(looks()).toEqual([first, second, third]);
    show(doc, 1);
    change(replaceText(name(), 0, 3, 'Benno'));
    doc = Document.fromJSON(JSON.parse(JSON.stringify(doc.toJSON())));
    expect(looks()).toEqual([first, named('Benno', 'Ott', red), third]);
    show(doc, 0);
    change({ runs: named('Anna', 'Berg', blue).runs });
    expect(looks()).toEqual([
      named('Anna', 'Berg', blue),
      named('Benno', 'Ott', red),
      named('Ida', 'Lee', blue),
    ]);
    // Text typed by hand is captured with its formatting.
    change({ text: 'Jo Ek', runs: undefined });
    edit(doc, () => captureDataSet(doc));
    expect(looks()[2]).toEqual(named('Ida', 'Lee', blue));
    show(doc, 3);
    expect([name().text, name().runs]).toEqual(['Jo Ek', undefined]);
    unplug();
  });

  test('give letters the colors that their swatches have by then', () => {
    const unplug = plug(keptPaints, DESIGN_PAINTS);
    const [red, blue] = ['#ff0000', '#0000ff'].map(color => ({ type: 'solid', color }) as const);
    const runs = [{ len: 2 }, { len: 2, fill: red }];
    const doc = drawing({ ...createText('9,99', 0, 50, { id: 'price' }), runs } as TextNode);
    edit(doc, () => {
      bind(doc, 'price', 'text', 'Price');
      importCsvDataSets(doc, 'Price\n12\n"24,90"\n');
    });
    for (const index of [0, 1]) {
      show(doc, index);
      const change = (paint: Paint) => (paint.type === 'solid' && paint.color === red.color ? blue : paint);
      edit(doc, () => doc.updateAll(changeNodePaints([doc.get('price')!], change)));
      expect(nodePaints(doc.get('price')!)).not.toContainEqual(red);
    }
    show(doc, 0);
    show(doc, 1);
    expect(doc.get('price')).toMatchObject({ runs: [{ len: 3 }, { len: 2, fill: blue }] });
    unplug();
  });

  test('give graphs their numbers with the keys of their series', () => {
    const doc = drawing();
    const id = edit(doc, () => {
      const graph = createGraph(doc, 'layer', { x: 0, y: 0, w: 200, h: 100 });
      bind(doc, graph, 'graph', 'Sales');
      captureDataSet(doc);
      importCsvDataSets(doc, '%Sales\n"\tNorth\n2025\t4"\n');
      return graph;
    });
    const keys = () => [...legendKeys(doc, doc.get(id) as GroupNode).values()].map(({ name }) => name);
    show(doc, 1);
    expect([keys(), (doc.get(id) as GraphNode).live.data]).toEqual([
      ['North'],
      [
        ['', 'North'],
        ['2025', '4'],
      ],
    ]);
    show(doc, 0);
    expect(keys()).toEqual(['Series 1', 'Series 2']);
  });

  test('keep what was changed by hand while they were shown', () => {
    const doc = tag();
    edit(doc, () => {
      importCsvDataSets(doc, 'Name,Role\nEve,Guide\n');
      doc.insert(createText('Role', 0, 9, { id: 'role' }), 'layer');
    });
    show(doc, 0);
    edit(doc, () => {
      doc.updateAll(new Map([['again', { text: 'Benno' }]]));
      doc.update('star', { hidden: false });
      // A newly bound object shows the text of the design.
      bind(doc, 'role', 'text', 'Role');
    });
    const now = parseCsv(dataSetsToCsv(doc))[1];
    expect(now).toEqual(['Benno', 'true', 'a.png', '']);
    show(doc, 2);
    expect([doc.get('name'), doc.get('role')]).toMatchObject([{ text: 'Eve' }, { text: 'Guide' }]);
    show(doc, 0);
    expect([doc.get('name'), doc.get('star')]).toMatchObject([{ text: 'Benno' }, { hidden: false }]);
    expect(rows(doc)[2]).toMatchObject({ Name: 'Eve', Role: 'Guide' });
    doc.undo();
    expect(doc.get('name')).toMatchObject({ text: 'Eve' });
  });

  test('show what was corrected on one side of a card on the other one, too, in its own look', () => {
    const unplug = plug(stepEndings, followTextEdits);
    const back = { ...createText('9.99', 0, 9, { id: 'back' }), runs: [{ len: 2 }, { len: 2, fontSize: 6 }] };
    const doc = drawing(createText('9.99', 0, 0, { id: 'front' }), back as TextNode);
    const correct = (patch: Partial<TextNode>) => edit(doc, () => doc.update('front', patch));
    edit(doc, () => {
      for (const id of ['front', 'back']) bind(doc, id, 'text', 'Price');
      importCsvDataSets(doc, 'Price\n12.50\n7.90\n');
    });
    show(doc, 0);
    correct({ text: '14.50' });
    expect(doc.get('back')).toMatchObject({ text: '14.50', runs: [{ len: 3 }, { len: 2, fontSize: 6 }] });
    doc.undo();
    expect(doc.get('back')).toMatchObject({ text: '12.50' });
    edit(doc, () => doc.update('back', { text: '13' } as Partial<TextNode>));
    expect(doc.get('front')).toMatchObject({ text: '13' });
    for (const keep of [() => updateDataSet(doc, doc.root.dataSet!), () => captureDataSet(doc)]) {
      correct({ text: `${(doc.get('front') as TextNode).text}.–` });
      edit(doc, keep);
      const current = docDataSets(doc).findIndex(set => set.id === doc.root.dataSet);
      for (const index of [1, current]) show(doc, index);
    }
    expect(['front', 'back'].map(id => doc.get(id))).toMatchObject([{ text: '13.–.–' }, { text: '13.–.–' }]);
    unplug();
  });

  test('read the numbers of graphs as the table has them', () => {
    const doc = drawing();
    const id = edit(doc, () => {
      const graph = createGraph(doc, 'layer', { x: 0, y: 0, w: 200, h: 100 }, { decimal: '.' });
      bind(doc, graph, 'graph', 'Visits');
      captureDataSet(doc);
      importCsvDataSets(doc, '"Name, Ort, Land";%Visits\nx;"\tBern\n2025\t56.324\n2026\t987"\n');
      return graph;
    });
    const values = () => graphLayout((doc.get(id) as GraphNode).live).data.series[0].values;
    show(doc, 1);
    expect(values()).toEqual([56324, 987]);
    const [{ decimal }] = docDataSets(doc);
    show(doc, 0);
    expect([decimal, (doc.get(id) as GraphNode).live.decimal]).toEqual(['.', '.']);
    importing(dataSetsToCsv(doc), doc);
    show(doc, 3);
    expect(values()).toEqual([56324, 987]);
    edit(doc, () => loadVariableLibrary(doc, variableLibrary(doc)));
    show(doc, 0);
    show(doc, 1);
    expect(values()).toEqual([56324, 987]);
  });

  test('have names of their own, also after others were deleted', () => {
    const doc = importing('Name\nAnna\nBen\n');
    edit(doc, () => doc.updateRoot({ dataSets: docDataSets(doc).slice(1) }));
    importing('Name\nIda\n', doc);
    edit(doc, () => captureDataSet(doc));
    expect(docDataSets(doc).map(({ name }) => name)).toEqual(['Data Set 2', 'Data Set 3', 'Data Set 4']);
  });

  test('keep what is shown, and lose what belonged to a deleted variable', () => {
    const doc = tag();
    show(doc, 0);
    edit(doc, () => doc.update('name', { text: 'Dora' } as Partial<TextNode>));
    edit(doc, () => updateDataSet(doc, doc.root.dataSet!));
    // The picture was missing, so the one in its place isn't Dora's.
    expect(rows(doc)[0]).toEqual({ Name: 'Dora', Star: false, Photo: 'a.png' });
    const [, star] = docVariables(doc);
    edit(doc, () => deleteVariables(doc, [star.id]));
    expect([Object.keys(rows(doc)[0]), variableBindings(doc, star.id)]).toEqual([['Name', 'Photo'], []]);
    expect([Object.keys(doc.get('name')!.bindings!), doc.get('star')!.bindings]).toEqual([
      ['text'],
      undefined,
    ]);
  });

  test('keep the columns that nothing is bound to yet, and pictures until somebody changes these', () => {
    registerRecordChecks();
    const doc = tag();
    const anna = { source: 'cirrane', path: 'anna.png', name: 'anna.png' } as const;
    edit(doc, () => {
      importCsvDataSets(doc, 'Name,Company,@Photo\nEve,Earth,gone.png\nFinn,Fire,\n');
      doc.update('photo', { link: anna } as Partial<ImageNode>);
    });
    const update = () => edit(doc, () => updateDataSet(doc, doc.root.dataSet!));
    const photos = () => rows(doc).map(({ Company, Photo }) => [Company, Photo]);
    for (const index of [3, 2]) {
      show(doc, index);
      update();
    }
    expect(photos().slice(2)).toEqual([
      ['Earth', 'gone.png'],
      ['Fire', ''],
    ]);
    expect(checkRecord('root', doc.root)).toBe(doc.root);
    edit(doc, () => captureDataSet(doc));
    expect(photos()[4]).toEqual(['Earth', 'gone.png']);
    edit(doc, () => doc.update('photo', { link: { ...anna, path: 'eve.png' } } as Partial<ImageNode>));
    update();
    expect(photos()[4]).toEqual(['Earth', 'eve.png']);
  });

  test('go to other documents as a library, and variables with the objects that they fill', () => {
    const doc = tag();
    const other = drawing();
    edit(other, () => {
      addVariable(other, 'text', 'Name');
      expect(loadVariableLibrary(other, variableLibrary(doc))).toEqual({ added: 2, dataSets: 2 });
    });
    expect(rows(other)).toEqual(rows(doc));
    for (const text of ['{', '[]', '{"format":"tessary-variables"}'])
      expect(loadVariableLibrary(other, text)).toBeNull();

    const unplug = plug(definitionKinds, VARIABLE_KIND);
    const objects = ['name', 'star'].map(id => doc.get(id)!);
    for (const target of [drawing(), other]) {
      const taken = edit(target, () => takeOver(target, needsOf(doc, objects), objects));
      const [name, star] = ['Name', 'Star'].map(each => docVariables(target).find(v => v.name === each)?.id);
      expect([docVariables(target).length, taken.map(({ bindings }) => bindings)]).toEqual([
        target === other ? 3 : 2,
        [{ text: name, visibility: star }, { visibility: star }],
      ]);
    }
    unplug();
  });

  test('are checked in files', () => {
    registerRecordChecks();
    const doc = tag();
    expect(checkRecord('root', doc.root)).toBe(doc.root);
    const variable = { id: 'v', name: 'V', type: 'text' };
    const values = { v: 'x', w: {} };
    const bad = {
      variables: [variable, variable, { ...variable, id: 'w', type: 'x' }],
      dataSets: [{ id: 'd', name: 'D', values }, 5],
    };
    expect(checkRecord('root', { ...doc.root, ...bad })).toMatchObject({
      variables: [variable],
      dataSets: [{ id: 'd', values: { v: 'x' } }],
    });
    expect(checkRecord('star', { ...doc.get('star')!, bindings: { text: 5 } })).not.toHaveProperty(
      'bindings',
    );
  });
});
