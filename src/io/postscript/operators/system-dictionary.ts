/*
 * Merges the operator tables of the neighboring modules into one and builds the system dictionary
 * of an interpreter from it. Each call of `systemDictionary` wraps the shared functions in new
 * `PsOperator` objects, then adds the predefined dictionaries, fonts and encodings. `ps.userdict`
 * and `ps.fonts` have to exist before the call, since they become entries here.
 */
import { encodingArray } from '../encoding-arrays';
import type { PostScriptInterpreter } from '../interpreter';
import { PsDict, type PsObject, PsOperator, type PsOperators, PsStopSignal } from '../objects';
import { COLLECTION_OPERATORS } from './collection-operators';
import { COLOR_OPERATORS } from './color-operators';
import { CONTROL_OPERATORS } from './control-operators';
import { DEVICE_OPERATORS } from './device-operators';
import { FILE_OPERATORS } from './file-operators';
import { FONT_OPERATORS } from './font-operators';
import { FORM_OPERATORS } from './form-operators';
import { IMAGE_OPERATORS } from './image-operators';
import { MARK_OPERATORS } from './mark-operators';
import { NUMBER_OPERATORS } from './number-operators';
import { PAINT_OPERATORS } from './paint-operators';
import { PATH_OPERATORS } from './path-operators';
import { STACK_OPERATORS } from './stack-operators';
import { STATE_OPERATORS } from './state-operators';
import { TEXT_OPERATORS } from './text-operators';
import { TRANSPARENCY_OPERATORS } from './transparency-operators';

/**
 * The order of the spreads matters if two tables define the same name: the later one wins.
 */
const OPERATORS: PsOperators = {
  ...STACK_OPERATORS,
  ...NUMBER_OPERATORS,
  ...CONTROL_OPERATORS,
  ...COLLECTION_OPERATORS,
  ...DEVICE_OPERATORS,
  ...FILE_OPERATORS,
  ...STATE_OPERATORS,
  ...PATH_OPERATORS,
  ...COLOR_OPERATORS,
  ...PAINT_OPERATORS,
  ...FONT_OPERATORS,
  ...TEXT_OPERATORS,
  ...IMAGE_OPERATORS,
  ...FORM_OPERATORS,
  ...TRANSPARENCY_OPERATORS,
  ...MARK_OPERATORS,
};

const ERRORS = [
  'undefined',
  'typecheck',
  'rangecheck',
  'stackunderflow',
  'invalidaccess',
  'undefinedresult',
  'limitcheck',
  'nocurrentpoint',
  'unmatchedmark',
  'ioerror',
  'syntaxerror',
  'invalidfont',
  'undefinedresource',
  'VMerror',
  'interrupt',
  'timeout',
  'dictstackunderflow',
  'execstackoverflow',
  'invalidexit',
  'invalidfileaccess',
  'invalidrestore',
  'unregistered',
  'configurationerror',
];

/**
 * Stands behind each name in `ERRORS`. It throws instead of returning, so nothing after the
 * failing operator runs until some caller catches the signal.
 */
const stop = () => {
  throw new PsStopSignal();
};

/** Returns the dictionary with all operators and predefined values. */
export function systemDictionary(ps: PostScriptInterpreter): PsDict {
  const operators = Object.entries(OPERATORS).map(([name, fn]) => [name, new PsOperator(name, fn)] as const);
  const system = new PsDict(operators);
  const errors = ERRORS.map(name => [name, new PsOperator(name, stop)] as const);
  // `system` must already hold the operators here, because `errordict` takes its `handleerror`
  // from it. The `!` relies on one of the merged tables defining that name. Both font directories
  // are the same object.
  const entries: Record<string, PsObject> = {
    systemdict: system,
    userdict: ps.userdict,
    globaldict: new PsDict(),
    statusdict: new PsDict(),
    errordict: new PsDict([...errors, ['handleerror', system.get('handleerror')!]]),
    $error: new PsDict([['newerror', false]]),
    FontDirectory: ps.fonts,
    GlobalFontDirectory: ps.fonts,
    StandardEncoding: encodingArray(ps, 'StandardEncoding'),
    ISOLatin1Encoding: encodingArray(ps, 'ISOLatin1Encoding'),
  };
  // Runs after the operators are in place, so an entry replaces an operator of the same name.
  // `systemdict` also becomes an entry of itself.
  for (const [name, value] of Object.entries(entries)) system.set(name, value);
  return system;
}
