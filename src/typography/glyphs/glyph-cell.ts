import { glyphAlternates } from '../../engines/type/fonts/glyph-alternates';
import type { ParsedFont, PathCommand } from '../../engines/type/fonts/parsed-font';
import { buildElement } from '../../shell/ui/build-element';
import { svgElement } from '../../shell/ui/svg-element';
import { glyphName } from './glyph-lists';

/** The font size as a share of the cell size. */
const FONT_SIZE = 0.72;

/** Builds a list entry with a glyph, marked if it has alternates. */
export function glyphCell(font: ParsedFont, glyph: number, size: number): HTMLElement {
  return buildElement(
    'div.glyph-cell',
    {
      role: 'option',
      tabindex: '-1',
      'aria-label': glyphName(font, glyph),
      'aria-selected': 'false',
      class: glyphAlternates(font).alts.has(glyph) ? 'glyph-cell has-alternates' : 'glyph-cell',
      dataset: { glyph },
    },
    glyphSvg(font, glyph, size),
  );
}

/** Draws a glyph in a square. All glyphs of a font share a baseline. */
export function glyphSvg(font: ParsedFont, glyph: number, size: number): SVGElement {
  const outline = font.glyphs.get(glyph);
  const fontSize = FONT_SIZE * size;
  const scale = fontSize / font.unitsPerEm;
  const baseline = (size + (font.ascender + font.descender) * scale) / 2;
  const commands = outline?.getPath(0, 0, fontSize).commands ?? [];
  const [left, right] = horizontalExtent(commands) ?? [0, (outline?.advanceWidth ?? 0) * scale];
  const d = pathData(commands, (size - left - right) / 2, baseline);
  const path = svgElement('path', { d, fill: 'currentColor' });
  return svgElement('svg', { viewBox: `0 0 ${size} ${size}`, 'aria-hidden': 'true' }, path);
}

/**
 * Returns the horizontal extent of an outline. Control points can be ignored, since font outlines have points
 * at their extremes.
 */
function horizontalExtent(commands: readonly PathCommand[]): [left: number, right: number] | null {
  let [left, right] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const command of commands) {
    if (command.type === 'Z') continue;
    left = Math.min(left, command.x);
    right = Math.max(right, command.x);
  }
  return Number.isFinite(right - left) ? [left, right] : null;
}

function pathData(commands: readonly PathCommand[], dx: number, dy: number): string {
  const at = (x: number, y: number) => `${(x + dx).toFixed(2)} ${(y + dy).toFixed(2)}`;
  return commands
    .map(c => {
      if (c.type === 'Z') return 'Z';
      if (c.type === 'Q') return `Q${at(c.x1, c.y1)} ${at(c.x, c.y)}`;
      if (c.type === 'C') return `C${at(c.x1, c.y1)} ${at(c.x2, c.y2)} ${at(c.x, c.y)}`;
      return c.type + at(c.x, c.y);
    })
    .join('');
}
