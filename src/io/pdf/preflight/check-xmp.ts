/** Returns the text of the first element with this name, such as `pdf:Trapped`; null if there is none. */
function readXmpValue(xmp: string, name: string): string | null {
  // The name must be followed by > or by white space and attributes, so a longer name that merely
  // begins with it doesn't match. The text ends at the next tag.
  return new RegExp(`<${name}(?:\\s[^>]*)?>([^<]*)`).exec(xmp)?.[1].trim() ?? null;
}

const UUID = /^uuid:[\da-f-]{36}$/i;
/**
 * Seconds may be absent but the time zone may not: 2020-01-02T03:04Z passes, 2020-01-02T03:04
 * doesn't.
 */
const DATE = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(?::\d{2})?(?:Z|[+-]\d{2}:\d{2})$/;

/** Returns the PDF/X-4 problems of a file's metadata, including differences from its document information. */
export function checkXmpForPdfx4(xmp: string, info: string): string[] {
  // A missing element and an empty one both become an empty string, so the rules below treat them
  // alike.
  const value = (name: string) => readXmpValue(xmp, name) ?? '';
  const trapped = value('pdf:Trapped');
  const hasTrapped = trapped === 'True' || trapped === 'False';
  // Gives false when nothing is missing, which the filter at the end removes.
  const lacks = (name: string, isMissing: boolean) => isMissing && `The XMP metadata has no ${name}.`;
  const problems = [
    value('pdfxid:GTS_PDFXVersion') !== 'PDF/X-4' && 'The XMP metadata does not name the PDF/X-4 version.',
    ...['DocumentID', 'InstanceID'].map(name => lacks(name, !UUID.test(value(`xmpMM:${name}`)))),
    ...['VersionID', 'RenditionClass'].map(name => lacks(name, !value(`xmpMM:${name}`))),
    ...['CreateDate', 'ModifyDate', 'MetadataDate'].map(name =>
      lacks(`valid ${name}`, !DATE.test(value(`xmp:${name}`))),
    ),
    lacks('CreatorTool', !value('xmp:CreatorTool')),
    lacks('Producer', !value('pdf:Producer')),
    lacks('trapping state', !hasTrapped),
    hasTrapped &&
      !info.includes(`/Trapped /${trapped}`) &&
      'The trapping state differs between the XMP metadata and the document information.',
    !isSameDate(value('xmp:CreateDate'), info) &&
      'The creation date differs between the XMP metadata and the document information.',
  ];
  return problems.filter(problem => problem !== false);
}

function isSameDate(created: string, info: string): boolean {
  const [, digits] = /\/CreationDate \(D:(\d{14})/.exec(info) ?? [];
  // With either date absent there is nothing to compare; a missing XMP date has its own sentence
  // above.
  if (!created || !digits) return true;
  // 20200102030405 becomes 2020-01-02T03:04:05. Comparing only the beginning leaves the time zone
  // out.
  return created.startsWith(digits.replace(/^(....)(..)(..)(..)(..)(..)$/, '$1-$2-$3T$4:$5:$6'));
}
