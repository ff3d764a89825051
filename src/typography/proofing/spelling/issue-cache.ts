import { getOrMake } from '../../../base/get-or-make';
import { untilIdle } from '../../../base/time-slices';
import type { TextNode } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import { getSpellDictionary, SPELL_KEYS } from '../../../engines/type/spelling/dictionaries';
import type { SpellingIssue } from './check-text';
import { spellingRules } from './spelling-preferences';
import { type CheckedParagraphs, collectInSteps, type SpellingRules } from './text-issues';

/** The time for checks in a repaint, and in each idle period, in milliseconds. */
const TIME_OF_SLICE = 5;
/** The maximum delay of a slice on a busy page. */
const PATIENCE = 25;

interface Check {
  node: TextNode;
  steps: ReturnType<typeof collectInSteps>;
}

const NONE: readonly SpellingIssue[] = [];
const caches = new WeakMap<Editor, IssueCache>();

/** Caches the spelling issues of a document's texts until the dictionaries or settings change. */
export class IssueCache {
  private readonly editor: Editor;
  private rules: SpellingRules | null = null;
  private state: readonly unknown[] = [];
  private issues = new WeakMap<TextNode, readonly SpellingIssue[]>();
  /** By text id, like the running checks, so that a newer record replaces the earlier one. */
  private readonly paragraphs = new Map<string, CheckedParagraphs>();
  private readonly waiting = new Map<string, Check>();
  private running = false;
  /** The remaining time for checks in the repaint, in milliseconds. */
  private budget = 0;

  static of(editor: Editor): IssueCache {
    return getOrMake(caches, editor, () => new IssueCache(editor));
  }

  private constructor(editor: Editor) {
    this.editor = editor;
  }

  /** Must be called before a repaint. Drops outdated results and resets the time budget. */
  refresh(): void {
    this.budget = TIME_OF_SLICE;
    const { prefs } = this.editor;
    const rules = spellingRules(prefs);
    const state = [rules, ...SPELL_KEYS.map(getSpellDictionary)];
    if (this.rules && state.every((part, i) => part === this.state[i])) return;
    this.rules = rules;
    this.state = state;
    this.issues = new WeakMap();
    this.paragraphs.clear();
    this.waiting.clear();
  }

  /**
   * Returns the issues of a text. Empty while a long text is being checked, after which the overlay is
   * redrawn.
   */
  spellingIssuesOf(node: TextNode): readonly SpellingIssue[] {
    const known = this.issues.get(node);
    if (known) return known;
    if (!this.rules || this.waiting.get(node.id)?.node === node) return NONE;
    const check = { node, steps: collectInSteps(node, this.rules, this.paragraphs.get(node.id)) };
    this.waiting.set(node.id, check);
    const end = performance.now() + this.budget;
    do {
      const isFinished = this.advance(check);
      this.budget = end - performance.now();
      if (isFinished) return this.issues.get(node)!;
    } while (this.budget > 0);
    if (!this.running) void this.checkInIdleTime();
    return NONE;
  }

  /** Runs the next step of a check. Returns true once it is finished. */
  private advance({ node, steps }: Check): boolean {
    const { done, value } = steps.next();
    if (!done) return false;
    this.waiting.delete(node.id);
    this.paragraphs.set(node.id, value.paragraphs);
    this.issues.set(node, value.issues);
    return true;
  }

  private async checkInIdleTime(): Promise<void> {
    this.running = true;
    try {
      while (this.waiting.size) {
        await untilIdle(PATIENCE);
        const end = performance.now() + TIME_OF_SLICE;
        while (this.waiting.size && performance.now() < end) {
          const [check] = this.waiting.values();
          if (this.advance(check)) this.editor.emit('overlay');
        }
      }
    } finally {
      this.running = false;
    }
  }
}
