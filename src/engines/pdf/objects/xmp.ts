import { escapeMarkup } from '../../../base/escape-markup';
import { toHex } from './pdf-syntax';

/** The metadata of a file, in a format that other programs can read without knowing PDF. */
export interface XmpInfo {
  title: string;
  /** The standard that the file follows, such as "PDF/X-4". */
  version: string;
  /** In the format 2026-01-31T09:05:00Z. */
  date: string;
  documentId: Uint8Array;
  instanceId: Uint8Array;
}

const NAMESPACES = {
  dc: 'http://purl.org/dc/elements/1.1/',
  xmp: 'http://ns.adobe.com/xap/1.0/',
  xmpMM: 'http://ns.adobe.com/xap/1.0/mm/',
  pdf: 'http://ns.adobe.com/pdf/1.3/',
  pdfx: 'http://ns.adobe.com/pdfx/1.3/',
  pdfxid: 'http://www.npes.org/pdfx/ns/id/',
};

/** Returns the metadata packet of a file. */
export function xmpPacket(info: XmpInfo): Uint8Array<ArrayBuffer> {
  const { title, version, date, documentId, instanceId } = info;
  const element = (name: string, text: string) => `<${name}>${text}</${name}>`;
  const lines = [
    '<?xpacket begin="\ufeff" id="W5M0MpCehiHzreSzNTczkc9d"?>',
    '<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">',
    '<rdf:Description rdf:about=""',
    `${Object.entries(NAMESPACES)
      .map(([prefix, address]) => `xmlns:${prefix}="${address}"`)
      .join('\n')}>`,
    element('dc:format', 'application/pdf'),
    `<dc:title><rdf:Alt><rdf:li xml:lang="x-default">${escapeMarkup(title)}</rdf:li></rdf:Alt></dc:title>`,
    ...['xmp:CreateDate', 'xmp:ModifyDate', 'xmp:MetadataDate'].map(name => element(name, date)),
    ...['xmp:CreatorTool', 'pdf:Producer'].map(name => element(name, 'Tessary')),
    element('pdf:Trapped', 'False'),
    element('xmpMM:DocumentID', xmpUuid(documentId)),
    element('xmpMM:InstanceID', xmpUuid(instanceId)),
    element('xmpMM:VersionID', '1'),
    element('xmpMM:RenditionClass', 'default'),
    ...['pdfx:GTS_PDFXVersion', 'pdfxid:GTS_PDFXVersion'].map(name => element(name, version)),
    '</rdf:Description>',
    '</rdf:RDF>',
    '<?xpacket end="w"?>',
  ];
  return new TextEncoder().encode(lines.join('\n'));
}

/** Formats 16 bytes as a UUID. */
function xmpUuid(bytes: Uint8Array): string {
  return `uuid:${toHex(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')}`;
}
