/*
 * Builds the horizontal bar of settings and keeps it in step with the editor. The groups are made
 * once and then shown or hidden; only the buttons for the kind of selection are replaced. Events
 * of the app lead to a refresh through `oncePerFrame`, which does nothing while the bar is hidden.
 * Turning the bar on therefore refreshes it directly, to make up for what it missed.
 */
import { commonStyleValue, takesPaint } from '../../editing/operations/apply-paint';
import type { App } from '../../shell/app/app';
import { selectionKindLabel } from '../../shell/panels/node-kind-name';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import { scrollAcross } from '../../shell/ui/scroll-across';
import { iconButton } from '../../shell/ui/small-controls';
import type { ControlBar } from '../../shell/workspace/show-control-bar';
import {
  blendModeField,
  opacityField,
  paintButton,
  refreshBlending,
  strokeWeightField,
} from './style-controls';
import { transformSection } from './transform-section';
import './control-bar.css';

type Action = readonly [command: string, label: string];

/**
 * The order here is the order of the buttons in the bar. These ids go straight to
 * `app.commands.run`.
 */
const CONTROL_BAR_ALIGN_BUTTONS: readonly (readonly [command: string, icon: string, label: string])[] = [
  ['align.left', 'align-left', 'Align Left'],
  ['align.hcenter', 'align-hcenter', 'Align Horizontal Centers'],
  ['align.right', 'align-right', 'Align Right'],
  ['align.top', 'align-top', 'Align Top'],
  ['align.vcenter', 'align-vcenter', 'Align Vertical Centers'],
  ['align.bottom', 'align-bottom', 'Align Bottom'],
];

/** The commands for each kind of selection. Disabled ones are hidden. */
const CONTROL_BAR_KIND_ACTIONS: Readonly<Record<string, readonly Action[]>> = {
  Group: [
    ['object.isolate', 'Isolate'],
    ['object.ungroup', 'Ungroup'],
  ],
  'Clip Group': [
    ['object.clipEdit', 'Edit Contents'],
    ['object.clipRelease', 'Release'],
  ],
  Image: [
    ['object.cropImage', 'Crop Image'],
    ['trace.make', 'Trace Image'],
    ['edit.editOriginal', 'Edit Original'],
  ],
  'Point Type': [
    ['panel.character', 'Character'],
    ['panel.paragraph', 'Paragraph'],
    ['type.createOutlines', 'Create Outlines'],
  ],
  'Area Type': [
    ['panel.character', 'Character'],
    ['panel.paragraph', 'Paragraph'],
    ['type.areaOptions', 'Area Type Options'],
  ],
  'Type on a Path': [
    ['panel.character', 'Character'],
    ['type.pathOptions', 'Type on a Path Options'],
  ],
  Path: [
    ['path.simplify', 'Simplify'],
    ['shape.convert', 'Convert to Shape'],
  ],
  'Compound Path': [['object.compoundRelease', 'Release']],
};

/**
 * These come after the buttons for the kind of selection, and also appear for a kind that has no
 * entry above.
 */
const ACTIONS_FOR_ALL: readonly Action[] = [
  ['pattern.edit', 'Edit Pattern'],
  ['color.recolor', 'Recolor'],
];

/** Creates the control bar with the most frequently used settings. */
export function createControlBar(app: App): ControlBar {
  let visible = false;
  const kind = buildElement('strong.control-kind');
  const fill = paintButton(app, 'fill', 'Fill');
  const stroke = paintButton(app, 'stroke', 'Stroke');
  const weight = strokeWeightField(app, { width: 60, value: 1 });
  const opacity = opacityField(app, { label: 'Opacity', width: 56, value: 100 });
  const blending = blendModeField(app);
  const transform = transformSection(app, { compact: true });

  const run = ([command, label]: Action): HTMLElement =>
    buildElement('button.btn.small', { type: 'button', onclick: () => app.commands.run(command) }, label);
  const group = (...children: ElementChild[]): HTMLElement => buildElement('div.control-group', children);
  const styles = group(fill.button, stroke.button, buildElement('span', 'Stroke:'), weight.el);
  const blend = group(opacity.el, blending.el);
  const place = group(transform.el);
  const align = group(
    CONTROL_BAR_ALIGN_BUTTONS.map(([command, iconName, label]) =>
      iconButton(iconName, label, () => app.commands.run(command)),
    ),
  );
  // Stays empty until `showActions` fills it during a refresh.
  const actions = group();
  // Whether Document Setup gets a button is decided once, when the bar is created, so the command
  // has to be registered before that.
  const documentButtons = group(
    app.commands.get('file.documentSetup') && run(['file.documentSetup', 'Document Setup']),
    run(['edit.preferences', 'Preferences']),
  );
  place.classList.add('control-transform');
  align.classList.add('control-align');
  const el = buildElement(
    'div.control-bar',
    { role: 'toolbar', 'aria-label': 'Control', hidden: true, 'data-tip-below': true },
    kind,
    styles,
    blend,
    place,
    align,
    actions,
    documentButtons,
  );

  const markEnds = scrollAcross(el);

  /** Only replaces the buttons if the commands have changed, so that they keep the focus. */
  const showActions = (wanted: readonly Action[]): void => {
    // The ids alone make up the key, for example 'object.isolate,object.ungroup'. Two lists with
    // the same commands in the same order count as equal, and the existing buttons stay.
    const key = wanted.map(([command]) => command).join();
    actions.hidden = !wanted.length;
    if (actions.dataset.commands === key) return;
    actions.dataset.commands = key;
    actions.replaceChildren(...wanted.map(run));
  };

  const refresh = (): void => {
    const { editor } = app;
    const selected = !!editor?.hasSelection();
    kind.textContent = editor ? selectionKindLabel(editor) : 'No Document';
    // Fill and stroke only need a document. Opacity, blending and position need a selection, and
    // aligning needs two objects at its top level. The document buttons appear only while nothing
    // is selected.
    styles.hidden = !editor;
    blend.hidden = place.hidden = !selected;
    align.hidden = !editor || editor.topSelection().length < 2;
    documentButtons.hidden = !editor || selected;
    showActions(editor && selected ? kindActions(app, selectionKindLabel(editor)) : []);
    // Without a document, the lines above have hidden all groups and left just the text 'No
    // Document'. What follows needs an editor.
    if (!editor) return;
    fill.refresh(editor);
    stroke.refresh(editor);
    weight.input.disabled = !takesPaint(editor);
    weight.set(commonStyleValue(editor, 'strokeWidth') ?? 0);
    // Without a selection these controls are hidden, so they may keep old values; the refresh
    // after the next selection fills them again.
    if (selected) {
      refreshBlending(editor, opacity, blending);
      transform.refresh();
    }
    // Comes last, when it is settled which groups are visible and thus how wide the contents are.
    markEnds();
  };
  // `visible` is checked when the delayed call runs and not when the event arrives, so a bar that
  // was hidden in between isn't refreshed.
  const refreshSoon = oncePerFrame(() => visible && refresh());
  app.on('chrome', refreshSoon);
  app.on('view', refreshSoon);

  return {
    el,
    get visible() {
      return visible;
    },
    refresh,
    setVisible(next) {
      visible = next;
      el.hidden = !next;
      // Doesn't wait for `refreshSoon`, so the bar has its current contents before the browser
      // paints it.
      if (next) refresh();
    },
  };
}

/**
 * The kind has to equal a key of the table exactly; any other label gets just the commands for all
 * kinds. If only cropping and recoloring are enabled for an image, the result is 'Crop Image' and
 * 'Recolor', in this order.
 */
function kindActions({ commands }: App, kind: string): Action[] {
  return [...(CONTROL_BAR_KIND_ACTIONS[kind] ?? []), ...ACTIONS_FOR_ALL].filter(([command]) =>
    commands.isEnabled(command),
  );
}
