/*
 * Handles the text operators of a content stream: some store attributes in the graphics state,
 * others move the line or show strings through `it.text`. Handlers that show text or choose a font
 * return work for the caller to run on.
 */
import { PdfName } from '../../../engines/pdf/objects/values';
import { type ContentRun, matrixOf, num, type OperatorTable, type Work } from './operators';

/**
 * A leading of 14 moves the line by -14, which is down in text space.
 */
function nextLine({ it, gs }: ContentRun): void {
  it.text.moveLine(0, -gs.tl);
}

/** Operators that set text attributes and show text. */
export const TEXT_OPERATORS: OperatorTable = {
  BT: ({ it }) => it.text.begin(),
  ET: ({ it, gs }) => it.text.end(gs),
  Tc({ gs }, args) {
    gs.tc = num(args, 0);
  },
  Tw({ gs }, args) {
    gs.tw = num(args, 0);
  },
  // The operand is a percentage, so 80 is kept as the factor 0.8.
  Tz({ gs }, args) {
    gs.th = num(args, 0) / 100;
  },
  TL({ gs }, args) {
    gs.tl = num(args, 0);
  },
  Tr({ gs }, args) {
    gs.tr = num(args, 0);
  },
  Ts({ gs }, args) {
    gs.rise = num(args, 0);
  },
  Tf: (run, args) => chooseFont(run, args),
  Td: ({ it }, args) => it.text.moveLine(num(args, 0), num(args, 1)),
  // `0 -14 TD` stores a leading of 14, so a following `T*` moves by the same -14.
  TD({ it, gs }, args) {
    gs.tl = -num(args, 1);
    it.text.moveLine(num(args, 0), num(args, 1));
  },
  Tm({ it }, args) {
    it.text.tlm = matrixOf(args);
    it.text.tm = it.text.tlm;
  },
  'T*': nextLine,
  Tj: (run, args) => run.it.text.showText(run, args),
  TJ: (run, [items]) => (Array.isArray(items) ? run.it.text.showText(run, items) : undefined),
  "'"(run, args) {
    nextLine(run);
    return run.it.text.showText(run, args);
  },
  '"'(run, args) {
    const { gs } = run;
    // Word spacing comes first and character spacing second, which leaves the string at index 2.
    gs.tw = num(args, 0);
    gs.tc = num(args, 1);
    nextLine(run);
    return run.it.text.showText(run, args.slice(2));
  },
};

function* chooseFont({ it, gs, resources }: ContentRun, args: Parameters<typeof num>[0]): Work {
  gs.size = num(args, 1);
  const [name] = args;
  // Keep the reference, since fonts are identified by their object numbers.
  const value = name instanceof PdfName ? resources.dict('Font')?.getRaw(name.name) : undefined;
  gs.font = yield* it.fontOf(value);
}
