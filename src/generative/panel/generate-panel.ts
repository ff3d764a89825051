import { counted } from '../../base/counted';
import { idsBounds } from '../../core/bounds/node-bounds';
import type { Editor } from '../../core/editor/editor';
import { transactionsEnded } from '../../engines/geometry/results';
import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { iconButton } from '../../shell/ui/small-controls';
import { requireGenerative } from '../service/access';
import { describeGenerativeError, isAbortError } from '../service/failures';
import { generativeNotice, generativeProgress, genSelectField } from '../service/generative-controls';
import { cleanPrompt, nearestAspectRatio, type Proportion } from '../service/prompt-text';
import { selectedClosedShape } from '../vectors/closed-shapes';
import { type Generation, generateVectors } from '../vectors/generate-vectors';
import { applyGeneratedPattern } from '../vectors/generated-pattern';
import { generationTarget } from '../vectors/generation-target';
import { COLOR_PALETTE_OPTIONS, STYLE_OPTIONS } from '../vectors/picture-prompt';
import {
  fillShapeWithArt,
  type GenerationPlacement,
  placeGeneratedArt,
  placementAlive,
  swapGeneratedArt,
} from '../vectors/place-art';
import { readSelectionStyle } from '../vectors/selection-style';
import { GENERATE_MODES, type GenerateMode, PLACEHOLDERS, targetHint } from './generate-modes';
import {
  type GenerativeSettings,
  PANEL_CONTENT_TYPES,
  readGenerativeSettings,
  savedGenerativeSettings,
} from './generative-settings';
import { anotherPrompt } from './sample-prompts';
import { variationTile } from './variation-tiles';
import './generate-panel.css';

const DETAIL_LEVELS = ['Low', 'Medium', 'High'];

/** The initial state when another feature opens the panel. */
export interface GeneratePanelUse {
  mode?: GenerateMode;
  prompt?: string;
  settings?: unknown;
}

/** The state in which a generation was started. */
interface Request {
  editor: Editor;
  mode: GenerateMode;
  prompt: string;
  contentType: string;
  /** The ids of the objects selected at that time, to which the result belongs. */
  ids: readonly string[];
  selectionChanges: number;
}

/** Generates artwork from a prompt and lets the user choose among the variations. */
export class GeneratePanel extends Panel {
  mode: GenerateMode = 'vectors';
  settings: GenerativeSettings;
  prompt = '';
  variations: Generation['variations'] = [];
  /** The mode in which the variations were made. Scenes have their own background. */
  variationMode: GenerateMode | 'scene' = 'vectors';
  variationPrompt = '';
  /** The index of the last chosen variation, or else -1. */
  active = -1;
  placement: GenerationPlacement | null = null;
  /** Cancels the running generation. */
  controller: AbortController | null = null;

  private readonly modes = segmentedControl('Generate', GENERATE_MODES, this.mode, mode =>
    this.setMode(mode),
  );
  private readonly notice = generativeNotice(this.app);
  private readonly promptBox: HTMLTextAreaElement = buildElement('textarea', {
    id: 'generate-prompt',
    rows: 3,
    maxLength: 600,
    placeholder: 'Describe what to generate',
    oninput: () => {
      this.prompt = this.promptBox.value;
    },
    onkeydown: event => {
      if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      void this.generate();
    },
  });
  private readonly contents = segmentedControl(
    'Content',
    PANEL_CONTENT_TYPES.map(({ id, label }) => ({ value: id, label })),
    '',
    contentType => this.change({ contentType }),
  );
  private readonly style = genSelectField('Style', STYLE_OPTIONS, '', style => this.change({ style }));
  private readonly colors = genSelectField('Colors', COLOR_PALETTE_OPTIONS, '', color =>
    this.change({ color }),
  );
  private readonly detail: HTMLInputElement = buildElement('input', {
    id: 'generate-detail',
    type: 'range',
    min: 1,
    max: 3,
    step: 1,
    oninput: () => this.change({ detail: Number(this.detail.value) }),
  });
  private readonly detailWord = buildElement('output', { for: 'generate-detail' });
  private readonly reference: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    onchange: () => this.change({ reference: this.reference.checked }),
  });
  private readonly referenceRow = buildElement(
    'label.generate-check',
    this.reference,
    'Match the style of the selection',
  );
  private readonly count = genSelectField(
    'Variations',
    [1, 2, 3, 4].map(count => ({ id: String(count), label: String(count) })),
    '',
    count => this.change({ count: Number(count) }),
  );
  private readonly hint = buildElement('p.generate-hint');
  private readonly go = buildElement(
    'button.btn.primary.generate-go',
    { type: 'button', onclick: () => this.generate() },
    icon('sparkles', 14),
    'Generate',
  );
  private readonly progress = generativeProgress({ label: 'Generating', onCancel: () => this.cancel() });
  private readonly status = buildElement('p.generate-status', { role: 'status' });
  private readonly tiles = buildElement('div.variation-tiles', { role: 'group', 'aria-label': 'Variations' });
  private readonly copy = buildElement(
    'button.btn.small',
    { type: 'button', onclick: () => this.placeCopy() },
    icon('plus', 14),
    'Place Copy',
  );
  /** The variations that the tiles currently show. */
  private shownVariations: Generation['variations'] = [];

  constructor(app: App) {
    super(app);
    this.settings = savedGenerativeSettings(app.prefs);
  }

  override build(): void {
    this.el.append(
      this.modes.el,
      this.notice.el,
      buildElement(
        'div.generate-caption',
        buildElement('label', { for: this.promptBox.id }, 'Prompt'),
        iconButton('gen-idea', 'Suggest a prompt', () => this.suggest()),
      ),
      this.promptBox,
      this.contents.el,
      buildElement('div.generate-pair', this.style.el, this.colors.el),
      buildElement(
        'div.generate-detail',
        buildElement('label', { for: this.detail.id }, 'Detail'),
        this.detail,
        this.detailWord,
      ),
      this.referenceRow,
      this.count.el,
      this.hint,
      this.go,
      this.progress.el,
      this.status,
      this.tiles,
      this.copy,
    );
    this.showSettings();
    this.promptBox.value = this.prompt;
    const refresh = () => this.visible && this.update();
    this.app.own(this.app.on('user', refresh));
    for (const type of ['online', 'offline'])
      window.addEventListener(type, refresh, { signal: this.app.ended });
    this.setMode(this.mode);
  }

  override menu(): MenuSpec[] {
    return [
      {
        label: 'Suggest a Prompt',
        run: () => {
          this.ensureBuilt();
          this.suggest();
        },
      },
      {
        label: 'Clear Variations',
        enabled: this.variations.length > 0,
        run: () => this.clearVariations(),
      },
      '-',
      'panel.generationHistory',
    ];
  }

  override forget(editor: Editor): void {
    if (this.placement?.doc === editor.doc) this.placement = null;
  }

  setMode(mode: GenerateMode): void {
    if (!GENERATE_MODES.some(({ value }) => value === mode)) return;
    this.mode = mode;
    if (!this.el.contains(this.hint)) return;
    this.modes.set(mode);
    this.contents.el.hidden = mode !== 'vectors';
    this.promptBox.placeholder = PLACEHOLDERS[mode];
    this.update();
  }

  use({ mode, prompt, settings }: GeneratePanelUse): void {
    this.ensureBuilt();
    if (settings) {
      this.settings = readGenerativeSettings({ ...this.settings, ...settings });
      this.app.prefs.set('generativeSettings', { ...this.settings });
      this.showSettings();
    }
    if (prompt !== undefined) this.promptBox.value = this.prompt = prompt;
    if (mode) this.setMode(mode);
  }

  focusPrompt(): void {
    this.ensureBuilt();
    this.promptBox.focus();
  }

  suggest(): void {
    const kind = this.mode === 'vectors' ? this.settings.contentType : 'pattern';
    this.promptBox.value = this.prompt = anotherPrompt(kind, this.prompt);
    this.promptBox.focus();
  }

  /** The content type to request in the current mode. */
  contentType(): string {
    if (this.mode === 'vectors') return this.settings.contentType;
    return this.mode === 'pattern' ? 'pattern' : 'scene';
  }

  override update(): void {
    const { editor, mode } = this;
    const isAvailable = this.notice.refresh();
    const { text, ok } = targetHint(editor, mode);
    this.hint.textContent = text;
    this.hint.classList.toggle('warning', !ok);
    this.go.disabled = !!this.controller || !ok || !isAvailable;
    const hasReference = !!editor?.selection.size && mode !== 'shapeFill';
    this.reference.disabled = !hasReference;
    this.referenceRow.classList.toggle('off', !hasReference);
    if (hasReference) delete this.referenceRow.dataset.tip;
    else this.referenceRow.dataset.tip = 'Select artwork to use its style';
    this.renderTiles();
  }

  async generate(): Promise<void> {
    const { editor, app, mode } = this;
    if (this.controller || !editor) return;
    const prompt = cleanPrompt(this.prompt);
    if (!prompt && mode !== 'pattern') {
      this.say('Describe what to generate first.');
      this.promptBox.focus();
      return;
    }
    const shape = mode === 'shapeFill' ? selectedClosedShape(editor) : null;
    if (mode === 'shapeFill' && !shape) {
      this.say('Select one closed shape to fill.');
      return;
    }
    const controller = new AbortController();
    this.controller = controller;
    try {
      const provider = await requireGenerative(app);
      if (!provider) return;
      const ids = shape ? [shape.id] : [...editor.topSelection()];
      const contentType = this.contentType();
      const { selectionChanges } = editor;
      const request = { editor, mode, prompt, contentType, ids, selectionChanges };
      const place = placeFor(request);
      const ratio = nearestAspectRatio(place.w, place.h);
      const { reference: wantsReference, count, ...look } = this.settings;
      const { signal } = controller;
      this.say('');
      this.go.disabled = true;
      this.progress.setLabel('Generating');
      this.progress.start(0);
      // On a phone, the progress would be below the visible area.
      this.progress.el.scrollIntoView({ block: 'nearest' });
      let reference = null;
      if (wantsReference && mode !== 'shapeFill' && editor.selection.size) {
        this.progress.setLabel('Reading the selection style');
        reference = await readSelectionStyle(editor, provider, { signal });
        this.progress.setLabel('Generating');
      }
      const generation = await generateVectors(
        provider,
        {
          ...look,
          contentType,
          prompt,
          reference,
          ratio,
          ...(mode === 'vectors' && contentType === 'scene' && { place }),
        },
        { count, signal, onProgress: this.progress.set },
      );
      this.take(request, generation);
    } catch (error) {
      this.tell(isAbortError(error) ? 'Cancelled.' : describeGenerativeError(error));
    } finally {
      this.controller = null;
      this.progress.stop();
      this.update();
    }
  }

  /** Replaces the placed variation with another one, or adds a pattern to the swatches. */
  choose(index: number): void {
    const variation = this.variations[index];
    const { editor, app } = this;
    if (!variation || !editor) return;
    const { result } = variation;
    try {
      if (this.variationMode === 'pattern') {
        const { name, applied } = applyGeneratedPattern(editor, result, { prompt: this.variationPrompt });
        const objects = applied === 1 ? 'the selected object' : `${applied} objects`;
        this.tell(`Added "${name}" to Swatches${applied ? ` and filled ${objects}` : ''}.`);
      } else {
        if (placementAlive(this.placement) && this.placement.doc === editor.doc)
          this.placement = swapGeneratedArt(editor, this.placement, result);
        else if (!this.placeHere(editor, index)) return;
        app.notify(`Variation ${index + 1} placed`, { polite: true });
      }
      this.active = index;
      this.renderTiles();
    } catch (error) {
      app.notify((error as Error).message, { error: true });
    }
  }

  /** Places another copy of the chosen variation. */
  placeCopy(): void {
    const { editor } = this;
    if (!editor || this.active < 0) return;
    try {
      this.placeHere(editor, this.active);
    } catch (error) {
      this.app.notify((error as Error).message, { error: true });
    }
  }

  clearVariations(): void {
    this.variations = [];
    this.active = -1;
    this.placement = null;
    this.say('');
    this.renderTiles();
  }

  cancel(): void {
    this.controller?.abort();
  }

  private take(request: Request, { variations, failed }: Generation): void {
    const { mode, prompt, contentType } = request;
    this.variations = variations;
    this.variationMode = mode === 'vectors' && contentType === 'scene' ? 'scene' : mode;
    this.variationPrompt = prompt;
    this.active = -1;
    this.placement = null;
    this.renderTiles();
    this.tiles.scrollIntoView({ block: 'nearest' });
    const items = variations.map(({ result }) => ({ result }));
    const settings = { ...this.settings, contentType };
    this.app.generativeHistory?.add({ kind: mode, prompt, settings, items });
    const count = variations.length;
    const also = failed ? ` ${failed} could not be generated.` : '';
    if (mode === 'pattern')
      this.tell(`${counted(count, 'pattern variation')}. Choose one to add it to Swatches.${also}`);
    else void this.placeFirst(request, also);
  }

  /** Places the first variation after the user's current edit has ended, as a separate undo step. */
  private async placeFirst(request: Request, also: string): Promise<void> {
    const { app, variations } = this;
    const { editor, mode, prompt, contentType, ids } = request;
    const [{ result }] = variations;
    const count = variations.length;
    const choice = count === 1 ? '1 variation.' : `${count} variations. Choose another to swap it in.`;
    await transactionsEnded(editor.doc);
    // In the meantime, the user may have chosen a variation or started another generation.
    if (this.variations !== variations || this.active >= 0) return;
    try {
      if (app.editor === editor && app.editors.includes(editor)) {
        const options = { prompt, select: editor.selectionChanges === request.selectionChanges };
        if (mode === 'vectors') {
          const target = generationTarget(editor, contentType, ids);
          this.placement = placeGeneratedArt(editor, result, target, options);
        }
        if (mode === 'shapeFill' && editor.doc.has(ids[0]))
          this.placement = fillShapeWithArt(editor, ids[0], result, options);
        if (this.placement) this.active = 0;
      }
      this.tell(choice + also);
    } catch (error) {
      this.tell((error as Error).message);
    }
    this.renderTiles();
  }

  /** Places a variation in the active document. Returns false if there is no place for it. */
  private placeHere(editor: Editor, index: number): boolean {
    const { result } = this.variations[index];
    const prompt = this.variationPrompt;
    if (this.variationMode === 'shapeFill') {
      const shape = selectedClosedShape(editor);
      if (!shape) {
        this.app.notify('Select one closed shape to fill.');
        return false;
      }
      this.placement = fillShapeWithArt(editor, shape.id, result, { prompt });
    } else {
      const contentType = this.variationMode === 'scene' ? 'scene' : 'subject';
      this.placement = placeGeneratedArt(editor, result, generationTarget(editor, contentType), { prompt });
    }
    return true;
  }

  private change(values: Partial<GenerativeSettings>): void {
    this.settings = { ...this.settings, ...values };
    this.app.prefs.set('generativeSettings', { ...this.settings });
    this.showSettings();
  }

  private showSettings(): void {
    const { contentType, style, color, detail, count, reference } = this.settings;
    this.contents.set(contentType);
    this.style.sel.value = style;
    this.colors.sel.value = color;
    this.count.sel.value = String(count);
    this.reference.checked = reference;
    this.detail.value = String(detail);
    this.detailWord.textContent = DETAIL_LEVELS[detail - 1];
    this.detail.setAttribute('aria-valuetext', DETAIL_LEVELS[detail - 1]);
  }

  private say(text: string): void {
    this.status.textContent = text;
  }

  /** Shows a message and announces it to screen readers. */
  private tell(text: string): void {
    this.say(text);
    this.app.notify(text, { polite: true });
  }

  private renderTiles(): void {
    const { variations, variationMode, active, editor } = this;
    const isPattern = variationMode === 'pattern';
    this.tiles.hidden = !variations.length;
    this.copy.hidden = !variations.length || isPattern;
    this.copy.disabled = active < 0 || (variationMode === 'shapeFill' && !selectedClosedShape(editor));
    if (this.shownVariations !== variations) {
      this.shownVariations = variations;
      const label = (i: number) =>
        isPattern ? `Add variation ${i + 1} to Swatches` : `Use variation ${i + 1}`;
      const background = variationMode === 'scene' ? '' : '#ffffff';
      this.tiles.replaceChildren(
        ...variations.map(({ result }, i) =>
          variationTile(result, label(i), { background, run: () => this.choose(i) }),
        ),
      );
    }
    for (const [i, tile] of [...this.tiles.children].entries())
      tile.setAttribute('aria-pressed', String(i === active));
  }
}

/** Returns the proportions of the place for the picture. Throws if there is no place. */
function placeFor({ editor, mode, contentType, ids }: Request): Proportion {
  if (mode === 'pattern') return { w: 1, h: 1 };
  if (mode === 'shapeFill') return idsBounds(editor.doc, ids) ?? { w: 0, h: 0 };
  return generationTarget(editor, contentType).rect;
}
