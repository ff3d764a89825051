/*
 * Turns a prompt and the panel's settings into artwork variations and puts them into the document.
 * `generate` records the starting state as an origin, requests the variations and hands both to
 * `take`, which shows tiles, adds a history entry and, except for patterns, starts placing the
 * first variation. Later clicks on tiles go through `choose`, which swaps the current placement or
 * makes a new one. Variations, origin, active index and placement belong together, so `show`
 * replaces them in one step. Settings are replaced as whole objects, never modified, so an origin
 * keeps the values it started with.
 */
import { pluralCount } from '../../base/plural-count';
import { idsBounds } from '../../core/bounds/node-bounds';
import type { Editor } from '../../core/editor/editor';
import { transactionsEnded } from '../../editing/operations/results';
import type { TraceResult } from '../../engines/tracing/trace-result';
import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { iconButton } from '../../shell/ui/small-controls';
import { generativeNotice, genSelectField } from '../service/generative-controls';
import { promptBox } from '../service/prompt-box';
import { cleanPrompt, nearestAspectRatio, type Proportion } from '../service/prompt-text';
import { RequestStrip } from '../service/request-strip';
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

/**
 * Indexed with `detail - 1`, so the order must follow the slider's values 1 to 3.
 */
const DETAIL_LEVELS = ['Low', 'Medium', 'High'];

/** The initial state when another feature opens the panel. */
export interface GeneratePanelUse {
  mode?: GenerateMode;
  prompt?: string;
  /**
   * Can be partial or invalid: `use` merges it over the current settings and validates the result.
   */
  settings?: unknown;
}

/** The state in which a generation was started. */
interface Origin {
  editor: Editor;
  mode: GenerateMode;
  prompt: string;
  settings: GenerativeSettings;
  /** The ids of the objects selected at that time, to which the result belongs. */
  ids: readonly string[];
  /**
   * The editor's selection counter at the start. If it is still the same when the result is
   * placed, the user hasn't selected anything else and the new artwork may be selected.
   */
  selectionChanges: number;
}

/** Generates artwork from a prompt and lets the user choose among the variations. */
export class GeneratePanel extends Panel {
  mode: GenerateMode = 'vectors';
  settings: GenerativeSettings;
  variations: readonly TraceResult[] = [];
  /** Where the variations come from. */
  origin: Origin | null = null;
  /** The index of the last chosen variation, or else -1. */
  active = -1;
  /**
   * The artwork that the next chosen variation replaces. It is null after new results, after
   * clearing and once its document is forgotten; choosing then places new artwork.
   */
  placement: GenerationPlacement | null = null;

  /**
   * These initializers run after `super(app)` but before the constructor body sets `settings`.
   * They can use `this.app`, but the controls must start with neutral values, which `showSettings`
   * fills in later.
   */
  private readonly modes = segmentedControl('Generate', GENERATE_MODES, this.mode, mode =>
    this.setMode(mode),
  );
  private readonly notice = generativeNotice(this.app);
  private readonly promptBox = promptBox(() => this.generate(), {
    id: 'generate-prompt',
    rows: 3,
    placeholder: PLACEHOLDERS.vectors,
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
  /**
   * Needs `this.go`, so it has to stay below that field.
   */
  private readonly request = new RequestStrip(this.app, 'Generating', this.go);
  private readonly tiles = buildElement('div.variation-tiles', { role: 'group', 'aria-label': 'Variations' });
  private readonly copy = buildElement(
    'button.btn.small',
    { type: 'button', onclick: () => this.placeCopy() },
    icon('plus', 14),
    'Place Copy',
  );
  /** The variations that the tiles currently show. */
  private shownVariations: readonly TraceResult[] = [];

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
      this.request.progress,
      this.request.status,
      this.tiles,
      this.copy,
    );
    // Fills the controls before the first update, since they were created without the stored
    // values.
    this.showSettings();
    // Hidden panels skip the work.
    const refresh = () => this.visible && this.update();
    this.app.own(this.app.on('user', refresh));
    // Availability of the service can change with the connection, so the notice and the button are
    // evaluated again.
    for (const type of ['online', 'offline'])
      window.addEventListener(type, refresh, { signal: this.app.ended });
    // Applies the mode's placeholder and visibility, and ends with the first `update`.
    this.setMode(this.mode);
  }

  override menu(): MenuSpec[] {
    return [
      {
        label: 'Suggest a Prompt',
        run: () => {
          // The menu can be used before the panel's elements are in place, and `suggest` writes to
          // the prompt box and focuses it.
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
    // Without this, the panel would hold on to the document and could try to swap artwork in it.
    if (this.placement?.doc === editor.doc) this.placement = null;
  }

  setMode(mode: GenerateMode): void {
    this.mode = mode;
    this.modes.set(mode);
    this.contents.el.hidden = mode !== 'vectors';
    this.promptBox.placeholder = PLACEHOLDERS[mode];
    this.update();
  }

  /**
   * Applies only what is given. An omitted prompt leaves the text as it is, while an empty string
   * clears it. The mode comes last because `setMode` also runs `update`.
   */
  use({ mode, prompt, settings }: GeneratePanelUse): void {
    this.ensureBuilt();
    if (settings) {
      // Given values win over the current ones, and validation then covers the merged object: `{
      // count: 9 }` changes only the count, which becomes 4.
      this.settings = readGenerativeSettings({ ...this.settings, ...settings });
      this.app.prefs.set('generativeSettings', { ...this.settings });
      this.showSettings();
    }
    if (prompt !== undefined) this.promptBox.value = prompt;
    if (mode) this.setMode(mode);
  }

  focusPrompt(): void {
    this.promptBox.focus();
  }

  suggest(): void {
    // Shape Fill shares the pattern samples, as both describe something that covers an area.
    const kind = this.mode === 'vectors' ? this.settings.contentType : 'pattern';
    this.promptBox.value = anotherPrompt(kind, this.promptBox.value);
    this.promptBox.focus();
  }

  override update(): void {
    const { editor, mode } = this;
    const isAvailable = this.notice.refresh();
    const { text, ok } = targetHint(editor, mode);
    this.hint.textContent = text;
    this.hint.classList.toggle('warning', !ok);
    // Three conditions block the button: a running request, a missing target and an unavailable
    // service. `request.isRunning` changes without an event here, so `generate` calls `update`
    // again when it finishes.
    this.go.disabled = this.request.isRunning || !ok || !isAvailable;
    // Shape Fill never uses a style reference, because its selection is the shape to be filled.
    // The checkbox is only disabled, so the stored choice survives.
    const hasReference = !!editor?.selection.size && mode !== 'shapeFill';
    this.reference.disabled = !hasReference;
    this.referenceRow.classList.toggle('off', !hasReference);
    if (hasReference) delete this.referenceRow.dataset.tip;
    else this.referenceRow.dataset.tip = 'Select artwork to use its style';
    this.renderTiles();
  }

  /**
   * Checks its preconditions itself, because the prompt box calls it too and isn't held back by
   * the disabled button.
   */
  async generate(): Promise<void> {
    const { editor, mode, request } = this;
    if (request.isRunning || !editor) return;
    const prompt = cleanPrompt(this.promptBox.value);
    // Only patterns may be generated without a prompt.
    if (!prompt && mode !== 'pattern') {
      request.say('Describe what to generate first.');
      this.promptBox.focus();
      return;
    }
    // The shape is determined before the request starts, and its id goes into the origin.
    // Selecting another shape while waiting doesn't redirect the first placement.
    const shape = mode === 'shapeFill' ? selectedClosedShape(editor) : null;
    if (mode === 'shapeFill' && !shape) {
      request.say('Select one closed shape to fill.');
      return;
    }
    await request.run(async (provider, signal, progress) => {
      // The state is captured before the first `await` in this callback, since settings, selection
      // and mode can change while the provider works.
      const { settings } = this;
      const { selectionChanges } = editor;
      const ids = shape ? [shape.id] : [...editor.topSelection()];
      const origin = { editor, mode, prompt, settings, ids, selectionChanges };
      const contentType = contentTypeOf(origin);
      // Comes before any use of the provider: if there is no place, the error ends the run without
      // a request.
      const place = placeFor(origin);
      progress.set(0);
      // On a phone, the progress would be below the visible area.
      progress.el.scrollIntoView({ block: 'nearest' });
      let reference = null;
      if (settings.reference && mode !== 'shapeFill' && editor.selection.size) {
        progress.setLabel('Reading the selection style');
        // An additional request that must finish first, because its result is part of what is
        // asked of the generator. The same signal cancels both.
        reference = await readSelectionStyle(editor, provider, signal);
        progress.setLabel('Generating');
      }
      const { style, color, detail, count } = settings;
      // The picture is requested in the proportions nearest to its destination. Only a scene in
      // Vectors mode also passes the place itself.
      const wanted = {
        prompt,
        contentType,
        style,
        color,
        detail,
        reference,
        ratio: nearestAspectRatio(place.w, place.h),
        place: mode === 'vectors' && contentType === 'scene' ? place : undefined,
      };
      const controls = { signal, onProgress: progress.set };
      return this.take(origin, await generateVectors(provider, wanted, count, controls));
    });
    this.update();
  }

  /** Replaces the placed variation with another one, or adds a pattern to the swatches. */
  choose(index: number): void {
    // An index outside the list gives undefined and ends the method below.
    const result = this.variations[index];
    const { editor, app, origin } = this;
    if (!result || !origin || !editor) return;
    try {
      // Patterns become swatches and leave `placement` alone, so choosing two variations adds two
      // swatches instead of swapping.
      if (origin.mode === 'pattern') {
        const { name, applied } = applyGeneratedPattern(editor, result, origin.prompt);
        const objects = applied === 1 ? 'the selected object' : `${applied} objects`;
        this.request.say(`Added "${name}" to Swatches${applied ? ` and filled ${objects}` : ''}.`);
      } else {
        // A swap needs artwork that still exists in the active document. If it was deleted, or the
        // user moved to another document, the variation is placed anew there.
        if (placementAlive(this.placement) && this.placement.doc === editor.doc)
          this.placement = swapGeneratedArt(editor, this.placement, result);
        else if (!this.placeHere(editor, origin, result)) return;
        app.notify(`Variation ${index + 1} placed`, { polite: true });
      }
      // Reached only after success. An error or a missing shape leaves the previous tile marked.
      this.active = index;
      this.renderTiles();
    } catch (error) {
      app.notify((error as Error).message, { error: true });
    }
  }

  /** Places another copy of the chosen variation. */
  placeCopy(): void {
    // Uses the active editor, not the origin's, so a copy can go into another document.
    const { editor, origin } = this;
    const result = this.variations[this.active];
    if (!editor || !origin || !result) return;
    try {
      // `placeHere` makes the copy the current placement. The next chosen variation therefore
      // replaces the copy, and the earlier artwork stays.
      this.placeHere(editor, origin, result);
    } catch (error) {
      this.app.notify((error as Error).message, { error: true });
    }
  }

  clearVariations(): void {
    this.show([], null);
    this.request.say('');
  }

  /**
   * Resetting `placement` detaches the artwork of the previous generation: it stays in the
   * document and new variations no longer replace it. The fields are set before `renderTiles`,
   * which reads them.
   */
  private show(variations: readonly TraceResult[], origin: Origin | null): void {
    this.variations = variations;
    this.origin = origin;
    this.active = -1;
    this.placement = null;
    this.renderTiles();
  }

  /** Shows new variations and places the first one. Returns a message for the user. */
  private take(origin: Origin, { results, failed }: Generation): string {
    const { mode, prompt, settings } = origin;
    // Must precede `placeFirst`, which takes its variations from the panel and relies on `active`
    // being -1 and `placement` being null.
    this.show(results, origin);
    this.tiles.scrollIntoView({ block: 'nearest' });
    const items = results.map(result => ({ result }));
    this.app.generativeHistory?.add({ kind: mode, prompt, settings: { ...settings }, items });
    const also = failed ? ` ${failed} could not be generated.` : '';
    if (mode === 'pattern')
      return `${pluralCount(results.length, 'pattern variation')}. Choose one to add it to Swatches.${also}`;
    // Not awaited, so the request can end while the user is still editing. `placeFirst` handles
    // its own errors and writes its own status, hence the empty message here.
    void this.placeFirst(origin, also);
    return '';
  }

  /** Places the first variation after the user's current edit has ended, as a separate undo step. */
  private async placeFirst(origin: Origin, also: string): Promise<void> {
    // This array also identifies the generation: `show` stores another one for each new result, so
    // comparing references after the wait reveals whether this one is still current.
    const { app, variations } = this;
    const { editor, mode, prompt, ids, selectionChanges } = origin;
    const [result] = variations;
    const count = variations.length;
    const choice = count === 1 ? '1 variation.' : `${count} variations. Choose another to swap it in.`;
    await transactionsEnded(editor.doc);
    // In the meantime, the user may have chosen a variation or started another generation.
    if (this.variations !== variations || this.active >= 0) return;
    try {
      // If the user switched to another document or closed this one, nothing is placed. The tiles
      // stay, and the message still invites a choice.
      if (app.editor === editor && app.editors.includes(editor)) {
        // Selects the new artwork only if the selection hasn't changed since the start, so that a
        // selection made in the meantime isn't lost.
        const options = { prompt, select: editor.selectionChanges === selectionChanges };
        if (mode === 'vectors') {
          // The recorded ids tie the target to the objects selected at the start. `placeHere`
          // omits them because it acts on a later click.
          const target = generationTarget(editor, contentTypeOf(origin), ids);
          this.placement = placeGeneratedArt(editor, result, target, options);
        }
        // The shape may have been deleted during the wait.
        if (mode === 'shapeFill' && editor.doc.has(ids[0]))
          this.placement = fillShapeWithArt(editor, ids[0], result, options);
        // `placement` was null before, so a value here means that the first variation was placed.
        // Otherwise no tile is marked, and a click on any of them places it.
        if (this.placement) this.active = 0;
      }
      this.request.say(choice + also);
    } catch (error) {
      this.request.say((error as Error).message);
    }
    this.renderTiles();
  }

  /** Places a variation in the active document. Returns false if there is no place for it. */
  private placeHere(editor: Editor, origin: Origin, result: TraceResult): boolean {
    const { mode, prompt } = origin;
    if (mode === 'shapeFill') {
      // Looks for the shape selected now, which can differ from the one the generation started
      // with.
      const shape = selectedClosedShape(editor);
      if (!shape) {
        this.app.notify('Select one closed shape to fill.');
        return false;
      }
      this.placement = fillShapeWithArt(editor, shape.id, result, { prompt });
    } else {
      const target = generationTarget(editor, contentTypeOf(origin));
      this.placement = placeGeneratedArt(editor, result, target, { prompt });
    }
    return true;
  }

  private change(values: Partial<GenerativeSettings>): void {
    // Creates a new object because a running generation's origin may hold the old one. The
    // preferences get a separate copy.
    this.settings = { ...this.settings, ...values };
    this.app.prefs.set('generativeSettings', { ...this.settings });
    this.showSettings();
  }

  /**
   * Setting the native controls from code fires no `input` or `change` event, so this doesn't lead
   * back to `change`.
   */
  private showSettings(): void {
    const { contentType, style, color, detail, count, reference } = this.settings;
    this.contents.set(contentType);
    this.style.sel.value = style;
    this.colors.sel.value = color;
    this.count.sel.value = String(count);
    this.reference.checked = reference;
    this.detail.value = String(detail);
    // A detail of 2 reads index 1, "Medium". Validation keeps stored values between 1 and 3, so
    // the index stays in range.
    this.detailWord.textContent = DETAIL_LEVELS[detail - 1];
    this.detail.setAttribute('aria-valuetext', DETAIL_LEVELS[detail - 1]);
  }

  private renderTiles(): void {
    const { variations, active, editor } = this;
    const mode = this.origin?.mode;
    this.tiles.hidden = !variations.length;
    // Patterns have no artwork to copy, so the button is hidden for them.
    this.copy.hidden = !variations.length || mode === 'pattern';
    this.copy.disabled = active < 0 || (mode === 'shapeFill' && !selectedClosedShape(editor));
    // Tiles are rebuilt only for a new array. Updates after a selection change keep the existing
    // buttons, and with them the keyboard focus.
    if (this.shownVariations !== variations) {
      this.shownVariations = variations;
      const label = (i: number) =>
        mode === 'pattern' ? `Add variation ${i + 1} to Swatches` : `Use variation ${i + 1}`;
      this.tiles.replaceChildren(
        ...variations.map((result, i) => variationTile(result, label(i), () => this.choose(i))),
      );
    }
    // Runs on each call, since the active index can change while the tiles stay the same.
    for (const [i, tile] of [...this.tiles.children].entries())
      tile.setAttribute('aria-pressed', String(i === active));
  }
}

/**
 * Only Vectors mode uses the chosen content type. A shape fill is requested as a scene.
 */
function contentTypeOf({ mode, settings }: Origin): string {
  if (mode === 'vectors') return settings.contentType;
  return mode === 'pattern' ? 'pattern' : 'scene';
}

/** Returns the proportions of the place for the picture. Throws if there is no place. */
function placeFor(origin: Origin): Proportion {
  const { editor, mode, ids } = origin;
  // A pattern tile is requested as a square, whatever the selected objects measure.
  if (mode === 'pattern') return { w: 1, h: 1 };
  if (mode === 'shapeFill') return idsBounds(editor.doc, ids) ?? { w: 0, h: 0 };
  return generationTarget(editor, contentTypeOf(origin)).rect;
}
