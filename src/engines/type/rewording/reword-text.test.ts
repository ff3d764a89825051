import { expect, it, test } from 'vitest';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { effectiveRuns } from '../layout/styled-ranges';
import { rewordText } from './reword-text';

/** What stands between `<` and `>` is bold. The weight of all else is that of the whole text, or the other way round. */
function marked(words: string, whole = 400): TextNode {
  const parts = words.split(/[<>]/);
  const runs = parts.map(({ length: len }, i) => {
    const fontWeight = i % 2 ? 700 : 400;
    return fontWeight === whole ? { len } : { len, fontWeight };
  });
  const node = createText(parts.join(''), 0, 0);
  const char = { ...node.char, fontWeight: whole } as TextNode['char'];
  return { ...node, char, runs: parts.length > 1 ? runs : undefined };
}

function marksOf(node: TextNode): string {
  let at = 0;
  return effectiveRuns(node)
    .map(({ len, fontWeight = node.char?.fontWeight }) => {
      const part = node.text.slice(at, (at += len));
      return fontWeight === 700 ? `<${part}>` : part;
    })
    .join('');
}

const LABEL = 'Contains: water, <SULPHITES>. May contain traces of <CELERY>.';
const BALLOT = '1\t<Anna Berg>\tGreens\n2\t<Ben de Vries>\tFree List\n3\t<Ida Lee>\tSPD';

test.each([
  // Ballots and other lists
  [BALLOT, '1\t<Cleo Ott>\tThe New Free List\n3\t<Dan van der Lee>\tCDU'],
  [BALLOT, '1\t<Eve>\tNone\n2\t<Cleo Ott>\tGreens\n3\t<Dan OTT>\tCDU\n4\t<Ida Lee>\tThe New Free List'],
  ['<Choose one>\nAnna\nBen', '<Choose two>\nIda\nLi\nJo Ek'],
  ['<Anna>, Guide\n<Ben>, Press\n<Ida>, Desk', '<Li Wong>, Archive'],
  ['Anna\t<Guide, Bern>', 'Li Ben Wong\t<Archive\n>Ida\t<Desk>'],
  ['Item\t5\nItem\t6\n<Total\t11>', 'Item\t5\nOther\t6\nThing\t7\n<Total\t18>'],
  // Sentences in place of a figure or a name
  ['Workshop <B>, Room <204>', 'All workshops'],
  ['<1 x a day 1 tablet>\nSwallow whole with water', '<If needed 1 to 2 puffs>\nNot more than 8 puffs a day'],
  ['<2–18 October>, 7.30 pm\nTickets from <£14>', '<2 March>, 7 pm\nPay what you can'],
  ['A man loses his sight. For all who liked <The Plague>.', 'Forbidden in 1972, indispensable today.'],
  // Calendars
  ['from <Monday 3 March> to <Friday 7 March>, 8 am', 'from <Monday 24 March> to <Wednesday 30 April>'],
  ['du <lundi 3 mars> au <vendredi 7 mars>, dès 8 h', 'du <samedi 12 avril> au <lundi 21 avril>'],
  ['1\tSa\n<2\tSu>\n3\tMo\n4\tTu', '1\tFr\n2\tSa\n<3\tSu>\n4\tMo\n5\tTu'],
  [
    '2 Thu\n<3 Fri Good Friday>\n4 Sat\n<5 Sun Easter>\n6 Mon\n7 Tue\n8 Wed\n9 Thu\n10 Fri\n11 Sat\n<12 Sun>',
    '8 Thu\n9 Fri\n10 Sat\n<11 Sun>\n12 Mon\n13 Tue\n14 Wed\n15 Thu\n<16 Fri Good Friday>\n17 Sat\n<18 Sun Easter>',
  ],
  ['Fri 12 June <sold out>\nSat 13 June', 'Fri 3 July\nSat 4 July <sold out>\nSun 5 July'],
  ['Sat 15:00 FC Bern – <FC Zug>', 'Sun 10:30 SC Chur – <FC Zug>'],
  // Addresses, some without a line
  ['<Anna Berg>\nGuide', '<Li Ben Wong>\nHead of Archive\nBern'],
  ['<Anna Berg>\nMuseum\nLake Road 5\n<3000 Bern>', '<Li Wong>\nRiver Road 7\n<8000 Zürich>'],
  ['<Tel.> 031 123\n<Fax> 031 124\n<Mail> a@b.ch', '<Tel.> 044 567\n<Mail> li@b.ch'],
  ['Tagessuppe <A,G>\t8.50', 'Trout with butter <D,G>\t29.00'],
  [
    'Suppe <A,G>\nSchnitzel mit Pommes <A,C>\nSalat',
    'Suppe <G>\nForelle Müllerin <D,G>\nBohnen <L>\nGrüner Salat',
  ],
  // Sentences
  ['Trazer exames anteriores. <Jejum de 8 horas.>', 'Trazer os óculos.'],
  ['乾くと<赤い光沢>が出ます。', '細字でも読みやすい色です。'],
  ['毎日<十時>から営業', '平日<十一時>から営業'],
  // Prices
  ['9,<99>', '1.299,<00>'],
  ['9,<99>', '12'],
  ['9,<99> €', '12,<–> €'],
  ['£9<99>', '£14<50>'],
  ['Short break <£795>, week <£940>', 'Short break <£1,180>, week <£1,690>'],
  ['Mercredi 14 octobre à <15 h>', 'Samedi 17 octobre à <16 h 30>'],
  ['Total: <CHF 120.50>', 'Total: <€ 99.00>'],
  ['<200 g> flour\n<2> eggs\n<1 dl> milk', '<500 g> potatoes\n<3 tbsp> oil\n<1> onion\n<2 dl> cream'],
  ['Zug<b>\t9', 'Thun<c>\t7'],
  ['Small <4.50>, large <6.00>', 'Small <5.00>, medium <6.50>, large <8.00>'],
  // Headings and lists that go on
  [
    '<Starters>\nSoup\t9.–\n<Mains>\nTrout\t29.–',
    '<Starters>\nOnion soup\t10.–\n<Mains>\nVeal\t34.–\nPasta\t22.–\n<Desserts>\nApple cake\t9.–',
  ],
  ['<Monday>\nPasta\n<Tuesday>\nCurry', '<Tuesday>\nFish and chips\n<Wednesday>\nRaclette\n<Friday>\nPizza'],
  ['Police <117>  Fire <118>', 'Police <110>  Fire <112>  Doctor <116117>'],
  // Formulas
  ['Ca<2+> falls in cells', 'Mg<2+> rises slowly in cells'],
  ['H<2>O', 'C<6>H<12>O<6>'],
  ['2 H<2>O', '6 CO<2>'],
  ['H<2>O', '2 H<2>O'],
  ['120 m<2>', '1200 m<2> hall'],
  ['Na<+> enters the cell', 'Ca<2+> leaves the cell slowly'],
  ['Na<+> and K<+>', 'Cl<-> and Mg<2+>'],
  ['5 · 10<3> kg', '1,7 · 10<−27> kg'],
  ['5 kg m<−3>', '2 W m<−2> K<−1>'],
  // What takes the place of other words, or is written otherwise
  ['Blood group <A+>', 'Blood group <0−>'],
  ['Network: <Guest>', 'Network: <Visitors 2>'],
  ['Class <142>', 'Section <B>'],
  ['<3B> Cardiology', '<12> Children and young people'],
  ['Version <2.1> of 3 May', 'Version <10.0.3> of 12 June'],
  ['<a)> Read the text.', '<a)> Draw a lake.'],
  ['<Sat> 10–14', '<Sat–Sun> closed'],
  ['<Lake view> 1 h 20 min', '<Upper hut> 45 min'],
  ['<Exit> خروج', '<Car park> موقف سيارات'],
  ['<Музей> Museum', '<Ботанический сад> Botanical garden'],
  // Names
  ['Dear <Anna>, welcome!', 'Dear <Li Ben>, welcome!'],
  ['<Anna> Berg', '<Jean-Luc> Ott'],
  ['Anna <Berg>', 'Juan Carlos <Fernández>'],
  ['Juan Carlos <Fernández>', 'Jo <van der Meer>'],
  ['Jan <van der> Berg', 'Anna Muster'],
  ['Jean-Pierre <de> la Tour', 'Juan Carlos Pérez'],
  ['Jan <van> Berg', 'Juan Carlos <de la> Cruz'],
  ['<Robin> Erithacus rubecula', '<Great tit> Parus major'],
  ['Dear Ms <Berg>,', 'Dear Dr <van der Lee>,'],
  ['Anna <BERG>', 'Karin <Meier-Huber>'],
  ['Gin <Hendrick’s> 4 cl', 'Rum <Havana Club> 4 cl'],
  // What is added to a value
  [
    'Where she is moored until spring: <Enkhuizen>',
    'Where she is moored until spring: <Hoorn>, not for sale',
  ],
  ['Call for the whole unit: <07:00>', 'Call for the whole unit: <18:30> (night shoot)'],
  ['All that this guest eats: <vegetarian>', 'All that this guest eats: <vegan, no nuts>'],
  ['<3> bedrooms, <2> bathrooms, <1> garage', '<1> bedroom, <1> bathroom, allocated parking'],
  // Phrases of another length
  ['<Fasting> from midnight', '<No coffee> before the test'],
  ['<Reserved> Seestrasse 14', '<Sold> Am Hang 3'],
  ['Curry <hot> 18.50', 'Green curry <very hot> 19.50'],
  ['Keep away from <children>.', 'Keep away from <children and pets>.'],
  ['the house <das Haus>', 'the dining table <der Esstisch>'],
  ['Phone case <black> 24.90', 'Charging cable <2 m> 19.90'],
  ['<Act I> A room in the castle', '<Act III> The orchard, at night'],
  ['Sample <A3> 4 °C', 'Sample <K12> −20 °C'],
  ['<内科> 三楼', '<急诊> 一楼'],
  ['<Accounts> 2nd floor left', '<Post> Basement'],
  ['Tomato soup <A,G>', 'Green salad'],
  ['<Ctrl + C> Copy', '<Ctrl + Shift + V> Paste without formatting'],
  ['<100 % cotton> machine wash 60°', '<80 % wool, 20 % silk> dry clean only'],
  ['Floor: <4> of 7', 'Floor: <ground>'],
  ['<Tomato> Moneymaker', '<Fuchsia> Mrs Popple'],
  ['<Free> sofa, collect today', '<£20> child’s bike'],
  ['<Halloumi wrap> (V)', '<Pulled pork bun>'],
  ['<29> Christi Himmelfahrt', '<25> 1. Weihnachtstag'],
  // What is written in one go
  ['Run over <10 km>', 'Relay <4 × 400 m>'],
  ['Code <SPRING10> until 31 March', 'Code <SUMMER-25> until 3 June'],
  ['<I10> Hypertension', '<E11.9> Diabetes'],
  ['10:30 <Coffee break> (Foyer)', '12:30 <Lunch> (Restaurant, 2nd floor)'],
  ['<Tribolium castaneum> Herbst', '<Canis lupus familiaris> Linnaeus'],
  ['<O>nce upon a time', '<T>here was a king'],
  // Ingredients in other languages, and of other food
  [LABEL, 'Enthält: Wasser, <SULFITE>.\nKann Spuren von <SELLERIE> enthalten.'],
  [LABEL, 'Zawiera: wodę, <MLEKO>, cukier, <SIARCZYNY>. Może zawierać <SELER> i <SOJĘ>.'],
  [LABEL, 'Съдържа: вода, <СУЛФИТИ>. Може да съдържа следи от <ЦЕЛИНА>.'],
  [LABEL, 'Ίχνη <ΣΕΛΙΝΟΥ>.'],
  [LABEL, 'Ingrediënten: <TARWE>bloem, suiker.'],
  [LABEL, 'Contains: water, sugar.'],
  ['Contains: <MILK>, sugar, <NUTS>.', 'Contains: sugar, <NUTS>, <MILK>, <SOY>.'],
  ['Contains: milk, sugar, <NUTS>.', 'Contains: sugar, <MILK>, <NUTS>.'],
  [LABEL, 'מכיל: מים, <סולפיטים>. עלול להכיל <סלרי>.'],
  [LABEL, 'يحتوي على: ماء، <كبريتيت>. قد يحتوي على آثار من <الكرفس>.'],
  [LABEL, 'ประกอบด้วย: น้ำ, <ซัลไฟต์>. อาจมีร่องรอยของ<ขึ้นฉ่าย>.'],
  ['Contains: <MILK>, sugar, <NUTS>.', '原材料：<牛乳>、砂糖、<ナッツ>。'],
  ['Contains: <MILK>, sugar, <NUTS>.', '원재료: <우유>, 설탕, <견과류>.'],
  ['Zutaten: <Weizen>mehl, Zucker, <Milch>.', 'Zutaten: <Gersten>mehl, <Mandeln>, <Sellerie>salz.'],
  [
    'Ingredients: <wheat> flour, sugar, <milk>, salt.',
    'Ingredienti: zucchero, <uova>, farina di <frumento>, sale, <nocciole>.',
  ],
  ['מים, <חלב>, מלח, <סויה>', '<חלב>, סוכר, מלח'],
])('%j looks like %j', (design, expected) => {
  const check = (node: TextNode, now: string) =>
    expect(marksOf({ ...node, ...rewordText(node, marked(now).text) })).toBe(now);
  for (const whole of [400, 700]) check(marked(design, whole), expected);
  // Many addresses are one paragraph.
  const [soft, now] = [design, expected].map(words => words.replaceAll('\n', '\u2028'));
  check(marked(soft), now);
});

it.each([
  ['CD Ribera – <UD Costa>', ['<UD Costa> – Real Sierra', 'CF Pinos – <UD Costa>', '<UD Costa> – CD Ribera']],
  [
    'Come to my <lake party>',
    ['Come to her <garden tea party>', 'Come to my <circus>', 'Come to my <film night>'],
  ],
  ['Cotton, <Bern>', ['Cotton, <Chur>', 'Cotton, <Zug>', 'Cotton twill, <Uri>']],
  ['<VIP> Saturday', ['<Artist> all areas', '<Crew> all days', '<Day guest> Sunday', '<Press> Friday']],
])('%j looks like what shares its words in the other texts', (design, texts) => {
  const node = marked(design);
  const others = texts.map(each => marked(each).text);
  expect(others.map(text => marksOf({ ...node, ...rewordText(node, text, others) }))).toEqual(texts);
});

it.each([
  ['Team\nAnna', 'Team\nBen\nIda', [0]],
  ['Anna Berg\nGuide', 'Li Ben Wong\nHead of Archive\nBern', [0]],
  ['Monday\nPasta\nTuesday\nCurry', 'Tuesday\nFish and chips\nWednesday\nRaclette\nFriday\nPizza', [0, 2, 4]],
])('the headings of %j are paragraphs of their own in %j, too', (design, text, expected) => {
  const parasOf = (words: string) =>
    words.split('\n').map((_, i) => (expected.includes(i) ? { align: 'center' } : null));
  const node = { ...createText(design, 0, 0), paras: parasOf(design) } as TextNode;
  expect(rewordText(node, text).paras).toEqual(parasOf(text));
});

it('what is set off is so also where every word has a size of its own', () => {
  const item = { fontSize: 9 };
  const total = { fontSize: 9, fontWeight: 700 };
  const node = {
    ...marked('Item\t5\nItem\t6\nTotal\t11'),
    runs: [
      { len: 14, ...item },
      { len: 8, ...total },
    ],
  };
  const { runs } = rewordText(node as TextNode, 'Item\t5\nOther\t6\nThing\t7\nTotal\t18');
  expect(runs).toEqual([
    { len: 23, ...item },
    { len: 8, ...total },
  ]);
});

it.each([
  ['TOMATO', undefined],
  ['RIPE AVOCADO', [{ len: 6 }, { len: 1, kerning: -90 }, { len: 5 }]],
])('a pair that was kerned is kerned in %j only where it stands', (text, runs) => {
  const kerned = [{ len: 1 }, { len: 1, kerning: -90 }, { len: 5 }];
  expect(rewordText({ ...marked('AVOCADO'), runs: kerned }, text).runs).toEqual(runs);
});

it('what is italic or colored is set off, however long it is', () => {
  const red = { fill: { type: 'solid', color: '#ff0000' } };
  for (const look of [{ fontStyle: 'italic' }, red]) {
    const node = { ...createText('Model Alhambra', 0, 0), runs: [{ len: 6 }, { len: 8, ...look }] };
    const { runs } = rewordText(node as TextNode, 'Model Nina, ten strings');
    expect(runs).toEqual([{ len: 6 }, { len: 4, ...look }, { len: 13 }]);
  }
});

it('words of other programs, each with a spacing of its own, have the look of the others', () => {
  const node = marked(LABEL);
  const runs = node.runs!.map((run, i) => ({ ...run, tracking: i / 2 }));
  const expected = 'Enthält: Wasser, <SULFITE>. Kann Spuren von <SELLERIE> enthalten.';
  expect(
    marksOf({ ...node, ...rewordText({ ...node, runs }, marked(expected).text) }).replaceAll('><', ''),
  ).toBe(expected);
});

it('long paragraphs look like their design to the end', () => {
  const node = marked('sugar, <MILK>, salt. '.repeat(170));
  const expected = 'Zucker, Kakao, <MILCH>, Salz. '.repeat(160);
  expect(marksOf({ ...node, ...rewordText(node, marked(expected).text) })).toBe(expected);
});

it('a heading keeps its look also where it names what is set off elsewhere', () => {
  const [large, bold] = [{ fontSize: 30 }, { fontWeight: 700 }];
  const runs = [{ len: 13, ...large }, { len: 21 }, { len: 4, ...bold }, { len: 8 }, { len: 4, ...bold }];
  const node = {
    ...createText('Plain cookies\nIngredients: sugar, eggs, salt, milk', 0, 0),
    runs,
  } as TextNode;
  const filled = { ...node, ...rewordText(node, 'Milk chocolate\nIngredients: sugar, milk, cocoa') };
  expect(effectiveRuns(filled)[0]).toEqual({ len: 14, ...large });
});
