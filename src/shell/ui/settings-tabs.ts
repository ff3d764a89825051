import { randomToken } from '../../base/random';
import { buildElement } from './build-element';
import { setTabStop, stepFocus } from './tab-stop';
import './settings-tabs.css';

export interface SettingsTabs {
  el: HTMLElement;
  show(title: string): void;
  /**
   * Hides a page or makes it available again. If the current page is hidden, the first one is shown instead.
   */
  hide(title: string, hidden: boolean): void;
}

export interface SettingsPage {
  title: string;
  content: readonly HTMLElement[];
}

/** Creates the tabs of a large dialog. The first page is shown initially. */
export function settingsTabs(label: string, pages: readonly SettingsPage[]): SettingsTabs {
  const id = randomToken();
  const panels = pages.map(({ title, content }, i) =>
    buildElement(
      'div.settings-page',
      { id: `page-${id}-${i}`, role: 'tabpanel', 'aria-label': title },
      content,
    ),
  );
  const tabs = pages.map(({ title }, i) =>
    buildElement(
      'button.settings-tab',
      { type: 'button', role: 'tab', 'aria-controls': `page-${id}-${i}`, onclick: () => choose(i) },
      title,
    ),
  );
  const choose = (index: number): void => {
    setTabStop(tabs, tabs[index]);
    for (const [i, tab] of tabs.entries()) {
      tab.ariaSelected = String(i === index);
      panels[i].hidden = i !== index;
    }
    tabs[index].scrollIntoView({ block: 'nearest', inline: 'nearest' });
  };
  const list = buildElement(
    'div.settings-tab-list',
    {
      role: 'tablist',
      'aria-label': label,
      'aria-orientation': 'vertical',
      onkeydown: event => {
        const reachable = tabs.filter(tab => !tab.hidden);
        stepFocus(event, reachable, { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 });
        const focused = tabs.indexOf(document.activeElement as HTMLButtonElement);
        if (event.defaultPrevented && focused >= 0) choose(focused);
      },
    },
    tabs,
  );
  choose(0);
  const indexOf = (title: string) => pages.findIndex(page => page.title === title);
  return {
    el: buildElement('div.settings-tabs', list, buildElement('div.settings-pages', panels)),
    show: title => choose(indexOf(title)),
    hide(title, hidden) {
      const index = indexOf(title);
      tabs[index].hidden = hidden;
      if (hidden && !panels[index].hidden) choose(0);
    },
  };
}
