import { byteText } from '../../../engines/pdf/objects/lexer';

const START = 'GTS_PDFX'.charCodeAt(0);
/** How many bytes before and after `START` are searched for the whole entry. */
const REACH = { before: 10, after: 100 };
const CLAIMS = /\/GTS_PDFX\w+ \([^)]*\)|<(pdfx(?:id)?):GTS_PDFXVersion>[^<]*<\/\1:GTS_PDFXVersion>/;

/**
 * Removes the PDF/X claims from a file that breaks the standard, since a press would trust them. They are
 * overwritten with spaces, so that all offsets stay valid.
 */
export function withdrawPdfxClaim(bytes: Uint8Array): void {
  for (let at = bytes.indexOf(START); at >= 0; at = bytes.indexOf(START, at + 1)) {
    if (bytes[at + 1] !== 0x54 || bytes[at + 2] !== 0x53 || bytes[at + 3] !== 0x5f) continue;
    const from = Math.max(0, at - REACH.before);
    const claim = CLAIMS.exec(byteText(bytes.subarray(from, at + REACH.after)));
    if (claim) bytes.fill(0x20, from + claim.index, from + claim.index + claim[0].length);
  }
}
