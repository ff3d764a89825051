import { deepEqual } from '../base/equal';
import { isFiniteNumber } from '../base/numbers';
import type { PreferenceValues } from '../core/document/preferences';
import type { App } from '../shell/app/app';
import { applyTheme } from '../shell/app/themes';
import { buildElement } from '../shell/ui/build-element';
import { setTabStop, stepFocus } from '../shell/ui/tab-stop';
import { applyPreferencesToPage, applyPreferenceValues } from './apply-preferences';
import { type PreferenceControl, preferenceControl } from './preference-controls';
import { allPreferenceSections, type PreferenceSection } from './preference-sections';
import './preferences-dialog.css';

type Values = Partial<PreferenceValues>;

/** Opens the Preferences dialog. Returns whether preferences were changed. */
export async function openPreferences(app: App, { section }: { section?: string } = {}): Promise<boolean> {
  const sections = allPreferenceSections(app);
  const form = preferencesForm(app, sections, section);
  const answer = await app.dialogs.open({
    title: 'Preferences',
    className: 'preferences',
    body: form.el,
    initialFocus: form.firstFocus,
    buttons: [
      { label: 'Reset Preferences', value: 'reset', left: true },
      { label: 'Cancel' },
      { label: 'OK', primary: true, value: form.values, validate: form.validate },
    ],
  });
  if (answer && answer !== 'reset') {
    applyPreferenceValues(app, answer as Values);
    return true;
  }
  // Revert the theme that was previewed in the dialog.
  applyTheme(app.prefs.get('theme'));
  if (!answer) return false;
  const confirmed = await app.dialogs.confirm({
    title: 'Reset Preferences',
    message: 'Restore all preferences on this page to their defaults?',
    okLabel: 'Reset',
    danger: true,
  });
  if (confirmed !== true) return openPreferences(app, { section });
  resetPreferences(app, sections);
  return true;
}

/** Restores the defaults of all fields, except for lists that the user has written. */
function resetPreferences(app: App, sections: readonly PreferenceSection[]): void {
  for (const field of sections.flatMap(({ fields }) => fields))
    if ('key' in field && field.type !== 'custom') app.prefs.reset(field.key);
  applyTheme(app.prefs.get('theme'));
  applyPreferencesToPage(app);
}

interface SectionView {
  section: PreferenceSection;
  tab: HTMLButtonElement;
  panel: HTMLElement;
  controls: PreferenceControl[];
  note: HTMLElement | null;
}

interface PreferencesForm {
  el: HTMLElement;
  firstFocus(): HTMLElement;
  /**
   * Returns the changed values. Unchanged grid and unit values are left out, because they may belong to the
   * document.
   */
  values(): Values;
  /** Returns whether all values are valid. Focuses the first invalid one. */
  validate(): boolean;
}

function preferencesForm(
  app: App,
  sections: readonly PreferenceSection[],
  wanted: string | undefined,
): PreferencesForm {
  const unit = app.prefs.get('units');
  const views = sections.map((section): SectionView => {
    const controls = section.fields.map(field =>
      preferenceControl(app, field, 'key' in field ? shownValue(app, field.key) : undefined, unit),
    );
    const note = section.note ? buildElement('p.preference-note', section.note) : null;
    const panel = buildElement(
      'section.preference-panel',
      { id: `preferences-${section.id}`, role: 'tabpanel', 'aria-label': section.label },
      buildElement('h3.preference-title', section.label),
      controls.map(control => control.el),
      note,
    );
    const tab = buildElement(
      'button.preference-tab',
      { type: 'button', role: 'tab', 'aria-controls': panel.id, onclick: () => choose(section.id) },
      section.label,
    );
    return { section, tab, panel, controls, note };
  });
  const tabs = views.map(view => view.tab);
  let current = views[0];

  const choose = (id: string | undefined): void => {
    current = views.find(({ section }) => section.id === id) ?? current;
    app.prefs.set('prefsSection', current.section.id);
    setTabStop(tabs, current.tab);
    for (const view of views) {
      view.tab.ariaSelected = String(view === current);
      view.panel.hidden = view !== current;
    }
    current.tab.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    panels.scrollTop = 0;
  };
  const clearSearch = (): void => {
    search.value = '';
    filter();
  };
  const filter = (): void => {
    const query = search.value.trim().toLowerCase();
    let found = 0;
    for (const view of views) {
      const shown = showMatches(view, query);
      view.tab.hidden = !shown;
      view.panel.hidden = query ? !shown : view !== current;
      if (shown) found++;
    }
    nothing.hidden = found > 0;
  };

  const search = buildElement('input', {
    type: 'search',
    placeholder: 'Search preferences',
    'aria-label': 'Search preferences',
    spellcheck: 'false',
    oninput: filter,
    // Don't let Enter in the search field press OK.
    onkeydown: event => event.key === 'Enter' && event.stopPropagation(),
  });
  const tabList = buildElement(
    'div.preference-tabs',
    {
      role: 'tablist',
      'aria-label': 'Preference sections',
      'aria-orientation': 'vertical',
      onkeydown: event => {
        const before = document.activeElement;
        const steps = {
          ArrowDown: 1,
          ArrowRight: 1,
          ArrowUp: -1,
          ArrowLeft: -1,
          Home: -Infinity,
          End: Infinity,
        };
        stepFocus(
          event,
          tabs.filter(tab => !tab.hidden),
          steps,
        );
        if (document.activeElement !== before) (document.activeElement as HTMLElement).click();
      },
    },
    tabs,
  );
  const nothing = buildElement('p.preference-note', { hidden: true }, 'No preferences match your search.');
  const panels = buildElement(
    'div.preference-panels',
    views.map(view => view.panel),
    nothing,
  );
  const error = buildElement('p.form-error', { role: 'alert' });
  const el = buildElement(
    'div.preferences-form',
    buildElement('div.preference-side', search, tabList),
    panels,
    error,
  );
  choose(wanted ?? app.prefs.get('prefsSection'));
  const edited = views.flatMap(view => view.controls).filter(control => control.get);
  const shown = new Map(edited.map(control => [control, control.get!()]));

  return {
    el,
    firstFocus: () => current.tab,
    values: () => {
      const changed = edited.filter(control => !deepEqual(control.get!(), shown.get(control)));
      return Object.fromEntries(
        changed.map(({ field, get }) => ['key' in field ? field.key : '', get!()]),
      ) as Values;
    },
    validate: () => {
      for (const view of views) {
        const wrong = view.controls.find(control => !isValid(control));
        if (!wrong) continue;
        clearSearch();
        choose(view.section.id);
        error.textContent = `Enter a valid value for ${wrong.field.label}${rangeOf(wrong)}.`;
        wrong.input?.focus();
        return false;
      }
      return true;
    },
  };
}

/** Returns the displayed value: for grid and units that of the active document, otherwise the stored one. */
function shownValue({ editor, prefs }: App, key: keyof PreferenceValues): unknown {
  const root = editor?.doc.root;
  if (key === 'gridSpacing' && root?.grid) return root.grid.spacing;
  if (key === 'gridSubdivisions' && root?.grid) return root.grid.subdivisions;
  if (key === 'units' && root?.units) return root.units;
  return prefs.get(key);
}

/** Filters the fields of a section by the search text. Returns whether any match. */
function showMatches({ section, controls, note }: SectionView, query: string): boolean {
  const all = section.label.toLowerCase().includes(query);
  let shown = false;
  for (const { field, el } of controls) {
    const matches = all || el.textContent.toLowerCase().includes(query);
    el.hidden = !!query && (field.type === 'heading' || !matches);
    shown ||= !el.hidden;
  }
  if (note) note.hidden = !!query;
  return shown;
}

function isValid({ field, get }: PreferenceControl): boolean {
  if (field.type !== 'length' && field.type !== 'number' && field.type !== 'angle') return true;
  const value = get!();
  const { min = -Infinity, max = Infinity } = field;
  return isFiniteNumber(value) && value >= min && value <= max;
}

function rangeOf({ field }: PreferenceControl): string {
  return 'min' in field && field.min !== undefined ? ` (${field.min} to ${field.max})` : '';
}
