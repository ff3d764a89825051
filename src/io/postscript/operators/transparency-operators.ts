/*
 * Stores blend mode and constant opacity in the graphics state; the remaining operators just pop
 * their operand to keep the stack balanced.
 */
import { blendModeFromPdf } from '../../pdf/blend-modes';
import { type PsAction, PsName, type PsOperators } from '../objects';

const ignored: PsAction = ps => void ps.pop();

/** Extensions that PDF converters understand. Plotting programs write them into their files. */
export const TRANSPARENCY_OPERATORS: PsOperators = {
  '.setblendmode'(ps) {
    const mode = ps.pop();
    ps.gs.bm = blendModeFromPdf(mode instanceof PsName ? mode.name : undefined);
  },
  '.setopacityalpha'(ps) {
    // A single operand sets both the fill and the stroke value.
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
