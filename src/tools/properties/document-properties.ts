/*
 * Builds the controls that concern the document as a whole: units, active artboard, switches for
 * view and snapping, and some preferences. A change by the user goes to the document, the editor,
 * a command or the preferences, and `refresh` reads the state back from there. Before the first
 * refresh the list of artboards is empty and no switch is pressed.
 */
import { UNITS } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { preferenceCheck } from '../../shell/panels/preference-check';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { iconButton, panelSection, propertyRow, selectField } from '../../shell/ui/small-controls';

/**
 * Each entry holds the command, the icon and the label, in the order in which `toggleRow` takes
 * them apart. The keys are the only titles that `toggleRow` accepts, so a misspelled one fails to
 * compile.
 */
const VIEW_TOGGLES = {
  'Rulers & Grids': [
    ['view.rulers', 'ruler', 'Show Rulers'],
    ['view.grid', 'grid', 'Show Grid'],
    ['view.transparencyGrid', 'layout-grid', 'Show Transparency Grid'],
  ],
  Guides: [
    ['view.guides', 'square-dashed', 'Show Guides'],
    ['view.alignmentGuides', 'crosshair', 'Alignment Guides'],
    ['view.lockGuides', 'lock', 'Lock Guides'],
  ],
  'Snap Options': [
    ['view.snapPoint', 'target', 'Snap to Point'],
    ['view.snapGrid', 'magnet', 'Snap to Grid'],
    ['view.snapPixel', 'scaling', 'Snap to Pixel'],
  ],
} as const;

/** Creates the document section of the Properties panel, which is visible while nothing is selected. */
export function documentProperties(app: App): { el: HTMLElement; refresh(editor: Editor): void } {
  const units = selectField(
    'Units',
    Object.entries(UNITS).map(([value, { label }]) => ({ value, label })),
    'pt',
    value => {
      // Looks up the document when the value changes, so the new unit goes to the document that is
      // current then, and nowhere if there is none.
      const doc = app.editor?.doc;
      doc?.transact('Change Units', () => doc.updateRoot({ units: value }));
    },
  );
  const artboard = selectField('Active artboard', [], null, value =>
    app.editor?.setActiveArtboard(Number(value)),
  );
  // `toggleRow` adds its buttons here while the section is being built, so that `refresh` can go
  // through the switches of all rows in one loop.
  const toggles: [command: string, button: HTMLButtonElement][] = [];
  const toggleRow = (title: keyof typeof VIEW_TOGGLES): HTMLElement =>
    buildElement(
      'div.toggle-row',
      VIEW_TOGGLES[title].map(([command, iconName, label]) => {
        const button = iconButton(iconName, label, () => app.commands.run(command), { pressed: false });
        toggles.push([command, button]);
        return button;
      }),
    );
  const preferences = documentPreferences(app);

  const el = buildElement(
    'div.document-properties',
    panelSection(
      'Document',
      propertyRow('Units', units.el),
      propertyRow('Artboard', artboard.el),
      app.toolClasses.has('artboard') && blockButton('Edit Artboards', () => app.setTool('artboard')),
    ),
    panelSection('Rulers & Grids', toggleRow('Rulers & Grids')),
    panelSection('Guides', toggleRow('Guides')),
    panelSection(
      'Snap Options',
      toggleRow('Snap Options'),
      blockButton('Snapping Preferences...', () =>
        app.commands.run('edit.preferences', { section: 'alignment' }),
      ),
    ),
    panelSection('Preferences', preferences.el),
    panelSection(
      'Quick Actions',
      buildElement(
        'div.quick-actions',
        app.commands.get('file.documentSetup') &&
          blockButton('Document Setup', () => app.commands.run('file.documentSetup')),
        blockButton('Preferences', () => app.commands.run('edit.preferences')),
      ),
    ),
  );

  let listed = '';
  return {
    el,
    refresh(editor) {
      units.set(editor.doc.root.units);
      // The text counts from 1, but the value of an option is the index from 0: a second artboard
      // named 'Back' is listed as '2 Back' with the value '1', which becomes the number 1 for
      // `setActiveArtboard`. Adding, removing or renaming an artboard changes the joined text and
      // so renews the options.
      const names = editor.doc.artboards.map((board, i) => `${i + 1} ${board.name}`);
      // Only replace changed options, because the list may be open.
      if (listed !== names.join('\n')) {
        listed = names.join('\n');
        artboard.el.replaceChildren(
          ...names.map((name, i) => buildElement('option', { value: String(i) }, name)),
        );
      }
      // Has to come after the options are replaced, because a list can only select an option that
      // it contains.
      artboard.set(editor.activeArtboard);
      for (const [command, button] of toggles)
        button.setAttribute('aria-pressed', String(app.commands.isChecked(command)));
      preferences.refresh();
    },
  };
}

function blockButton(label: string, onclick: () => unknown): HTMLButtonElement {
  return buildElement('button.btn.small.block', { type: 'button', onclick }, label);
}

/**
 * These controls write to the preferences and not to the document, so they need no transaction,
 * and their `refresh` needs no editor.
 */
function documentPreferences({ prefs }: App): { el: HTMLElement; refresh(): void } {
  // The minimum lies just above zero, which rules out an increment of 0 or less.
  const increment = numberField({
    min: 0.001,
    width: 72,
    ariaLabel: 'Keyboard Increment',
    onCommit: value => prefs.set('keyboardIncrement', value),
  });
  const checks = [
    preferenceCheck(prefs, 'previewBounds', 'Use Preview Bounds'),
    preferenceCheck(prefs, 'scaleCorners', 'Scale Corners'),
    preferenceCheck(prefs, 'scaleStrokes', 'Scale Strokes & Effects'),
  ];
  const row = propertyRow('Keyboard Increment', increment.el);
  row.classList.add('wide-label');
  return {
    el: buildElement(
      'div.document-preferences',
      row,
      checks.map(each => each.el),
    ),
    refresh() {
      // Reads the stored value again, so a change made elsewhere in the preferences appears here
      // at the next refresh.
      increment.set(prefs.get('keyboardIncrement'));
      for (const check of checks) check.refresh();
    },
  };
}
