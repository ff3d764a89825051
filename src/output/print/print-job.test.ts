import { describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import type { Artboard } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import type { PrintPage } from '../../io/print/print-pages';
import { normalizePrintSettings } from '../../io/print/print-settings';
import type { App } from '../../shell/app/app';
import { printPageList } from './print-page-list';
import { type PrintPlate, plateToGray, printPlates, printSheets } from './print-plates';

const app = { prefs: new Preferences(null) } as App;
const settings = (changes: object = {}) => ({ ...normalizePrintSettings(changes), ...changes });

/** Three adjacent artboards with artwork on the second one. */
function threeArtboards() {
  const doc = drawing(rectPath('a', 120, 10, 50, 50, { fill: { type: 'solid', color: '#000000' } }));
  const artboards = [0, 1, 2].map(
    i => ({ id: `a${i}`, name: i ? '' : 'Cover', x: i * 100, y: 0, w: 90, h: 90 }) as Artboard,
  );
  doc.nodes.set('root', { ...doc.root, artboards });
  return doc;
}

const places = (pages: readonly PrintPage[]) => pages.map(({ tiles }) => tiles[0].rect.x);

describe('the pages of a job', () => {
  test.each([
    [{}, [0, 100, 200]],
    [{ which: 'current' }, [200]],
    [{ which: 'range', range: '3, 1' }, [200, 0]],
    [{ which: 'range', range: '4' }, []],
    [{ skipBlank: true }, [100]],
    [{ ignoreArtboards: true }, [120]],
  ])('with %j', (changes, expected) => {
    expect(places(printPageList(threeArtboards(), settings(changes), { activeArtboard: 2 }))).toEqual(
      expected,
    );
  });

  test('only count the layers that are printed', () => {
    const doc = threeArtboards();
    doc.transact('Layer', () => doc.update('layer', { print: false }));
    const count = (layers: string) => printPageList(doc, settings({ skipBlank: true, layers })).length;
    expect([count('printable'), count('visible')]).toEqual([0, 1]);
    doc.transact('Layer', () => doc.update('layer', { hidden: true }));
    expect([count('visible'), count('all')]).toEqual([0, 1]);
  });

  test('take the bleed of the document, also one that is stored as a number', () => {
    const doc = threeArtboards();
    doc.nodes.set('root', { ...doc.root, bleed: 9 as never });
    expect(places(printPageList(doc, settings({ useDocBleed: true })))).toEqual([-9, 91, 191]);
  });

  test('say what they are', () => {
    const marks = { pageInfo: true };
    const labels = printPageList(threeArtboards(), settings({ marks }), { fileName: 'Book' }).map(
      ({ marks: [mark] }) => mark.kind === 'text' && mark.text.split('  ').slice(0, 2),
    );
    expect(labels.slice(0, 2)).toEqual([
      ['Book', 'Cover'],
      ['Book', 'Artboard 2'],
    ]);
  });
});

describe('sheets', () => {
  const plate = (id: string) => ({ id }) as PrintPlate;
  const order = (changes: object, plates = [plate('')]) =>
    printSheets(
      [1, 2].map(n => ({ w: n }) as PrintPage),
      plates,
      settings(changes),
    )
      .map(({ page, plate }) => `${page.w}${plate.id}`)
      .join(' ');

  test.each([
    [{ copies: 2 }, '1 2 1 2'],
    [{ copies: 2, collate: false }, '1 1 2 2'],
    [{ copies: 2, reverse: true }, '2 1 2 1'],
  ])('come out as %j says', (changes, expected) => expect(order(changes)).toBe(expected));

  test('of one page follow each other, an ink on each', () => {
    expect(order({}, [plate('c'), plate('k')])).toBe('1c 1k 2c 2k');
  });

  test('are refused by the thousands', () => {
    const pages = Array.from({ length: 10 }, () => ({}) as PrintPage);
    expect(() => printSheets(pages, [plate('')], settings({ copies: 999 }))).toThrow('Print fewer copies');
  });
});

test('separations print every ink but those that nobody wants, and spot inks apart or with the others', () => {
  const cyan = { type: 'solid', color: '#00aeef', mode: 'cmyk', cmyk: { c: 100, m: 0, y: 0, k: 0 } } as const;
  const orange = { type: 'solid', color: '#ff6600', swatchId: 'orange' } as const;
  const doc = drawing(
    rectPath('logo', 10, 10, 20, 20, { fill: orange }),
    rectPath('sky', 40, 10, 20, 20, { fill: cyan }),
  );
  const swatches = ['orange', 'gold'].map(id => ({
    id,
    name: id,
    spot: true,
    paint: { ...orange, swatchId: id },
  }));
  doc.nodes.set('root', { ...doc.root, colorMode: 'CMYK', swatches } as never);
  const inks = (changes: object = {}) =>
    printPlates(app, doc, settings({ mode: 'separations', ...changes })).map(
      ({ id, used }) => `${id}${used ? '' : ' unused'}`,
    );
  const all = ['c', 'm unused', 'y unused', 'k unused', 'orange', 'gold unused'];
  expect(inks()).toEqual(all);
  expect(inks({ skipPlates: ['m', 'gold'] })).toEqual([all[0], all[2], all[3], all[4]]);
  expect(inks({ spotToProcess: true }).join()).not.toContain('orange');
  // A shadow can need any process ink.
  const effects = [{ type: 'dropShadow', x: 2, y: 2, blur: 2, color: '#000000' }];
  doc.transact('Shadow', () => doc.update('logo', { effects }));
  expect(inks()).toEqual(['c', 'm', 'y', 'k', 'orange', 'gold unused']);
});

test('a plate is the darker the more of its ink there is', () => {
  const pixels = new Uint8ClampedArray([255, 0, 0, 255, 255, 0, 0, 255, 0, 0, 0, 255]);
  const fast = (rgb: ArrayLike<number>) => [rgb[0] / 2, 0, 0, 0];
  plateToGray(pixels, { fast } as never, { id: 'c' });
  expect([...pixels]).toEqual([128, 128, 128, 255, 128, 128, 128, 255, 255, 255, 255, 255]);
});
