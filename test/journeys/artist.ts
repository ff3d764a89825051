import type { Locator } from 'playwright';
import { type Person, sitDown } from './person';

export type Point = readonly [x: number, y: number];

/** Six hex digits, a gradient or nothing. */
export type Paint = string | Gradient | null;

export interface Gradient {
  type?: 'Linear' | 'Radial';
  angle?: number;
  /** Color, location and opacity of each stop, the latter two in percent: "ff8800 0, 0088ff 100 50". */
  stops: string;
}

/**
 * Somebody who draws for a living: knows the tools and the panels, and measures in a unit of the document. Lists of
 * points are written "x,y x,y". With Snap to Grid on, whatever is drawn stands exactly there, wherever the window
 * shows it.
 */
export interface Artist extends Person {
  /** Makes a document for the web, whose dialog is filled in by labels, and draws in it from pixel to pixel. */
  startForWeb(name: string, fields: Record<string, string>): Promise<void>;
  /** Shows the artwork, whose middle is given, at a percentage of its size. */
  look(percent: number, middle: string): Promise<void>;
  /** Where a point of the document stands on the canvas. */
  seen(point: Point): [number, number];
  /** Shows a grid and has all that is drawn stand on it. */
  snapToGrid(every: string, subdivisions?: string): Promise<void>;
  /** Draws with the tool in hand through all points. */
  sweep(points: string): Promise<void>;
  /** Drags a tool, which is taken by its key, from one point to another. */
  pull(tool: string, points: string): Promise<void>;
  /** Draws a rectangle, or what another tool draws, and paints it. */
  box(points: string, fill: Paint, tool?: string): Promise<void>;
  /** Draws with the Pen from corner to corner; `closed` comes back to the first one. */
  pen(points: string, closed?: boolean): Promise<void>;
  fill(paint: Paint): Promise<void>;
  stroke(color: string | null, weight?: string): Promise<void>;
  /** Types values into named fields of the Properties panel. */
  set(fields: Record<string, string>): Promise<void>;
  /** Takes letters for all that is written from now on. */
  letters(font: string, size: number): Promise<void>;
  /**
   * Writes a line whose reference point, as chosen in the Properties panel, is given; with a second point a
   * paragraph between the two. The line begins with a click on a free place, if its own isn't one.
   */
  write(text: string, corners: string, free?: string): Promise<void>;
}

const UNITS = { pt: 1, mm: 72 / 25.4 };

export const points = (text: string): Point[] =>
  text.split(' ').map(pair => pair.split(',').map(Number) as [number, number]);

export async function takeSeat(unit: keyof typeof UNITS = 'pt'): Promise<Artist> {
  const person = await sitDown();
  const { page, press, choose } = person;
  // A bar below the selection is for those who look for a command. Here the next stroke may begin there.
  await choose('Window', 'Task Bar');
  const properties = page.getByRole('tabpanel', { name: 'Properties' });
  const canvas = { width: 0, height: 0 };
  let scale = 1;
  let center: Point = [0, 0];

  const seen = ([x, y]: Point): [number, number] => [
    canvas.width / 2 + (x - center[0]) * scale,
    canvas.height / 2 + (y - center[1]) * scale,
  ];
  const enter = async (panel: Locator, label: string, value: string): Promise<void> => {
    const field = panel.getByRole('textbox', { name: label, exact: true }).filter({ visible: true });
    await field.fill(value);
    await field.press('Enter');
    await field.press('Escape');
  };
  /** Answers the popover that asks for a color. */
  const giveColor = async (hex: string | null): Promise<void> => {
    const popover = page.locator('.popover');
    if (hex) {
      await popover.getByLabel(/hex value$/).fill(hex);
      await popover.getByLabel(/hex value$/).press('Enter');
    } else await popover.getByRole('option', { name: 'None' }).click();
    await press('Escape');
    await popover.waitFor({ state: 'detached' });
  };
  const color = async (button: string, hex: string | null): Promise<void> => {
    await properties.getByRole('button', { name: button, exact: true }).click();
    await giveColor(hex);
  };
  const gradient = async ({ type = 'Linear', angle, stops }: Gradient): Promise<void> => {
    await person.panel('Gradient');
    const panel = page.locator('.panel-gradient');
    await panel.getByRole('button', { name: 'Apply White, Black' }).click();
    const list = stops.split(', ').map(stop => stop.split(' '));
    for (let extra = 2; extra < list.length; extra++) {
      await panel.getByRole('slider', { name: 'Stop 1' }).press('+');
    }
    for (const [index, [hex, location, opacity]] of [...list.entries()].reverse()) {
      await panel.getByRole('slider', { name: `Stop ${index + 1}` }).dblclick();
      await giveColor(hex);
      if (location !== '0' && location !== '100') await enter(panel, 'Location', location);
      if (opacity) await enter(panel, 'Opacity', opacity);
    }
    if (type !== 'Linear') await panel.getByRole('radio', { name: `${type} Gradient` }).click();
    if (angle) await enter(panel, 'Angle', String(angle));
    await person.panel('Gradient');
  };
  const fill = (paint: Paint): Promise<void> =>
    paint && typeof paint === 'object' ? gradient(paint) : color('Fill color', paint);
  const pull = async (tool: string, ends: string): Promise<void> => {
    const [from, to] = points(ends);
    await press(tool);
    await person.drag(...seen(from), ...seen(to));
  };

  const set = async (fields: Record<string, string>): Promise<void> => {
    for (const [label, value] of Object.entries(fields)) await enter(properties, label, value);
  };

  return {
    ...person,
    seen,
    pull,
    fill,
    async startForWeb(name, fields) {
      await press('Control+n');
      const dialog = page.getByRole('dialog', { name: 'New Document' });
      await dialog.getByRole('tab', { name: 'Web' }).click();
      await dialog.getByLabel('Document name').fill(name);
      await dialog.getByLabel('Units').selectOption('Pixels');
      for (const [label, value] of Object.entries(fields))
        await dialog.getByLabel(label, { exact: true }).fill(value);
      await person.answer('Create');
      await dialog.waitFor({ state: 'detached' });
    },
    async look(percent, middle) {
      const field = page.getByLabel('Zoom level');
      await field.fill(String(percent));
      await field.press('Enter');
      Object.assign(canvas, await page.getByRole('application').boundingBox());
      scale = (percent / 100) * UNITS[unit];
      [center] = points(middle);
    },
    async snapToGrid(every, subdivisions) {
      await press('Control+k');
      const dialog = page.getByRole('dialog');
      await dialog.getByRole('tab', { name: 'Guides & Grid' }).click();
      await dialog.getByLabel('Gridline every').fill(every);
      if (subdivisions) await dialog.getByLabel('Subdivisions').fill(subdivisions);
      await press('Enter');
      await dialog.waitFor({ state: 'detached' });
      await press("Control+'", "Control+Shift+'");
    },
    async sweep(through) {
      const { x, y } = (await page.getByRole('application').boundingBox())!;
      const [first, ...others] = points(through).map(seen);
      await page.mouse.move(x + first[0], y + first[1]);
      await page.mouse.down();
      // Only a stroke is made of what lies between.
      const steps = others.length > 1 ? 4 : 1;
      for (const [left, top] of others) await page.mouse.move(x + left, y + top, { steps });
      await page.mouse.up();
    },
    async box(ends, paint, tool = 'm') {
      await pull(tool, ends);
      await fill(paint);
    },
    async pen(corners, closed = true) {
      // Over a selected path the Pen would add and delete anchors.
      await press('Control+Shift+a', 'p');
      const all = points(corners);
      for (const corner of closed ? [...all, all[0]] : all) await person.click(...seen(corner));
      if (!closed) await press('Escape');
    },
    async stroke(hex, weight) {
      await color('Stroke color', hex);
      if (weight) await enter(properties, 'Stroke weight', weight);
    },
    set,
    async letters(font, size) {
      // With something selected, it would get them.
      await press('Control+2', 'Control+Shift+a');
      await choose('Type', 'Font', font);
      await choose('Type', 'Size', 'Other...');
      await page.getByLabel('Size (pt)').fill(String(size));
      await press('Enter');
    },
    async write(text, corners, free = corners) {
      const [from, to] = points(corners);
      // What was written before is locked, or the press would be one into it.
      await press('Control+2', 't');
      if (to) await person.drag(...seen(from), ...seen(to));
      else await person.click(...seen(points(free)[0]));
      await page.keyboard.insertText(text);
      await press('Escape');
      await set({ X: `${from[0]}${unit}`, Y: `${from[1]}${unit}` });
      if (to) await set({ W: `${to[0] - from[0]}${unit}`, H: `${to[1] - from[1]}${unit}` });
    },
  };
}
