import type { Document } from '../../../core/document/document';
import type { TextNode } from '../../../core/document/node';
import type { TextStyle } from '../../../core/document/text-types';
import { normalizeRuns, type TextPatch } from '../../../engines/type/layout/restyle-text';
import { baseStyle, styledRanges } from '../../../engines/type/layout/styled-ranges';
import type { App } from '../../../shell/app/app';
import { ensureTypeDefaults } from '../../../type/attributes/type-targets';
import { endEditing } from '../../../type/editing/end-editing';
import {
  documentStyles,
  NORMAL,
  resolveCharStyle,
  resolveParaStyle,
  storeStyles,
} from '../../styles/text-styles';
import { rewriteTexts } from '../texts/document-texts';
import { type FontAttrs, fontKey } from './font-usage';

/** Replaces the font with this key (see `fontKey`). */
export interface FontChange {
  key: string;
  attrs: FontAttrs;
}

/** Returns the patch that replaces a font in a range, or null if the range doesn't use it. */
export function replaceFontInText(
  node: TextNode,
  { key, attrs }: FontChange,
  from = 0,
  to = node.text.length,
): TextPatch | null {
  const isWhole = from <= 0 && to >= node.text.length;
  const changesBase = isWhole && fontKey(baseStyle(node)) === key;
  const char = changesBase ? { ...node.char, ...attrs } : node.char;
  let changesRuns = false;
  const runs = styledRanges(node).flatMap(({ start, end, style }) => {
    const first = Math.min(Math.max(from, start), end);
    const last = Math.max(Math.min(to, end), first);
    const changes = last > first && fontKey(style) === key;
    changesRuns ||= changes;
    return [
      { ...style, len: first - start },
      { ...style, ...(changes && attrs), len: last - first },
      { ...style, len: end - last },
    ];
  });
  if (!changesBase && !changesRuns) return null;
  return { char, runs: node.text ? normalizeRuns(runs, { ...node, char }) : node.runs };
}

/**
 * Replaces fonts in all texts and text styles as one undo step. Styles are included, so that text doesn't
 * become an override. Returns the number of changed texts.
 */
export function replaceFontsEverywhere(
  doc: Document,
  changes: readonly FontChange[],
  label = 'Change Font',
): number {
  return doc.transact(label, () => {
    for (const change of changes) replaceFontInStyles(doc, change);
    return rewriteTexts(doc, ({ node }) => {
      let text = node;
      for (const change of changes) text = { ...text, ...replaceFontInText(text, change) };
      const { char, runs } = text;
      return char === node.char && runs === node.runs ? null : { char, runs };
    });
  });
}

/** Like `replaceFontsEverywhere`, for the active document. Also changes the font of new type. */
export function replaceFontsInUse(app: App, changes: readonly FontChange[], label?: string): number {
  endEditing(app, { select: false });
  const count = replaceFontsEverywhere(app.editor!.doc, changes, label);
  const { char } = ensureTypeDefaults(app);
  for (const { key, attrs } of changes) if (fontKey(char) === key) Object.assign(char, attrs);
  for (const family of new Set(changes.map(({ attrs }) => attrs.fontFamily)))
    app.emit('font-applied', family);
  return count;
}

const FONT_KEYS = ['fontFamily', 'fontWeight', 'fontStyle'] as const;

function replaceFontInStyles(doc: Document, { key, attrs }: FontChange): void {
  const lists = documentStyles(doc);
  const replaced = (style: TextStyle, resolved: Partial<FontAttrs>): TextStyle => {
    // The Normal style is the base of all others, so it defines the font even without its own attributes.
    const saysFont = style.id === NORMAL || FONT_KEYS.some(name => name in style.attrs);
    if (!saysFont || fontKey(resolved) !== key) return style;
    // Inherited weight and style are only overridden if the new font requires it.
    const before = { fontWeight: 400, fontStyle: 'normal', ...resolved };
    const own = Object.entries(attrs).filter(
      ([name, value]) => name in style.attrs || value !== before[name as keyof FontAttrs],
    );
    return { ...style, attrs: { ...style.attrs, ...Object.fromEntries(own) } };
  };
  const char = lists.char.map(style => replaced(style, resolveCharStyle(lists.char, style.id)));
  const para = lists.para.map(style => replaced(style, resolveParaStyle(lists.para, style.id)));
  storeStyles(doc, {
    char: char.some((style, i) => style !== lists.char[i]) ? char : lists.char,
    para: para.some((style, i) => style !== lists.para[i]) ? para : lists.para,
  });
}
