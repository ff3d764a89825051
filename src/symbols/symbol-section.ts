import { commandButtons } from '../live/live-section';
import type { App } from '../shell/app/app';
import type { SectionContent } from '../shell/panels/properties-section';
import { buildElement } from '../shell/ui/build-element';
import { iconButton, optionElements } from '../shell/ui/small-controls';
import { symbolDefinitions } from './model/symbol-store';
import { isRecolored, resetSymbolColors } from './symbol-actions';
import { selectedInstances } from './symbol-selection';
import './symbol-section.css';

const MIXED = 'mixed';

/** The controls for selected instances in the Properties panel. */
export function symbolSection(app: App): SectionContent {
  const choice: HTMLSelectElement = buildElement('select.select', {
    'aria-label': 'Symbol',
    onchange: () => app.commands.run('symbol.replace', { id: choice.value }),
  });
  const unlink = iconButton('symbol-break', 'Break Link to Symbol', () =>
    app.commands.run('symbol.breakLink'),
  );
  const reset = iconButton('refresh-cw', 'Reset Transformation', () => app.commands.run('symbol.reset'));
  const facts = buildElement('p.symbol-facts');
  const edit = commandButtons(app, { 'symbol.edit': 'Edit Symbol' });
  const recolor = buildElement(
    'button.btn',
    { type: 'button', onclick: () => app.editor && resetSymbolColors(app.editor) },
    'Reset Colors',
  );
  edit.el.append(recolor);
  let listed = '';
  return {
    el: buildElement(
      'div.live-controls',
      buildElement('div.symbol-choice', choice, unlink, reset),
      facts,
      edit.el,
    ),
    refresh() {
      const { editor } = app;
      if (!editor) return;
      const definitions = symbolDefinitions(editor.doc);
      const instances = selectedInstances(editor);
      const used = new Set(instances.map(({ symbol }) => symbol));
      const mixed = used.size > 1;
      const options = definitions.map(({ id, name }) => ({ value: id, label: name }));
      const key = JSON.stringify([mixed, options]);
      // Replacing the options would close an open list.
      if (key !== listed) {
        listed = key;
        const first = mixed ? [{ value: MIXED, label: 'Mixed symbols' }] : [];
        choice.replaceChildren(...optionElements([...first, ...options]));
        if (mixed) choice.options[0].disabled = true;
      }
      choice.value = mixed ? MIXED : ([...used][0] ?? '');
      const only = mixed ? undefined : definitions.find(({ id }) => used.has(id))?.symbolDef;
      const kind = only?.kind === 'static' ? 'Static' : 'Dynamic';
      facts.textContent = only ? `${kind} symbol${only.slice9 ? ' with 9-slice scaling' : ''}` : '';
      reset.disabled = !app.commands.isEnabled('symbol.reset');
      recolor.disabled = !instances.some(isRecolored);
      edit.refresh();
    },
  };
}
