import type { CharAttrs } from '../../core/document/text-types';
import { glyphCharacter } from '../../engines/type/fonts/glyph-alternates';
import type { ParsedFont } from '../../engines/type/fonts/parsed-font';
import { replaceText } from '../../engines/type/layout/restyle-text';
import { typedOverrides } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { activeTypeSession } from '../../type/attributes/type-targets';
import { glyphCodePoint } from './glyph-lists';

export type GlyphFace = Pick<CharAttrs, 'fontFamily' | 'fontWeight' | 'fontStyle'>;

/**
 * Replaces the selected text with a glyph. Alternates without their own character are inserted as the base
 * character with a glyph choice. Returns false and notifies the user if that isn't possible.
 */
export function insertGlyph(app: App, font: ParsedFont, glyph: number, face: GlyphFace): boolean {
  const session = activeTypeSession(app);
  if (!session) {
    app.notify('Click in type with a type tool to insert glyphs.');
    return false;
  }
  const character = glyphCharacter(font, glyph);
  if (!character) {
    app.notify('This glyph has no character to insert.');
    return false;
  }
  const { node, range, pending } = session;
  if (!node) return false;
  const style = {
    ...typedOverrides(node, range.start, range.end),
    ...pending,
    altGlyph: glyphCodePoint(font, glyph) === null ? glyph : null,
    ...face,
  };
  const patch = replaceText(node, range.start, range.end, character, style);
  if (!session.edit('Insert Glyph', patch)) return false;
  session.collapseTo(range.start + character.length);
  session.endBurst();
  session.changed();
  session.focus();
  return true;
}
