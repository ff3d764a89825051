import type { ListSpec, TabStop } from '../../../core/document/text-types';
import { evaluateExpression } from '../../../core/document/units';
import { MIXED } from '../../../engines/type/layout/styled-ranges';
import type { App } from '../../../shell/app/app';
import { buildElement } from '../../../shell/ui/build-element';
import { selectField } from '../../../shell/ui/small-controls';
import { NUMBER_FORMATS } from '../../layout/lists';
import { currentTextAttrs } from '../style-targets';
import { inheritLabel, listControl, type StyleControl, type StyleDraft } from './style-fields';
import { listSummary, tabStopsSummary } from './style-summary';

/** Tab stops are edited in text. The style copies them from there. */
export function tabsControl(app: App, draft: StyleDraft): StyleControl {
  const summary = buildElement('span');
  const button = (label: string, tabs: () => TabStop[] | null | undefined) =>
    buildElement('button.btn', { type: 'button', onclick: () => draft.change({ tabs: tabs() }) }, label);
  const selectionTabs = () => {
    const { tabs } = currentTextAttrs(app).para;
    return tabs === MIXED ? null : (tabs ?? null);
  };
  const buttons = buildElement(
    'div.style-tab-buttons',
    button('Use Selection’s Tabs', selectionTabs),
    button('No Tab Stops', () => null),
    button('Inherit', () => undefined),
  );
  return {
    els: [buildElement('div.style-tabs', summary, buttons)],
    refresh() {
      const { attrs, inherited } = draft;
      summary.textContent =
        attrs.tabs === undefined
          ? inheritLabel(tabStopsSummary(inherited.tabs ?? null))
          : tabStopsSummary(attrs.tabs);
    },
  };
}

/** Builds the controls for bullets and numbering. */
export function bulletsControl(draft: StyleDraft): StyleControl {
  const storeBullets = (): void =>
    draft.change({ list: { kind: 'bullet', bullet: [...bullet.value.trim()].slice(0, 2).join('') || '•' } });
  const storeNumbers = (): void => {
    const first = evaluateExpression(start.value);
    draft.change({
      list: {
        kind: 'number',
        format: format.el.value as ListSpec['format'],
        suffix: draft.attrs.list?.suffix ?? '.',
        start: Number.isFinite(first) ? Math.max(0, Math.round(first)) : 1,
      },
    });
  };
  const text = (label: string, onchange: () => void): HTMLInputElement =>
    buildElement('input.style-list-text', {
      type: 'text',
      'aria-label': label,
      autocomplete: 'off',
      onchange,
    });
  const bullet = text('Bullet', storeBullets);
  const start = text('Start at', storeNumbers);
  const format = selectField('Number format', NUMBER_FORMATS, '1', storeNumbers);
  const numbers = buildElement('div.style-numbers', format.el, buildElement('label', 'Start at', start));

  const kind = listControl('List', () => ({
    inherit: inheritLabel(listSummary(draft.inherited.list ?? null)),
    reset: () => draft.change({ list: undefined }),
    entries: [
      { label: 'None', isSet: () => draft.attrs.list === null, choose: () => draft.change({ list: null }) },
      { label: 'Bullets', isSet: () => draft.attrs.list?.kind === 'bullet', choose: storeBullets },
      { label: 'Numbers', isSet: () => draft.attrs.list?.kind === 'number', choose: storeNumbers },
    ],
  }));
  return {
    els: [...kind.els, bullet, numbers],
    refresh() {
      kind.refresh();
      const own = draft.attrs.list;
      const list = own ?? draft.inherited.list;
      bullet.value = list?.bullet ?? '•';
      format.set(list?.format ?? '1');
      start.value = String(list?.start ?? 1);
      bullet.hidden = own?.kind !== 'bullet';
      numbers.hidden = own?.kind !== 'number';
    },
  };
}
