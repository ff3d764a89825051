import type { ColorDocument } from '../../../engines/pdf/objects/color-spaces';
import { decodeTextString } from '../../../engines/pdf/objects/text-strings';
import { PdfDict, PdfName, PdfRef, type PdfValue } from '../../../engines/pdf/objects/values';
import { PAPER_TAG, REPEAT_TAG, TEXT_TAG } from '../text-marks';
import type { PdfContentInterpreter } from './content-interpreter';
import { beginNotedText, endNotedText } from './noted-texts';
import type { MarkedContent, OperatorTable } from './operators';

/** Tells which layers of a file are visible when it opens. */
export class OptionalContent {
  private readonly doc: ColorDocument;
  private readonly switched = new Set<number>();
  /** Whether layers are hidden unless they are listed. */
  private readonly startsOff: boolean;

  constructor(doc: ColorDocument) {
    this.doc = doc;
    const config = doc.catalog.dict('OCProperties')?.dict('D');
    this.startsOff = config?.name('BaseState') === 'OFF';
    const list = config?.get(this.startsOff ? 'ON' : 'OFF');
    for (const ref of Array.isArray(list) ? list : []) if (ref instanceof PdfRef) this.switched.add(ref.num);
  }

  /** Returns the first layer of marked content; null if it has none. */
  layerForOC(value: PdfValue | undefined): { num: number; name: string } | null {
    let found = value;
    let dict = this.doc.fetch(found);
    if (dict instanceof PdfDict && dict.name('Type') === 'OCMD') {
      const members = dict.getRaw('OCGs');
      const list = this.doc.fetch(members);
      found = Array.isArray(list) ? list[0] : members;
      dict = this.doc.fetch(found);
    }
    if (!(dict instanceof PdfDict) || !(found instanceof PdfRef)) return null;
    return { num: found.num, name: decodeTextString(dict.get('Name')) || 'Layer' };
  }

  /** Whether the first layer of marked content is visible, or it has none. */
  isShown(value: PdfValue | undefined): boolean {
    const layer = this.layerForOC(value);
    return !layer || this.switched.has(layer.num) === this.startsOff;
  }
}

/** Marked content goes to its layer. Inside forms, it can only be hidden. */
export const MARKED_CONTENT_OPERATORS: OperatorTable = {
  BMC({ marks }, [tag]) {
    const name = tag instanceof PdfName ? tag.name : '';
    marks.push({ isPaper: name === PAPER_TAG, isRepeat: name === REPEAT_TAG });
  },
  BDC(run, [tag, list]) {
    const { it, marks, resources, context, gs } = run;
    const mark: MarkedContent = {};
    marks.push(mark);
    if (!(tag instanceof PdfName)) return;
    if (tag.name === TEXT_TAG) {
      const note = list instanceof PdfDict && list.get('Note');
      if (typeof note === 'string') mark.text = beginNotedText(it, gs, note);
    }
    if (tag.name !== 'OC') return;
    // Keep the reference, since layers are identified by their object numbers.
    const value = list instanceof PdfName ? resources.dict('Properties')?.getRaw(list.name) : list;
    const isShown = it.layers.isShown(value);
    if (!context.inForm) {
      const layer = it.layers.layerForOC(value);
      if (!layer) return;
      it.flushText();
      mark.before = it.out.layer;
      it.out.setLayer(it.out.layerFor(`oc${layer.num}`, layer.name, { hidden: !isShown }));
    } else if (!isShown) {
      it.flushText();
      mark.isGroup = true;
      it.out.beginGroup(gs.wraps, { hidden: true, name: it.layers.layerForOC(value)?.name ?? 'Hidden' });
    }
  },
  EMC: ({ it, marks }) => endMarked(it, marks.pop()),
};

export function endMarked(it: PdfContentInterpreter, mark: MarkedContent | undefined): void {
  if (mark?.text) endNotedText(it, mark.text);
  if (!mark || (mark.before === undefined && !mark.isGroup)) return;
  it.flushText();
  if (mark.isGroup) it.out.endGroup();
  else it.out.setLayer(mark.before!);
}

/** Whether an object is on a hidden layer. */
export function isHidden(it: PdfContentInterpreter, dict: PdfDict): boolean {
  const layer = dict.getRaw('OC');
  return layer !== undefined && !it.layers.isShown(layer);
}
