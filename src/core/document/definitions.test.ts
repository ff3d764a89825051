import { describe, expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { BRUSH_KIND, documentBrushes } from '../../brushes/document-brushes';
import { makeBrush } from '../../brushes/edit-brushes';
import { GRAPHIC_STYLE_KIND, graphicStylesOf } from '../../effects/styles/graphic-styles';
import { PATTERN_KIND, patternPaint, patternsOf, putPattern } from '../../engines/paint/pattern-definitions';
import { SWATCH_KIND } from '../../engines/paint/swatch-definitions';
import { updateSwatch } from '../../engines/paint/swatches';
import { definitionKinds, needsOf, takeOver } from './definitions';
import type { Document } from './document';
import type { PathNode } from './node';
import type { SolidPaint } from './paint-types';

for (const kind of [PATTERN_KIND, BRUSH_KIND, GRAPHIC_STYLE_KIND, SWATCH_KIND]) definitionKinds.add(kind);

const ink = (color: string): SolidPaint => ({ type: 'solid', color, swatchId: 'ink' });

/**
 * Creates an object with a pattern fill. The pattern contains a stroke with a brush, which is painted with an
 * ink.
 */
function labeled(color: string, more = {}): Document {
  const doc = drawing(rectPath('label', 0, 0, 50, 50, { fill: patternPaint('tile'), graphicStyle: 'plain' }));
  const art = [rectPath('dot', 0, 0, 5, 5, { fill: ink(color), brush: { id: 'wave' } })];
  const item = { subpaths: [], fill: ink(color), stroke: null };
  const wave = makeBrush({
    type: 'art',
    id: 'wave',
    name: 'Wave',
    art: { items: [item], bounds: { x: 0, y: 0, w: 1, h: 1 } },
  });
  doc.transact('Prepare', () => {
    const paint: SolidPaint = { type: 'solid', color };
    doc.updateRoot({
      swatches: [{ id: 'ink', name: 'Brand', paint, global: true, ...more }],
      brushes: [wave],
      graphicStyles: [{ id: 'plain', name: 'Plain', style: { fill: ink(color) } }],
    });
    putPattern(doc, { id: 'tile', name: 'Tile', art: { roots: ['dot'], nodes: art } });
  });
  return doc;
}

const copyTo = (target: Document, source: Document): PathNode =>
  target.transact(
    'Paste',
    () => takeOver(target, needsOf(source, source.get('label')), source.get('label')) as PathNode,
  );

const counts = (doc: Document) =>
  [doc.root.swatches, patternsOf(doc), documentBrushes(doc), graphicStylesOf(doc)].map(list => list.length);

describe('what artwork needs elsewhere', () => {
  it('is what is there already where both are the same', () => {
    const target = labeled('#ff0000');
    const before = target.root;
    expect(copyTo(target, labeled('#ff0000'))).toEqual(target.get('label'));
    expect(target.root).toBe(before);
  });

  it('comes along under free names where it differs, once, and neither side changes its look', () => {
    const [source, target] = [labeled('#ff0000'), labeled('#0000ff')];
    const { root } = target;
    const pasted = copyTo(target, source);
    expect(copyTo(target, source)).toEqual(pasted);
    expect(counts(target)).toEqual([3, 2, 2, 2]);
    // The pattern is also listed among the swatches.
    expect(target.root.swatches.map(({ name }) => name)).toEqual(['Brand', 'Brand 2', 'Tile 2']);
    const [, { id: swatchId }] = target.root.swatches;
    const [tile, own] = patternsOf(target);
    const [, wave] = documentBrushes(target);
    expect([tile, target.root.brushes![0]]).toEqual([root.patterns![0], root.brushes![0]]);
    expect(pasted).toMatchObject({ fill: { id: own.id }, graphicStyle: graphicStylesOf(target)[1].id });
    expect(own.art.nodes[0]).toMatchObject({ fill: { color: '#ff0000', swatchId }, brush: { id: wave.id } });
    expect(wave).toMatchObject({ name: 'Wave 2', art: { items: [{ fill: { swatchId } }] } });
  });

  it('is followed as it was edited meanwhile in the document that it was copied from', () => {
    const doc = labeled('#ff0000');
    const needs = needsOf(doc, doc.get('label'));
    doc.transact('Edit', () => putPattern(doc, { ...patternsOf(doc)[0], width: 9 }));
    const { root } = doc;
    expect(doc.transact('Paste', () => takeOver(doc, needs, doc.get('label')))).toEqual(doc.get('label'));
    expect(doc.root).toBe(root);
  });

  it('keeps the look of a tint, however another program mixed it, until its ink is another one', () => {
    const [source, target] = [labeled('#0000ff', { spot: true }), labeled('#0000ff', { spot: true })];
    const tint = { ...ink('#7766ee'), tint: 0.5 };
    source.transact('Tint', () => source.update('label', { fill: tint }));
    expect(copyTo(target, source).fill).toEqual(tint);
    source.transact('Rename', () =>
      updateSwatch(source, 'ink', { name: 'Blue', paint: { type: 'solid', color: '#0000ff' } }),
    );
    expect(source.get('label')!.fill).toEqual(tint);
    const red = labeled('#ff0000', { spot: true });
    source.transact('Name', () => updateSwatch(source, 'ink', { name: 'Brand' }));
    expect(copyTo(red, source).fill).toEqual({ ...tint, color: '#ff8080' });
  });

  it('prints with the inks of the same name, whatever they look like', () => {
    const target = labeled('#0000ff', { spot: true });
    copyTo(target, labeled('#ff0000', { spot: true }));
    // All other definitions are equal once they use that ink.
    expect(counts(target)).toEqual([1, 1, 1, 1]);
    const colors = () => [target.root.swatches[0].paint, graphicStylesOf(target)[0].style.fill];
    expect(colors()).toMatchObject([{ color: '#0000ff' }, { color: '#0000ff' }]);
    copyTo(target, labeled('#ff0000', { spot: true, name: 'Other' }));
    expect(target.root.swatches.map(({ name }) => name)).toEqual(['Brand', 'Other', 'Tile 2']);
  });
});
