import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { type BrowserServer, chromium, type Page, type Request } from 'playwright';
import { expect, inject } from 'vitest';
import { launchOptions } from '../fixtures/launch';

/** Journeys that are under way at the same time don't find each other's files. */
export const home = inject('homes')[Number(process.env.VITEST_POOL_ID) - 1];

/** Somebody who sits in front of the program. Positions are in screen pixels of the canvas. */
export interface Person {
  page: Page;
  /** Runs a command through the menu bar, by the texts of menu, submenus and entry. */
  choose(...path: string[]): Promise<void>;
  /** Opens a panel through the Window menu, or closes it; its button may stand in a menu of the strip. */
  panel(name: string): Promise<void>;
  drag(x0: number, y0: number, x1: number, y1: number): Promise<void>;
  click(x: number, y: number, clickCount?: number): Promise<void>;
  press(...keys: string[]): Promise<void>;
  /** Presses a button of the topmost dialog. */
  answer(button: string): Promise<void>;
  /** Waits until the canvas no longer changes, and answers its picture. */
  picture(): Promise<string>;
  /** Saves the document, under a name when it has none yet. */
  save(name: string): Promise<void>;
  /** Waits until the window's title names a document, with a star when it has unsaved work. */
  shows(document: string): Promise<unknown>;
  /** Opens a saved document from the start screen of a page that is loaded anew. */
  reopen(name: string): Promise<void>;
  /** Opens the program once more, in another window of the same browser. */
  openWindow(): Promise<Person>;
  leave(): Promise<void>;
  /** The browser dies while the page, with unsaved work, is in the background. */
  crash(): Promise<void>;
}

/** Milliseconds after which a second click at the same place no longer makes a double click. */
const NO_DOUBLE_CLICK = 500;

const DESK = { viewport: { width: 1440, height: 900 } };
const PHONE = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true };

/** Opens the program in a fresh browser: in a large window with a mouse, or on a phone. */
export async function sitDown(place: 'desk' | 'phone' = 'desk'): Promise<Person> {
  const server = await chromium.launchServer(launchOptions);
  const browser = await chromium.connect(server.wsEndpoint());
  const localStorage = [{ name: 'tessary:host-secret', value: home.secret }];
  const storageState = { cookies: [], origins: [{ origin: new URL(home.address).origin, localStorage }] };
  const context = await browser.newContext({ ...(place === 'phone' ? PHONE : DESK), storageState });
  const person = await personAt(await context.newPage(), server);
  return place === 'phone' ? withFingers(person) : person;
}

/** The same by touch, and with the menus where a phone has them. */
async function withFingers(person: Person): Promise<Person> {
  const { page } = person;
  const screen = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints });
  const onScreen = async (x: number, y: number) => {
    const box = (await page.getByRole('application').boundingBox())!;
    return { x: box.x + x, y: box.y + y };
  };
  return {
    ...person,
    async choose(...path) {
      await page.getByRole('button', { name: 'Menu', exact: true }).tap();
      for (const label of path) {
        const entries = page.getByRole('menu').last().locator('[role^=menuitem]');
        await entries
          .filter({ hasText: startingWith(label) })
          .first()
          .tap();
      }
    },
    async drag(x0, y0, x1, y1) {
      await touch('touchStart', await onScreen(x0, y0));
      for (const part of [0.25, 0.5, 0.75, 1])
        await touch('touchMove', await onScreen(x0 + (x1 - x0) * part, y0 + (y1 - y0) * part));
      await touch('touchEnd');
    },
    async click(x, y) {
      const at = await onScreen(x, y);
      await page.touchscreen.tap(at.x, at.y);
    },
  };
}

async function personAt(page: Page, server: BrowserServer): Promise<Person> {
  /** Where the copies of unsaved work are. */
  const copies = join(home.folder, 'AppData/Tessary/recovery');
  page.on('pageerror', error => {
    throw error;
  });
  // Fonts and other late things on which a picture depends.
  const awaited = new Set<Request>();
  page.on('request', request => awaited.add(request));
  for (const end of ['requestfinished', 'requestfailed'] as const)
    page.on(end as 'requestfinished', request => awaited.delete(request));
  const load = async () => {
    await page.goto(home.address);
    await page.locator('#app[aria-busy=false]').waitFor();
  };
  const onCanvas = async (x: number, y: number): Promise<[number, number]> => {
    const box = await page.getByRole('application').boundingBox();
    if (!box) throw new Error('There is no canvas');
    return [box.x + x, box.y + y];
  };
  // A person sees what a press has done before the next one, however fast the machine is.
  const lookUp = () => page.evaluate(() => new Promise(requestAnimationFrame));
  let lastClick = '';
  const shows = (name: string) =>
    page.waitForFunction(title => document.title === title, `${name} - Tessary`);

  const choose: Person['choose'] = async (menu, ...path) => {
    await page.getByRole('menubar').getByRole('menuitem', { name: menu, exact: true }).click();
    for (const label of path) {
      const entries = page.getByRole('menu').last().locator('[role^=menuitem]');
      await entries
        .filter({ hasText: startingWith(label) })
        .first()
        .click();
    }
  };

  await load();
  return {
    page,
    shows,
    choose,
    async panel(name) {
      const panel = page.getByRole('dialog', { name, exact: true });
      if (await panel.isVisible()) await panel.getByRole('button', { name: 'Close panel' }).click();
      else await choose('Window', name);
    },
    async drag(x0, y0, x1, y1) {
      await page.mouse.move(...(await onCanvas(x0, y0)));
      await page.mouse.down();
      await page.mouse.move(...(await onCanvas((x0 + x1) / 2, (y0 + y1) / 2)), { steps: 4 });
      await page.mouse.move(...(await onCanvas(x1, y1)), { steps: 4 });
      await page.mouse.up();
      await lookUp();
    },
    async click(x, y, clickCount = 1) {
      if (lastClick === `${x},${y}`) await page.waitForTimeout(NO_DOUBLE_CLICK);
      lastClick = `${x},${y}`;
      await page.mouse.click(...(await onCanvas(x, y)), { clickCount });
      await lookUp();
    },
    async press(...keys) {
      for (const key of keys) await page.keyboard.press(key);
      await lookUp();
    },
    answer: button =>
      page.getByRole('dialog').last().getByRole('button', { name: button, exact: true }).click(),
    async picture() {
      const look = () =>
        page.evaluate(async () => {
          // What waits for the next frame is drawn by the second one.
          for (const _ of 'ab') await new Promise(requestAnimationFrame);
          // Documents out of sight have canvases, too.
          const canvases = [...document.querySelectorAll<HTMLCanvasElement>('.canvas-art')];
          return canvases.find(canvas => canvas.checkVisibility())!.toDataURL();
        });
      let last = '';
      const isAtRest = async () => {
        const before = last;
        last = await look();
        return last === before && !awaited.size;
      };
      await expect.poll(isAtRest, { interval: 300 }).toBe(true);
      return last;
    },
    async save(name) {
      const isNew = !(await page.title()).startsWith(`${name}.tessary`);
      await page.keyboard.press('Control+s');
      if (isNew) {
        await page.getByLabel('File name').fill(name);
        await page.keyboard.press('Enter');
      }
      await shows(`${name}.tessary`);
    },
    async reopen(name) {
      await load();
      const file = page.getByRole('listitem').filter({ hasText: `${name}.tessary` });
      await file.last().getByRole('button').first().click();
      await shows(`${name}.tessary`);
    },
    openWindow: async () => personAt(await page.context().newPage(), server),
    async leave() {
      await server.close();
      // The next one, or the same one again, isn't asked about work that nobody saved here, nor about replacing files.
      for (const left of [copies, join(home.folder, 'Documents/Tessary')])
        await rm(left, { recursive: true, force: true });
    },
    async crash() {
      // An earlier copy lacks the last strokes. Without it, all unsaved work is put aside again.
      await rm(copies, { recursive: true, force: true });
      // The page goes into the background, which is when unsaved work is put aside, and is never seen again.
      await page.evaluate(() => {
        Object.defineProperty(document, 'visibilityState', { value: 'hidden' });
        document.dispatchEvent(new Event('visibilitychange'));
      });
      await expect.poll(() => readdir(copies).catch(() => [])).toHaveLength(2);
      await server.kill();
    },
  };
}

const startingWith = (text: string) => new RegExp(`^${text.replaceAll('.', '\\.')}`);
