import type { App } from '../../../shell/app/app';
import { buildElement } from '../../../shell/ui/build-element';
import { setTabStop, stepFocus } from '../../../shell/ui/tab-stop';
import { NORMAL, styleBasedOn } from '../text-styles';
import { bulletsControl, tabsControl } from './paragraph-fields';
import type { StyleEdit } from './style-edit';
import {
  faceControl,
  familyControl,
  numberControl,
  paintControl,
  type StyleControl,
  selectControl,
} from './style-fields';
import { type StyleField, type StyleSection, sectionsFor } from './style-sections';
import { styleSummary } from './style-summary';
import '../../../shell/ui/form-dialog.css';
import './style-options.css';

export interface StyleForm {
  el: HTMLElement;
  preview: HTMLElement;
  name: HTMLInputElement;
  /** Returns whether the name is valid. Focuses its field if it is empty. */
  validate(): boolean;
}

interface Page {
  tab: HTMLButtonElement;
  panel: HTMLElement;
  refresh(): void;
}

/** Builds all pages of the Style Options dialog. */
export function styleForm(app: App, edit: StyleEdit): StyleForm {
  const name: HTMLInputElement = buildElement('input', {
    type: 'text',
    value: edit.style.name,
    'aria-label': 'Style Name',
    autocomplete: 'off',
    oninput: () => edit.update({ name: name.value }),
  });
  const pages = sectionsFor(edit.kind).map((section): Page => {
    const content = section.id === 'general' ? generalPage(edit, name) : fieldsPage(app, edit, section);
    const panel = buildElement(
      'section.style-page',
      { id: `style-page-${section.id}`, role: 'tabpanel', 'aria-label': section.label },
      buildElement('h3.style-page-title', section.label),
      content.el,
    );
    const tab: HTMLButtonElement = buildElement(
      'button.style-tab',
      { type: 'button', role: 'tab', 'aria-controls': panel.id, onclick: () => choose(tab) },
      section.label,
    );
    return { tab, panel, refresh: content.refresh };
  });
  const tabs = pages.map(({ tab }) => tab);
  const choose = (chosen: HTMLElement): void => {
    setTabStop(tabs, chosen);
    for (const { tab, panel, refresh } of pages) {
      tab.ariaSelected = String(tab === chosen);
      panel.hidden = tab !== chosen;
      if (tab === chosen) refresh();
    }
  };
  const tabList = buildElement(
    'div.style-tabs-list',
    {
      role: 'tablist',
      'aria-label': 'Style options',
      'aria-orientation': 'vertical',
      onkeydown: event => {
        stepFocus(event, tabs, { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 });
        if (event.defaultPrevented) choose(document.activeElement as HTMLElement);
      },
    },
    tabs,
  );
  const preview: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    checked: true,
    onchange: () => edit.setPreview(preview.checked),
  });
  edit.onChange = () => pages.find(({ panel }) => !panel.hidden)?.refresh();
  choose(tabs[0]);
  return {
    el: buildElement(
      'div.style-form',
      tabList,
      buildElement(
        'div.style-pages',
        pages.map(({ panel }) => panel),
      ),
      buildElement('p.style-help', 'Blank fields inherit from the style this one is based on.'),
    ),
    preview: buildElement('label', preview, 'Preview'),
    name,
    validate() {
      if (name.value.trim()) return true;
      choose(tabs[0]);
      name.focus();
      return false;
    },
  };
}

interface PageContent {
  el: HTMLElement;
  refresh(): void;
}

/** Builds the page with the name, the parent and a summary of all attributes. */
function generalPage(edit: StyleEdit, name: HTMLInputElement): PageContent {
  const parent = parentChoice(edit);
  const summary = buildElement('dl.style-summary');
  const reset = buildElement('button.btn', { type: 'button', onclick: () => edit.reset() }, 'Reset to Base');
  return {
    el: buildElement(
      'div.form-rows',
      row('Style Name', name),
      row('Based On', parent.el),
      buildElement('h4.style-summary-title', 'Settings'),
      summary,
      buildElement('div', reset),
    ),
    refresh() {
      parent.refresh();
      const parts = styleSummary(edit.kind, edit.attrs, edit.doc);
      summary.replaceChildren(
        ...parts.flatMap(({ label, text }) => [buildElement('dt', label), buildElement('dd', text)]),
        ...(parts.length ? [] : [buildElement('dd', emptySummary(edit))]),
      );
    },
  };
}

function emptySummary({ kind, style }: StyleEdit): string {
  if (style.id === NORMAL) return 'Factory defaults.';
  if (style.basedOn) return 'Same as the style it is based on.';
  return kind === 'char' ? 'Sets no attributes.' : 'Same as the Normal Paragraph Style.';
}

/** Builds the list of possible parents. Styles based on this one are left out. */
function parentChoice(edit: StyleEdit): PageContent {
  const { kind, lists } = edit;
  const isNormal = edit.style.id === NORMAL;
  const select: HTMLSelectElement = buildElement('select.select', {
    'aria-label': 'Based On',
    disabled: isNormal,
    onchange: () => edit.baseOn(select.value || null),
  });
  const none = kind === 'char' || isNormal ? 'No style' : 'Normal Paragraph Style';
  const others = lists[kind].filter(({ id }) => id !== edit.style.id && id !== NORMAL);
  select.append(
    buildElement('option', { value: '' }, none),
    ...others.map(({ id, name }) => {
      const disabled = styleBasedOn(lists[kind], edit.style.id, id, kind === 'para');
      return buildElement(
        'option',
        { value: id, disabled },
        disabled ? `${name} (based on this style)` : name,
      );
    }),
  );
  return {
    el: select,
    refresh() {
      select.value = edit.style.basedOn ?? '';
    },
  };
}

function fieldsPage(app: App, edit: StyleEdit, { fields }: StyleSection): PageContent {
  const controls = fields.map(field => ({ field, control: controlFor(app, edit, field) }));
  return {
    el: buildElement(
      'div.form-rows',
      controls.map(({ field, control }) => row(field.label, ...control.els)),
    ),
    refresh() {
      for (const { control } of controls) control.refresh();
    },
  };
}

function controlFor(app: App, edit: StyleEdit, field: StyleField): StyleControl {
  switch (field.type) {
    case 'select':
      return selectControl(edit, field);
    case 'family':
      return familyControl(edit, field);
    case 'face':
      return faceControl(edit, field);
    case 'paint':
      return paintControl(edit, field);
    case 'tabs':
      return tabsControl(app, edit);
    case 'list':
      return bulletsControl(edit);
    default:
      return numberControl(edit, field);
  }
}

function row(label: string, ...controls: HTMLElement[]): HTMLElement {
  return buildElement(
    'div.form-row',
    buildElement('span.form-label', label),
    buildElement('div.form-control', controls),
  );
}
