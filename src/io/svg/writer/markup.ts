import type { Markup } from '../../export-hooks';

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** Text as it may stand in an element or an attribute; what XML can't hold is left out. */
export function escapeMarkup(text: string): Markup {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: a single one makes the whole file unreadable
  return text.replace(/[&<>"\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g, c => ENTITIES[c] ?? '');
}

/** An attribute with the space before it; nothing for an empty value. */
export function attribute(name: string, value: string | null | undefined): Markup {
  return value ? ` ${name}="${value}"` : '';
}
