/*
 * Tests how the dock distributes panels between tabs, strip and flyout, and where the focus goes.
 * Stub panels with the ids of real ones stand in the usual order: two tabs, then five strip
 * buttons. The tests open panels by call or click and read visibility, focus and layout
 * afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openApp } from '../../../test/fixtures/open-app';
import type { App } from '../app/app';
import { Panel, type PanelClass } from '../panels/panel';

function panel(id: string, placement: 'dock' | 'strip' = 'strip'): PanelClass {
  return class extends Panel {
    static override readonly id = id;
    static override readonly title = id.toUpperCase();
    static override readonly icon = id === 'gradient' ? 'blend' : 'grid';
    static override readonly placement = placement;
    override build() {
      // The first two controls can't take the focus, one being inert and the other disabled.
      // Opening the panel has to skip them and reach the button.
      this.el.innerHTML = '<p inert><input></p><input disabled><button>Apply</button>';
    }
  };
}

let app: App;
beforeEach(async () => {
  await page.viewport(1200, 800);
  app = await openApp(({ panelClasses }) => {
    panelClasses.push(panel('properties', 'dock'), panel('layers', 'dock'));
    panelClasses.push(...['color', 'gradient', 'stroke', 'align', 'transform'].map(id => panel(id)));
  });
  app.newDocument();
});
afterEach(() => app.destroy());

const flyout = () => document.querySelector<HTMLElement>('.panel-flyout')!;
const stripButtons = () => [...app.dock.el.querySelectorAll<HTMLElement>('.panel-strip button')];
/**
 * Lists the panels in the order of registration, whatever order they were opened in.
 */
const visible = () => [...app.dock.panels.values()].filter(each => each.visible).map(({ id }) => id);

test('a tab is shown in the dock, which opens for it', () => {
  app.setDockOpen(false);
  app.dock.openPanel('layers');
  expect([app.dockOpen, flyout().hidden, app.dock.isOpen('layers'), app.prefs.get('dockTab')]).toEqual([
    true,
    true,
    true,
    'layers',
  ]);
  expect(visible()).toEqual(['layers']);
});

test('any other panel opens beside the strip, one at a time; Escape leads back to its button', async () => {
  stripButtons()[0].click();
  expect(flyout().textContent).toContain('COLOR');
  app.openPanel('stroke');
  expect(visible()).toEqual(['properties', 'stroke']);
  expect(document.activeElement?.textContent).toBe('Apply');
  await userEvent.keyboard('{Escape}');
  // Index 2 is the button of 'stroke', the panel that was just closed.
  expect([visible(), document.activeElement]).toEqual([['properties'], stripButtons()[2]]);
});

test('a layout keeps known panels, each in one place, and at least one tab', () => {
  const layouts = [
    { dock: ['color', 'layers', 'gone'], strip: ['layers', 'align', 'align'], active: 'layers' },
    { dock: ['color', 'align'], strip: [], active: 'gone' },
    { dock: [], strip: ['align', 'stroke'], active: 'stroke' },
  ].map(layout => {
    app.dock.setLayout(layout);
    return app.dock.getLayout();
  });
  // In the first layout the unknown 'gone' and the repeated 'align' disappear, and 'layers' stays
  // a tab because the dock wins. In the second, the tab asked for is unknown, so the first one is
  // shown. In the third, the empty dock keeps 'color', the first tab of the layout before.
  expect(layouts).toEqual([
    { dock: ['color', 'layers'], strip: ['align'], active: 'layers' },
    { dock: ['color', 'align'], strip: [], active: 'color' },
    { dock: ['color'], strip: ['align', 'stroke'], active: 'color' },
  ]);
  // None of the layouts lists 'properties', but it is still registered and opens in the flyout.
  app.openPanel('properties');
  expect([flyout().textContent, visible()]).toEqual(['PROPERTIESApply', ['properties', 'color']]);
});

test('without room a group becomes one button that shows the panel chosen last', () => {
  // Too low for five buttons, so the first three panels share one.
  app.root.style.height = '190px';
  app.dock.fitStrip();
  const stack = stripButtons()[0];
  expect(stripButtons().map(button => button.ariaLabel)).toEqual([
    'Color and Paint panels',
    'ALIGN',
    'TRANSFORM',
  ]);
  stack.click();
  [...document.querySelectorAll<HTMLElement>('[role="menuitemradio"]')][1].click();
  expect([visible(), stack.matches('.active')]).toEqual([['properties', 'gradient'], true]);
  const picture = stack.innerHTML;
  app.dock.closeFlyout();
  // Setting the same layout again rebuilds the strip, which must not lose the choice of
  // 'gradient'.
  app.dock.setLayout(app.dock.getLayout());
  expect(stripButtons()[0].innerHTML).toBe(picture);
});
