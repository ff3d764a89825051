import { deepEqual } from '../../base/equal';
import { declarePreferences, type Preferences } from '../../core/document/preferences';
import type { Face } from '../../engines/type/fonts/catalog';
import type { ParsedFont } from '../../engines/type/fonts/parsed-font';
import { buildElement } from '../../shell/ui/build-element';
import { glyphSvg } from './glyph-cell';
import type { GlyphFace } from './insert-glyph';
import { loadWholeFont } from './whole-font';

/** A face with the name of its family. */
export interface NamedFace extends Face {
  family: string;
}

/** A glyph by its font and index. */
export interface RecentGlyph extends NamedFace {
  glyph: number;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The cell size in the Glyphs panel. */
    glyphsZoom: number;
    /** Whether the Glyphs panel follows the font of the selected text. */
    glyphsFollow: boolean;
    glyphsRecent: readonly RecentGlyph[];
  }
}

declarePreferences({ glyphsZoom: 40, glyphsFollow: true, glyphsRecent: [] });

const GLYPHS_RECENT_LIMIT = 14;
/** The cell size outside the grid, in pixels. */
export const SMALL_CELL = 30;

export const faceOf = ({ family, weight, style }: NamedFace): GlyphFace => ({
  fontFamily: family,
  fontWeight: weight,
  fontStyle: style,
});

/** Adds a glyph to the front of the recently used ones. */
export function rememberGlyph(prefs: Preferences, entry: RecentGlyph): void {
  const others = prefs.get('glyphsRecent').filter(each => !deepEqual(each, entry));
  prefs.set('glyphsRecent', [entry, ...others].slice(0, GLYPHS_RECENT_LIMIT));
}

/** Builds a cell for a recent glyph. Its image appears once the font is loaded. */
export function recentCell(entry: RecentGlyph, insert: (font: ParsedFont) => void): HTMLElement {
  const { family, glyph } = entry;
  const font = loadWholeFont(faceOf(entry));
  const run = async () => {
    const loaded = await font;
    if (loaded) insert(loaded);
  };
  const cell = buildElement('div.glyph-cell.small', {
    role: 'option',
    tabindex: '-1',
    'aria-label': `${family} glyph ${glyph}`,
    'aria-selected': 'false',
    'data-tip': family,
    ondblclick: run,
    onkeydown: event => {
      if (event.key !== 'Enter') return;
      event.preventDefault();
      event.stopPropagation();
      void run();
    },
  });
  void font.then(loaded => {
    if (loaded && glyph < loaded.glyphs.length) cell.append(glyphSvg(loaded, glyph, SMALL_CELL));
  });
  return cell;
}
