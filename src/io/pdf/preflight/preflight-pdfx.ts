/*
 * Checks a finished PDF file against PDF/X rules by searching its text instead of interpreting it.
 * The file is scanned into objects once, and what several rules need is gathered in one record.
 * Groups of rules then turn this record into pairs of a flag and a sentence, and the sentences
 * with a true flag are returned in the order of the rules. The patterns expect the spacing and
 * spelling of the program's own writer, so a change there can call for one here.
 */
import { byteText } from '../../../engines/pdf/objects/lexer';
import { checkXmpForPdfx4 } from './check-xmp';
import { contentStreamText, type ScannedObject, scanPdfObjects } from './scan-pdf';

export const PDFX_NAMES = { x1a: 'PDF/X-1a', x4: 'PDF/X-4' } as const;

/** The parts of a file that the rules check. */
interface FileParts {
  isX1a: boolean;
  /**
   * Such as 1.6; empty if the header can't be read.
   */
  version: string;
  objects: readonly ScannedObject[];
  trailer: string;
  /**
   * The dictionary of the document information, or an empty string, in which case the rules that
   * look for its entries count as broken.
   */
  info: string;
  /** The bodies of all objects, without streams. */
  dicts: string;
  /**
   * Whether a dictionary names DeviceRGB or a content stream sets a color with rg or RG.
   */
  usesRgb: boolean;
}

/**
 * Three numbers before the operator, as in "1 0 0 rg" for fills or "1 0 0 RG" for strokes.
 */
const RGB_OPERATOR = /(?:^|\s)[\d.-]+\s+[\d.-]+\s+[\d.-]+\s+(?:rg|RG)\b/;

/**
 * Checks a file written by this program against the main rules of a PDF/X standard. Returns a sentence for
 * each broken rule.
 */
export async function preflightPdfx(bytes: Uint8Array, standard: keyof typeof PDFX_NAMES): Promise<string[]> {
  const { header, objects, trailer } = scanPdfObjects(bytes);
  // Without an /Info entry this is NaN, which equals no object number, so the lookup below finds
  // nothing.
  const infoNumber = Number(/\/Info (\d+) 0 R/.exec(trailer)?.[1]);
  const dicts = objects.map(({ dict }) => dict).join('\n');
  const file: FileParts = {
    isX1a: standard === 'x1a',
    version: /^%PDF-(\d\.\d)/.exec(header)?.[1] ?? '',
    objects,
    trailer,
    info: objects.find(({ num }) => num === infoNumber)?.dict ?? '',
    dicts,
    usesRgb: /\/DeviceRGB\b/.test(dicts) || RGB_OPERATOR.test(await contentStreamText(objects)),
  };
  const name = PDFX_NAMES[standard];
  const rules = [
    ...identityRules(file, name),
    ...intentRules(file),
    ...pageRules(file),
    ...(file.isX1a ? plainColorRules(file) : []),
    [
      !file.isX1a && file.usesRgb && !dicts.includes('/DefaultRGB'),
      'RGB colors are used without a profile describing them.',
    ] as const,
  ];
  return rules.filter(([isBroken]) => isBroken).map(([, sentence]) => sentence);
}

/**
 * The flag is true when the rule is broken, so conditions are written as the fault and not as the
 * demand.
 */
type Rule = readonly [isBroken: boolean, sentence: string];

function identityRules(file: FileParts, name: string): Rule[] {
  const { isX1a, version, info, trailer } = file;
  // PDF/X-1a is named in the document information, PDF/X-4 in the XMP metadata. Versions are
  // compared as text, which works for one digit on either side of the dot: 1.4 is below 1.6 and
  // 2.0 isn't. An empty version is below too and so breaks the rule.
  return [
    ...(isX1a
      ? ([
          [!/^1\.[34]$/.test(version), `${name} files are PDF 1.3 or 1.4 (this one is ${version}).`],
          [
            !info.includes('/GTS_PDFXVersion (PDF/X-1'),
            'The document information does not name the PDF/X version.',
          ],
          [
            !info.includes('/GTS_PDFXConformance (PDF/X-1a'),
            'The document information does not name the PDF/X-1a conformance level.',
          ],
        ] satisfies Rule[])
      : ([
          [version < '1.6', `${name} files are PDF 1.6 or later (this one is ${version}).`],
          ...metadataProblems(file).map(problem => [true, problem] as const),
        ] satisfies Rule[])),
    [!/\/Trapped \/(?:True|False)\b/.test(info), 'The trapping state (Trapped) is missing.'],
    [!info.includes('/Title '), 'The document has no title.'],
    [!trailer.includes('/ID [<'), 'The file has no identifier.'],
    [trailer.includes('/Encrypt '), `${name} files cannot be encrypted.`],
  ];
}

function metadataProblems({ objects, info }: FileParts): string[] {
  const catalog = objects.find(({ dict }) => dict.includes('/Type /Catalog'))?.dict ?? '';
  const number = Number(/\/Metadata (\d+) 0 R/.exec(catalog)?.[1]);
  const metadata = objects.find(({ num }) => num === number);
  // A stream with a filter can't be searched as text, so it counts as unreadable, just like an
  // absent one.
  if (!metadata?.stream || metadata.dict.includes('/Filter'))
    return ['The document has no readable XMP metadata.'];
  return checkXmpForPdfx4(byteText(metadata.stream), info);
}

function intentRules({ dicts, objects }: FileParts): Rule[] {
  // The s flag lets the match run over line breaks, and the lazy group stops at the first >>]
  // after the start.
  const intent = /\/OutputIntents \[<<(.*?)>>\]/s.exec(dicts)?.[1];
  const profile = /\/DestOutputProfile (\d+) 0 R/.exec(intent ?? '')?.[1];
  // Without a profile the number is NaN and the dictionary empty. The last rule below therefore
  // also asks for a profile, or a missing one would be reported as not being CMYK.
  const described = objects.find(({ num }) => num === Number(profile))?.dict ?? '';
  return [
    [!intent?.includes('/S /GTS_PDFX'), 'There is no PDF/X output intent.'],
    [
      !profile && !!intent?.includes('OutputConditionIdentifier (Custom)'),
      'The custom output intent has no profile.',
    ],
    [!!profile && !/\/N 4\b/.test(described), 'The output intent profile is not a CMYK profile.'],
  ];
}

function pageRules({ objects }: FileParts): Rule[] {
  // The word boundary keeps out /Type /Pages, the nodes of the page tree.
  const pages = objects.filter(({ dict }) => /\/Type \/Page\b/.test(dict));
  // A Type0 font has no descriptor itself; its descendant font does, and that is checked as a font
  // object of its own.
  const isLoose = ({ dict }: ScannedObject) =>
    /\/Type \/Font\b/.test(dict) && !/\/Subtype \/Type0\b/.test(dict) && !dict.includes('/FontDescriptor');
  return [
    [!pages.length, 'The file has no pages.'],
    [pages.some(({ dict }) => !/\/(?:Trim|Art)Box \[/.test(dict)), 'Some pages have no trim box.'],
    [
      pages.some(({ dict }) => dict.includes('/Annots [')),
      'Pages carry annotations (links), which PDF/X does not allow on the page.',
    ],
    [objects.some(isLoose), 'Some fonts are not embedded.'],
  ];
}

/** PDF/X-1a allows only ink colors and no transparency. */
function plainColorRules({ dicts, usesRgb }: FileParts): Rule[] {
  // The patterns let harmless values through: /SMask /None is neither a reference nor a
  // dictionary, /ca 1 is opaque, and the blend modes Normal and Compatible change nothing.
  // Opacities such as 0, 0.5 and .5 are caught.
  return [
    [usesRgb, 'RGB colors are used; PDF/X-1a allows only CMYK, gray and spot colors.'],
    [
      dicts.includes('/ICCBased'),
      'ICC-based colors are used; PDF/X-1a allows only device CMYK, gray and spot colors.',
    ],
    [/\/SMask (?:\d+ 0 R|<<)/.test(dicts), 'Soft masks (transparency) are used.'],
    [dicts.includes('/S /Transparency'), 'Transparency groups are used.'],
    [/\/(?:ca|CA) (?:0(?:\.\d+)?|\.\d+)(?![\d.])/.test(dicts), 'Transparent opacity is used.'],
    [/\/BM \/(?!(?:Normal|Compatible)\b)\w/.test(dicts), 'Blending modes are used.'],
    [dicts.includes('/OCProperties'), 'Layers (optional content) are used.'],
  ];
}
