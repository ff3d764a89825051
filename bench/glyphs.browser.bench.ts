/*
 * Measures the glyphs panel with fonts of 3,000 glyphs. A font file is generated in memory and
 * offered under twelve family names through a replacement for the browser's list of local fonts.
 * The panel is then opened with families that haven't been read, opened again with a known one,
 * and scrolled. Reading a size after each action forces the layout, so the time includes it.
 */
import * as opentype from 'opentype.js';
import { it } from 'vitest';
import { createText } from '../src/core/document/create-node';
import { listLocalFonts } from '../src/engines/type/fonts/load-fonts';
import { installType } from '../src/type/install';
import { GlyphsPanel } from '../src/typography/glyphs/glyphs-panel';
import { installTypography } from '../src/typography/install';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { bestTime, onThisMachine, type Ratio, report } from './measure';

const GLYPHS = 3000;
const FAMILIES = 12;
const FRAME = 16;

type Build<Made> = new (options?: object) => Made;
interface Outline {
  moveTo(x: number, y: number): void;
  quadraticCurveTo(x1: number, y1: number, x: number, y: number): void;
  close(): void;
}
/** The parts of the font library that write fonts, which the program itself doesn't use. */
const { Font, Glyph, Path } = opentype as unknown as {
  Font: Build<{ toArrayBuffer(): ArrayBuffer }>;
  Glyph: Build<object>;
  Path: Build<Outline>;
};

/** Creates a font of round glyphs with as many points as real letters. */
function fontFile(): Blob {
  const glyphs = Array.from({ length: GLYPHS }, (_, i) => {
    const path = new Path();
    // Two round contours with 12 curves each give 24 curves per glyph.
    for (const r of [300, 200]) {
      path.moveTo(350 + r, 350);
      for (let k = 1; k <= 12; k++) {
        // Each curve covers 30 degrees, with its control point half-way: the first has it at 15
        // degrees and ends at 30.
        const [a, b] = [((k - 0.5) * Math.PI) / 6, (k * Math.PI) / 6];
        const at = (t: number) => [350 + r * Math.cos(t), 350 + r * Math.sin(t) + (i % 50)] as const;
        path.quadraticCurveTo(...at(a), ...at(b));
      }
      path.close();
    }
    // The first glyph of a font is the one for missing characters. It needs this name and gets no
    // code point. The others start at 4e01 in hexadecimal.
    const name = i ? `g${i}` : '.notdef';
    return new Glyph({ name, unicode: i ? 0x4e00 + i : undefined, advanceWidth: 700, path });
  });
  const names = { familyName: 'Bench', styleName: 'Regular' };
  const font = new Font({ ...names, unitsPerEm: 1000, ascender: 800, descender: -200, glyphs });
  return new Blob([font.toArrayBuffer()]);
}

it('glyphs', async () => {
  const file = fontFile();
  const fonts = Array.from({ length: FAMILIES }, (_, i) => ({
    family: `Bench ${i}`,
    style: 'Regular',
    // All families return the same file, so they differ only in name and cost the same to read.
    blob: async () => file,
  }));
  // Has to be in place before the fonts are listed in the next statement, as the list is built
  // from it.
  Object.assign(globalThis, { queryLocalFonts: async () => fonts });
  await listLocalFonts();
  const { app, close } = await startHand(drawing(createText('Oat', 0, 50)), each => {
    installType(each);
    installTypography(each);
  });
  const host = document.createElement('div');
  // The panel needs a fixed size within the page. Outside the document, its heights would be 0 and
  // there would be nothing to scroll.
  host.style.cssText = 'position: fixed; right: 0; top: 0; width: 300px; height: 700px';
  document.body.append(host);
  const open = async (family: string) => {
    const panel = new GlyphsPanel(app);
    host.replaceChildren(panel.el);
    app.prefs.set('glyphsFollow', false);
    panel.ensureBuilt();
    await panel.pickFont(family);
    return panel.el.querySelector<HTMLElement>('.glyph-grid')!;
  };
  const rows: Ratio[] = [];
  let opened = 0;
  // Takes the next family on each run, so none is opened twice before twelve runs are over.
  const first = await bestTime(async () => (await open(`Bench ${opened++ % FAMILIES}`)).scrollHeight, 5);
  rows.push({
    name: `opening a font of ${GLYPHS} glyphs that nobody has read yet`,
    ms: first,
    baseline: onThisMachine(100),
    bound: 1,
  });
  // The first family was opened by the very first run above, so it is already known here.
  const again = await bestTime(async () => (await open('Bench 0')).scrollHeight);
  rows.push({ name: 'opening it again', ms: again, baseline: onThisMachine(100), bound: 1 });

  const grid = await open('Bench 0');
  const scroll = await bestTime(() => {
    // Moves on by 400 and starts again near the top before the end is reached.
    grid.scrollTop = (grid.scrollTop + 400) % (grid.scrollHeight - 500);
    // The browser sends its own scroll event only later, with the next frame. Sending one here
    // brings the panel's reaction into the measured time.
    grid.dispatchEvent(new Event('scroll'));
    return grid.offsetHeight;
  });
  rows.push({ name: 'scrolling it by a page', ms: scroll, baseline: onThisMachine(FRAME), bound: 1 });
  report('glyphs', rows);
  close();
});
