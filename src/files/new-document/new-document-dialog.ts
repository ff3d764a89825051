import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { showDialog } from '../../shell/ui/dialogs';
import { addIcons } from '../../shell/ui/icons';
import { iconButton } from '../../shell/ui/small-controls';
import { createFromSettings, peekUntitledName } from './create-document';
import { detailsForm } from './details-form';
import { LAYOUT_ICONS } from './layout-icons';
import {
  type DocumentCategory,
  type DocumentPreset,
  type DocumentSettings,
  NEW_DOCUMENT_CATEGORIES,
  NEW_DOCUMENT_PRESETS,
  presetKey,
  pushRecentPreset,
} from './new-document-settings';
import { presetGrid } from './preset-grid';
import './new-document-dialog.css';

const SAVED_LIMIT = 50;
const SIZE_TOLERANCE = 0.01;
/** The size shown when there is no recent document. */
const LETTER = { name: 'Letter', width: 612, height: 792 };

/** Asks for the settings of a new document and opens it. Returns null if the user cancels. */
export async function newDocumentDialog(app: App): Promise<Editor | null> {
  addIcons(LAYOUT_ICONS);
  const { prefs } = app;
  const recent = () => usable(prefs.reread('newDocRecent'));
  const saved = () => usable(prefs.reread('newDocSaved'));
  const presetsOf = (of: DocumentCategory) =>
    of === 'recent' ? recent() : of === 'saved' ? saved() : NEW_DOCUMENT_PRESETS[of];
  let category = startCategory(prefs.get('newDocCategory'), recent().length > 0);
  let selected: DocumentPreset | null = null;
  let settings: DocumentSettings | null = null;
  let close: (value?: unknown) => void = () => {};

  const form = detailsForm(peekUntitledName(app), {
    open: prefs.get('newDocAdvancedOpen'),
    onToggle: open => prefs.set('newDocAdvancedOpen', open),
  });
  const validate = () => {
    settings = form.validate();
    return !!settings;
  };
  const grid = presetGrid(
    preset => {
      selected = preset;
      form.apply(preset);
      deleteButton.hidden = category !== 'saved';
    },
    () => validate() && close(true),
  );

  const tabs = NEW_DOCUMENT_CATEGORIES.map(({ id, label }) =>
    buildElement('button.preset-tab', { type: 'button', role: 'tab', onclick: () => choose(id) }, label),
  );
  const heading = buildElement('h3.preset-heading');
  const choose = (next: DocumentCategory) => {
    category = next;
    prefs.set('newDocCategory', next);
    show();
  };
  const show = () => {
    const index = NEW_DOCUMENT_CATEGORIES.findIndex(({ id }) => id === category);
    for (const [i, tab] of tabs.entries()) {
      tab.setAttribute('aria-selected', String(i === index));
      tab.tabIndex = i === index ? 0 : -1;
    }
    const presets = presetsOf(category);
    heading.textContent = `${headingOf(category, NEW_DOCUMENT_CATEGORIES[index].label)} (${presets.length})`;
    const key = selected && presetKey(selected);
    const empty =
      category === 'saved'
        ? 'Save the settings you use often with the Save Preset button in Preset Details.'
        : 'Documents you create appear here.';
    grid.show(
      presets,
      presets.findIndex(preset => presetKey(preset) === key),
      empty,
    );
    deleteButton.hidden = category !== 'saved' || !presets.some(preset => presetKey(preset) === key);
  };
  const moveTab = (event: KeyboardEvent) => {
    const from = tabs.indexOf(event.target as HTMLButtonElement);
    const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };
    const ends: Record<string, number> = { Home: 0, End: tabs.length - 1 };
    const to = ends[event.key] ?? (from + steps[event.key] + tabs.length) % tabs.length;
    if (from < 0 || Number.isNaN(to)) return;
    event.preventDefault();
    choose(NEW_DOCUMENT_CATEGORIES[to].id);
    tabs[to].focus();
  };

  const savePreset = async () => {
    if (!validate()) return;
    const proposed = selected && category !== 'saved' ? `${selected.name} (custom)` : 'My Preset';
    const answer = await app.dialogs.form<{ name: string }>({
      title: 'Save Preset',
      fields: [{ key: 'name', label: 'Preset name', type: 'text', value: proposed }],
      okLabel: 'Save',
    });
    const name = answer?.name.trim();
    if (!name) return;
    selected = { ...settings!, name };
    prefs.set('newDocSaved', pushRecentPreset(saved(), selected, SAVED_LIMIT));
    choose('saved');
    app.notify(`Saved preset "${name}"`, { polite: true });
  };
  const deletePreset = () => {
    const key = selected && presetKey(selected);
    prefs.set(
      'newDocSaved',
      saved().filter(preset => presetKey(preset) !== key),
    );
    selected = null;
    show();
    if (!grid.focus()) tabs.find(tab => tab.tabIndex === 0)?.focus();
  };
  const deleteButton = iconButton('trash', 'Delete Saved Preset', deletePreset);
  deleteButton.dataset.tip = 'Delete saved preset';
  const saveButton = iconButton('bookmark-plus', 'Save Preset', savePreset);
  saveButton.dataset.tip = 'Save preset';

  const [last] = recent();
  form.apply(last ?? { ...LETTER, units: prefs.get('newDocUnits') ?? 'in' });
  if (last && category === 'recent') selected = last;
  show();
  const created = await showDialog({
    title: 'New Document',
    className: 'new-document',
    body: buildElement(
      'div.new-document-columns',
      buildElement(
        'div.new-document-presets',
        buildElement(
          'div.preset-tabs',
          { role: 'tablist', 'aria-label': 'Preset categories', onkeydown: moveTab },
          tabs,
        ),
        heading,
        grid.el,
      ),
      buildElement(
        'section.new-document-details',
        buildElement('div.new-document-head', buildElement('h3', 'Preset Details'), deleteButton, saveButton),
        form.el,
      ),
    ),
    initialFocus: () => tabs.find(tab => tab.tabIndex === 0) ?? null,
    buttons: [{ label: 'Close' }, { label: 'Create', primary: true, value: true, validate }],
    onOpen: opened => {
      close = opened.close;
    },
  });
  if (!created || !settings) return null;
  remember(app, settings, selected);
  return createFromSettings(app, settings);
}

/** Adds settings to the recent presets. The preset's name is kept if the size wasn't changed. */
function remember(app: App, settings: DocumentSettings, selected: DocumentPreset | null): void {
  const isSame = (a: number, b: number) => Math.abs(a - b) <= SIZE_TOLERANCE;
  const fits = selected && isSame(selected.width, settings.width) && isSame(selected.height, settings.height);
  const preset = { ...settings, name: fits ? selected.name : 'Custom' };
  app.prefs.set('newDocRecent', pushRecentPreset(app.prefs.reread('newDocRecent'), preset));
  app.prefs.set('newDocUnits', settings.units);
}

function startCategory(stored: string | null, hasRecent: boolean): DocumentCategory {
  const fallback = stored === null && hasRecent ? 'recent' : 'print';
  return NEW_DOCUMENT_CATEGORIES.find(({ id }) => id === stored)?.id ?? fallback;
}

function headingOf(category: DocumentCategory, label: string): string {
  if (category === 'recent') return 'Recently used settings';
  return category === 'saved' ? 'Your saved presets' : `Blank ${label} presets`;
}

/** Filters out invalid presets, since stored lists may contain anything. */
const usable = (list: readonly DocumentPreset[]): DocumentPreset[] =>
  list.filter(preset => preset?.width > 0 && preset.height > 0);
