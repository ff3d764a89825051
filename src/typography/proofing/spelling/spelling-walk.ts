import type { TextNode } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import { styledRanges } from '../../../engines/type/layout/styled-ranges';
import { spellLanguageFor } from '../../../engines/type/spelling/dictionaries';
import type { App } from '../../../shell/app/app';
import { type DocumentText, documentTexts, findText } from '../texts/document-texts';
import { followRange } from '../texts/follow-range';
import { type SpellingIssue, wordsOf } from './check-text';
import { mendEverywhere, mendWord } from './mend-words';
import { ignoreAllWords, setUserWords, spellingRules } from './spelling-preferences';
import { collectSpellingIssues } from './text-issues';

export interface FoundIssue {
  text: DocumentText;
  issue: SpellingIssue;
}

/** Steps through the issues of several texts and applies the user's decisions. */
export class SpellingWalk {
  /** The number of words changed so far. */
  changes = 0;
  private readonly app: App;
  private readonly editor: Editor;
  private targets: readonly string[] = [];
  private target = 0;
  private offset = 0;
  /** The text that `offset` refers to. Collaborators can change it meanwhile. */
  private known: TextNode | null = null;
  private current: FoundIssue | null = null;

  constructor(app: App, editor: Editor) {
    this.app = app;
    this.editor = editor;
  }

  /** Starts a new check. Returns whether there is any text. */
  start(texts: readonly DocumentText[]): boolean {
    const targets = texts.filter(({ node, isLocked, isHidden }) => node.text && !isLocked && !isHidden);
    this.targets = targets.map(({ id }) => id);
    this.target = 0;
    this.goOnAt(0);
    return this.targets.length > 0;
  }

  /** Returns the next issue, or null if there is none. */
  next(): FoundIssue | null {
    const rules = spellingRules(this.app.prefs);
    const texts = new Map(documentTexts(this.editor.doc).map(text => [text.id, text]));
    this.current = null;
    while (this.target < this.targets.length && !this.current) {
      const text = texts.get(this.targets[this.target]);
      if (text && this.known)
        this.offset = followRange(this.known, text.node, { start: this.offset, end: this.offset }).start;
      this.known = text?.node ?? null;
      const issues = text ? collectSpellingIssues(text.node, rules) : [];
      const issue = issues.find(({ start }) => start >= this.offset);
      if (text && issue) this.current = { text, issue };
      else {
        this.target++;
        this.goOnAt(0);
      }
    }
    return this.current;
  }

  /** Returns the languages without a dictionary. */
  uncheckedLanguages(): string[] {
    const targets = new Set(this.targets);
    const texts = documentTexts(this.editor.doc).filter(({ id }) => targets.has(id));
    const ranges = texts.flatMap(({ node }) =>
      styledRanges(node).filter(({ start, end }) => /\p{L}/u.test(node.text.slice(start, end))),
    );
    const languages = new Set(ranges.map(({ style }) => style.language));
    return [...languages].filter(language => language !== 'none' && !spellLanguageFor(language));
  }

  ignore(): void {
    if (this.current) this.offset = this.current.issue.end;
  }

  ignoreAll(): void {
    if (!this.current) return;
    ignoreAllWords.add(this.current.issue.word);
    this.editor.emit('overlay');
  }

  addToDictionary(): void {
    if (!this.current) return;
    const { prefs } = this.app;
    setUserWords(prefs, [...prefs.get('spellingWords'), this.current.issue.word]);
    this.editor.emit('overlay');
  }

  change(text: string): void {
    const current = this.presentIssue();
    // The word no longer exists, so the next check will find what replaced it.
    if (!current) return;
    const { id } = current.text;
    this.goOnAt(mendWord(this.app, this.editor.doc, id, current.issue, text), id);
    this.changes++;
  }

  changeAll(text: string): void {
    const current = this.presentIssue();
    if (!current) return;
    const { word, start, end } = current.issue;
    // The same word can also occur earlier in the text, where it was ignored.
    const changed = [...wordsOf(current.text.node.text)].filter(
      found => found.word === word && found.start <= start,
    );
    this.changes += mendEverywhere(this.app, this.editor.doc, new Set(this.targets), word, text);
    const offset = changed.reduce((at, found) => at + text.length - (found.end - found.start), end);
    this.goOnAt(offset, current.text.id);
  }

  /** Returns the current issue at its new position, or null if it no longer exists. */
  private presentIssue(): FoundIssue | null {
    const { current } = this;
    const text = current && findText(this.editor.doc, current.text.id);
    if (!text) return null;
    const { start } = followRange(current.text.node, text.node, current.issue);
    const issues = collectSpellingIssues(text.node, spellingRules(this.app.prefs));
    const issue = issues.find(each => each.start === start && each.word === current.issue.word);
    return issue ? { text, issue } : null;
  }

  private goOnAt(offset: number, id?: string): void {
    this.offset = offset;
    this.known = (id && findText(this.editor.doc, id)?.node) || null;
  }
}
