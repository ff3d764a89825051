/*
 * Sets a magazine page with paragraph styles that build on one another, then changes the font in
 * the base style and checks that the whole page follows. The story runs through two linked
 * columns; list, prices, headline and quotation get styles derived from Body. Pictures of the page
 * are compared before and after the change, and again after pasting into a new document. The two
 * helpers at the end of the test fill the style dialog and use its page and styles panel.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { type Artist, points, takeSeat } from './artist';
import { contentOf, savedFile } from './pieces';

const NAME = 'The White Between';
/**
 * Six paragraphs, which the test addresses by their position from 0: the prices are 1 and 2, the
 * list is 3 and 4. Adding or moving a paragraph means changing those numbers too.
 */
const STORY = [
  'The upper case held the capitals, the lower one everything else, and a good hand filled a stick without once looking down.',
  'Nonpareil\t1.75',
  'Long primer\t12.5',
  'A composing stick, set to the measure',
  'Leads and quads, which print nothing and hold everything',
  'Whoever reached for the right space without thinking had learnt the trade. The incomprehensibility of a badly spaced line was understood by everybody who had ever tried to read one aloud. A page was finished when nothing could be moved. Then the forme was locked, carried to the stone and proofed.',
].join('\n');

/** Fields of the Style Options dialog under the titles of its pages. */
type StyleSettings = Record<string, Record<string, string>>;

let hand: Artist;

beforeEach(async () => {
  hand = await takeSeat();
});
afterEach(() => hand.leave());

it('a magazine page is set in styles, and changed in one place', async () => {
  const { page, press, pull, choose, set, click, seen, picture } = hand;
  await page.getByRole('button', { name: /^Letter/ }).click();
  await hand.look(90, '306,396');
  await choose('Window', 'Type', 'Paragraph Styles');
  const styles = page.getByRole('dialog', { name: 'Paragraph Styles' });

  // Two columns, the second one led on from the port of the first.
  await pull('t', '48,190 294,390');
  await page.keyboard.insertText(STORY);
  await press('Escape');
  await page.getByRole('radio', { name: 'Top left' }).click();
  // The frame was drawn 200 high and is cut to 150, so that the text no longer fits and goes on in
  // the second column.
  await set({ X: '48', Y: '190', W: '246', H: '150' });
  await newStyle('Body', {
    'Basic Character Formats': { 'Font Family': 'Source Serif 4', Size: '10.5', Leading: '14' },
    'Indents and Spacing': { Alignment: 'Justify, Last Line Left', 'Optical Margin Alignment': 'On' },
    'Composition and Hyphenation': { Hyphenate: 'On' },
  });
  // The lower right corner of the first frame: 48 + 246 is 294 and 190 + 150 is 340. The second
  // frame starts 24 further right.
  await click(...seen([294, 340]));
  await hand.drag(...seen([318, 190]), ...seen([564, 340]));
  await set({ X: '318', Y: '190', W: '246', H: '150' });

  // A list, and prices behind a line of dots.
  await press('t');
  await click(...seen([100, 196]));
  const paragraphs = async (first: number, count: number) => {
    // For the list, three steps down from the top reach paragraph 3, and two extensions take in 3
    // and 4. The caret goes one character into the first paragraph, which is enough for a style
    // that applies to whole paragraphs.
    await press('Control+Home', ...Array(first).fill('Control+ArrowDown'), 'ArrowRight');
    await press(...Array(count).fill('Control+Shift+ArrowDown'));
  };
  await paragraphs(3, 2);
  await newStyle('List', {
    General: { 'Based On': 'Body' },
    'Indents and Spacing': { 'Left Indent': '18', 'First Line Indent': '-18' },
    'Bullets and Numbering': { List: 'Numbers' },
  });
  await paragraphs(1, 2);
  await newStyle('Price', { General: { 'Based On': 'Body' } });
  await press('Control+Shift+t');
  const tabs = page.getByRole('dialog', { name: 'Tabs' });
  await tabs.getByRole('group', { name: 'Tab ruler' }).click({ position: { x: 200, y: 12 } });
  await tabs.getByRole('radio', { name: 'Decimal' }).click();
  // The click on the ruler only creates the tab stop; its exact place is typed in here.
  await tabs.getByLabel('Tab position').fill('225');
  await press('Enter');
  await tabs.getByLabel('Leader').fill('.');
  await press('Enter');
  await choose('Window', 'Type', 'Paragraph Styles');
  // The tab stop was set on the text itself. Redefining moves it into the Price style.
  await styles.getByRole('button', { name: 'Redefine Paragraph Style' }).click();
  await press('Escape');

  // A headline, a picture that both columns flow around, and a quotation on a curve.
  await press('Control+Shift+a', 't');
  await click(...seen([48, 130]));
  await page.keyboard.insertText(NAME);
  await press('Escape');
  await newStyle('Headline', {
    General: { 'Based On': 'Body' },
    'Basic Character Formats': { 'Font Style': 'Bold', Size: '54', Leading: '54' },
  });
  await press('Control+Shift+a');
  // Centered on 306, the middle of the gap between the columns, so it pushes into both of them.
  await pull('l', '246,270 366,390');
  await choose('Object', 'Text Wrap', 'Make');
  await press('Control+Shift+a', 'Shift+Backquote');
  for (const point of points('100,560 306,500 512,560')) await click(...seen(point));
  await press('Escape', 'Control+Shift+a', 't');
  await click(...seen([100, 560]));
  await page.keyboard.insertText('Nobody measured the white.');
  await press('Escape');
  await newStyle('Quote', {
    General: { 'Based On': 'Headline' },
    'Basic Character Formats': { 'Font Style': 'Italic', Size: '24' },
  });
  await press('Control+Shift+a');
  const first = await picture();

  // Other letters everywhere, by one entry.
  await styles.getByRole('option', { name: 'Body' }).dblclick();
  await enter({ 'Basic Character Formats': { 'Font Family': 'Lora' } });
  await press('Control+Shift+a');
  // The page may take a moment to be drawn anew, hence the polling.
  await expect.poll(picture).not.toBe(first);
  const changed = await picture();
  await hand.save(NAME);
  const { paraStyles } = await contentOf(savedFile(NAME));
  const families = (paraStyles as { attrs: { fontFamily?: string } }[]).map(({ attrs }) => attrs.fontFamily);
  // Exactly one style may name a font of its own. Had a derived style stored a copy of the family,
  // a second entry would turn up here.
  expect(families.filter(Boolean)).toEqual(['Lora']);

  await press('Control+a', 'Control+c', 'Control+n');
  await hand.answer('Create');
  await hand.look(90, '306,396');
  await choose('Edit', 'Paste in Place');
  await press('Control+Shift+a');
  // The picture can only match if the styles came along with the pasted text. The view was set to
  // the same zoom and center for this comparison.
  await expect.poll(picture).toBe(changed);

  async function newStyle(name: string, { General, ...others }: StyleSettings): Promise<void> {
    // The name goes in together with the other General fields. Without any, spreading undefined
    // adds nothing.
    await styles.getByRole('button', { name: /^Create New Style/ }).click({ modifiers: ['Alt'] });
    await enter({ General: { 'Style Name': name, ...General }, ...others });
  }

  /** Fills the open Style Options dialog. */
  async function enter(settings: StyleSettings): Promise<void> {
    const dialog = page.getByRole('dialog', { name: 'Paragraph Style Options' });
    for (const [title, fields] of Object.entries(settings)) {
      // A field is looked up on the open page of the dialog, so its tab has to be clicked first.
      await dialog.getByRole('tab', { name: title }).click();
      for (const [label, value] of Object.entries(fields)) {
        const field = dialog.getByRole('tabpanel').getByLabel(label, { exact: true });
        // Drop-down lists need an option selected, while other fields are filled with text. The
        // element itself tells which it is.
        if (await field.evaluate(({ tagName }) => tagName === 'SELECT')) await field.selectOption(value);
        else await field.fill(value);
      }
    }
    await dialog.getByRole('button', { name: 'OK' }).click();
    await dialog.waitFor({ state: 'detached' });
  }
});
