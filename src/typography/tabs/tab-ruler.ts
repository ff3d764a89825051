import { formatLength, UNITS } from '../../core/document/units';
import { onStepEnd } from '../../editing/operations/held-step';
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';
import { icon } from '../../shell/ui/icons';
import { svgElement } from '../../shell/ui/svg-element';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import { TAB_ALIGNMENTS } from './tab-alignments';
import type { IndentKind, TabEditing } from './tab-editing';
import { rulerSteps, toThousandths } from './tab-stops';
import './tabs-panel.css';

const MOST_TICKS = 2000;
const STRIP = 16;
/** Space for a label to the right of its tick. */
const LABEL_ROOM = 24;
/** Stops dragged this far from the ruler are removed, in pixels. */
const REMOVE_DISTANCE = 36;

const IN_PLACE = { preventScroll: true };

/** A ruler with the stops and indents of paragraphs, which can be moved by pointer and keyboard. */
export class TabRuler {
  readonly el: HTMLElement;
  private readonly editing: TabEditing;
  private readonly hasTabStop: boolean;
  private readonly ticks = buildElement('div.tab-ticks');
  private readonly indents: Record<IndentKind, HTMLButtonElement>;
  private tabs: HTMLButtonElement[] = [];
  private scale = 1;
  private drawn = '';

  /**
   * `hasTabStop` is false for a ruler that can extend beyond the window: focusing it by Tab could scroll the
   * page.
   */
  constructor(editing: TabEditing, label: string, { hasTabStop = true } = {}) {
    this.editing = editing;
    this.hasTabStop = hasTabStop;
    this.indents = { first: this.indentMarker('first'), left: this.indentMarker('left') };
    this.el = buildElement(
      'div.tab-ruler',
      {
        role: 'group',
        'aria-label': label,
        onpointerdown: event => this.onPress(event),
        onkeydown: event => this.hasTabStop && stepFocus(event, this.markers, { ArrowDown: 1, ArrowUp: -1 }),
      },
      this.ticks,
      this.indents.left,
      this.indents.first,
    );
  }

  /** Draws the ruler. `scale` is in pixels per point. */
  render(scale: number): void {
    const { target, stops, selected, indents, unit } = this.editing;
    if (!target) return;
    this.scale = scale;
    // The clicked marker receives arrow and delete keys, unless text is being edited.
    this.el.toggleAttribute('data-keeps-keys', !this.editing.isWriting);
    const width = Math.max(1, target.width * scale);
    this.el.style.width = `${width}px`;
    const key = `${width} ${scale} ${unit}`;
    if (key !== this.drawn) this.ticks.replaceChildren(drawTicks(width, scale, unit));
    this.drawn = key;

    const place = (marker: HTMLElement, pos: number, label: string): void => {
      marker.style.left = `${pos * scale}px`;
      marker.ariaLabel = label;
    };
    const said = (pos: number) => formatLength(pos, unit);
    const firstLine = indents.left + indents.first;
    place(this.indents.first, firstLine, `First-line indent: ${said(firstLine)}`);
    place(this.indents.left, indents.left, `Left indent: ${said(indents.left)}`);

    while (this.tabs.length > stops.length) this.tabs.pop()!.remove();
    while (this.tabs.length < stops.length) this.el.append(this.addMarker());
    stops.forEach(({ pos, align = 'left', leader }, i) => {
      const marker = this.tabs[i];
      const { short, icon: iconName } = TAB_ALIGNMENTS.find(({ value }) => value === align)!;
      place(marker, pos, `${short} tab at ${said(pos)}${leader ? `, leader ${leader}` : ''}`);
      marker.ariaPressed = String(i === selected);
      if (marker.dataset.align !== align) marker.replaceChildren(icon(iconName, 14));
      marker.dataset.align = align;
    });
    const { markers, tabs } = this;
    const focused = markers.find(marker => marker === document.activeElement);
    const stop = focused ?? tabs[selected ?? -1] ?? this.indents.first;
    setTabStop(markers, this.hasTabStop ? stop : undefined);
  }

  private get markers(): HTMLButtonElement[] {
    return [this.indents.first, this.indents.left, ...this.tabs];
  }

  /** Converts a screen position to a position on the ruler, in points. */
  posAt(clientX: number): number {
    return (clientX - this.el.getBoundingClientRect().left) / this.scale;
  }

  private onPress(event: PointerEvent): void {
    event.stopPropagation();
    if (event.button !== 0) return;
    // The default action would take the focus away from the marker.
    event.preventDefault();
    const { editing } = this;
    const marker = (event.target as Element).closest('button');
    marker?.focus(IN_PLACE);
    const kind = (['first', 'left'] as const).find(each => this.indents[each] === marker);
    const pos = editing.snap(this.posAt(event.clientX));
    if (kind) {
      const coalesce = `tabs-indent-${Date.now()}`;
      followPointer(this.el, event, ({ clientX }) =>
        editing.moveIndent(kind, editing.snap(this.posAt(clientX)), { coalesce }),
      );
      return;
    }
    // Adding and dragging a stop is one undo step.
    const coalesce = `tabs-drag-${Date.now()}`;
    const pressed = marker ? this.tabs.indexOf(marker) : -1;
    let index = pressed;
    let leaves = false;
    followPointer(
      this.el,
      event,
      ({ clientX, clientY }) => {
        const { top, height } = this.el.getBoundingClientRect();
        leaves = Math.abs(clientY - top - height / 2) > REMOVE_DISTANCE;
        this.el.classList.toggle('removes', leaves);
        if (!leaves) index = editing.moveTab(index, editing.snap(this.posAt(clientX)), { coalesce });
      },
      () => this.el.classList.remove('removes'),
    );
    onStepEnd(() => leaves && editing.removeTab(index, { coalesce }));
    if (pressed >= 0) editing.select(pressed);
    else index = editing.addTab(pos, { coalesce });
    if (pressed < 0) this.tabs[index]?.focus(IN_PLACE);
  }

  private addMarker(): HTMLButtonElement {
    const marker: HTMLButtonElement = buildElement('button.tab-marker', {
      type: 'button',
      onfocus: () => {
        const index = this.tabs.indexOf(marker);
        if (index !== this.editing.selected) this.editing.select(index);
      },
      onkeydown: event => {
        const { editing } = this;
        const index = this.tabs.indexOf(marker);
        const step = this.keyStep(event);
        if (step) {
          const to = editing.moveTab(index, editing.stops[index].pos + step, { coalesce: 'tabs-nudge' });
          this.tabs[to]?.focus(IN_PLACE);
        } else if (event.key === 'Delete' || event.key === 'Backspace') {
          editing.removeTab(index);
          (this.tabs[Math.min(index, this.tabs.length - 1)] ?? this.indents.left).focus(IN_PLACE);
        } else return;
        event.preventDefault();
        event.stopPropagation();
      },
    });
    this.tabs.push(marker);
    return marker;
  }

  private indentMarker(kind: IndentKind): HTMLButtonElement {
    return buildElement(`button.indent-marker.${kind}`, {
      type: 'button',
      onkeydown: event => {
        const { left, first } = this.editing.indents;
        const step = this.keyStep(event);
        const isDelete = event.key === 'Delete' || event.key === 'Backspace';
        if (!step && !isDelete) return;
        event.preventDefault();
        // The keys must not also change the text.
        event.stopPropagation();
        if (!step) return;
        const pos = kind === 'left' ? left : left + first;
        this.editing.moveIndent(kind, pos + step, { coalesce: `tabs-nudge-${kind}` });
      },
    });
  }

  /** Returns the distance for an arrow key: one document unit, or ten with Shift. */
  private keyStep({ key, shiftKey }: KeyboardEvent): number {
    const direction = key === 'ArrowRight' ? 1 : key === 'ArrowLeft' ? -1 : 0;
    return direction * (UNITS[this.editing.unit]?.factor ?? 1) * (shiftKey ? 10 : 1);
  }
}

function drawTicks(width: number, scale: number, unit: string): SVGElement {
  const { label, minor } = rulerSteps(scale, unit);
  const isWhole = (value: number) => Math.abs(value - Math.round(value)) < 1e-6;
  const texts: SVGElement[] = [];
  let d = '';
  for (let i = 0; i < MOST_TICKS && i * minor * scale <= width; i++) {
    const pos = i * minor;
    const x = Math.round(pos * scale) + 0.5;
    const isMajor = isWhole(pos / label);
    d += `M${x} ${isMajor ? 0 : isWhole((2 * pos) / label) ? 7 : 11}V${STRIP}`;
    if (!isMajor || i === 0 || x + LABEL_ROOM > width) continue;
    const text = svgElement('text', { x: x + 2, y: 8 });
    text.textContent = String(toThousandths(pos / (UNITS[unit]?.factor ?? 1)));
    texts.push(text);
  }
  const size = { width: Math.ceil(width) + 1, height: STRIP, 'aria-hidden': 'true' };
  return svgElement('svg', size, svgElement('path', { d }), ...texts);
}
