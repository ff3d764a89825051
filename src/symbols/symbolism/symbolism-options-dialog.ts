/*
 * Shows the shared brush options and the methods of each tool in one dialog. Controls are built
 * from the stored options, and toolPages lays out the tool-specific ones as tabs. ToolChoices.read
 * uses the same control objects, so the answer covers every tab and not only the visible one. OK
 * validates the diameter before the combined values are saved.
 */
import { shortToolName } from '../../editing/gestures/tool';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { type FieldControl, fieldControl } from '../../shell/ui/form-fields';
import { icon } from '../../shell/ui/icons';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import {
  type MethodTool,
  SPRAY_SETTINGS,
  SYMBOLISM_METHODS,
  type SymbolismOptions,
  type SymbolismToolKey,
  saveSymbolismOptions,
  symbolismOptions,
} from './symbolism-options';
import { SYMBOLISM_TOOLS } from './symbolism-tool-list';
import '../../shell/ui/form-dialog.css';
import './symbolism-options-dialog.css';

const METHODS = Object.entries(SYMBOLISM_METHODS).map(([value, label]) => ({ value, label }));

/** Opens the options of all symbolism tools, with the tab of one tool selected. */
export async function symbolismOptionsDialog(app: App, shown: SymbolismToolKey = 'sprayer'): Promise<void> {
  const options = symbolismOptions(app.prefs);
  const unit = app.editor?.doc.root.units ?? 'pt';
  const diameter = fieldControl({ label: 'Diameter', type: 'length', value: options.diameter }, unit);
  const scale = { type: 'range', min: 1, max: 10, step: 1 } as const;
  const intensity = fieldControl({ label: 'Intensity', ...scale, value: options.intensity }, unit);
  const density = fieldControl({ label: 'Symbol set density', ...scale, value: options.density }, unit);
  const showBrush = fieldControl(
    { label: 'Show brush size and intensity', type: 'checkbox', value: options.showBrush },
    unit,
  );
  const choices = toolChoices(options, unit);
  const error = buildElement('p.form-error', { role: 'alert' });
  const read = () => ({
    diameter: diameter.get() as number,
    intensity: intensity.get() as number,
    density: density.get() as number,
    showBrush: showBrush.get() as boolean,
    ...choices.read(),
  });
  const answer = (await app.dialogs.open({
    title: 'Symbolism Tools Options',
    initialFocus: () => diameter.input,
    body: buildElement(
      'div.dialog-form',
      buildElement('div.form-rows', diameter.el, intensity.el, density.el),
      toolPages(choices, shown),
      showBrush.el,
      error,
    ),
    buttons: [
      { label: 'Cancel' },
      {
        label: 'OK',
        primary: true,
        value: read,
        // NaN fails the first comparison and Infinity the second, so only a positive finite length
        // passes. Intensity and density need no check here, as symbolismOptions clamps them when
        // it reads them.
        validate() {
          const size = diameter.get() as number;
          if (size > 0 && Number.isFinite(size)) return true;
          error.textContent = 'Enter a diameter greater than zero.';
          diameter.input.focus();
          return false;
        },
      },
    ],
  })) as ReturnType<typeof read> | undefined;
  // Cancel carries no value, so `answer` is undefined and the stored options stay as they are.
  if (answer) saveSymbolismOptions(app.prefs, answer);
}

interface ToolChoices {
  sprayer: readonly FieldControl[];
  methods: ReadonlyMap<MethodTool, FieldControl>;
  read(): Pick<SymbolismOptions, 'methods' | 'spray'>;
}

/**
 * Creates one select for each setting of the sprayer and one for each tool with a method. `read`
 * takes the values from these same controls when it is called, so it includes edits made since.
 */
function toolChoices(options: SymbolismOptions, unit: string): ToolChoices {
  const choice = (label: string, value: string) =>
    fieldControl({ label, type: 'select', options: METHODS, value }, unit);
  const spray = Object.entries(SPRAY_SETTINGS).map(
    ([key, label]) => [key, choice(label, options.spray[key as keyof typeof SPRAY_SETTINGS])] as const,
  );
  // The keys come from the options, whose defaults list the method tools. The sprayer isn't among
  // them and so has no entry in the map.
  const methods = Object.entries(options.methods).map(
    ([key, value]) => [key as MethodTool, choice('Method', value)] as const,
  );
  const valuesOf = (controls: readonly (readonly [string, FieldControl])[]) =>
    Object.fromEntries(controls.map(([key, control]) => [key, control.get()]));
  return {
    sprayer: spray.map(([, control]) => control),
    methods: new Map(methods),
    read: () => ({ methods: valuesOf(methods), spray: valuesOf(spray) }) as ReturnType<ToolChoices['read']>,
  };
}

/** The tabs with the options of each tool. */
function toolPages({ sprayer, methods }: ToolChoices, shown: SymbolismToolKey): HTMLElement {
  const pages = SYMBOLISM_TOOLS.map(tool => {
    const { key } = tool;
    const label = shortToolName(tool);
    const panel = buildElement(
      'div.form-rows',
      { id: `symbolism-${key}`, role: 'tabpanel', 'aria-label': label },
      key === 'sprayer'
        ? [buildElement('p', 'How new instances are set up:'), ...sprayer.map(({ el }) => el)]
        : methods.get(key)?.el,
    );
    const tab: HTMLButtonElement = buildElement(
      'button.icon-btn',
      {
        type: 'button',
        role: 'tab',
        'aria-label': label,
        'data-tip': label,
        'aria-controls': panel.id,
        // `choose` is declared further down. The arrow function looks it up only on a click, when
        // it has been initialized.
        onclick: () => choose(tab),
      },
      icon(tool.icon, 18),
    );
    return { key, tab, panel };
  });
  const tabs = pages.map(({ tab }) => tab);
  // Selects one tab and hides the panels of the others. Hidden panels stay in the document, so
  // their controls keep their values for `read`.
  const choose = (chosen: HTMLElement): void => {
    setTabStop(tabs, chosen);
    for (const { tab, panel } of pages) {
      tab.ariaSelected = String(tab === chosen);
      panel.hidden = tab !== chosen;
    }
  };
  // Without this first call, all panels would be visible at once and no tab would be marked as
  // selected.
  choose(pages.find(({ key }) => key === shown)!.tab);
  const list = buildElement(
    'div.symbolism-tabs',
    {
      role: 'tablist',
      'aria-label': 'Tool',
      onkeydown: event => {
        stepFocus(event, tabs, { ArrowRight: 1, ArrowLeft: -1 });
        // For a key that stepFocus handles, the focus is already on the new tab, so the selection
        // follows it. ArrowRight on the sprayer, for instance, shows the shifter.
        if (event.defaultPrevented) choose(document.activeElement as HTMLElement);
      },
    },
    tabs,
  );
  return buildElement(
    'div.symbolism-pages',
    list,
    pages.map(({ panel }) => panel),
  );
}
