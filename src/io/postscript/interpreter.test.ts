import { describe, expect, test } from 'vitest';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import { runAtOnce } from '../../base/time-slices';
import { textBytes } from '../../engines/pdf/objects/lexer';
import { PostScriptInterpreter, type PostScriptOptions } from './interpreter';
import { PsArray, PsDict, PsName, type PsObject, PsString } from './objects';

function run(program: string, options?: PostScriptOptions): PostScriptInterpreter {
  const ps = new PostScriptInterpreter(textBytes(program), options);
  runAtOnce(ps.run());
  return ps;
}

/** Returns an object as it would be written in a program. */
function written(object: PsObject): unknown {
  if (object instanceof PsName) return object.exec ? object.name : `/${object.name}`;
  if (object instanceof PsString) return `(${object.text()})`;
  if (object instanceof PsArray) return object.list().map(written);
  return object instanceof PsDict ? 'dict' : object;
}

const left = (program: string) => run(program).os.map(written);
const failure = (program: string) => String((run(program).error as Error | null)?.message);

describe('the language', () => {
  test.each<[string, unknown[]]>([
    [
      '(a(b)c) (\\101\\0053) (a\\\nb) <4 1> <> <~z~> %x\n5',
      ['(a(b)c)', '(A\x053)', '(ab)', '(A)', '()', '(\0\0\0\0)', 5],
    ],
    ['16#ff 8#17 36#Z 1.5E-3 -.5 +7 1. {1.2.3 8#9}', [255, 15, 35, 0.0015, -0.5, 7, 1, ['1.2.3', '8#9']]],
    ['/ {a {b} /c', ['/', ['a', ['b'], '/c']]],
    ['1 2 3 2 copy 5 1 roll', [3, 1, 2, 3, 2]],
    ['1 2 3 3 -1 roll', [2, 3, 1]],
    ['-7 3 mod 1 0.5 idiv 0 1 atan -1 0 atan 2.5 round -2.5 round', [-1, 2, 0, 270, 3, -2]],
    ['/x 5 def x /x where exch pop 1 3 bitshift', [5, true, 8]],
    ['{1 0 div} stopped $error /errorname get', [true, '/undefinedresult']],
    ['0 1 1 3 {add} for 3 {1 add} repeat {exit} loop', [9]],
    ['1 {2 {exit} stopped 3} loop 4', [1, 2, 4]],
    ['0 [1 2 3] {add dup 2 gt {exit} if} forall', [3]],
    [
      '(abc) (b) search (abc) token (ab) (b) anchorsearch',
      ['(c)', '(b)', '(a)', true, '()', 'abc', true, '(ab)', false],
    ],
    ['/s (abcd) def s 1 2 getinterval 0 65 put s', ['(aAcd)']],
    ['<< /a 1 (a) 2 >> dup /a get exch length', [2, 1]],
    ['/f {//add} def /add {pop} def 1 2 f', [3]],
    [
      'product version languagelevel 255 16 (xxxx) cvrs 0.5 (xxxx) cvs',
      ['(Tessary)', '(3010)', 3, '(FF)', '(0.5)'],
    ],
    ['/a gstate def 5 setlinewidth a setgstate currentlinewidth', [1]],
    ['1 2 3 2 packedarray /StandardEncoding findencoding 65 get', [1, [2, 3], '/A']],
    ['1 0 0 setrgbcolor currenthsbcolor 1 2 min 1 2 max', [0, 1, 1, 1, 2]],
  ])('%s', (program, expected) => {
    expect(left(program)).toEqual(expected);
  });

  test('reads data that follow an operator, and goes on behind them', () => {
    expect(left('/s 9 string def currentfile s readline\r\nfirst line\n7')).toEqual(['(first lin)', true, 7]);
    expect(left('currentfile 3 string readstring\n\n%}8')).toEqual(['(\n%})', true, 8]);
    expect(left('currentfile /ASCIIHexDecode filter 2 string readstring\n4142>9')).toEqual(['(AB)', true, 9]);
    expect(left('currentfile 0 (END) /SubFileDecode filter cvx exec 1 2 add END 4')).toEqual([3, 4]);
    expect(left('currentfile cvx exec 1 2')).toEqual([1, 2]);
    // Encrypted text in hexadecimal form.
    const secret = encrypted('0000/x 1 def mark currentfile closefile\n');
    expect(left(`currentfile eexec\n${secret}\n0000\ncleartomark x`)).toEqual([1]);
  });

  test('ends what would take for ever, also where failures are caught', () => {
    expect(failure('{ { } loop } loop')).toBe('limitcheck in too many operations');
    expect(failure('{ {{} loop} loop } stopped')).toBe('limitcheck in too many operations');
    expect(failure('/f {f} def f')).toBe('execstackoverflow');
    expect(failure('{1} loop')).toBe('stackoverflow');
    expect(failure('2000000000 string')).toBe('limitcheck in too much data');
    expect(
      failure('/a 100000000 string def /b 100000000 string def /f {a b copy pop} bind def {f} loop'),
    ).toBe('limitcheck in too much work');
    for (const use of ['s cvx exec', 's s eq pop'])
      expect(failure(`/s 50000000 string def {${use}} loop`)).toBe('limitcheck in too much work');
    expect(failure('1 dict 100000 string known')).toBe('limitcheck in name');
    expect(failure('{gsave} loop')).toBe('limitcheck in gsave');
    expect(failure('0 0 moveto {gsave 1 1 lineto} bind loop')).toBe('limitcheck in too much data');
    loadEngineFromDisk();
    const scribble = '0 0 moveto 5000 {rand 500 mod rand 500 mod lineto} repeat';
    expect(failure(`${scribble} strokepath`)).toBe('limitcheck in too much work');
    expect(failure('foo')).toBe('undefined in foo');
    expect(left('1 2 quit foo')).toEqual([1, 2]);
  });

  test('runs three million operators within a second or so', () => {
    const start = performance.now();
    const { error } = run('/x 0 def { /x x 1 add def } loop');
    expect(String(error)).toContain('too many operations');
    expect(performance.now() - start).toBeLessThan(5000);
  });
});

function encrypted(text: string): string {
  let r = 55_665;
  const hex = [...textBytes(text)].map(byte => {
    const cipher = byte ^ (r >> 8);
    r = ((cipher + r) * 52_845 + 22_719) & 0xffff;
    return cipher.toString(16).padStart(2, '0');
  });
  return hex.join('');
}

test('round corners leave no second points where a line ends at them', () => {
  const corners = ['20 0 20 10 10 arct', '10 10 10 270 360 arc'];
  for (const corner of corners) {
    const [{ anchors }] = run(`10 0 moveto ${corner}`).gs.path.subpaths;
    expect(anchors).toHaveLength(2);
  }
});

test('a saved path stays as it was, whatever is drawn in between', () => {
  const { gs } = run('0 0 moveto 9 0 lineto gsave 0 0 5 5 rectfill 9 9 lineto closepath grestore');
  expect(gs.path.subpaths).toMatchObject([{ closed: false, anchors: [{ x: 0 }, { x: 9 }] }]);
});

test('character maps can be defined, as files of other programs do in any case', () => {
  const program = `/CIDInit /ProcSet findresource begin 9 dict begin begincmap /CMapName /Own def
    1 begincodespacerange <0000> <ffff> endcodespacerange 0 usefont 1 begincidrange <0000> <ffff> 0 endcidrange
    endcmap currentdict CMapName exch /CMap defineresource pop end end 7`;
  expect(left(program)).toEqual([7]);
});

test('fonts whose glyphs have numbers get an order of codes', () => {
  const program = `/C << /CIDFontType 2 /CIDFontName /C >> /CIDFont defineresource pop
    /F /Identity-H [/C] composefont pop /F 10 selectfont <00010002> stringwidth`;
  expect(left(program)).toEqual([expect.closeTo(20), 0]);
});
