/*
 * Answers what programs ask about the device, the memory and the resources, mostly with fixed
 * values, and ends pages. Settings that have no effect here still pop their operands, so that the
 * stack stays balanced for the code that follows. Resources are kept in systemdict under prefixed
 * keys, except fonts, which go through the font operators. Saving and restoring work on the stack
 * of graphics states.
 */
import type { PostScriptInterpreter } from '../interpreter';
import {
  MARK,
  type PsAction,
  PsArray,
  PsDict,
  PsError,
  PsName,
  type PsObject,
  PsOperator,
  type PsOperators,
  PsQuitSignal,
  PsRecord,
  PsString,
} from '../objects';
import { findFont } from '../ps-fonts';
import { saveState } from './state-operators';

/** Creates an operator that pops operands and does nothing. */
const ignoring =
  (count: number): PsAction =>
  ps => {
    for (let i = 0; i < count; i++) ps.pop();
  };

/**
 * Calls the makers anew each time the operator runs, in order, so the result of the last one ends
 * on top. Dictionaries and procedures are thus fresh objects, and a program that changes one
 * doesn't alter the next answer.
 */
const answering =
  (...make: (() => PsObject)[]): PsAction =>
  ps => {
    for (const each of make) ps.push(each());
  };

/**
 * Pushes the same object each time, which suits numbers and booleans but not objects that a
 * program can change.
 */
const value = (object: PsObject) => answering(() => object);
const emptyDict = answering(() => new PsDict());
const emptyProcedure = () => new PsArray([], true);

const nothing = () => {};

/**
 * Names and strings with the same characters give the same text, so a resource is found by either.
 */
const textOf = (object: PsObject) =>
  object instanceof PsName ? object.name : object instanceof PsString ? object.text() : String(object);

const ENCODING = new PsName('Encoding');

/**
 * The prefix keeps resources apart from the operators in the same dictionary. A category CMap with
 * the key Foo gives 'res:CMap:Foo'.
 */
const resourceKey = (category: PsObject, key: PsObject) =>
  `res:${category instanceof PsName ? category.name : ''}:${textOf(key)}`;

/**
 * Returns the operators that define character maps. Their definitions are ignored, since maps are known by
 * name.
 */
function mapOperators(): PsDict {
  const actions: Record<string, PsAction> = {
    begincmap: nothing,
    endcmap: nothing,
    usecmap: ignoring(1),
    usefont: ignoring(1),
  };
  for (const part of [
    'codespacerange',
    'cidrange',
    'cidchar',
    'notdefrange',
    'notdefchar',
    'bfrange',
    'bfchar',
  ]) {
    // Replaces the count by a mark, so that the matching end operator can clear the entries in
    // between, however many there are.
    actions[`begin${part}`] = ps => {
      ps.pop();
      ps.push(MARK);
    };
    actions[`end${part}`] = ps => ps.execName('cleartomark');
  }
  return new PsDict(Object.entries(actions).map(([name, fn]) => [name, new PsOperator(name, fn)]));
}

/** Returns a resource that every program can use without defining it. */
function builtIn(ps: PostScriptInterpreter, category: string, key: PsObject): PsObject | undefined {
  if (category === 'ProcSet') return textOf(key) === 'CIDInit' ? mapOperators() : undefined;
  // The comparison is strict, so the key has to be a number: 3 is found, but a name or string '3'
  // isn't.
  if (category === 'FontType') return [0, 1, 3, 42].includes(key as number) ? key : undefined;
  const isEncoding = category === 'Encoding' && /^(?:Standard|ISOLatin1)Encoding$/.test(textOf(key));
  return isEncoding ? ps.systemdict.get(textOf(key)) : undefined;
}

function findResource(ps: PostScriptInterpreter, category: PsObject, key: PsObject): PsObject | undefined {
  const name = category instanceof PsName ? category.name : '';
  // Built-in resources come first, so a definition with the same category and key doesn't replace
  // them.
  return builtIn(ps, name, key) ?? ps.lookup(resourceKey(category, key));
}

/**
 * Ends a page. Only the first page with artwork is kept. The others are counted if the file doesn't state how
 * many there are.
 */
function showPage(ps: PostScriptInterpreter): void {
  if (ps.measuring) return;
  // Pending text has to reach the output before the nodes are counted, or a page with nothing but
  // text would pass for a blank one.
  ps.it.flushText();
  // Blank pages count separately as long as no page with artwork has been found. The next page
  // then starts with a new graphics state.
  if (!ps.pages && !ps.it.out.nodes.size) {
    ps.blankPages++;
    ps.gs = ps.newState();
    return;
  }
  ps.pages++;
  // With a known page count, nothing after the first page with artwork is needed, so the program
  // ends here. Otherwise it runs on to count the rest.
  if (ps.pageCount) throw new PsQuitSignal();
  ps.gs = ps.newState();
}

function pageDevice(ps: PostScriptInterpreter): void {
  const { w, h } = ps.bbox;
  ps.push(new PsDict([['PageSize', new PsArray([w, h])]]));
}

export const DEVICE_OPERATORS: PsOperators = {
  languagelevel: value(3),
  version: answering(() => PsString.from('3010')),
  product: answering(() => PsString.from('Tessary')),
  revision: value(1),
  serialnumber: value(0),
  realtime: value(0),
  usertime: value(0),
  vmstatus: answering(
    () => 0,
    () => 0,
    () => 10_000_000,
  ),
  setglobal: ignoring(1),
  setshared: ignoring(1),
  currentglobal: value(false),
  currentshared: value(false),
  gcheck(ps) {
    ps.pop();
    ps.push(false);
  },
  save(ps) {
    saveState(ps);
    // The record keeps the depth of the stack after saving, which tells restore where the state
    // lies.
    ps.push(new PsRecord('savetype', ps.gstack.length));
  },
  restore(ps) {
    const saved = ps.pop();
    if (!(saved instanceof PsRecord && saved.type === 'savetype')) return;
    // Removes the saved state and the ones above it, and takes the lowest of them. A record with
    // depth 3 cuts from index 2. If the stack is already shorter than that, nothing is removed and
    // the current state stays.
    const [state] = ps.gstack.splice(Math.max(0, Number(saved.value) - 1));
    if (state) ps.gs = state;
  },

  print: ignoring(1),
  '=': ignoring(1),
  '==': ignoring(1),
  echo: ignoring(1),
  stack: nothing,
  pstack: nothing,
  flush: nothing,
  prompt: nothing,
  handleerror: nothing,

  setpagedevice: ignoring(1),
  currentpagedevice: pageDevice,
  showpage: showPage,
  copypage: nothing,
  erasepage: nothing,

  ...Object.fromEntries(
    [
      'setflat',
      'setsmoothness',
      'setstrokeadjust',
      'setcolorrendering',
      'setobjectprintmode',
      'setvmthreshold',
      'setcachelimit',
      'setpacking',
      'setuserparams',
      'setsystemparams',
      'setblackgeneration',
      'setundercolorremoval',
      'settransfer',
      'sethalftone',
      'setaccuratescreens',
    ].map(name => [name, ignoring(1)]),
  ),
  sethalftonephase: ignoring(2),
  setdevparams: ignoring(2),
  setscreen: ignoring(3),
  setcolortransfer: ignoring(4),
  setcolorscreen: ignoring(12),
  // The number of operands varies, so they are cleared down to the mark that the program pushed
  // before them.
  setucacheparams: ps => ps.execName('cleartomark'),
  setcacheparams: ps => ps.execName('cleartomark'),
  setobjectformat: ignoring(1),
  vmreclaim: ignoring(1),
  currentflat: value(1),
  currentsmoothness: value(0.02),
  currentscreen: answering(
    () => 60,
    () => 45,
    emptyProcedure,
  ),
  currenttransfer: answering(emptyProcedure),
  currentblackgeneration: answering(emptyProcedure),
  currentundercolorremoval: answering(emptyProcedure),
  currentcolortransfer: answering(emptyProcedure, emptyProcedure, emptyProcedure, emptyProcedure),
  currentcolorscreen: answering(...[1, 2, 3, 4].flatMap(() => [() => 60, () => 45, emptyProcedure])),
  currenthalftone: emptyDict,
  currentcolorrendering: emptyDict,
  currentdevparams(ps) {
    ps.pop();
    ps.push(new PsDict());
  },
  currentuserparams: emptyDict,
  currentsystemparams: emptyDict,
  currentpacking: value(false),
  currentstrokeadjust: value(false),

  defineresource(ps) {
    const [category, instance, key] = [ps.pop(), ps.pop(), ps.pop()];
    if (category instanceof PsName && category.name === 'Font') {
      // definefont pops the font first and then the key, so the key has to be pushed before the
      // instance.
      ps.push(key);
      ps.push(instance);
      return ps.execName('definefont');
    }
    ps.systemdict.set(resourceKey(category, key), instance);
    ps.push(instance);
    return undefined;
  },
  findresource(ps) {
    const [category, key] = [ps.pop(), ps.pop()];
    const isFont = category instanceof PsName && category.name === 'Font';
    // Fonts have their own search, while other categories look at the built-in resources and then
    // at the definitions of the program.
    const found = isFont ? findFont(ps, key) : findResource(ps, category, key);
    if (found === undefined) throw new PsError('undefinedresource', textOf(key));
    ps.push(found);
  },
  findencoding(ps) {
    const key = ps.pop();
    const encoding = builtIn(ps, 'Encoding', key) ?? ps.lookup(resourceKey(ENCODING, key));
    if (encoding === undefined) throw new PsError('undefinedresource', textOf(key));
    ps.push(encoding);
  },
  resourcestatus(ps) {
    const [category, key] = [ps.pop(), ps.pop()];
    const isFont = category instanceof PsName && category.name === 'Font';
    // Looks fonts up in the table that definefont fills, without the search that findresource does
    // for them.
    const isThere = isFont ? ps.fonts.get(key) : findResource(ps, category, key);
    if (isThere !== undefined) {
      // The two numbers are pushed just for a resource that exists. For others, the program gets
      // false alone.
      ps.push(0);
      ps.push(0);
    }
    ps.push(isThere !== undefined);
  },
  undefineresource: ignoring(2),
  resourceforall: ignoring(4),
};
