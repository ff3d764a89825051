/*
 * Shows one page of a dialog at a time, beside a vertical list of tabs. Tabs and panels are
 * parallel arrays that share an index, and clicks, arrow keys and outside calls all end in the
 * same function, which updates the tab stop, the selected state and the visible panel together.
 */
import { randomToken } from '../../base/random';
import { buildElement } from '../../shell/ui/build-element';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import './settings.css';

export interface SettingsTabs {
  el: HTMLElement;
  /** Brings a page to the front. */
  show(title: string): void;
}

/** The pages of a large dialog, one of which is in view; the first at the start. */
export function settingsTabs(
  label: string,
  pages: readonly { title: string; content: readonly HTMLElement[] }[],
): SettingsTabs {
  // Keeps the panel ids distinct when several sets of tabs are in the document, since
  // aria-controls refers to them.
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
  };
  const list = buildElement(
    'div.settings-tab-list',
    {
      role: 'tablist',
      'aria-label': label,
      'aria-orientation': 'vertical',
      onkeydown: event => {
        stepFocus(event, tabs, { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 });
        const focused = tabs.indexOf(document.activeElement as HTMLButtonElement);
        // The page follows the focus, but only for keys whose default action was prevented, so
        // other keys don't switch pages.
        if (event.defaultPrevented && focused >= 0) choose(focused);
      },
    },
    tabs,
  );
  // No panel is hidden until this call.
  choose(0);
  return {
    el: buildElement('div.settings-tabs', list, buildElement('div.settings-pages', panels)),
    show: title => choose(pages.findIndex(page => page.title === title)),
  };
}
