import { expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { createGroup, createText } from '../../core/document/create-node';
import { definitionKinds } from '../../core/document/definitions';
import type { TextNode } from '../../core/document/node';
import type { SolidPaint } from '../../core/document/paint-types';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { PATTERN_DEFAULTS, PATTERN_KIND, patternPaint } from '../../engines/paint/pattern-definitions';
import { addSwatch } from '../../engines/paint/swatches';
import { SYMBOL_KIND } from '../../symbols/exchange-symbols';
import { newSymbolFromSelection } from '../../symbols/symbol-operations';
import { documentInfoReport, reportText } from './document-info-report';

it('counts inks, fonts and gradients wherever they are printed from', () => {
  const text = createText('Hello', 0, 100, { id: 'text' });
  const gradient = {
    type: 'linear' as const,
    angle: 0,
    x1: 0,
    y1: 0,
    x2: 9,
    y2: 0,
    stops: [
      { offset: 0, color: '#ffffff', opacity: 1 },
      { offset: 1, color: '#000000', opacity: 1 },
    ],
  };
  const editor = new Editor(
    drawing(
      rectPath('a', 0, 0, 9, 9),
      [createGroup([], { id: 'clip', clip: true }), rectPath('b', 0, 0, 9, 9), rectPath('c', 0, 0, 9, 9)],
      rectPath('logo', 30, 0, 9, 9),
      rectPath('g1', 0, 50, 9, 9, { fill: gradient }),
      rectPath('g2', 0, 60, 9, 9, { fill: gradient }),
      text,
    ),
    new Preferences(null),
  );
  for (const kind of [PATTERN_KIND, SYMBOL_KIND]) plug(definitionKinds, kind);
  const { doc } = editor;
  const items = (id: string, selectionOnly = false) =>
    documentInfoReport(editor, { selectionOnly }).find(section => section.id === id)!.items;
  const ink = (name: string, spot = true): SolidPaint => {
    const paint: SolidPaint = { type: 'solid', color: '#ff6600' };
    return { ...paint, swatchId: addSwatch(doc, { name, paint, spot, global: true }) };
  };
  doc.transact('Inks', () => {
    const [brand, tile, unused, warm] = [ink('Brand'), ink('Tile'), ink('Unused'), ink('Warm', false)];
    const art = { roots: ['x'], nodes: [rectPath('x', 0, 0, 4, 4, { fill: tile })] };
    const pattern = { ...PATTERN_DEFAULTS, id: 'dots', name: 'Dots', width: 9, height: 9, art };
    const spare = {
      ...pattern,
      id: 'spare',
      art: { roots: ['y'], nodes: [rectPath('y', 0, 0, 4, 4, { fill: unused })] },
    };
    doc.updateRoot({ patterns: [pattern, spare] } as object);
    doc.update('a', { fill: patternPaint('dots') });
    doc.update('b', { fill: warm, stroke: warm });
    doc.update('text', { runs: [{ len: 2, fill: brand }, { len: 3 }] } as Partial<TextNode>);
    doc.update('logo', { fill: brand, stroke: brand });
  });
  doc.transact('Symbol', () => newSymbolFromSelection(doc, ['logo']));
  expect(items('spotColors')).toEqual(['Brand: 2 objects', 'Tile: 1 object']);
  expect(items('globalColors')).toEqual(['Warm: 2 uses']);
  expect(items('patterns')).toEqual(['Dots: 1 use']);
  expect(items('gradients')).toEqual(['Linear, 2 stops: #FFFFFF > #000000 (2 uses)']);
  expect(items('fonts')).toEqual(['Inter Regular (1 use)']);
  editor.select(['a']);
  expect(items('spotColors', true)).toEqual(['Tile: 1 object']);
  expect(reportText(documentInfoReport(editor, { selectionOnly: true }))).toContain(
    'Objects:\n  Paths: 1\n  Type Objects: 0 (0 point, 0 area, 0 on a path)\n  Anchor Points: 4\n  Colors Used: 1\n\nGraphic Styles:',
  );
});
