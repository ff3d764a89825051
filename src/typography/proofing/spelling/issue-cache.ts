import { runInSlices, timeSlices, untilIdle } from '../../../base/time-slices';
import type { TextNode } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import { getSpellDictionary, SPELL_KEYS } from '../../../engines/type/spelling/dictionaries';
import type { SpellingIssue } from './check-text';
import { spellingRules } from './spelling-preferences';
import { type CheckedParagraphs, collectInSteps, type SpellingRules } from './text-issues';

/**
 * The time that a repaint can spend on checking, in milliseconds. Longer checks continue while the page is
 * idle.
 */
const TIME_OF_REPAINT = 4;
const TIME_OF_SLICE = 5;
/** The maximum delay of a time slice on a busy page. */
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
  /** The remaining time for checks during the repaint, in milliseconds. */
  private budget = 0;

  static of(editor: Editor): IssueCache {
    let cache = caches.get(editor);
    if (!cache) caches.set(editor, (cache = new IssueCache(editor)));
    return cache;
  }

  private constructor(editor: Editor) {
    this.editor = editor;
  }

  /** Must be called before a repaint. Drops outdated results and resets the time budget. */
  refresh(): void {
    this.budget = TIME_OF_REPAINT;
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
  issuesOf(node: TextNode): readonly SpellingIssue[] {
    const known = this.issues.get(node);
    if (known) return known;
    if (!this.rules || this.waiting.get(node.id)?.node === node) return NONE;
    const steps = collectInSteps(node, this.rules, this.paragraphs.get(node.id));
    this.waiting.set(node.id, { node, steps });
    const end = performance.now() + this.budget;
    do {
      const { done, value } = steps.next();
      this.budget = end - performance.now();
      if (done) return this.keep(node, value);
    } while (this.budget > 0);
    if (!this.running) void this.checkInIdleTime();
    return NONE;
  }

  private keep(node: TextNode, { issues, paragraphs }: CheckResult): readonly SpellingIssue[] {
    this.waiting.delete(node.id);
    this.paragraphs.set(node.id, paragraphs);
    this.issues.set(node, issues);
    return issues;
  }

  private async checkInIdleTime(): Promise<void> {
    this.running = true;
    const rest = () => untilIdle(PATIENCE);
    try {
      await rest();
      const pause = timeSlices(TIME_OF_SLICE, rest);
      for (let [check] = this.waiting.values(); check; [check] = this.waiting.values()) {
        const { node, steps } = check;
        const isWanted = () => this.waiting.get(node.id) === check;
        const result = await runInSlices(whileWanted(steps, isWanted), pause);
        if (!result || !isWanted()) continue;
        this.keep(node, result);
        this.editor.emit('overlay');
      }
    } finally {
      this.running = false;
    }
  }
}

type CheckResult = { issues: readonly SpellingIssue[]; paragraphs: CheckedParagraphs };

/** Runs steps until they are finished or no longer needed. */
function* whileWanted<T>(steps: Iterator<void, T>, isWanted: () => boolean): Generator<void, T | undefined> {
  while (isWanted()) {
    const step = steps.next();
    if (step.done) return step.value;
    yield;
  }
  return undefined;
}
