import { expect, it } from 'vitest';
import { createText } from '../../../core/document/create-node';
import { TextEngineHooks } from '../layout/hooks';
import { loadHyphenationPatterns } from '../layout/hyphenate';
import { layoutText } from '../layout/layout';
import { fontEvents, loadStyleFace, whenFontsIdle } from './load-fonts';

it('text is measured with its face as soon as that is there', async () => {
  TextEngineHooks.ensureFont = loadStyleFace;
  const node = createText('Million AVA', 0, 0, {
    runs: [
      { len: 5, fontFamily: 'Roboto Mono' },
      { len: 3, fontFamily: 'Roboto Mono', fontWeight: 700 },
      { len: 3 },
    ],
  });
  const before = layoutText(node).lines[0].width;
  await whenFontsIdle();
  await new Promise(resolve => fontEvents.on('loaded', () => resolve(undefined)));
  const [line] = layoutText(node).lines;
  expect(line.width).not.toBe(before);
  // Every character of a monospaced face is as wide as the others.
  const widths = Array.from({ length: 7 }, (_, i) => line.xs[i + 1] - line.xs[i]);
  for (const width of widths) expect(width).toBeCloseTo(7.2, 1);
  expect(layoutText(node).chars.kern[9]).toBeLessThan(-0.3);
});

it('patterns are served with the page', async () => {
  expect(await loadHyphenationPatterns('de-DE')).toBe(true);
});
