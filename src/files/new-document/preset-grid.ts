import { buildElement } from '../../shell/ui/build-element';
import { type DocumentPreset, presetKey, presetSizeLabel } from './new-document-settings';

const LONGER_SIDE = 56;
const SHORTEST_SIDE = 6;

export interface PresetGrid {
  el: HTMLElement;
  /** Shows other presets; the one with this key is marked. */
  show(presets: readonly DocumentPreset[], emptyText: string, selectedKey: string | null): void;
  focus(): boolean;
}

/** Cards to choose a preset from, with the arrow keys too. `onSelect` learns of a choice, `onCreate` of a double click. */
export function presetGrid(onSelect: (preset: DocumentPreset) => void, onCreate: () => unknown): PresetGrid {
  let shown: readonly DocumentPreset[] = [];
  const cards = () => [...el.querySelectorAll<HTMLElement>('.preset-card')];
  const mark = (selected: number) => {
    for (const [i, card] of cards().entries()) {
      card.setAttribute('aria-selected', String(i === selected));
      card.tabIndex = i === Math.max(0, selected) ? 0 : -1;
    }
  };
  const select = (index: number) => {
    mark(index);
    cards()[index].focus();
    onSelect(shown[index]);
  };
  const onkeydown = (event: KeyboardEvent) => {
    const all = cards();
    const from = all.indexOf(event.target as HTMLElement);
    const columns = all.filter(card => card.offsetTop === all[0].offsetTop).length;
    const to = {
      ArrowRight: from + 1,
      ArrowLeft: from - 1,
      ArrowDown: from + columns,
      ArrowUp: from - columns,
      Home: 0,
      End: all.length - 1,
      ' ': from,
    }[event.key];
    if (from < 0 || to === undefined) return;
    event.preventDefault();
    if (all[to]) select(to);
  };
  const el = buildElement('div.preset-grid', { onkeydown });

  const cardOf = (preset: DocumentPreset, index: number) => {
    const scale = LONGER_SIDE / Math.max(preset.width, preset.height);
    const side = (points: number) => `${Math.max(SHORTEST_SIDE, Math.round(points * scale))}px`;
    return buildElement(
      'div.preset-card',
      { role: 'option', onclick: () => select(index), ondblclick: onCreate },
      buildElement(
        'span.preset-thumb',
        buildElement('span.preset-page', {
          style: { width: side(preset.width), height: side(preset.height) },
        }),
      ),
      buildElement('span.preset-name', preset.name),
      buildElement('span.preset-size', presetSizeLabel(preset)),
    );
  };
  return {
    el,
    show(presets, emptyText, selectedKey) {
      shown = presets;
      const content = presets.length ? presets.map(cardOf) : [buildElement('p.preset-empty', emptyText)];
      el.replaceChildren(...content);
      if (presets.length) el.setAttribute('role', 'listbox');
      else el.removeAttribute('role');
      el.setAttribute('aria-label', 'Presets');
      mark(presets.findIndex(preset => presetKey(preset) === selectedKey));
    },
    focus() {
      const card = cards().find(each => each.tabIndex === 0);
      card?.focus();
      return !!card;
    },
  };
}
