import { type Browser, chromium, type Page } from 'playwright';
import { inject } from 'vitest';

const executablePath = process.env.TESSARY_BROWSER || '/usr/bin/chromium';

/** Somebody who sits in front of the program. Positions are in screen pixels of the canvas. */
export interface Person {
  page: Page;
  /** Runs a command through the menu bar, by the texts of menu, submenus and entry. */
  choose(...path: string[]): Promise<void>;
  drag(x0: number, y0: number, x1: number, y1: number): Promise<void>;
  click(x: number, y: number): Promise<void>;
  press(...keys: string[]): Promise<void>;
  leave(): Promise<void>;
}

/** Opens the program in a fresh browser, 1,440 by 900 pixels unless told otherwise. */
export async function sitDown({ width = 1440, height = 900 } = {}): Promise<Person> {
  const browser: Browser = await chromium.launch({ executablePath });
  const page = await browser.newPage({ viewport: { width, height } });
  page.on('pageerror', error => {
    throw error;
  });
  await page.goto(inject('address'));
  await page.locator('#app[aria-busy=false]').waitFor();
  const onCanvas = async (x: number, y: number): Promise<[number, number]> => {
    const box = await page.getByRole('application').boundingBox();
    if (!box) throw new Error('There is no canvas');
    return [box.x + x, box.y + y];
  };
  return {
    page,
    async choose(menu, ...path) {
      await page.getByRole('menubar').getByRole('menuitem', { name: menu, exact: true }).click();
      for (const label of path) {
        await page.getByRole('menu').last().locator(`[role^=menuitem]:has-text("${label}")`).first().click();
      }
    },
    async drag(x0, y0, x1, y1) {
      await page.mouse.move(...(await onCanvas(x0, y0)));
      await page.mouse.down();
      await page.mouse.move(...(await onCanvas((x0 + x1) / 2, (y0 + y1) / 2)), { steps: 4 });
      await page.mouse.move(...(await onCanvas(x1, y1)), { steps: 4 });
      await page.mouse.up();
    },
    async click(x, y) {
      await page.mouse.click(...(await onCanvas(x, y)));
    },
    async press(...keys) {
      for (const key of keys) await page.keyboard.press(key);
    },
    leave: () => browser.close(),
  };
}
