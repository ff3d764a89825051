/*
 * Keeps one set of controls in step with the selected objects' attributes. Control handlers write
 * through the setters in `attributes`, and `update` reads the document back into the controls, so
 * a pressed or ticked state comes from the nodes and not from the click. Center marks, image map,
 * URL and notes belong to the top selected objects, while overprint, direction and fill rule go to
 * the paint targets or the paths among them. The two text fields remember on focus which objects
 * they edit and store their text on `change`.
 */
import { appearanceItemPaint, effectiveAppearance } from '../../core/document/appearance';
import type { Node } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { commonValue, paintTargets } from '../../editing/operations/apply-paint';
import { paintedAlike } from '../../editing/operations/paint-style-hooks';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { emptyNote, iconButton, propertyRow, selectField } from '../../shell/ui/small-controls';
import {
  type AttributeKey,
  attributeOf,
  fillRuleOfNode,
  type PathDirection,
  partsOf,
  pathDirection,
  selectedPathNodes,
  setFillRule,
  setObjectAttribute,
  setPathDirection,
  topSelected,
} from './attributes';
import './attributes-panel.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    attributesShowOptions: boolean;
  }
}
declarePreferences({ attributesShowOptions: true });

/**
 * Narrower than the link targets that SVG export accepts: a `mailto:` or `#part` link is exported
 * but can't be opened from the panel.
 */
const WEB = /^https?:\/\//i;

/**
 * A button with the value it stands for, which `press` compares with the common value of the
 * selection.
 */
type Toggle<Value> = { value: Value; button: HTMLButtonElement };

/**
 * Edits attributes that aren't in the Properties panel: overprint, center marks, path directions, links and
 * notes.
 */
export class AttributesPanel extends Panel {
  /**
   * Fields are initialized from top to bottom, so the controls must stay above `options` and
   * `content`, which read them at once. Handlers run later and may refer to fields further down.
   */
  private readonly empty = emptyNote('Select objects to see their attributes.');
  private readonly overprints = [
    this.overprintBox('overprintFill', 'fill', 'Overprint Fill'),
    this.overprintBox('overprintStroke', 'stroke', 'Overprint Stroke'),
  ];
  private readonly center = [
    this.toggle('square', "Don't Show Center", false, value => this.showCenter(value)),
    this.toggle('center-point', 'Show Center', true, value => this.showCenter(value)),
  ];
  private readonly directions = [
    this.toggle<PathDirection>('path-cw', 'Clockwise Path Direction', 'cw', to => this.turn(to)),
    this.toggle<PathDirection>('path-ccw', 'Counterclockwise Path Direction', 'ccw', to => this.turn(to)),
  ];
  /**
   * `as const` keeps `Value` from widening to `string`, which `fill` wouldn't accept.
   */
  private readonly rules = [
    this.toggle('fill-nonzero', 'Use Non-Zero Winding Fill Rule', 'nonzero' as const, to => this.fill(to)),
    this.toggle('fill-evenodd', 'Use Even-Odd Fill Rule', 'evenodd' as const, to => this.fill(to)),
  ];
  /**
   * The cast just satisfies the type: the value can be any of the three options. Choosing None
   * clears the stored value, as it is the default.
   */
  private readonly imageMap = selectField(
    'Image Map',
    [
      { value: 'none', label: 'None' },
      { value: 'rect', label: 'Rectangle' },
      { value: 'polygon', label: 'Polygon' },
    ],
    'none',
    value => this.set('imageMap', value as 'none', 'Image Map'),
  );
  private readonly url: HTMLInputElement = buildElement('input', {
    type: 'text',
    'aria-label': 'URL',
    // Leaving the field makes the browser fire `change` for edited text, so Enter stores the URL.
    onkeydown: event => event.key === 'Enter' && this.url.blur(),
  });
  private readonly notes = buildElement('textarea', { rows: 3, 'aria-label': 'Notes', spellcheck: 'true' });
  /**
   * Reads the field and not the nodes. `noopener` keeps the opened page from reaching this window
   * through `window.opener`.
   */
  private readonly openUrl = iconButton('external-link', 'Open URL in a new tab', () => {
    const url = this.url.value.trim();
    if (WEB.test(url)) window.open(url, '_blank', 'noopener');
  });
  private readonly options = buildElement(
    'div.attributes-options',
    propertyRow('Image Map', this.imageMap.el),
    propertyRow('URL', buildElement('span.attributes-url', this.url, this.openUrl)),
    buildElement('label.attributes-notes', 'Notes', this.notes),
  );
  private readonly content = buildElement(
    'div.attributes',
    this.overprints.map(({ box, label }) => buildElement('label.check-row', box, label)),
    buildElement(
      'div.attributes-toggles',
      toggles('Center point', this.center),
      toggles('Path direction', this.directions),
      toggles('Fill rule', this.rules),
    ),
    this.options,
  );

  override build(): void {
    this.el.append(this.empty, this.content);
    this.editText(this.url, 'url', 'URL', 'https://');
    this.editText(this.notes, 'notes', 'Notes', 'Notes about this object');
  }

  override update(): void {
    const { editor } = this;
    const top = editor ? topSelected(editor) : [];
    this.empty.hidden = top.length > 0;
    this.content.hidden = !top.length;
    if (!editor || !top.length) return;
    const targets = paintTargets(editor);
    for (const { box, key, paint } of this.overprints) {
      // With 2 of 3 targets overprinting, the box is unticked and indeterminate. Without targets,
      // 0 would equal the length, so `ticked > 0` keeps the box from being ticked.
      const ticked = targets.filter(node => node[key]).length;
      box.checked = ticked > 0 && ticked === targets.length;
      box.indeterminate = ticked > 0 && ticked < targets.length;
      // The top objects are tested too, because a group can have an added stroke while its members
      // have none.
      box.disabled = ![...targets, ...top].some(node => isPaintedWith(node, paint));
    }
    press(this.center, commonValue(top.map(node => attributeOf(node, 'showCenter'))));
    const paths = selectedPathNodes(editor);
    // Compound paths are split into their members, and `?? []` drops those without a direction. A
    // ring with parts `cw` and `ccw` has no common value, so neither button is pressed. If no
    // directions remain, both are disabled.
    const directions = paths
      .flatMap(path => partsOf(editor.doc, path))
      .flatMap(each => pathDirection(each) ?? []);
    press(this.directions, commonValue(directions), !directions.length);
    press(this.rules, commonValue(paths.map(fillRuleOfNode)), !paths.length);
    const map = commonValue(top.map(node => attributeOf(node, 'imageMap')));
    // Mixed values have no entry of their own in the field and show as None.
    this.imageMap.set(map === 'rect' || map === 'polygon' ? map : 'none');
    for (const field of [this.url, this.notes]) this.showText(field, top);
    // Must come after `showText`, which may just have replaced the URL.
    this.openUrl.disabled = !WEB.test(this.url.value.trim());
    this.options.hidden = !this.app.prefs.get('attributesShowOptions');
  }

  override menu(): MenuSpec[] {
    return [this.optionsEntry('attributesShowOptions'), '-', 'color.overprintBlack'];
  }

  /**
   * Returns a checkbox together with what `update` needs to set it. Unlike `set`, it writes to the
   * paint targets, each extended by `paintedAlike`.
   */
  private overprintBox(key: 'overprintFill' | 'overprintStroke', paint: 'fill' | 'stroke', label: string) {
    const box: HTMLInputElement = buildElement('input', {
      type: 'checkbox',
      onchange: () => {
        const { editor } = this;
        const nodes = editor && paintTargets(editor).flatMap(node => paintedAlike(editor.doc, node));
        if (nodes) setObjectAttribute(editor.doc, nodes, key, box.checked, label);
        this.update();
      },
    });
    return { box, key, paint, label };
  }

  /**
   * The button isn't an on-off switch: clicking a pressed one asks for the same value again, and
   * the setters skip nodes that already have it.
   */
  private toggle<Value>(
    icon: string,
    label: string,
    value: Value,
    set: (value: Value) => void,
  ): Toggle<Value> {
    const choose = () => {
      set(value);
      this.update();
    };
    return { value, button: iconButton(icon, label, choose, { pressed: false }) };
  }

  /**
   * Index 3 is the `value` parameter of `setObjectAttribute`, so the compiler checks that the
   * value fits the key.
   */
  private set<K extends AttributeKey>(
    key: K,
    value: Parameters<typeof setObjectAttribute<K>>[3],
    label: string,
  ) {
    const { editor } = this;
    if (editor) setObjectAttribute(editor.doc, topSelected(editor), key, value, label);
  }

  private showCenter(value: boolean): void {
    this.set('showCenter', value, 'Show Center');
  }

  /**
   * `setPathDirection` needs a transaction around it, whereas `setFillRule` and
   * `setObjectAttribute` open their own.
   */
  private turn(direction: PathDirection): void {
    const { editor } = this;
    editor?.doc.transact('Reverse Path Direction', () =>
      setPathDirection(editor.doc, selectedPathNodes(editor), direction),
    );
  }

  private fill(rule: 'nonzero' | 'evenodd'): void {
    if (this.editor) setFillRule(this.editor, rule);
  }

  /**
   * Applies typed text to the objects that were selected when editing began: a click on another object
   * changes the selection before the field's change event.
   */
  private editText(
    field: HTMLInputElement | HTMLTextAreaElement,
    key: 'url' | 'notes',
    label: string,
    placeholder: string,
  ): void {
    // Each field has its own `begun`. It is null while the field isn't being edited or if there
    // was no editor on focus, and then `change` stores nothing.
    let begun: { editor: Editor; ids: readonly string[] } | null = null;
    // `showText` reads both entries: the key to look up, and the placeholder to restore after
    // "Mixed" has replaced it.
    field.dataset.attribute = key;
    field.dataset.placeholder = placeholder;
    field.addEventListener('focus', () => {
      begun = this.editor && { editor: this.editor, ids: this.editor.topSelection() };
    });
    field.addEventListener('input', () => {
      this.openUrl.disabled = !WEB.test(this.url.value.trim());
    });
    // The ids are resolved to nodes only now, so objects deleted during editing drop out. URLs
    // lose surrounding spaces, but notes are kept as typed.
    field.addEventListener('change', () => {
      if (!begun) return;
      const value = key === 'url' ? field.value.trim() : field.value;
      setObjectAttribute(begun.editor.doc, topSelected(begun.editor, begun.ids), key, value, label);
    });
    // Browsers fire `change` before `blur`, so the text is stored by the time `begun` is cleared.
    // The update then shows the current selection's text, which `showText` held back during
    // editing.
    field.addEventListener('blur', () => {
      begun = null;
      this.update();
    });
  }

  /**
   * Skips the focused field so that an update can't overwrite text being typed. `nodes` must not
   * be empty, which `update` ensures by returning early. Notes "A", "A" and "B" give an empty
   * field with the placeholder "Mixed", and leaving it untouched fires no `change`, so the three
   * notes survive.
   */
  private showText(field: HTMLInputElement | HTMLTextAreaElement, nodes: readonly Node[]): void {
    if (document.activeElement === field) return;
    const [text, ...others] = nodes.map(node => attributeOf(node, field.dataset.attribute as 'url'));
    const isMixed = others.some(other => other !== text);
    field.value = isMixed ? '' : text;
    field.placeholder = isMixed ? 'Mixed' : field.dataset.placeholder!;
  }
}

function toggles(label: string, all: readonly Toggle<unknown>[]): HTMLElement {
  return buildElement(
    'div.attributes-pair',
    { role: 'group', 'aria-label': label },
    all.map(({ button }) => button),
  );
}

/** Returns whether a node has a fill or stroke, including added ones and those of its group. */
function isPaintedWith(node: Node, paint: 'fill' | 'stroke'): boolean {
  return (
    !!node[paint] ||
    effectiveAppearance(node).some(item => item.type === paint && appearanceItemPaint(node, item))
  );
}

/**
 * Presses the button whose value is strictly equal to `chosen`. A disabled group shows none as
 * pressed, whatever was chosen.
 */
function press(all: readonly Toggle<unknown>[], chosen: unknown, isDisabled = false): void {
  for (const { value, button } of all) {
    button.setAttribute('aria-pressed', String(!isDisabled && value === chosen));
    button.disabled = isDisabled;
  }
}
