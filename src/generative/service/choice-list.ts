import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { setTabStop } from '../../shell/ui/tab-stop';
import './choice-list.css';

export interface Choice {
  /** The accessible name. */
  name: string;
  content: ElementChild;
}

export interface ChoiceList {
  el: HTMLElement;
  /** The index of the chosen item, or else -1. */
  readonly chosen: number;
  /** Replaces the items and clears the choice. */
  show(choices: readonly Choice[]): void;
  choose(index: number): void;
}

/** A list of results in which one can be chosen, by click or arrow keys. */
export function choiceList(label: string, onChoose: (index: number) => void): ChoiceList {
  let chosen = -1;
  const buttons = () => [...list.el.children] as HTMLButtonElement[];
  const mark = () => {
    for (const [i, button] of buttons().entries()) button.setAttribute('aria-checked', String(i === chosen));
    setTabStop(buttons(), buttons()[Math.max(0, chosen)]);
  };
  const list: ChoiceList = {
    el: buildElement('div.choice-list', {
      role: 'radiogroup',
      'aria-label': label,
      onkeydown: event => {
        const step = STEPS[event.key];
        const all = buttons();
        if (!step || !all.length) return;
        event.preventDefault();
        event.stopPropagation();
        list.choose((Math.max(0, chosen) + step + all.length) % all.length);
        buttons()[chosen].focus();
      },
    }),
    get chosen() {
      return chosen;
    },
    show(choices) {
      chosen = -1;
      list.el.replaceChildren(
        ...choices.map(({ name, content }, i) =>
          buildElement(
            'button.choice',
            { type: 'button', role: 'radio', 'aria-label': name, onclick: () => list.choose(i) },
            content,
          ),
        ),
      );
      mark();
    },
    choose(index) {
      chosen = index;
      mark();
      onChoose(index);
    },
  };
  return list;
}

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };
