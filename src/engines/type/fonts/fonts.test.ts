import { readFile } from 'node:fs/promises';
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { createText } from '../../../core/document/create-node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import type { CharAttrs } from '../../../core/document/text-types';
import { resetTextCaches, TextEngineHooks } from '../layout/hooks';
import { layoutText } from '../layout/layout';
import { placedGlyphs } from '../layout/placed-glyphs';
import { baseStyle } from '../layout/styled-ranges';
import {
  BUNDLED_FONTS,
  faceFromStyleName,
  faceStyleName,
  familyFaces,
  findFontFamily,
  matchFace,
  queryLocalFontFamilies,
} from './catalog';
import { featureTags, fontFeatureSettings } from './features';
import { alternateFeatures, glyphAlternates } from './glyph-alternates';
import { fontEvents, fontSource, loadFaceFile } from './load-fonts';
import { loadTextFonts } from './load-text-fonts';
import { opticalKernPair } from './optical-kern';
import { loadParsedFont, parsedFontFor, parseFontBytes } from './read-fonts';
import { shapeRun } from './shape-run';
import { substituteGlyphs } from './substitute-glyphs';
import { isSyntheticItalic } from './synthetic-italic';

const read = vi.fn(async (url: string) => {
  const { buffer, byteOffset, byteLength } = await readFile(process.cwd() + url);
  return buffer.slice(byteOffset, byteOffset + byteLength);
});
fontSource.read = read;

const style = (char: Partial<CharAttrs>) =>
  baseStyle(createText('', 0, 0, { char: { ...CHAR_DEFAULTS, ...char } }));

/** As much of a font as says that its letters are italics. */
function italicFile(): Blob {
  const file = new DataView(new ArrayBuffer(28 + 54));
  file.setUint16(4, 1);
  [...'head'].forEach((letter, i) => void file.setUint8(12 + i, letter.charCodeAt(0)));
  file.setUint32(20, 28);
  file.setUint32(24, 54);
  file.setUint16(28 + 44, 2);
  return new Blob([file]);
}

describe('the catalog', () => {
  it('every face has its file, every family its licence', async () => {
    const faces = BUNDLED_FONTS.flatMap(family => family.faces);
    expect([BUNDLED_FONTS.length, faces.length]).toEqual([18, 56]);
    for (const { url } of faces) expect((await read(await url!())).byteLength).toBeGreaterThan(5000);
    for (const family of BUNDLED_FONTS) expect(await family.license?.()).toMatch(/licen[sc]e/i);
  });

  it.each([
    ['Oswald', 400, 'italic', '400 normal'],
    ['Bebas Neue', 700, 'normal', '400 normal'],
    ['inter', 650, 'normal', '700 normal'],
    ['Inter', 550, 'normal', '400 normal'],
  ])('%s %i %s is served by the nearest face', (name, weight, slant, served) => {
    const face = matchFace(findFontFamily(name)!, weight, slant)!;
    expect(`${face.weight} ${face.style}`).toBe(served);
  });

  it('names faces and reads the names of installed ones', () => {
    expect([
      faceStyleName(400, 'italic'),
      faceStyleName(700, 'italic'),
      faceStyleName(450, 'normal'),
    ]).toEqual(['Italic', 'Bold Italic', '450']);
    expect(['Extra Light Italic', 'ExtraBold', 'Book', 'W6'].map(faceFromStyleName)).toEqual([
      { weight: 200, style: 'italic' },
      { weight: 800, style: 'normal' },
      { weight: 400, style: 'normal' },
      { weight: 600, style: 'normal' },
    ]);
  });

  it('of the installed faces of one weight, the plain one serves it', async () => {
    const names = ['Condensed Bold', 'Caption', 'Semibold', 'Condensed', 'Bold', 'Demi', 'Book', 'Roman'];
    vi.stubGlobal('queryLocalFonts', async () => names.map(name => ({ family: 'Mine', style: name })));
    expect(await queryLocalFontFamilies()).toBe(1);
    const served = [400, 600, 700].map(weight => matchFace(findFontFamily('Mine')!, weight, 'normal')!.name);
    expect(served).toEqual(['Roman', 'Semibold', 'Bold']);
    vi.unstubAllGlobals();
  });

  it('an installed font of any weight has them all, though one is listed', async () => {
    const surface = {
      font: '',
      measureText: () => ({ width: Number.parseInt(surface.font, 10), actualBoundingBoxRight: 0 }),
    };
    vi.stubGlobal(
      'OffscreenCanvas',
      class {
        getContext = () => surface;
      },
    );
    // Of two files with one name the handle leads to the italics.
    const blob = async () => italicFile();
    const listed = { family: 'Variable', style: 'Semi Bold', postscriptName: 'Variable', blob };
    vi.stubGlobal('queryLocalFonts', async () => [listed]);
    await queryLocalFontFamilies();
    expect(familyFaces('Variable').map(({ weight }) => weight)).toEqual(
      [1, 2, 3, 4, 5, 6, 7, 8, 9].map(i => 100 * i),
    );
    const register = vi.fn();
    vi.stubGlobal('document', { fonts: { add: register } });
    vi.stubGlobal(
      'FontFace',
      class {
        load = async () => this;
      },
    );
    const family = findFontFamily('Variable')!;
    const [upright] = family.faces;
    expect((await loadFaceFile(family, upright)).status).toBe('loaded');
    expect(register).not.toHaveBeenCalled();
    await loadFaceFile(family, { ...upright, style: 'italic' });
    expect(register).toHaveBeenCalledOnce();
    vi.unstubAllGlobals();
  });

  it('asks for a file once, also when it fails', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const family = { ...findFontFamily('Lobster')!, family: 'Missing' };
    const face = { ...family.faces[0], url: async () => '/nowhere.woff' };
    const load = await loadFaceFile(family, face);
    read.mockClear();
    expect([load.status, await loadFaceFile(family, face)]).toEqual(['error', load]);
    expect(read).not.toHaveBeenCalled();
    warn.mockRestore();
  });
});

describe('shaping', () => {
  const glyphsOf = async (text: string, char: Partial<CharAttrs>) => {
    const font = (await loadParsedFont(style(char)))!;
    return substituteGlyphs(font, text.split(''), style(char));
  };

  beforeAll(async () => {
    await loadParsedFont(style({ fontFamily: 'Lora' }));
    await loadParsedFont(style({ fontFamily: 'Inter' }));
  });

  it('names the features that a style switches on', () => {
    const plain = style({});
    expect([featureTags(plain), fontFeatureSettings(plain)]).toEqual([['rlig', 'liga', 'clig', 'calt'], '']);
    const rich = style({ ligatures: false, figures: 'tabular-oldstyle', stylisticSets: [3] });
    expect(fontFeatureSettings(rich)).toBe('"liga" 0, "ss03" 1, "tnum" 1, "onum" 1');
  });

  it('names the feature that gives an alternate which was chosen by hand', () => {
    const font = parsedFontFor(style({ fontFamily: 'Inter' }))!;
    const three = font.charToGlyphIndex('3');
    const numerator = glyphAlternates(font)
      .alts.get(three)!
      .find(({ tag }) => tag === 'numr')!;
    expect(alternateFeatures(font, numerator.glyph)).toBe('"numr" 1');
    expect(alternateFeatures(font, three)).toBe('');
  });

  it('joins ligatures unless they are switched off', async () => {
    const on = await glyphsOf('fi', { fontFamily: 'Lora', titling: true });
    const off = await glyphsOf('fi', { fontFamily: 'Lora', ligatures: false });
    expect([on.map(g => g.n), off.map(g => g.n)]).toEqual([[2], [1, 1]]);
  });

  it('kerns letters also where a font does so for their script alone', async () => {
    const file = new Uint8Array(
      await read('/node_modules/@fontsource/lora/files/lora-latin-400-normal.woff'),
    );
    // Large files are read in another way.
    const large = new Uint8Array(2 ** 21);
    large.set(file);
    for (const { buffer } of [file, large]) {
      const font = await parseFontBytes(buffer);
      expect(font.getKerningValue(font.charToGlyph('A'), font.charToGlyph('V'))).toBeLessThan(0);
    }
  });

  it('sets only real fractions as such', async () => {
    const char = { fontFamily: 'Lora', fractions: true };
    const plain = await glyphsOf('a/2 1/2', { fontFamily: 'Lora' });
    const set = await glyphsOf('a/2 1/2', char);
    expect(set.slice(0, 4)).toEqual(plain.slice(0, 4));
    expect(set.slice(4).map(g => g.g)).not.toEqual(plain.slice(4).map(g => g.g));
    // Browsers make fractions of these by themselves.
    const digits = async (text: string) => (await glyphsOf(text, { fontFamily: 'Inter' })).map(({ g }) => g);
    expect((await digits('1\u20442'))[0]).not.toBe((await digits('1/2'))[0]);
  });

  it('a ligature is one placed glyph with both characters', () => {
    TextEngineHooks.shape = shapeRun;
    resetTextCaches();
    const char = { ...CHAR_DEFAULTS, fontFamily: 'Lora', titling: true };
    const glyphs = placedGlyphs(layoutText(createText('afib', 0, 0, { char })));
    const brackets = placedGlyphs(layoutText(createText('(a) ש (ש) ש', 0, 0, { char })));
    TextEngineHooks.shape = null;
    // Between Hebrew letters they open towards the other side.
    expect(brackets.map(({ ch, glyph }) => ch + (glyph === null ? '' : '+')).join('')).toBe('(+a+)+ש(ש)ש');
    expect(glyphs.map(g => g.ch)).toEqual(['a', 'fi', 'b']);
    expect(glyphs[1].glyph).toBeGreaterThan(0);
    expect(glyphs[2].m[4]).toBeCloseTo(glyphs[1].m[4] + glyphs[1].w, 6);
  });

  it('kerns by the shapes of the letters', () => {
    const inter = style({});
    expect(opticalKernPair(inter, 'n', 'l')).toBe(0);
    expect(opticalKernPair(inter, 'A', 'V')).toBeLessThan(-3);
    expect(opticalKernPair(inter, '.', '\u2019')).toBe(0);
  });

  it('letters that an italic face lacks are those of the upright one, and lean', async () => {
    const face = (style: string, set: string) => ({
      family: 'Half',
      style,
      blob: async () => new Blob([await read(`/node_modules/@fontsource/inter/files/inter-${set}.woff`)]),
    });
    const faces = [face('Regular', 'greek-400-normal'), face('Italic', 'latin-400-italic')];
    vi.stubGlobal('queryLocalFonts', async () => faces);
    await queryLocalFontFamilies();
    vi.unstubAllGlobals();
    const char = { ...CHAR_DEFAULTS, fontFamily: 'Half', fontStyle: 'italic' } as const;
    const text = createText('pH Ωμ 2 a', 0, 0, { char });
    await loadTextFonts([text]);
    const { sty } = layoutText(text).chars;
    const leaning = sty.map(each => (isSyntheticItalic(each) ? each.fontStyle : '-'));
    expect(leaning.join(' ')).toBe('- - - normal normal normal normal normal -');
  });

  it('text that waited for a parsed font is set again', async () => {
    const roboto = style({ fontFamily: 'Roboto' });
    expect(parsedFontFor(roboto)).toBeNull();
    const seen = new Promise<void>(resolve => {
      fontEvents.on('loaded', () => parsedFontFor(roboto) && resolve());
    });
    await seen;
    expect(parsedFontFor(roboto)?.unitsPerEm).toBe(2048);
  });
});
