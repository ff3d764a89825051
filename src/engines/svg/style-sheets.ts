import { holdsOnScreen } from './media-queries';

export interface Declaration {
  value: string;
  important: boolean;
}

/** Declarations by their lowercase property names. */
export type Declarations = Map<string, Declaration>;

/** One selector of a rule. */
export interface StyleRule {
  selector: string;
  spec: number;
  /** The selector's position among all selectors of the style sheet. */
  order: number;
  decls: Declarations;
}

const GROUPING_RULE = /^@(media|supports|layer|container)\b/i;
const COMMENT = /\/\*[\s\S]*?\*\//g;
/** Matches selectors for states and pseudo-elements, which a static image doesn't have. */
const NEVER_MATCHES = /::|:(hover|active|focus|visited|link|target)/;

/** Parses a style sheet. Most conditions of grouping rules count as met; other at-rules are ignored. */
export function parseStyleSheet(css: string): StyleRule[] {
  const rules: StyleRule[] = [];
  readBlocks(css.replace(COMMENT, '').replace(/<!--|-->/g, ''), rules);
  return rules;
}

/** Finds the rules that match an element without testing all of them. */
export class StyleMatcher {
  /** Rules by what an element must have: `#id`, `.class`, its lowercase name, or nothing. */
  private readonly buckets = new Map<string, StyleRule[]>();

  constructor(rules: readonly StyleRule[]) {
    for (const rule of rules) {
      if (NEVER_MATCHES.test(rule.selector)) continue;
      const key = bucketOf(rule.selector);
      const bucket = this.buckets.get(key);
      if (bucket) bucket.push(rule);
      else this.buckets.set(key, [rule]);
    }
  }

  /** Returns the matching rules, the strongest last. */
  rulesOf(element: Element): readonly StyleRule[] {
    if (!this.buckets.size) return NO_RULES;
    const found: StyleRule[] = [];
    const look = (key: string) => {
      for (const rule of this.buckets.get(key) ?? NO_RULES)
        if (matches(element, rule.selector)) found.push(rule);
    };
    look('');
    look(element.localName.toLowerCase());
    if (element.id) look(`#${element.id.toLowerCase()}`);
    for (const name of new Set(element.getAttribute('class')?.toLowerCase().split(/\s+/))) look(`.${name}`);
    return found.sort((a, b) => a.spec - b.spec || a.order - b.order);
  }
}

const NO_RULES: readonly StyleRule[] = [];

/** Returns the bucket for the last part of a selector; empty if it can't be determined. */
function bucketOf(selector: string): string {
  if (/[\\"'|]/.test(selector)) return '';
  const plain = selector.replace(/\[[^\]]*\]|\([^()]*\)/g, '').trim();
  if (/[()]/.test(plain)) return '';
  const last = plain
    .split(/[\s>+~]+/)
    .at(-1)!
    .toLowerCase();
  return /#[\w-]+/.exec(last)?.[0] ?? /\.[\w-]+/.exec(last)?.[0] ?? /^[a-z][\w-]*/.exec(last)?.[0] ?? '';
}

/** Parses the declarations of a `style` attribute or a rule. The last one for a property wins. */
export function parseDeclarations(text: string): Declarations {
  const decls: Declarations = new Map();
  for (const piece of splitOutside(text.replace(COMMENT, ''), ';')) {
    const colon = piece.indexOf(':');
    if (colon < 0) continue;
    const name = piece.slice(0, colon).trim().toLowerCase();
    const written = piece.slice(colon + 1).trim();
    const value = written.replace(/\s*!\s*important$/i, '');
    if (name && value) decls.set(name, { value, important: value !== written });
  }
  return decls;
}

/** Returns the specificity of a selector: 10,000 for each id, 100 for each class, 1 for each element. */
export function selectorSpecificity(selector: string): number {
  let rest = selector.replace(/"[^"]*"|'[^']*'/g, '');
  const count = (pattern: RegExp) => {
    const { length } = rest.match(pattern) ?? [];
    rest = rest.replace(pattern, '');
    return length ?? 0;
  };
  const ids = count(/#[\w-]+/g);
  const attributes = count(/\[[^\]]*\]/g);
  count(/::[\w-]+/g);
  const classes = count(/\.[\w-]+|:[\w-]+(?:\([^)]*\))?/g);
  return ids * 10_000 + (attributes + classes) * 100 + count(/(?:^|(?<=[\s>+~]))[a-z][\w-]*/gi);
}

function readBlocks(css: string, rules: StyleRule[]): void {
  for (let at = 0; ; ) {
    const open = css.indexOf('{', at);
    if (open < 0) return;
    const close = matchingBrace(css, open);
    // Statements such as `@import` may come before the selector.
    const prelude = css.slice(at, open).split(';').at(-1)!.trim();
    const block = css.slice(open + 1, close);
    at = close + 1;
    if (GROUPING_RULE.test(prelude)) {
      const [, media] = /^@media\b(.*)/is.exec(prelude) ?? [];
      if (media === undefined || holdsOnScreen(media)) readBlocks(block, rules);
    } else if (!prelude.startsWith('@')) addRules(prelude, parseDeclarations(block), rules);
  }
}

function addRules(prelude: string, decls: Declarations, rules: StyleRule[]): void {
  if (!decls.size) return;
  for (const piece of splitOutside(prelude, ',')) {
    const selector = piece.trim();
    if (selector) rules.push({ selector, spec: selectorSpecificity(selector), order: rules.length, decls });
  }
}

/** Returns the end of the block that opens at `open`, or the end of the text if it isn't closed. */
function matchingBrace(css: string, open: number): number {
  const marks = /"[^"\n]*"|'[^'\n]*'|[{}]/g;
  marks.lastIndex = open;
  let depth = 0;
  for (let mark = marks.exec(css); mark; mark = marks.exec(css)) {
    if (mark[0] === '{') depth++;
    else if (mark[0] === '}' && --depth === 0) return mark.index;
  }
  return css.length;
}

/** Splits a text at a character, except inside quotes and parentheses. */
export function splitOutside(text: string, separator: string): string[] {
  const pieces: string[] = [];
  let start = 0;
  let depth = 0;
  let quote = '';
  for (let i = 0; i < text.length; i++) {
    const c = text[i];
    if (quote) {
      if (c === '\\') i++;
      else if (c === quote) quote = '';
    } else if (c === '"' || c === "'") quote = c;
    else if (c === '(') depth++;
    else if (c === ')') depth = Math.max(0, depth - 1);
    else if (c === separator && !depth) {
      pieces.push(text.slice(start, i));
      start = i + 1;
    }
  }
  pieces.push(text.slice(start));
  return pieces;
}

function matches(element: Element, selector: string): boolean {
  try {
    return element.matches(selector);
  } catch {
    return false;
  }
}
