import { byteText } from '../../../engines/pdf/objects/lexer';

const START = 'GTS_PDFX'.charCodeAt(0);
/** How much of the file around its beginning an entry may take. */
const REACH = { before: 10, after: 100 };
const CLAIMS = /\/GTS_PDFX\w+ \([^)]*\)|<(pdfx(?:id)?):GTS_PDFXVersion>[^<]*<\/\1:GTS_PDFXVersion>/;

/**
 * Takes back what a file says about a standard that it turned out to break: a press would trust it. Blanks stand there
 * then, so that nothing else moves.
 */
export function withdrawPdfxClaim(bytes: Uint8Array): void {
  for (let at = bytes.indexOf(START); at >= 0; at = bytes.indexOf(START, at + 1)) {
    if (bytes[at + 1] !== 0x54 || bytes[at + 2] !== 0x53 || bytes[at + 3] !== 0x5f) continue;
    const from = Math.max(0, at - REACH.before);
    const claim = CLAIMS.exec(byteText(bytes.subarray(from, at + REACH.after)));
    if (claim) bytes.fill(0x20, from + claim.index, from + claim.index + claim[0].length);
  }
}
