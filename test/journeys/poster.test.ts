/*
 * Draws a whole poster in document coordinates, lets the browser die while the lettering is
 * unsaved, and recovers the work in a second browser. The result is saved, reopened and compared
 * with the kept piece. Drawing runs from back to front, so the order of the calls decides what
 * covers what. The drawing functions share `hand`, which the test replaces after the crash, so
 * that `afterEach` closes the browser that is still alive.
 */
import { afterEach, beforeEach, it } from 'vitest';
import { type Artist, type Paint, points, takeSeat } from './artist';
import { expectPiece, LONG } from './pieces';

const NAME = 'Lantern Coast';
const PAPER = 'f6ead4';
const NIGHT = '121c44';
const LIGHT = 'ffe3a1';
const RED = 'd9485a';
const WINE = '7c2a58';

let hand: Artist;

beforeEach(async () => {
  hand = await takeSeat();
});
afterEach(() => hand.leave());

it(
  'a poster is drawn, clipped and set, and outlives its browser',
  async () => {
    // These belong to the first browser. After the crash everything has to go through the new
    // `hand`.
    const { page, press, pull, box, fill, stroke, set, letters, write, look, click, seen } = hand;
    await page.getByRole('button', { name: /^Poster/ }).click();
    // 648,864 is the middle of the poster, which measures 1296 by 1728.
    await look(40, '648,864');
    await press("Control+Shift+'", 'x', '/', 'x');

    await drawSea();
    await drawHeadland();
    // What is finished is put out of reach here, because `drawLighthouse` selects everything for
    // its own clipping and must get the tower alone.
    await press('Control+a', 'Control+2');
    await drawLighthouse();
    await drawBoatAndSky();

    // All of it seen through an arch, on paper.
    await press('Control+Shift+a', 'Alt+Control+2');
    await pull('m', '108,108 1188,1188');
    await page.getByRole('button', { name: 'Link corner radius values' }).click();
    // 7.5 inches are 540 points, half of the arch's width of 1188 - 108 = 1080, so the two corners
    // meet in a half circle.
    await set({ 'Top left corner radius': '7.5 in', 'Top right corner radius': '7.5 in' });
    await press('Control+a', 'Control+7', 'Control+2');
    await box('0,0 1296,1728', PAPER);
    await stroke(null);
    await page.getByRole('radio', { name: 'Top left' }).click();
    await press('Control+Shift+[', 'Control+2');
    // Saved before the lettering, so the document has a name and the texts are the work that the
    // crash puts at stake.
    await hand.save(NAME);

    for (const [text, size, color, place] of [
      ['LANTERN COAST', 226, NIGHT, '103.5,1197'],
      ['12 – 21 JUNE', 83, RED, '105,1437.5'],
      ['FORTY LIGHTHOUSES', 52, NIGHT, '108,1515.5'],
      ['TEN SHORT NIGHTS', 57, NIGHT, '108,1565'],
    ] as const) {
      await letters('Bebas Neue', size);
      // The room of a large line reaches beneath its letters, where a click would meet it.
      await write(text, place, '108,1690');
      await fill(color);
    }
    await letters('Source Serif 4', 26);
    await write(INVITATION, '459,1446 1188,1629');
    await fill(NIGHT);
    // 600,1500 lies within the frame of the invitation, which spans 459 to 1188 and 1446 to 1629.
    await click(...seen([600, 1500]), 2);
    await press('Control+a', 'Alt+ArrowDown', 'Alt+ArrowDown', 'Control+Shift+j', 'Escape');
    await hand.crash();

    hand = await takeSeat();
    await hand.answer('Recover');
    // The star tells that the recovered work still counts as unsaved.
    await hand.shows(`${NAME}.tessary*`);
    await hand.save(NAME);
    await hand.reopen(NAME);
    // The kept picture is compared pixel by pixel without scaling, so the view must be the same
    // for every run.
    await hand.look(40, '648,864');
    await expectPiece(hand, NAME, '0,0 1296,1728');
  },
  LONG,
);

const INVITATION =
  'For ten short nights the keepers of forty lighthouses open their doors. Walk the cliff path from lamp to lamp, climb the stairs that no map shows, and hear the stories that are told only after dark. Boats leave the old harbour every evening at eight; bring a coat, a torch and somebody you like.';

/**
 * The path comes first, since the fill goes to what was just drawn.
 */
async function shape(fill: Paint, corners: string): Promise<void> {
  await hand.pen(corners);
  await hand.fill(fill);
}

async function drawSea(): Promise<void> {
  const { pull, box, fill, set } = hand;
  await box('108,108 1188,810', { angle: 90, stops: `f7a55c 0, c9577f 30, 3a3a86 68, ${NIGHT} 100` });
  // This circle and the smaller one both have their middle at 432,810, where the sea begins. The
  // sea is drawn after them and hides their lower halves.
  await box('234,612 630,1008', 'ffd48a', 'l');
  await set({ Opacity: '22' });
  await box('297,675 567,945', LIGHT, 'l');
  await set({ Opacity: '100' });
  await box('108,810 1188,1188', { angle: 90, stops: `${NIGHT} 0, 4a3f86 55, ee8f6a 100` });
  await shape(
    { angle: 90, stops: 'd9708a 0, 7a4a8c 100' },
    '108,810 108,720 180,684 261,729 360,657 468,738 567,693 666,747 756,711 864,756 1188,738 1188,810',
  );
  await shape('54387c', '108,810 108,756 189,738 270,774 378,783 504,810');
  // The sun on the water
  for (const [row, half] of [126, 99, 117, 72, 90, 45, 54, 18].entries()) {
    // The strips lie 27 apart around the sun's middle: the first spans 306 to 558 at 828, the last
    // 414 to 450 at 1017.
    const y = 828 + 27 * row;
    await pull('m', `${432 - half},${y} ${432 + half},${y + 9}`);
    if (row === 0) await fill('ffd99a');
    // Half the height of 9, which makes the ends round.
    await set({ 'Corner radius': '4.5 pt' });
  }
}

async function drawHeadland(): Promise<void> {
  await shape(
    { angle: 90, stops: '0b1230 0, 2b2a63 100' },
    '1188,1188 1188,747 1116,738 1044,729 972,738 909,738 882,756 873,810 846,846 837,900 792,936 774,999 720,1035 693,1116 630,1188',
  );
  // Eleven of these points, from 972,738 to 630,1188, are also on the headland's outline. Moving
  // one there means moving it here.
  await shape(
    '5b4382',
    '882,756 909,738 972,738 945,819 900,864 891,945 828,999 810,1080 747,1116 720,1188 630,1188 693,1116 720,1035 774,999 792,936 837,900 846,846 873,810',
  );
  // Both beams start at the lamp, 1008,378. That is the right end of this one and the left end of
  // the next, so 80 stands at stop 100 here and at stop 0 there.
  await shape({ stops: 'fff0b8 0 0, fff0b8 100 80' }, '1008,378 108,171 108,414');
  await shape({ stops: 'fff0b8 0 80, fff0b8 100 20' }, '1008,378 1188,333 1188,432');
}

/** Its bands are cut to the shape of the tower. */
async function drawLighthouse(): Promise<void> {
  const { press, pull, pen, box } = hand;
  await box('945,432 1071,738', { stops: 'fff6e4 0, f3d9c4 50, a98a9c 100' });
  await box('945,477 1071,540', { stops: `ee6a5e 0, c83f58 50, ${WINE} 100` });
  await pull('m', '945,603 1071,666');
  // The bands are 126 wide throughout, while this outline narrows to 72 at the top. It is drawn
  // last, just before everything is clipped.
  await pen('972,432 1044,432 1071,738 945,738');
  await press('Control+a', 'Control+7');
  await box('954,414 1062,432', NIGHT);
  await pull('m', '981,351 1035,414');
  await pull('m', '999,576 1017,594');
  await pull('m', '990,693 1026,738');
  await box('990,360 1026,414', 'fff0b8');
  await shape(RED, '963,351 1053,351 1008,306');
  await pull('l', '999,288 1017,306');
  // The keeper's house
  await box('1089,693 1152,747', 'e3b9ad');
  await box('1107,711 1125,729', LIGHT);
  await shape(WINE, '1080,693 1161,693 1143,657 1098,657');
}

async function drawBoatAndSky(): Promise<void> {
  const { press, pull, pen, box, fill, stroke, click, seen } = hand;
  await shape(NIGHT, '531,927 639,927 621,945 549,945');
  await shape(PAPER, '585,819 585,918 639,918');
  await shape('ee9a78', '576,837 576,918 531,918');
  await box('558,144 567,153', LIGHT, 'l');
  for (const [x, y] of points('648,189 774,153 432,216 855,234 630,288 909,189 486,342 738,279'))
    await pull('l', `${x},${y} ${x + 9},${y + 9}`);

  for (const [x, y] of points('243,504 324,459 360,522')) {
    await pen(`${x},${y} ${x + 18},${y - 9} ${x + 27},${y} ${x + 36},${y - 9} ${x + 54},${y}`, false);
    // Only the first bird is given its line; the others are drawn with what is then in use.
    if (x === 243) {
      await fill(null);
      await stroke(PAPER, '4');
    }
    // The wings become round.
    await press('Shift+c');
    // For the bird at 243,504 the wing tips are 261,495 and 279,495.
    await click(...seen([x + 18, y - 9]));
    await click(...seen([x + 36, y - 9]));
  }
}
