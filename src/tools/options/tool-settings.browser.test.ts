/*
 * Drives the tool settings in the page: takes a tool, enters values as a user would and checks
 * what the fields show and what the tool or the preferences hold. Each test starts with a new
 * drawing of one path, 100 by 100, and closes it at the end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { installToolSettingsSection } from './install';

let hand: Hand;

beforeEach(async () => {
  hand = await startHand(drawing(rectPath('a', 0, 0, 100, 100)), installToolSettingsSection);
  // Updates the dock on a change of tool; `take` then waits for the heading that the section
  // writes in its refresh.
  hand.app.on('tool', () => hand.app.dock.update());
});
afterEach(() => hand.close());

const section = () => document.querySelector<HTMLElement>('.panel-section:has(.tool-settings)')!;
/**
 * Compares only the start of the label, so a label that goes on with a remark in parentheses is
 * found too.
 */
const field = (name: string) => section().querySelector<HTMLInputElement>(`[aria-label^="${name}"]`)!;

async function take(tool: string): Promise<void> {
  hand.app.setTool(tool);
  const { label } = hand.app.toolClasses.get(tool)!;
  await vi.waitFor(() => expect(section().querySelector('.section-title')!.textContent).toBe(label));
}

function enter(name: string, value: string): void {
  const input = field(name);
  input.focus();
  input.value = value;
  // Setting `value` from code fires no events, so those of typing and leaving the field are sent
  // by hand.
  for (const type of ['input', 'change', 'blur']) input.dispatchEvent(new Event(type, { bubbles: true }));
}

test('the settings of the tool in hand take effect at once and stay within their ranges', async () => {
  await take('polygon');
  enter('Sides', '7.6');
  // 7.6 is rounded to 8, both in the tool and in the field.
  expect([hand.app.tool, field('Sides').value]).toMatchObject([{ sides: 8 }, '8']);

  await take('spiral');
  enter('Decay', '120');
  expect(field('Decay').value).toBe('99%');

  await take('rectangle');
  enter('Width', '0');
  enter('Height', '40');
  // The width of 0 is raised to 0.01, and the height of 40 is kept as entered.
  expect(hand.app.prefs.get('lastRect')).toEqual({ w: 0.01, h: 40 });

  await take('pencil');
  enter('Fidelity', '80');
  section().querySelector<HTMLInputElement>('[type="checkbox"]')!.click();
  expect(hand.app.tool).toMatchObject({ fidelity: 80, keepSelected: false });
});

test('lengths follow the unit of the document, and a selection takes the place of the settings', async () => {
  await take('ellipse');
  expect(field('Width').value).toBe('100 pt');
  const { doc } = hand.editor;
  doc.transact('Units', () => doc.updateRoot({ units: 'mm' }));
  // The length itself stays the same: 100 pt are 100 / 72 × 25.4 = 35.278 mm.
  await vi.waitFor(() => expect(field('Width').value).toBe('35.278 mm'));
  hand.editor.select(['a']);
  await vi.waitFor(() => expect(section().hidden).toBe(true));
});
