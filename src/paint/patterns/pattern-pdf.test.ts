import { expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { PATTERN_DEFAULTS, patternPaint } from '../../engines/paint/pattern-definitions';
import type { PdfContext, PdfPainter } from '../../engines/pdf/objects/pdf-painter';
import { writePatternPdf } from './pattern-pdf';

/** The box that a file repeats every 20 points, for a tile that is filled by one square. */
async function boxOf(opacity: number): Promise<string | undefined> {
  const doc = drawing();
  const art = { roots: ['t'], nodes: [rectPath('t', 0, 0, 20, 20, { opacity })] };
  const pattern = { ...PATTERN_DEFAULTS, width: 20, height: 20, id: 'p', art };
  doc.nodes.set('root', { ...doc.root, patterns: [pattern] });
  let dictionary = '';
  const painter = {
    doc,
    f: String,
    colorKey: '',
    artwork: async () => 1,
    w: {
      addStream(text: string) {
        dictionary = text;
        return 2;
      },
    },
  } as unknown as PdfPainter;
  await writePatternPdf(
    painter,
    { patternBase: [1, 0, 0, 1, 0, 0] } as unknown as PdfContext,
    patternPaint('p'),
  );
  return /BBox \[([^\]]+)\] \/XStep 20 \/YStep 20/.exec(dictionary)?.[1];
}

it('no paper shows between the tiles of a pattern, and no darker line where they are translucent', async () => {
  expect([await boxOf(1), await boxOf(0.5)]).toEqual(['-0.5 -0.5 20.5 20.5', '0 0 20 20']);
});
