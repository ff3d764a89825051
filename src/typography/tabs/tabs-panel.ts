import { declarePreferences } from '../../core/document/preferences';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { iconButton } from '../../shell/ui/small-controls';
import { TAB_ALIGNMENTS } from './tab-alignments';
import { TabEditing } from './tab-editing';
import { TabRuler } from './tab-ruler';
import '../panels/type-panels.css';
import './tabs-panel.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** Whether tab stops snap to the ruler's ticks. */
    tabsSnap: boolean;
    /** Whether a second ruler is shown above the text. */
    tabsOnCanvas: boolean;
  }
}

declarePreferences({ tabsSnap: false, tabsOnCanvas: true });

type TabSwitch = 'tabsSnap' | 'tabsOnCanvas';

/** The distance of the ruler from the text, in pixels. */
const ABOVE_TEXT = 34;

/** Edits the tab stops and indents of paragraphs, on a ruler in the panel and one above the text. */
export class TabsPanel extends Panel {
  private readonly editing = new TabEditing(this.app, () => this.update());
  private readonly ruler = new TabRuler(this.editing, 'Tab ruler');
  private readonly canvasRuler = new TabRuler(this.editing, 'Tab ruler above the text', {
    hasTabStop: false,
  });
  private readonly alignment = segmentedControl('Tab alignment', TAB_ALIGNMENTS, 'left', align =>
    this.editing.setAlign(align),
  );
  private readonly snaps = iconButton('tab-snap', 'Snap to Ruler Ticks', () => this.flip('tabsSnap'), {
    pressed: false,
  });
  private readonly onCanvas = iconButton(
    'tab-magnet',
    'Show Ruler Above the Text',
    () => this.flip('tabsOnCanvas'),
    { pressed: true },
  );
  private readonly position = numberField({
    label: 'X',
    ariaLabel: 'Tab position',
    min: 0,
    onCommit: pos => {
      const { selected } = this.editing;
      if (selected !== null) this.editing.moveTab(selected, pos, { coalesce: 'tabs-position' });
    },
  });
  private readonly leader = textField('Leader', 8, 'None', text => this.editing.setLeader(text));
  private readonly decimal = textField('Align On', 1, '.', text => this.editing.setDecimal(text));
  private readonly note = buildElement('p.panel-note', { role: 'status' });
  private readonly body = buildElement(
    'div.type-controls',
    buildElement('div.tabs-bar', this.alignment.el, this.snaps, this.onCanvas),
    buildElement('div.tabs-track', this.ruler.el),
    buildElement('div.tabs-fields', this.position.el, this.leader.el, this.decimal.el),
  );

  override build(): void {
    const { app } = this;
    this.el.append(this.body, this.note);
    this.canvasRuler.el.classList.add('on-canvas');
    app.own(app.on('view', () => this.placeCanvasRuler()));
    app.own(() => this.canvasRuler.el.remove());
  }

  override update(): void {
    const { editing } = this;
    editing.follow();
    const { target, selectedStop, unit } = editing;
    this.body.inert = !target;
    this.ruler.el.hidden = !target;
    this.say(noteFor(editing));
    this.snaps.ariaPressed = String(this.app.prefs.get('tabsSnap'));
    this.onCanvas.ariaPressed = String(this.app.prefs.get('tabsOnCanvas'));
    this.alignment.set(selectedStop?.align ?? editing.newAlign);
    this.position.setUnit(unit);
    this.position.set(selectedStop?.pos ?? null);
    this.position.input.disabled = !selectedStop;
    this.leader.show(selectedStop?.leader ?? '', !selectedStop);
    const isDecimal = selectedStop?.align === 'decimal';
    this.decimal.show(isDecimal ? (selectedStop.decimal ?? '.') : '', !isDecimal);
    if (target) {
      editing.scale = Math.max(160, (this.el.clientWidth || 260) - 24) / target.width;
      this.ruler.render(editing.scale);
    }
    this.placeCanvasRuler();
  }

  override hidden(): void {
    super.hidden();
    this.placeCanvasRuler();
  }

  override menu(): MenuSpec[] {
    const { editing, app } = this;
    const { target, selected, stops } = editing;
    const hasStops = !!target && (stops.length > 0 || editing.isMixed);
    const toggle = (label: string, key: TabSwitch): MenuSpec => ({
      label,
      checked: app.prefs.get(key),
      run: () => this.flip(key),
    });
    return [
      { label: 'Add Tab', enabled: !!target, run: () => editing.addNextTab() },
      { label: 'Clear All', enabled: hasStops, run: () => editing.clearTabs() },
      {
        label: 'Delete Tab',
        enabled: selected !== null,
        run: () => selected !== null && editing.removeTab(selected),
      },
      { label: 'Repeat Tab', enabled: selected !== null, run: () => editing.repeatTab() },
      '-',
      { label: 'Reset Indents', enabled: !!target, run: () => editing.resetIndents() },
      '-',
      toggle('Snap to Ruler Ticks', 'tabsSnap'),
      toggle('Show Ruler Above the Text', 'tabsOnCanvas'),
    ];
  }

  private flip(key: TabSwitch): void {
    const { prefs } = this.app;
    prefs.set(key, !prefs.get(key));
    this.update();
  }

  private say(text: string): void {
    if (this.note.textContent !== text) this.note.textContent = text;
  }

  /** Shows the ruler above upright text, at the current zoom. */
  private placeCanvasRuler(): void {
    const { editor, app, canvasRuler } = this;
    const { target } = this.editing;
    const [a, b, c, d] = target?.node.transform ?? [0, 0, 0, 0];
    const isUpright = Math.abs(b) <= 1e-9 && Math.abs(c) <= 1e-9 && a > 0 && d > 0 && !editor?.view.rotation;
    const shows = this.visible && app.prefs.get('tabsOnCanvas') && isUpright;
    if (!editor || !target || target.top === null || !shows) {
      canvasRuler.el.remove();
      return;
    }
    const [, , , , e, f] = target.node.transform;
    const at = editor.view.toScreen(a * target.origin + e, d * target.top + f);
    canvasRuler.el.style.translate = `${Math.round(at.x)}px ${Math.round(at.y - ABOVE_TEXT)}px`;
    canvasRuler.render((editor.view.zoom * a) / target.scale);
    if (canvasRuler.el.parentElement !== app.canvasHost) app.canvasHost.append(canvasRuler.el);
  }
}

function noteFor({ target, isMixed }: TabEditing): string {
  if (!target) return 'Select type or click in text to set its tab stops.';
  if (isMixed) return 'The selected paragraphs have different tab stops; changes replace them all.';
  return target.vertical ? 'Stops are measured down the columns of vertical type.' : '';
}

/** Builds a short text field. Doesn't replace what the user is typing. */
function textField(label: string, maxLength: number, placeholder: string, onCommit: (text: string) => void) {
  const input: HTMLInputElement = buildElement('input.number-text', {
    type: 'text',
    maxLength,
    placeholder,
    autocomplete: 'off',
    spellcheck: 'false',
    onchange: () => onCommit(input.value),
    onkeydown: event => {
      event.stopPropagation();
      if (event.key === 'Enter') onCommit(input.value);
    },
  });
  return {
    el: buildElement('label.tabs-text', label, input),
    show(text: string, disabled: boolean): void {
      input.disabled = disabled;
      if (document.activeElement !== input) input.value = text;
    },
  };
}
