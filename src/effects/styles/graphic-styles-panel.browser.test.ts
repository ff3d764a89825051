/*
 * Drives the graphic styles panel inside a running app: mouse and keyboard events go to the real
 * list elements, menu entries are run by label, and results are read from the document and from
 * the ARIA state of the list. Each test starts from a fresh app with paths a and b selected.
 * Within a test the steps build on each other, so reordering them changes the expected picks and
 * counts.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import type { Editor } from '../../core/editor/editor';
import { installPaintPanels } from '../../paint/install';
import type { App } from '../../shell/app/app';
import { menuItems } from '../../shell/commands/menu-items';
import type { MenuItem } from '../../shell/commands/menu-types';
import { installVectorEffects } from '../install';
import { installAppearance } from '../install-appearance';
import { graphicStylesOf } from './graphic-styles';

let app: App;
let editor: Editor;

beforeEach(async () => {
  app = await openApp(each => {
    installPaintPanels(each);
    installAppearance(each);
    installVectorEffects(each);
  });
  editor = app.addDocument(drawing(rectPath('a', 0, 0, 90, 90), rectPath('b', 0, 0, 50, 50)));
  editor.select(['a', 'b']);
  app.openPanel('graphicStyles');
  // Waits until a known item is listed, since item() hides a missing one behind its non-null
  // assertion. The function returned below is Vitest's cleanup for this setup.
  await vi.waitUntil(() => item('Haze'));
  return () => app.destroy();
});

const node = (id = 'a') => editor.doc.get(id)!;
const items = () => [...document.querySelectorAll<HTMLElement>('.style-list > .style-item')];
const item = (name: string) => items().find(each => each.ariaLabel === name)!;
const picked = () => items().flatMap(each => (each.ariaSelected === 'true' ? each.ariaLabel! : []));
const names = () => graphicStylesOf(editor.doc).map(({ name }) => name);
const click = (name: string, keys: MouseEventInit = {}) =>
  item(name).dispatchEvent(new MouseEvent('click', { bubbles: true, ...keys }));
const key = (name: string) =>
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true }));
function choose(
  label: string,
  among = menuItems(app, app.dock.panels.get('graphicStyles')!.menu()),
): unknown {
  return among.find((each: MenuItem) => each.label === label)!.run!(app);
}

it('gives a style to what is selected, and selects several to work with', async () => {
  click('Soft Shadow');
  expect([node().graphicStyle, node('b').graphicStyle, picked()]).toEqual([
    'gs-soft-shadow',
    'gs-soft-shadow',
    ['Soft Shadow'],
  ]);
  // Alt adds the look instead of replacing it: the shadow stays, the blur follows it, and the link
  // to Soft Shadow is gone.
  click('Haze', { altKey: true });
  expect(node().effects).toMatchObject([{ type: 'dropShadow' }, { type: 'blur' }]);
  expect(node().graphicStyle).toBeUndefined();
  click('Neon Glow', { ctrlKey: true });
  // Picked names come in list order, not in the order of the clicks.
  expect(picked()).toEqual(['Neon Glow', 'Haze']);
  choose('Merge Graphic Styles');
  await pressInDialog('OK');
  await expect.poll(picked).toEqual(['Neon Glow + Haze']);
  // The merged style has become the anchor, so Shift picks everything from it back to Haze.
  click('Haze', { shiftKey: true });
  expect(picked()).toEqual(['Haze', 'Paper Cutout', 'Neon Glow + Haze']);
  key('Home');
  key('ArrowRight');
  expect(document.activeElement).toBe(item('Soft Shadow'));
  // Delete acts on the three picked styles, not on the focused one: of eight defaults plus the
  // merged style, 9 - 3 = 6 remain.
  key('Delete');
  await pressInDialog('Delete');
  await expect.poll(names).toHaveLength(6);
  expect(picked()).toEqual([]);
});

it('makes styles of what is selected and gets others from libraries', async () => {
  choose('New Graphic Style...');
  await vi.waitUntil(topDialog);
  await pressInDialog('OK');
  await expect.poll(picked).toEqual(['Graphic Style 9']);
  expect(node().graphicStyle).toBe(graphicStylesOf(editor.doc)[8].id);
  const libraries = menuItems(app, app.menuSources.get('graphicStyleLibraries')!(app)!);
  // Taking Heavy Rule a second time adds no second copy, which leaves 8 defaults + 1 new style + 1
  // from the library = 10.
  for (let i = 0; i < 2; i++) {
    choose('Outlines', libraries);
    const style = await vi.waitUntil(() =>
      document.querySelector<HTMLElement>('.popover [aria-label="Heavy Rule"]'),
    );
    style.click();
    await expect.poll(picked).toEqual(['Heavy Rule']);
  }
  expect(node('b').strokeWidth).toBe(6);
  expect(names()).toHaveLength(10);
});
