/*
 * Runs a dialog that offers palettes, generated from a prompt or passed in, and previews the
 * chosen one on the selected artwork. The artwork's colors are read once when the dialog is built,
 * and each choice maps these same colors anew, so previews don't build on one another. The final
 * answer carries the map of the chosen palette, which is either applied or handed to the Recolor
 * dialog for editing.
 */
import { UserError } from '../../base/user-error';
import type { Editor } from '../../core/editor/editor';
import { colorMapper } from '../../engines/color/palettes/color-changes';
import { type Recoloring, runColorAdjustDialog } from '../../paint/recolor/color-adjust-dialog';
import { openRecolorDialog } from '../../paint/recolor/recolor-dialog';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { smallButton } from '../../shell/ui/small-controls';
import { refuseWithoutService } from '../service/access';
import { choiceList } from '../service/choice-list';
import { genSelectField } from '../service/generative-controls';
import { promptBox } from '../service/prompt-box';
import { cleanPrompt } from '../service/prompt-text';
import { RequestStrip } from '../service/request-strip';
import { colorChips } from './color-chips';
import { type GeneratedPalette, generatePalettes, paletteColorMap } from './palettes';
import { selectedColors } from './recolor-with-palette';

const LABEL = 'Recolor from Prompt';

const RECOLOR_IDEAS = [
  'autumn forest at dusk',
  'neon arcade',
  'sunlit beach and sea glass',
  'muted scandinavian interior',
  'vintage travel poster',
  'deep ocean bioluminescence',
  'candy shop',
  'earthy desert clay',
];

export interface RecolorPrompt {
  /**
   * Fills the prompt box at the start. It isn't sent until the user asks for palettes.
   */
  prompt?: string;
  /** Palettes to show immediately, without a request. */
  palettes?: readonly GeneratedPalette[];
}

/** Lets the user describe colors and previews the chosen palette. Returns whether artwork was recolored. */
export async function recolorFromPrompt(app: App, given: RecolorPrompt = {}): Promise<boolean> {
  const { editor } = app;
  if (!editor || !selectedColors(editor).length)
    throw new UserError('Select artwork with colors to recolor.');
  // Palettes that are passed in can be previewed and applied without a request, so the service is
  // required up front only if there are none.
  if (!given.palettes?.length) refuseWithoutService(app);
  let edited: ReadonlyMap<string, string> | null = null;
  const isDone = await runColorAdjustDialog(editor, LABEL, async show => {
    const answer = await askForPalette(app, editor, given, show);
    // The callback returns null both for editing and for canceling. This variable tells them
    // apart, so that the Recolor dialog opens only after this one has finished.
    if (answer?.action === 'edit') edited = answer.map;
    return answer?.action === 'apply' ? { change: colorMapper(answer.map) } : null;
  });
  if (edited) return openRecolorDialog(app, { map: edited, title: 'Recolor' });
  return isDone;
}

interface PaletteAnswer {
  action: 'apply' | 'edit';
  map: ReadonlyMap<string, string>;
}

async function askForPalette(
  app: App,
  editor: Editor,
  given: RecolorPrompt,
  show: (recoloring: Recoloring | null) => void,
): Promise<PaletteAnswer | undefined> {
  const current = selectedColors(editor);
  const shown = current.map(({ color }) => color);
  let palettes: readonly GeneratedPalette[] = [];
  // Follows the number of artwork colors within 3 to 6: two colors suggest 3, twelve suggest 6.
  // The user can pick up to 8 below.
  let perPalette = Math.min(6, Math.max(3, current.length));

  // `ask` is defined further down, so it is wrapped in a function and looked up only when called.
  const box = promptBox(() => ask(), {
    rows: 2,
    value: given.prompt ?? '',
    'aria-label': 'Describe the colors',
    placeholder: 'Describe a mood, place or theme, like "sunset over a lavender field"',
  });
  const go = buildElement(
    'button.btn.primary',
    { type: 'button', onclick: () => ask() },
    icon('sparkles', 14),
    'Generate',
  );
  const request = new RequestStrip(app, 'Generating palettes', go);
  const mapOf = (index: number) => paletteColorMap(current, palettes[index].colors);
  const list = choiceList('Palettes', index => {
    show({ change: colorMapper(mapOf(index)) });
    app.notify(`${palettes[index].name} previewed`, { polite: true });
  });
  const take = (next: readonly GeneratedPalette[]): void => {
    // Must be set before the list is filled and a choice is made, since `mapOf` looks the palette
    // up by its index.
    palettes = next;
    list.show(
      next.map(({ name, colors }) => ({
        name: `${name}: ${colors.join(', ')}`,
        content: [name, colorChips(colors)],
      })),
    );
    if (next.length) list.choose(0);
  };
  const ask = (): void => {
    const prompt = cleanPrompt(box.value);
    if (!prompt) {
      request.say('Describe the colors you want first.');
      box.focus();
      return;
    }
    // Read before the request starts. The user may change the number while it runs, and the
    // history should record the one that was asked for.
    const colors = perPalette;
    void request.run(async (provider, signal) => {
      const next = await generatePalettes(provider, prompt, { colors, current: shown, signal });
      // An answer that arrives after a cancellation must not replace the shown palettes or enter
      // the history.
      signal.throwIfAborted();
      take(next);
      const items = next.map(palette => ({ ...palette }));
      app.generativeHistory?.add({ kind: 'recolor', prompt, settings: { colors }, items });
      return `${next.length} palettes. Choose one to preview it on the artwork.`;
    });
  };
  const count = genSelectField(
    'Colors per palette',
    [3, 4, 5, 6, 7, 8].map(colors => ({ id: String(colors), label: `${colors} colors` })),
    String(perPalette),
    colors => {
      perPalette = Number(colors);
    },
  );
  // Only fills in the text, so that the user can change it before generating.
  const useIdea = (idea: string) => {
    box.value = idea;
    box.focus();
  };
  const body = buildElement(
    'div.generative-dialog',
    buildElement(
      'div.generative-field',
      buildElement('span', 'Current colors'),
      colorChips(shown.slice(0, 16)),
    ),
    buildElement('label.generative-field', 'Prompt', box),
    buildElement(
      'div.generative-ideas',
      { role: 'group', 'aria-label': 'Ideas' },
      someOf(RECOLOR_IDEAS, 4).map(idea => smallButton(idea, () => useIdea(idea))),
    ),
    buildElement('div.generative-line', count.el, go),
    request.progress,
    request.status,
    list.el,
  );
  // Returns a function, so the choice is read when the button is pressed and not when the dialog
  // is built. Without a chosen palette the answer is undefined, and nothing is applied.
  const answer = (action: PaletteAnswer['action']) => () =>
    list.chosen < 0 ? undefined : { action, map: mapOf(list.chosen) };
  const answered = await app.dialogs.open({
    title: LABEL,
    body,
    hasPreview: true,
    initialFocus: () => box,
    // Takes the same path as generated palettes, so the first one is chosen right away.
    onOpen: () => given.palettes?.length && take(given.palettes),
    // Closing with any button also ends a request that is still running.
    onClose: () => request.abort(),
    buttons: [
      { label: 'Edit in Recolor', left: true, value: answer('edit') },
      { label: 'Cancel' },
      { label: 'Apply', primary: true, value: answer('apply') },
    ],
  });
  return answered as PaletteAnswer | undefined;
}

/** Returns some random items of a list. */
function someOf<T>(items: readonly T[], count: number): T[] {
  // Items are drawn from a copy, which leaves the list itself intact and prevents repeats. `count`
  // must not exceed the number of items, or the result would contain undefined.
  const left = [...items];
  return Array.from({ length: count }, () => left.splice(Math.floor(Math.random() * left.length), 1)[0]);
}
