/*
 * Shows the generation history as a list of sections, each with a heading and its results. The
 * history owns the data: deleting and clearing go through it, and its change event leads back to
 * `update`, which rebuilds the list. Clicking a result passes the entry and the item's index to
 * `applyHistoryItem`, while the button in the heading reopens the prompt or the palettes for
 * further work.
 */
import { shortened } from '../../base/shortened';
import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { emptyNote, iconButton } from '../../shell/ui/small-controls';
import type { GenerateMode } from '../panel/generate-modes';
import { openGeneratePanel } from '../panel/open-generate-panel';
import { variationTile } from '../panel/variation-tiles';
import { colorChips } from '../recolor/color-chips';
import { promptTitle } from '../service/prompt-text';
import { applyHistoryItem } from './apply-history-item';
import {
  GENERATION_KINDS,
  type GenerationEntry,
  type GenerationHistory,
  type GenerationItem,
  type GenerationKind,
  historyAge,
} from './generation-history';
import '../panel/generate-panel.css';
import './history-panel.css';

const HISTORY_KIND_ICONS: Readonly<Record<GenerationKind, string>> = {
  vectors: 'gen-vectors',
  shapeFill: 'gen-shape-fill',
  pattern: 'gen-pattern',
  recolor: 'gen-recolor',
  text: 'gen-text',
};

/**
 * The keys also decide the layout: kinds listed here are shown as tiles, the others as a column of
 * buttons. The number of the variation is appended to the name.
 */
const TILE_NAMES: Partial<Record<GenerationKind, string>> = {
  vectors: 'Place variation',
  shapeFill: 'Fill the selected shape with variation',
  pattern: 'Add to Swatches variation',
};

const LONGEST_TEXT = 140;

/** Lists earlier results, which can be used again without a new request. */
export class GenerationHistoryPanel extends Panel {
  private readonly history: GenerationHistory;
  private readonly list = buildElement('ul.generation-list', { 'aria-label': 'Generations' });
  private readonly empty = emptyNote(
    'Prompts and results you generate appear here, so you can use them again.',
  );
  /**
   * The array that was last rendered, compared by identity. Null matches no array, so it makes the
   * next update render.
   */
  private shownEntries: readonly GenerationEntry[] | null = null;

  constructor(app: App) {
    super(app);
    // The property is optional on the app, so the history must be set before this panel is
    // created.
    this.history = app.generativeHistory!;
  }

  override build(): void {
    this.el.append(this.list, this.empty);
    // Changes are ignored while the panel is hidden, because `shown` renders anew anyway.
    this.app.own(this.history.on('change', () => this.visible && this.update()));
  }

  override shown(): void {
    // Forces a render, since the ages have changed.
    this.shownEntries = null;
    super.shown();
  }

  override update(): void {
    const { entries } = this.history;
    // Comparing references is enough because the history replaces its array on each change.
    // Changing the array in place would leave the list outdated.
    if (entries === this.shownEntries) return;
    this.shownEntries = entries;
    this.empty.hidden = entries.length > 0;
    this.list.hidden = !entries.length;
    this.list.replaceChildren(...entries.map(entry => this.section(entry)));
  }

  override menu(): MenuSpec[] {
    return [
      { label: 'Open Generate Panel', run: app => openGeneratePanel(app) },
      '-',
      {
        label: 'Clear History...',
        enabled: this.history.entries.length > 0,
        run: () => this.clear(),
      },
    ];
  }

  private async clear(): Promise<void> {
    const agreed = await this.app.dialogs.confirm({
      title: 'Clear Generation History',
      message: 'Remove every prompt and result from the history? Artwork already in documents stays.',
      okLabel: 'Clear',
      danger: true,
    });
    // Any other answer than true, such as a dismissed dialog, leaves the history as it is.
    if (agreed === true) this.history.clear();
  }

  private section(entry: GenerationEntry): HTMLElement {
    const { kind, prompt, items } = entry;
    const isDrawn = kind in TILE_NAMES;
    return buildElement(
      'li.generation',
      { 'aria-label': `${GENERATION_KINDS[kind]}: ${prompt}` },
      this.head(entry),
      buildElement(
        isDrawn ? 'div.variation-tiles' : 'div.generative-field',
        items.map((item, i) => this.item(entry, item, i)),
      ),
    );
  }

  private head(entry: GenerationEntry): HTMLElement {
    const { id, kind, prompt, time } = entry;
    return buildElement(
      'div.generation-head',
      icon(HISTORY_KIND_ICONS[kind], 16),
      buildElement('span.generation-title', { 'data-tip': prompt || null }, titleOf(entry)),
      buildElement('span.generation-age', historyAge(time)),
      this.againButton(entry),
      iconButton('trash', 'Delete from history', () => this.history.remove(id)),
    );
  }

  private againButton({ kind, prompt, settings, items }: GenerationEntry): HTMLElement | null {
    const { app } = this;
    if (kind === 'text') return null;
    // Hands over the stored palettes along with the prompt, so they can be shown without a new
    // request.
    if (kind === 'recolor')
      return iconButton('gen-recolor', 'Open in Recolor from Prompt', () =>
        app.commands.run('generative.recolor', { prompt, palettes: items }),
      );
    // Text and recolor have returned above, so the remaining kinds are the ones with a mode in the
    // Generate panel.
    return iconButton('rotate-ccw', 'Use this prompt again', () =>
      openGeneratePanel(app, kind as GenerateMode, { prompt, settings }),
    );
  }

  private item(entry: GenerationEntry, item: GenerationItem, index: number): HTMLElement | null {
    const { kind } = entry;
    const { result, colors, name = '', text } = item;
    // Captures the entry itself rather than its id, so the index still fits its items if the
    // history changes in the meantime.
    const use = () => this.use(entry, index);
    if (kind === 'recolor' && Array.isArray(colors))
      return buildElement(
        'button.generation-item',
        {
          type: 'button',
          'aria-label': `Recolor the selection with ${name}`,
          'data-tip': name,
          onclick: use,
        },
        colorChips(colors),
      );
    if (kind === 'text' && text)
      return buildElement(
        'button.generation-item',
        { type: 'button', 'aria-label': `Insert: ${text.slice(0, 60)}`, onclick: use },
        shortened(text, LONGEST_TEXT),
      );
    // Reading from storage checks only the id, the kind and that there is a list of items, so the
    // contents are checked here. An unusable item gets no tile, but the later ones keep their
    // numbers.
    if (!Array.isArray(result?.shapes)) return null;
    return variationTile(result, `${TILE_NAMES[kind]} ${index + 1}`, use);
  }

  /**
   * Click handlers don't wait for this promise, so errors are caught here and shown to the user. A
   * null message means there is nothing to add.
   */
  private async use(entry: GenerationEntry, index: number): Promise<void> {
    const { app } = this;
    try {
      const message = await applyHistoryItem(app, entry, index);
      if (message) app.notify(message, { polite: true });
    } catch (error) {
      app.notify((error as Error).message, { error: true });
    }
  }
}

function titleOf({ kind, prompt, settings }: GenerationEntry): string {
  const action = settings?.action;
  // A text action other than 'generate' is named instead of the prompt: 'shorten' would give
  // 'Text: shorten'.
  if (kind === 'text' && action && action !== 'generate') return `${GENERATION_KINDS[kind]}: ${action}`;
  // Without a prompt, the name of the kind serves as the title, such as 'Pattern'.
  return promptTitle(prompt || GENERATION_KINDS[kind]);
}
