import type { TextNode } from '../../core/document/node';
import { isEastAsian } from '../../engines/type/layout/east-asian';

/**
 * What a text takes on with its first ideographs or kana: their rules for line breaks, whatever the language of the browser.
 * Whoever switches these off later finds them off.
 */
export function typedKinsoku({ text, para }: TextNode, typed: string): Pick<TextNode, 'para'> | null {
  const isFirst = hasEastAsian(typed) && !hasEastAsian(text);
  return isFirst && para?.kinsoku === 'none' ? { para: { ...para, kinsoku: 'hard' } } : null;
}

const hasEastAsian = (text: string) => Array.prototype.some.call(text, isEastAsian);
