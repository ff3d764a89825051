import { PDF_BLEND_MODES } from '../../pdf/read/state-operators';
import { type PsAction, PsName, type PsOperators } from '../objects';

const ignored: PsAction = ps => void ps.pop();

/** Extensions that PDF converters understand. Plotting programs write them into their files. */
export const TRANSPARENCY_OPERATORS: PsOperators = {
  '.setblendmode'(ps) {
    const mode = ps.pop();
    ps.gs.bm = (mode instanceof PsName && PDF_BLEND_MODES[mode.name]) || 'normal';
  },
  '.setopacityalpha'(ps) {
    ps.gs.ca = ps.gs.CA = ps.num();
  },
  '.setshapealpha': ignored,
  '.setfillconstantalpha'(ps) {
    ps.gs.ca = ps.num();
  },
  '.setstrokeconstantalpha'(ps) {
    ps.gs.CA = ps.num();
  },
  '.setalphaisshape': ignored,
  '.settextknockout': ignored,
};
